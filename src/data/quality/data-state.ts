import { isNil } from '@core/functions';
import { DataEntity } from '@core/model';
import { QualityFlagIds } from '@core/model/model-constants';
import { qualityFlagToColor, ThemeColor } from '@data/model/quality-flag';
import { RootDataEntity } from '@data/model/root-data-entity';
import { isStoppedBefore, Waiting } from '@data/services/outbox-waiting';
import { Refusal, refusalOf } from '@data/services/refusal';

export interface DataState {
  /** In the icon font. */
  icon: string;
  color: ThemeColor | 'accent';
  /** Translation key. */
  text: string;
}

type StatefulRecord = DataEntity &
  Partial<Pick<RootDataEntity, 'validationDate' | 'synchronizationStatus'>>;

const STATES_ON_DEVICE: Readonly<Record<string, DataState | undefined>> = {
  DIRTY: { icon: 'edit', color: 'accent', text: 'QUALITY.MODIFIED_OFFLINE' },
  READY_TO_SYNC: { icon: 'schedule', color: 'accent', text: 'QUALITY.READY_TO_SYNC' },
  SYNC: { icon: 'check_circle', color: 'accent', text: 'QUALITY.VALIDATED' },
};

const REFUSED: Readonly<Record<Refusal, DataState>> = {
  changed: { icon: 'sync_problem', color: 'danger', text: 'QUALITY.CHANGED_ELSEWHERE' },
  validated: { icon: 'lock', color: 'danger', text: 'QUALITY.VALIDATED_ELSEWHERE' },
  other: { icon: 'error', color: 'danger', text: 'QUALITY.REFUSED' },
};

export function waitingStateOf(entry: Waiting): DataState {
  const { error, alike, ofDevice } = entry;
  if (alike?.length) return { icon: 'help', color: 'danger', text: 'QUALITY.LOOKS_ALIKE' };
  if (error) return REFUSED[refusalOf(error)];
  if (isStoppedBefore(entry))
    return { icon: 'error', color: 'danger', text: 'QUALITY.NOT_ANSWERED' };
  const text = ofDevice ? 'QUALITY.FOLLOWS_BY_ITSELF' : 'QUALITY.WAITING';
  return { icon: 'schedule_send', color: 'accent', text };
}

/** A supervisor takes a quality level back with the level "Not qualified", which has a date, too. */
export function isQualified({ qualificationDate, qualityFlagId }: DataEntity): boolean {
  return !!qualificationDate && qualityFlagId !== QualityFlagIds.NOT_QUALIFIED;
}

/** How far a record has come between the observer and the last check of its quality. */
export function dataStateOf(record: StatefulRecord): DataState | undefined {
  if (isNil(record.id)) return undefined;
  if (record.id < 0) return STATES_ON_DEVICE[record.synchronizationStatus ?? ''];
  if (!record.controlDate) return { icon: 'edit', color: 'secondary', text: 'QUALITY.MODIFIED' };
  if (!record.validationDate) {
    return { icon: 'check', color: 'tertiary', text: 'QUALITY.CONTROLLED' };
  }
  if (!isQualified(record)) {
    return { icon: 'check_circle', color: 'tertiary', text: 'QUALITY.VALIDATED' };
  }
  const color = qualityFlagToColor(record.qualityFlagId);
  return { icon: 'flag', color, text: 'QUALITY.QUALIFIED' };
}
