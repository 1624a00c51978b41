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

/** Plain fields: a fragment would name a type, and each program would be refused by a server that calls it otherwise. */
const REFERENCE = `
  id
  label
  name
  entityName
  __typename
`;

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
        ${REFERENCE}
      }
      __typename
    }
  `,
  program: gql`
    fragment ProgramFragment on ProgramVO {
      ${PROGRAM}
      gearClassification {
        ${REFERENCE}
      }
      taxonGroupType {
        ${REFERENCE}
      }
      locationClassifications {
        ${REFERENCE}
      }
      locations {
        ${REFERENCE}
      }
      __typename
    }
  `,
};
