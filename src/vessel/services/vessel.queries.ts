/*
 * Defines the GraphQL documents for reading, saving and deleting vessels and for reading their
 * history. The fragments build on each other: those of the two periods go into the vessel's
 * fragment and also into the history queries, so a period has the same fields whichever way it is
 * loaded. A field added to a period's fragment is therefore asked for in all these places.
 */
import { gql } from '@core/graphql/gql';
import { PAGE_ARGUMENTS, PAGE_PARAMETERS } from '@core/graphql/page-parameters';
import { ReferentialFragments } from '@referential/model/referential-fragments';

/**
 * Each document brings the referential fragments that it spreads, because GraphQL rejects a spread
 * without a definition.
 */
export const VesselFragments = {
  features: gql`
    fragment VesselFeaturesFragment on VesselFeaturesVO {
      id
      startDate
      endDate
      name
      exteriorMarking
      administrativePower
      lengthOverAll
      grossTonnageGt
      grossTonnageGrt
      creationDate
      updateDate
      comments
      qualityFlagId
      basePortLocation {
        ...LocationFragment
      }
      recorderDepartment {
        ...LightDepartmentFragment
      }
      recorderPerson {
        ...LightPersonFragment
      }
    }
    ${ReferentialFragments.location}
    ${ReferentialFragments.lightDepartment}
    ${ReferentialFragments.lightPerson}
  `,
  registration: gql`
    fragment RegistrationFragment on VesselRegistrationVO {
      id
      startDate
      endDate
      registrationCode
      intRegistrationCode
      registrationLocation {
        ...LocationFragment
      }
    }
    ${ReferentialFragments.location}
  `,
};

/**
 * The department and person fragments spread here are not listed at the end: they come in with
 * VesselFragments.features. Taking them out there would break this fragment too.
 */
const VesselFragment = gql`
  fragment VesselFragment on VesselVO {
    id
    comments
    statusId
    creationDate
    controlDate
    validationDate
    qualificationDate
    qualificationComments
    updateDate
    program {
      id
      label
    }
    vesselType {
      ...ReferentialFragment
    }
    features {
      ...VesselFeaturesFragment
    }
    registration {
      ...RegistrationFragment
    }
    recorderDepartment {
      ...LightDepartmentFragment
    }
    recorderPerson {
      ...LightPersonFragment
    }
  }
  ${ReferentialFragments.referential}
  ${VesselFragments.features}
  ${VesselFragments.registration}
`;

/**
 * The alias data gives one vessel and a list the same key in the answer. The query with the total
 * passes one filter to both the list and the count, so that they agree; loadAll spares the server
 * the count.
 */
export const VesselQueries = {
  load: gql`
    query Vessel($id: Int!) {
      data: vessel(vesselId: $id) {
        ...VesselFragment
      }
    }
    ${VesselFragment}
  `,
  loadAllWithTotal: gql`
    query Vessels(${PAGE_PARAMETERS}, $filter: VesselFilterVOInput) {
      data: vessels(${PAGE_ARGUMENTS}, filter: $filter) {
        ...VesselFragment
      }
      total: vesselsCount(filter: $filter)
    }
    ${VesselFragment}
  `,
  loadAll: gql`
    query Vessels(${PAGE_PARAMETERS}, $filter: VesselFilterVOInput) {
      data: vessels(${PAGE_ARGUMENTS}, filter: $filter) {
        ...VesselFragment
      }
    }
    ${VesselFragment}
  `,
};

/**
 * Saving returns whole vessels, so ids and update dates given by the server come back at once.
 * Deleting selects no fields of its result.
 */
export const VesselMutations = {
  saveAll: gql`
    mutation SaveVessels($data: [VesselVOInput]!) {
      data: saveVessels(vessels: $data) {
        ...VesselFragment
      }
    }
    ${VesselFragment}
  `,
  deleteAll: gql`
    mutation DeleteVessels($ids: [Int]!) {
      deleteVessels(ids: $ids)
    }
  `,
};

/**
 * There is no alias here: the answer keeps the name of the field, and the history services look it
 * up by that name. Renaming one means changing the other.
 */
export const VesselHistoryQueries = {
  features: gql`
    query VesselFeaturesHistory($vesselId: Int!, ${PAGE_PARAMETERS}) {
      vesselFeaturesHistory(vesselId: $vesselId, ${PAGE_ARGUMENTS}) {
        ...VesselFeaturesFragment
      }
    }
    ${VesselFragments.features}
  `,
  registrations: gql`
    query VesselRegistrationHistory($vesselId: Int!, ${PAGE_PARAMETERS}) {
      vesselRegistrationHistory(vesselId: $vesselId, ${PAGE_ARGUMENTS}) {
        ...RegistrationFragment
      }
    }
    ${VesselFragments.registration}
  `,
};
