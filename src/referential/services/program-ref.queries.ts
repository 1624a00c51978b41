/*
 * GraphQL documents for reading programs and following their changes on the server. Every
 * operation names its main result `data`, and those that count add `total`, so callers unwrap an
 * answer the same way whichever document they sent. The service chooses between them by need:
 * dates to compare, one whole program for its cache, or pages with strategies for the import.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ProgramFragments } from '@referential/model/program-fragments';
import {
  STRATEGY_PARTS,
  STRATEGY_PARTS_WITH_PLACES,
  STRATEGY_PLACES,
  StrategyFragments,
} from '@referential/model/strategy-fragments';

/**
 * Shared by `load` and `loadAllWithTotalAndStrategy`. GraphQL rejects a document that spreads a
 * fragment without its definition, so a fragment used by these two must be added here.
 */
const PROGRAM_WITH_STRATEGIES = gql`
  ${ProgramFragments.programRef}
  ${StrategyFragments.strategyRef}
  ${StrategyFragments.denormalizedPmfmStrategy}
  ${STRATEGY_PARTS}
`;

/**
 * The service compares the dates from `loadDates` with those of a program read by `load`. Both
 * must therefore bring the program's `updateDate` and the `id` and `updateDate` of its strategies.
 */
export const PROGRAM_REF_QUERIES = {
  loadLight: gql`
    query ProgramRef($id: Int, $label: String) {
      data: program(id: $id, label: $label) {
        ...LightProgramFragment
      }
    }
    ${ProgramFragments.lightProgram}
  `,
  /** Tells whether the program or a strategy has changed: saving a strategy leaves the date of its program. */
  loadDates: gql`
    query ProgramDates($label: String) {
      data: program(label: $label) {
        id
        updateDate
        strategies {
          id
          updateDate
        }
      }
    }
  `,
  load: gql`
    query ProgramRef($id: Int, $label: String) {
      data: program(id: $id, label: $label) {
        ...ProgramRefFragment
        strategies {
          ...StrategyRefFragment
        }
      }
    }
    ${PROGRAM_WITH_STRATEGIES}
  `,
  loadAll: gql`
    query Programs($filter: ProgramFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: programs(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...ProgramRefFragment
      }
    }
    ${ProgramFragments.programRef}
  `,
  loadAllWithTotal: gql`
    query Programs($filter: ProgramFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: programs(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...ProgramRefFragment
      }
      total: programsCount(filter: $filter)
    }
    ${ProgramFragments.programRef}
  `,
  /** For the device, whose programs also answer for their strategies. */
  loadAllWithTotalAndStrategy: gql`
    query Programs($filter: ProgramFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: programs(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...ProgramRefFragment
        strategies {
          ...StrategyRefFragment
          ${STRATEGY_PLACES}
        }
      }
      total: programsCount(filter: $filter)
    }
    ${PROGRAM_WITH_STRATEGIES}
    ${STRATEGY_PARTS_WITH_PLACES}
  `,
};

/**
 * Serves listening by id, through the base service, and by label, in `listenChangesByLabel`, which
 * leaves `$id` unset.
 */
export const PROGRAM_REF_SUBSCRIPTIONS = {
  listenChanges: gql`
    subscription UpdateProgram($id: Int, $label: String, $interval: Int) {
      data: updateProgram(id: $id, label: $label, interval: $interval) {
        ...LightProgramFragment
      }
    }
    ${ProgramFragments.lightProgram}
  `,
};
