import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { Sample } from '@trip/model/sample';

/** The tables that share the samples of an operation; each knows its own by the beginning of their labels. */
const { SURVIVAL_TEST, INDIVIDUAL_MONITORING, INDIVIDUAL_RELEASE } = AcquisitionLevelCodes;

export interface TaggedSamples {
  tests: Sample[];
  monitoring: Sample[];
  releases: Sample[];
}

/** Takes the tree of an operation's samples apart, for the tables. */
export function splitTaggedSamples(samples: readonly Sample[] | null | undefined): TaggedSamples {
  const all = (samples ?? []).flatMap((sample) => [sample, ...sample.children]);
  const ofLevel = (level: string) => all.filter((sample) => isOfLevel(sample, level));
  return {
    tests: ofLevel(SURVIVAL_TEST),
    monitoring: ofLevel(INDIVIDUAL_MONITORING),
    releases: ofLevel(INDIVIDUAL_RELEASE),
  };
}

/** Builds the tree again. What no table has shown stays as it was. */
export function joinTaggedSamples(
  { tests, monitoring, releases }: TaggedSamples,
  before: readonly Sample[] | null | undefined,
): Sample[] {
  const records = [...monitoring, ...releases];
  const roots = [...tests, ...(before ?? []).filter(isUnshown)];
  const withRecords = roots.map((root) =>
    Sample.fromObject({
      ...root,
      children: [...root.children.filter(isUnshown), ...records.filter(isTakenFrom(root))],
    } as Sample),
  );
  const alone = records.filter((record) => !roots.some((root) => isTakenFrom(root)(record)));
  return [...withRecords, ...alone];
}

function isOfLevel({ label }: Sample, level: string): boolean {
  return !!label?.startsWith(`${level}#`);
}

function isUnshown(sample: Sample): boolean {
  const levels = [SURVIVAL_TEST, INDIVIDUAL_MONITORING, INDIVIDUAL_RELEASE];
  return !levels.some((level) => isOfLevel(sample, level));
}

function isTakenFrom(root: Sample): (record: Sample) => boolean {
  return ({ parent }) => Sample.equals(parent, root);
}
