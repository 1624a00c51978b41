import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { isNil, isNilOrBlank, isNotNil, roundTwoDecimals } from '@core/functions';
import {
  EntitySource,
  personsToString,
  PlainObject,
  referentialsToString,
  referentialToString,
} from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { DateFormatPipe } from '@core/pipes/date.pipes';
import { LatLongFormatPipe } from '@core/pipes/lat-long.pipes';
import { NumberFormatPipe } from '@core/pipes/number.pipes';
import { PmfmTextPipe } from '@data/measurement/pmfm-text.pipe';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { MeasurementValues, MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { getPmfmName } from '@referential/model/pmfm-name';
import { ProgramRefService } from '@referential/services/program-ref.service';

/** A field as people know it: "Catch › Cod › Weight (kg)". */
export interface FieldText {
  name: string;
  text: string;
}

export interface Difference {
  name: string;
  mine: string;
  theirs: string;
}

type Texts = Map<string, string>;
type Figures = readonly (number | null)[];
type Pmfms = ReadonlyMap<number, DenormalizedPmfmStrategy>;

/** By the name that they have in every record. What has none here is for the application alone. */
const FIELD_NAMES: Readonly<Record<string, string>> = {
  vesselSnapshot: 'TRIP.TABLE.VESSEL',
  departureLocation: 'TRIP.DEPARTURE_LOCATION',
  departureDateTime: 'TRIP.DEPARTURE_DATE_TIME',
  returnLocation: 'TRIP.RETURN_LOCATION',
  returnDateTime: 'TRIP.RETURN_DATE_TIME',
  location: 'LANDING.TABLE.LOCATION',
  dateTime: 'LANDING.TABLE.DATE_TIME',
  startDateTime: 'TRIP.OPERATION.LIST.START_DATE_TIME',
  endDateTime: 'TRIP.OPERATION.LIST.END_DATE_TIME',
  physicalGear: 'TRIP.OPERATION.LIST.PHYSICAL_GEAR',
  metier: 'TRIP.OPERATION.LIST.METIER',
  metiers: 'TRIP.OPERATION.LIST.METIER',
  positions: 'QUALITY.CONFLICT.POSITIONS',
  observers: 'TRIP.TABLE.OBSERVERS',
  gears: 'TRIP.TAB_PHYSICAL_GEAR',
  operations: 'TRIP.TAB_OPERATIONS',
  operationGroups: 'TRIP.TAB_OPERATION_GROUPS',
  landings: 'OBSERVED_LOCATION.EDIT.TAB_LANDINGS',
  fishingArea: 'FISHING_AREA.TITLE',
  fishingAreas: 'FISHING_AREA.TITLE',
  catchBatch: 'TRIP.OPERATION.EDIT.TAB_CATCH',
  samples: 'LANDING.EDIT.TAB_SAMPLES',
  products: 'TRIP.TAB_CATCHES',
  packets: 'QUALITY.CONFLICT.PACKETS',
  sale: 'TRIP.PRODUCT.LIST.PRODUCT_SALE',
  saleProducts: 'TRIP.PRODUCT.LIST.PRODUCT_SALE',
  saleType: 'TRIP.PRODUCT.SALE.SALE_TYPE',
  saleLocation: 'LANDING.TABLE.LOCATION',
  label: 'TRIP.SAMPLE.TABLE.LABEL',
  sampleDate: 'TRIP.SAMPLE.TABLE.SAMPLE_DATE',
  taxonName: 'TRIP.BATCH.TABLE.TAXON_NAME',
  number: 'PACKET.NUMBER',
  sampledWeights: 'PACKET.SAMPLED_WEIGHTS',
  composition: 'PACKET.SAMPLED_RATIO',
  subgroupCount: 'PACKET.NUMBER',
  weight: 'TRIP.BATCH.TABLE.WEIGHT',
  individualCount: 'TRIP.BATCH.TABLE.INDIVIDUAL_COUNT',
  samplingRatio: 'TRIP.BATCH.TABLE.SAMPLING_RATIO',
  comments: 'TRIP.TABLE.COMMENTS',
};
const NAMES_OF_ROWS = ['taxonGroup', 'taxonName', 'gear', 'physicalGear', 'metier'];
/** All of them have a cost, which is named alike. */
const EXPENSES: Readonly<Record<string, string>> = {
  [AcquisitionLevelCodes.ICE_EXPENSE]: 'EXPENSE.TAB_ICE',
  [AcquisitionLevelCodes.BAIT_EXPENSE]: 'EXPENSE.TAB_BAIT',
};
/** As the application numbers samples and parts of a catch: nobody has typed it. */
const GIVEN_LABEL = /#\d|^CATCH_BATCH$/;
/** What tells where something was fished, together. */
const PLACES = ['location', 'distanceToCoastGradient', 'depthGradient', 'nearbySpecificArea'];
const VESSEL_ATTRIBUTES = ['exteriorMarking', 'name'];
/** Between a record and what lies in it. */
const BELOW = ' › ';
const ISO_DATE = /^\d{4}-\d\d-\d\dT/;

/** What a plain record says, in the words of its forms. */
@Injectable({ providedIn: 'root' })
export class RecordTexts {
  private readonly translate = inject(TranslateService);
  private readonly programs = inject(ProgramRefService);
  private readonly accounts = inject(AccountService);
  private readonly dates = inject(DateFormatPipe);
  private readonly coordinates = inject(LatLongFormatPipe);
  private readonly numbers = inject(NumberFormatPipe);
  private readonly pmfmTexts = inject(PmfmTextPipe);

  /** @param parent knows the program of a record that names none */
  async describe(record: PlainObject, parent?: PlainObject): Promise<FieldText[]> {
    const texts = this.read(record, await this.loadPmfms(record, parent));
    return [...texts].map(([name, text]) => ({ name, text }));
  }

  async compare(
    mine: PlainObject,
    theirs: PlainObject,
    parent?: PlainObject,
  ): Promise<Difference[]> {
    const pmfms = await this.loadPmfms(theirs, parent);
    const own = this.read(mine, pmfms);
    const other = this.read(withoutUnnamedLists(theirs, mine), pmfms);
    return [...new Set([...own.keys(), ...other.keys()])]
      .map((name) => ({ name, mine: own.get(name) ?? '', theirs: other.get(name) ?? '' }))
      .filter(({ mine: a, theirs: b }) => a !== b);
  }

  vesselOf({ vesselSnapshot }: PlainObject): string {
    return referentialToString(vesselSnapshot, VESSEL_ATTRIBUTES);
  }

  private async loadPmfms(record: PlainObject, parent?: PlainObject): Promise<Pmfms> {
    const { label } = (record['program'] ?? parent?.['program'] ?? {}) as { label?: string };
    const program = label
      ? await this.programs.loadByLabel(label).catch(() => undefined)
      : undefined;
    const pmfms = program?.strategies?.flatMap(({ denormalizedPmfms }) => denormalizedPmfms ?? []);
    return new Map(pmfms?.map((pmfm) => [pmfm.id!, pmfm]));
  }

  private read(record: PlainObject, pmfms: Pmfms, path = '', texts: Texts = new Map()): Texts {
    const add = (name: string, text: string) => addText(texts, path + name, text);
    for (const [field, value] of Object.entries(record)) {
      if (isNilOrBlank(value) || (field === 'label' && GIVEN_LABEL.test(String(value)))) continue;
      if (field === 'measurementValues' || /^(gearM|m)easurements$/.test(field)) {
        this.measuredTexts(value, pmfms).forEach(([name, text]) => add(name, text));
      } else if (field === 'children') {
        this.readRows(value as PlainObject[], pmfms, path, texts);
      } else if (FIELD_NAMES[field]) {
        const name = this.translate.instant(FIELD_NAMES[field]).replace(/\s*:$/, '');
        const text = this.toText(field, value);
        if (isNotNil(text)) add(name, text);
        else this.readRows([value].flat() as PlainObject[], pmfms, path + name + BELOW, texts);
      }
    }
    return texts;
  }

  private readRows(rows: PlainObject[], pmfms: Pmfms, path: string, texts: Texts): void {
    for (const row of rows) {
      const name = rows.length > 1 || isNamed(row) ? this.nameOfRow(row, pmfms) : '';
      const count = texts.size;
      this.read(row, pmfms, name ? path + name + BELOW : path, texts);
      // A gear without measures is there all the same.
      if (texts.size === count) addText(texts, path.slice(0, -BELOW.length), name);
    }
  }

  /** Nothing for what has fields of its own. */
  private toText(field: string, value: unknown): string | undefined {
    const toInput = (figure: number) => this.numbers.toInput(figure);
    // Its label would pass for the name of a reference.
    if (field === 'catchBatch') return undefined;
    if (field === 'observers') return personsToString(value as object[]);
    if (field === 'metiers') return referentialsToString(value as object[]);
    if (field === 'positions') return this.toTrack(value as PlainObject[]);
    if (field === 'vesselSnapshot') return referentialToString(value, VESSEL_ATTRIBUTES);
    if (field === 'physicalGear') return gearToString(value as PlainObject);
    if (field.startsWith('fishingArea')) return areasToString([value].flat() as PlainObject[]);
    if (field === 'composition') return compositionToString(value as PlainObject[]);
    if (field === 'sampledWeights') return figuresToString(value as Figures, toInput);
    if (field === 'samplingRatio') return `${toInput(roundTwoDecimals((value as number) * 100))}%`;
    if (typeof value === 'string') {
      return ISO_DATE.test(value) ? this.dates.transform(value, { time: true }) : value;
    }
    if (typeof value === 'number') return toInput(value);
    if (typeof value !== 'object') return String(value);
    return referentialToString(value) || undefined;
  }

  private toTrack(positions: PlainObject[]): string {
    const pattern = this.accounts.latLongFormat;
    return positions
      .filter(({ latitude }) => isNotNil(latitude))
      .map((position) =>
        (['latitude', 'longitude'] as const)
          .map((type) => this.coordinates.transform(position[type] as number, { type, pattern }))
          .join(' '),
      )
      .join(' → ');
  }

  /** Without its program, nobody knows what was measured. */
  private measuredTexts(value: unknown, pmfms: Pmfms): [string, string][] {
    const values = Array.isArray(value)
      ? inOrder(value).map((item) => MeasurementUtils.toMeasurementValues([item]))
      : [value as MeasurementValues];
    return values.flatMap(Object.entries).flatMap(([id, stored]) => {
      const pmfm = pmfms.get(Number(id));
      if (!pmfm || isNil(stored)) return [];
      const shown = MeasurementValuesUtils.normalizeValueToForm(stored, pmfm);
      const expense = EXPENSES[pmfm.acquisitionLevel!];
      const start = expense ? this.translate.instant(expense) + BELOW : '';
      return [[start + (getPmfmName(pmfm) ?? ''), this.pmfmTexts.transform(shown, pmfm)]];
    });
  }

  private nameOfRow(row: PlainObject, pmfms: Pmfms): string {
    const { startDateTime, gear } = row;
    if (startDateTime) return this.toText('startDateTime', startDateTime)!;
    if (gear) return gearToString(row, ['name']);
    const reference = NAMES_OF_ROWS.map((field) => row[field]).find(isNotNil) as PlainObject;
    const name = referentialToString(reference?.['gear'] ?? reference, ['name']);
    if (name) return name;
    // Parts of a catch are told apart by what was sorted out.
    const choices = new Map([...pmfms].filter(([, { type }]) => type === 'qualitative_value'));
    const [sorted] = this.measuredTexts(row['measurementValues'] ?? {}, choices);
    return sorted?.[1] || `#${row['rankOrder'] ?? 1}`;
  }
}

/** A trip has several baits, which only their ranks tell apart. */
function inOrder(measurements: EntitySource<Measurement>[]): Measurement[] {
  return measurements
    .map((item) => Measurement.fromObject(item))
    .sort((a, b) => (a.rankOrder ?? 0) - (b.rankOrder ?? 0));
}

/** What has the same name gets a number. */
function addText(texts: Texts, name: string, text: string): void {
  if (!text) return;
  let free = name;
  for (let i = 2; texts.has(free); i++) free = `${name} (${i})`;
  texts.set(free, text);
}

/** A trip may have several of one kind. */
function gearToString({ rankOrder, gear }: PlainObject, paths?: string[]): string {
  return [rankOrder, referentialToString(gear, paths)].filter(Boolean).join(' - ');
}

function areasToString(areas: PlainObject[]): string {
  return areas
    .map((area) => PLACES.map((field) => referentialToString(area[field])).filter(Boolean))
    .map((places) => places.join(', '))
    .join(' · ');
}

function compositionToString(species: PlainObject[]): string {
  return species
    .map(({ taxonGroup, ratios }) => {
      const name = referentialToString(taxonGroup, ['name']);
      return `${name}: ${figuresToString(ratios as Figures)}`;
    })
    .join(', ');
}

/** Of up to six packets. */
function figuresToString(figures: Figures, toText: (figure: number) => string = String): string {
  const last = figures.findLastIndex(isNotNil);
  return figures
    .slice(0, last + 1)
    .map((figure) => (isNil(figure) ? '–' : toText(figure)))
    .join(' · ');
}

function isNamed(row: PlainObject): boolean {
  return NAMES_OF_ROWS.some((field) => isNotNil(row[field]));
}

/** A change of a trip leaves the parts alone that it does not name. */
function withoutUnnamedLists(theirs: PlainObject, mine: PlainObject): PlainObject {
  return Object.fromEntries(
    Object.entries(theirs).filter(([name, value]) => name in mine || !Array.isArray(value)),
  );
}
