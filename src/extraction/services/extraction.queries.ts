/*
 * Holds the GraphQL documents for listing, reading and saving extractions. They embed the
 * fragments as text while the module loads, so the fragments must be declared before them. The
 * list and the save ask for the same fields of a type, so a saved product comes back as complete
 * as a listed one.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';

/**
 * A document that spreads a fragment must also contain its definition, which is why the
 * department's fragment is appended to that of the type.
 */
export const ExtractionFragments = {
  type: gql`
    fragment ExtractionTypeFragment on ExtractionTypeVO {
      id
      category
      label
      name
      description
      docUrl
      comments
      version
      sheetNames
      isSpatial
      statusId
      recorderDepartment {
        ...LightDepartmentFragment
      }
    }
    ${ReferentialFragments.lightDepartment}
  `,
  column: gql`
    fragment ExtractionColumnFragment on ExtractionTableColumnVO {
      label
      name
      columnName
      type
      description
      rankOrder
    }
  `,
};

/**
 * The alias `data` is the name by which the service finds the list. The page parameters declare
 * variables in the head of the query, and the page arguments hand them to the field, so both are
 * needed together.
 */
export const ExtractionQueries = {
  types: gql`
    query ExtractionTypes {
      data: extractionTypes {
        ...ExtractionTypeFragment
      }
    }
    ${ExtractionFragments.type}
  `,
  rows: gql`
    query ExtractionRows(
      $type: ExtractionTypeVOInput
      $filter: ExtractionFilterVOInput
      ${PAGE_PARAMETERS}
    ) {
      extractionRows(type: $type, filter: $filter, ${PAGE_ARGUMENTS}) {
        columns {
          ...ExtractionColumnFragment
        }
        rows
        total
      }
    }
    ${ExtractionFragments.column}
  `,
  file: gql`
    query ExtractionFile($type: ExtractionTypeVOInput, $filter: ExtractionFilterVOInput) {
      extractionFile(type: $type, filter: $filter)
    }
  `,
};

export const ExtractionMutations = {
  save: gql`
    mutation SaveExtraction($type: ExtractionTypeVOInput, $filter: ExtractionFilterVOInput) {
      data: saveExtraction(type: $type, filter: $filter) {
        ...ExtractionTypeFragment
      }
    }
    ${ExtractionFragments.type}
  `,
};
