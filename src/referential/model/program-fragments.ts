import { gql } from '@core/graphql/gql';

/** Only `program` spreads another fragment, that of light reference records. */
export const ProgramFragments = {
  lightProgram: gql`
    fragment LightProgramFragment on ProgramVO {
      id
      label
      name
      description
      comments
      updateDate
      creationDate
      statusId
      properties
      __typename
    }
  `,
  programRef: gql`
    fragment ProgramRefFragment on ProgramVO {
      id
      label
      name
      description
      comments
      updateDate
      creationDate
      statusId
      properties
      taxonGroupType {
        id
        label
        name
        entityName
        __typename
      }
      __typename
    }
  `,
  program: gql`
    fragment ProgramFragment on ProgramVO {
      id
      label
      name
      description
      comments
      updateDate
      creationDate
      statusId
      properties
      gearClassification {
        ...ReferentialFragment
      }
      taxonGroupType {
        ...ReferentialFragment
      }
      locationClassifications {
        ...ReferentialFragment
      }
      locations {
        ...ReferentialFragment
      }
      __typename
    }
  `,
};
