/*
 * Names the fields that queries request for each kind of reference data. Some fragments spread
 * others by name, so a document must also add what those spread in turn: `PmfmFragment` needs
 * `ReferentialFragment` and `ParameterFragment`, and the latter needs `FullReferentialFragment`.
 * `LightPmfmFragment` spreads none, as it takes plain identifiers in place of nested objects. It
 * also returns `parameterId` a second time under the alias `levelId`, so its records can be
 * filtered by level like other referentials, the parameter acting as the level.
 */
import { gql } from '@core/graphql/gql';

/**
 * Plain text, not a fragment: it is pasted into both taxon name fragments, so neither has to
 * spread the other and each can be added to a document by itself. A field added here is requested
 * by both. `taxonGroupIds` stays outside, as only the full fragment asks for it.
 */
const TAXON_NAME = `
  id
  label
  name
  statusId
  levelId
  referenceTaxonId
  entityName
  isReferent
`;

/** Each fragment comes without those that it spreads: a document adds them all. */
export const ReferentialFragments = {
  referential: gql`
    fragment ReferentialFragment on ReferentialVO {
      id
      label
      name
      rankOrder
      statusId
      entityName
      __typename
    }
  `,
  fullReferential: gql`
    fragment FullReferentialFragment on ReferentialVO {
      id
      label
      name
      description
      comments
      updateDate
      creationDate
      statusId
      validityStatusId
      levelId
      rankOrder
      entityName
      __typename
    }
  `,
  department: gql`
    fragment DepartmentFragment on DepartmentVO {
      id
      label
      name
      logo
      __typename
    }
  `,
  lightDepartment: gql`
    fragment LightDepartmentFragment on DepartmentVO {
      id
      label
      name
      logo
      __typename
    }
  `,
  lightPerson: gql`
    fragment LightPersonFragment on PersonVO {
      id
      firstName
      lastName
      avatar
      department {
        id
        label
        name
        __typename
      }
      __typename
    }
  `,
  location: gql`
    fragment LocationFragment on LocationVO {
      id
      label
      name
      entityName
      __typename
    }
  `,
  taxonName: gql`
    fragment TaxonNameFragment on TaxonNameVO {
      ${TAXON_NAME}
      __typename
    }
  `,
  fullTaxonName: gql`
    fragment FullTaxonNameFragment on TaxonNameVO {
      ${TAXON_NAME}
      taxonGroupIds
      __typename
    }
  `,
  metier: gql`
    fragment MetierFragment on MetierVO {
      id
      label
      name
      entityName
      taxonGroup {
        id
        label
        name
        entityName
        __typename
      }
      gear {
        id
        label
        name
        entityName
        __typename
      }
      __typename
    }
  `,
  lightPmfm: gql`
    fragment LightPmfmFragment on PmfmVO {
      id
      label
      name
      type
      minValue
      maxValue
      unitLabel
      defaultValue
      maximumNumberDecimals
      unitId
      parameterId
      matrixId
      fractionId
      methodId
      levelId: parameterId
      entityName
      __typename
    }
  `,
  pmfm: gql`
    fragment PmfmFragment on PmfmVO {
      id
      label
      name
      statusId
      updateDate
      creationDate
      entityName
      type
      minValue
      maxValue
      defaultValue
      maximumNumberDecimals
      signifFiguresNumber
      parameter {
        ...ParameterFragment
      }
      matrix {
        ...ReferentialFragment
      }
      fraction {
        ...ReferentialFragment
      }
      method {
        ...ReferentialFragment
      }
      unit {
        ...ReferentialFragment
      }
      __typename
    }
  `,
  parameter: gql`
    fragment ParameterFragment on ParameterVO {
      id
      label
      name
      type
      statusId
      creationDate
      updateDate
      entityName
      qualitativeValues {
        ...FullReferentialFragment
      }
      __typename
    }
  `,
};
