import dayjs, { Dayjs } from 'dayjs';
import { isNil, isNotNil } from '@core/functions';
import { AppliedPeriod, AppliedStrategy } from '@referential/model/applied-strategy';
import { StrategyEffort } from '@referential/model/sampling-strategy';
import { Strategy } from '@referential/model/strategy';

/** Planned samples of each quarter; null where none are planned. */
export type QuarterlyEfforts = [number | null, number | null, number | null, number | null];

/** What the four quarters show: the periods of one place and one year, as far as they lie in a quarter. */
export interface ShownPeriods {
  place?: AppliedStrategy;
  year: number;
  quarters: AppliedPeriod[][];
}

const YEAR_IN_LABEL = /(?<!\d)(?:19|20)\d\d(?!\d)/;

export function findShownPeriods(strategy: Strategy): ShownPeriods {
  const places = strategy.appliedStrategies;
  const place = places.find(({ appliedPeriods }) => appliedPeriods?.length) ?? places[0];
  const periods = place?.appliedPeriods ?? [];
  const year =
    yearOf(periods[0]?.startDate) ??
    yearOfLabel(strategy.label) ??
    yearOf(strategy.creationDate) ??
    dayjs().year();
  const ofYear = periods.filter(({ startDate }) => yearOf(startDate) === year);
  const quarters = [1, 2, 3, 4].map((quarter) =>
    ofYear.filter((period) => StrategyEffort.fromObject(period).quarter === quarter),
  );
  return { place, year, quarters };
}

export function readEfforts({ quarters }: ShownPeriods): QuarterlyEfforts {
  return quarters.map(sumOf) as QuarterlyEfforts;
}

/** Writes the quarters back where they come from; to the first place, if theirs has gone. All other periods stay. */
export function writeEfforts(
  shown: ShownPeriods,
  places: readonly AppliedStrategy[],
  year: number,
  efforts: QuarterlyEfforts,
): void {
  const target = places.find((place) => place === shown.place) ?? places[0];
  if (!target) return;
  const isUnchanged = readEfforts(shown).every((effort, index) => effort === efforts[index]);
  if (isUnchanged && target === shown.place && year === shown.year) return;

  const written = shown.quarters.flatMap((periods, index) =>
    writeQuarter(periods, efforts[index], () => wholeQuarter(year, index)),
  );
  for (const period of written) {
    period.appliedStrategyId = target.id;
    period.startDate = period.startDate?.utc().year(year);
    period.endDate = period.endDate?.utc().year(year);
  }
  // Within a place, a period is known by its first day.
  const isReplaced = ({ startDate }: AppliedPeriod) =>
    written.some((period) => period.startDate?.isSame(startDate));
  const shownBefore = shown.quarters.flat();
  const others = (target.appliedPeriods ?? []).filter(
    (period) => !shownBefore.includes(period) && !isReplaced(period),
  );
  target.appliedPeriods = [...others, ...written].sort(
    (a, b) => (a.startDate?.valueOf() ?? 0) - (b.startDate?.valueOf() ?? 0),
  );
}

function writeQuarter(
  periods: AppliedPeriod[],
  effort: number | null,
  createPeriod: () => AppliedPeriod,
): AppliedPeriod[] {
  if (effort === sumOf(periods)) return periods;
  if (isNil(effort)) return [];
  // How a new sum spreads over several periods can't be told.
  const period = periods.length === 1 ? periods[0] : createPeriod();
  period.acquisitionNumber = effort;
  return [period];
}

function sumOf(periods: AppliedPeriod[]): number | null {
  const numbers = periods.map(({ acquisitionNumber }) => acquisitionNumber).filter(isNotNil);
  return numbers.length ? numbers.reduce((sum, number) => sum + number) : null;
}

function wholeQuarter(year: number, index: number): AppliedPeriod {
  return AppliedPeriod.fromObject({
    startDate: dayjs(Date.UTC(year, 3 * index, 1)),
    endDate: dayjs(Date.UTC(year, 3 * index + 3, 0)),
  });
}

/** Days are stored as 00:00 in UTC. */
export function yearOf(day: Dayjs | undefined): number | undefined {
  return day?.utc().year();
}

function yearOfLabel(label: string | undefined): number | undefined {
  const [year] = YEAR_IN_LABEL.exec(label ?? '') ?? [];
  return year ? Number(year) : undefined;
}
