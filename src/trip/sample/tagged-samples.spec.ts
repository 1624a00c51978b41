import { Sample } from '@trip/model/sample';
import { joinTaggedSamples, splitTaggedSamples } from './tagged-samples';

const sampleOf = (label: string, children: Sample[] = []) => Sample.fromObject({ label, children });
const labelsOf = (samples: Sample[]): unknown[] =>
  samples.map(({ label, children }) => [label, ...children.map((child) => child.label)]);

it('takes the samples of an operation apart, and loses none when they come together again', () => {
  const tree = [
    sampleOf('SURVIVAL_TEST#1', [
      sampleOf('OTOLITH#1'),
      sampleOf('INDIVIDUAL_MONITORING#1'),
      sampleOf('INDIVIDUAL_RELEASE#1'),
    ]),
    sampleOf('SURVIVAL_TEST#2', [sampleOf('INDIVIDUAL_RELEASE#2')]),
    sampleOf('SAMPLE#1', [sampleOf('INDIVIDUAL_RELEASE#3')]),
    sampleOf('INDIVIDUAL_RELEASE#4'),
  ];
  const tables = splitTaggedSamples(tree);
  expect(labelsOf(joinTaggedSamples(tables, tree))).toEqual(labelsOf(tree));

  // The user has given the release of the second test to the first, and deleted the monitoring.
  const [first] = tables.tests;
  tables.releases[1].parent = first;
  expect(labelsOf(joinTaggedSamples({ ...tables, monitoring: [] }, tree)).slice(0, 2)).toEqual([
    ['SURVIVAL_TEST#1', 'OTOLITH#1', 'INDIVIDUAL_RELEASE#1', 'INDIVIDUAL_RELEASE#2'],
    ['SURVIVAL_TEST#2'],
  ]);
  expect(splitTaggedSamples(undefined)).toEqual({ tests: [], monitoring: [], releases: [] });
});
