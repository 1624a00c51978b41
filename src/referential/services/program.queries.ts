import { gql } from '@core/graphql/gql';
import { ProgramFragments } from '@referential/model/program-fragments';
import { ReferentialFragments } from '@referential/model/referential-fragments';

export const ProgramQueries = {
  load: gql`
    query Program($id: Int, $label: String) {
      data: program(id: $id, label: $label) {
        ...ProgramFragment
      }
    }
    ${ProgramFragments.program}
    ${ReferentialFragments.referential}
  `,
  loadAll: gql`
    query Programs(
      $filter: ProgramFilterVOInput!
      $offset: Int
      $size: Int
      $sortBy: String
      $sortDirection: String
    ) {
      data: programs(
        filter: $filter
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
      ) {
        ...LightProgramFragment
      }
    }
    ${ProgramFragments.lightProgram}
  `,
  loadAllWithTotal: gql`
    query ProgramsWithTotal(
      $filter: ProgramFilterVOInput!
      $offset: Int
      $size: Int
      $sortBy: String
      $sortDirection: String
    ) {
      data: programs(
        filter: $filter
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
      ) {
        ...LightProgramFragment
      }
      total: programsCount(filter: $filter)
    }
    ${ProgramFragments.lightProgram}
  `,
};

export const ProgramMutations = {
  save: gql`
    mutation SaveProgram($data: ProgramVOInput!) {
      data: saveProgram(program: $data) {
        ...ProgramFragment
      }
    }
    ${ProgramFragments.program}
    ${ReferentialFragments.referential}
  `,
  deleteAll: gql`
    mutation DeletePrograms($ids: [Int]) {
      deleteReferentials(entityName: "Program", ids: $ids)
    }
  `,
};
