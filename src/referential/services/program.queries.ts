/*
 * Holds the GraphQL texts with which programs are read, saved and deleted; `ProgramService` hands
 * both objects to its base class.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ProgramFragments } from '@referential/model/program-fragments';

/**
 * A single program comes with the full fragment, lists with the light one. `loadAllWithTotal`
 * counts by the same `$filter` but without the page arguments, so the total covers all matches.
 */
export const ProgramQueries = {
  load: gql`
    query Program($id: Int, $label: String) {
      data: program(id: $id, label: $label) {
        ...ProgramFragment
      }
    }
    ${ProgramFragments.program}
  `,
  loadAll: gql`
    query Programs($filter: ProgramFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: programs(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightProgramFragment
      }
    }
    ${ProgramFragments.lightProgram}
  `,
  loadAllWithTotal: gql`
    query ProgramsWithTotal($filter: ProgramFilterVOInput!, ${PAGE_PARAMETERS}) {
      data: programs(filter: $filter, ${PAGE_ARGUMENTS}) {
        ...LightProgramFragment
      }
      total: programsCount(filter: $filter)
    }
    ${ProgramFragments.lightProgram}
  `,
};

/**
 * Saving answers with the full fragment again, while deletion goes through a mutation for
 * referentials in general, which needs the entity name.
 */
export const ProgramMutations = {
  save: gql`
    mutation SaveProgram($data: ProgramVOInput!) {
      data: saveProgram(program: $data) {
        ...ProgramFragment
      }
    }
    ${ProgramFragments.program}
  `,
  deleteAll: gql`
    mutation DeletePrograms($ids: [Int]) {
      deleteReferentials(entityName: "Program", ids: $ids)
    }
  `,
};
