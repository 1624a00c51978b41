import { gql } from '@core/graphql/gql';

const PROGRAM = `
  id
  label
  name
  description
  comments
  updateDate
  creationDate
  statusId
  properties
`;

/** Only `program` spreads another fragment, that of light reference records. */
export const ProgramFragments = {
  lightProgram: gql`
    fragment LightProgramFragment on ProgramVO {
      ${PROGRAM}
      __typename
    }
  `,
  programRef: gql`
    fragment ProgramRefFragment on ProgramVO {
      ${PROGRAM}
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
      ${PROGRAM}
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
