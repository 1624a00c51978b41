import { gql } from '@core/graphql/gql';
import { ReferentialFragments } from '@referential/model/referential-fragments';

const { referential, department, lightDepartment, location, metier, lightPerson, taxonName } =
  ReferentialFragments;

/** What trips, observed locations and landings have in common. A fragment with it also adds `RootRecordParts`. */
export const ROOT_RECORD = `
  id
  program {
    id
    label
  }
  creationDate
  updateDate
  controlDate
  validationDate
  qualificationDate
  comments
  recorderDepartment {
    ...LightDepartmentFragment
  }
  recorderPerson {
    ...LightPersonFragment
  }
  observers {
    ...LightPersonFragment
  }
`;
export const RootRecordParts = gql`
  ${location}
  ${lightDepartment}
  ${lightPerson}
`;

/** What is read of all kinds of collected data. A fragment comes with those that it spreads, unless said otherwise. */
export const DataCommonFragments = {
  referential,
  department,
  lightDepartment,
  location,
  metier,
  lightPerson,
  position: gql`
    fragment PositionFragment on VesselPositionVO {
      id
      dateTime
      latitude
      longitude
      updateDate
      qualityFlagId
      recorderDepartment {
        id
        label
        name
        __typename
      }
      __typename
    }
  `,
  measurement: gql`
    fragment MeasurementFragment on MeasurementVO {
      id
      pmfmId
      alphanumericalValue
      numericalValue
      rankOrder
      qualitativeValue {
        id
        label
        name
        entityName
        __typename
      }
      digitCount
      qualityFlagId
      creationDate
      updateDate
      recorderDepartment {
        id
        label
        name
        __typename
      }
      entityName
      __typename
    }
  `,
  packetComposition: gql`
    fragment PacketCompositionFragment on PacketCompositionVO {
      id
      rankOrder
      taxonGroup {
        id
        label
        name
        entityName
        __typename
      }
      ratios
      __typename
    }
  `,
};

export const DataFragments = {
  sample: gql`
    fragment SampleFragment on SampleVO {
      id
      label
      rankOrder
      parentId
      sampleDate
      individualCount
      size
      sizeUnit
      comments
      updateDate
      creationDate
      matrix {
        ...ReferentialFragment
      }
      taxonGroup {
        ...ReferentialFragment
      }
      taxonName {
        ...TaxonNameFragment
      }
      measurementValues
      qualityFlagId
      operationId
      __typename
    }
    ${referential}
    ${taxonName}
  `,
  batch: gql`
    fragment BatchFragment on BatchVO {
      id
      label
      rankOrder
      parentId
      exhaustiveInventory
      samplingRatio
      samplingRatioText
      individualCount
      comments
      updateDate
      taxonGroup {
        ...ReferentialFragment
      }
      taxonName {
        ...TaxonNameFragment
      }
      measurementValues
      qualityFlagId
      __typename
    }
    ${referential}
    ${taxonName}
  `,
  packet: gql`
    fragment PacketFragment on PacketVO {
      id
      rankOrder
      comments
      updateDate
      qualityFlagId
      number
      weight
      sampledWeights
      composition {
        ...PacketCompositionFragment
      }
      operationId
      __typename
    }
    ${DataCommonFragments.packetComposition}
  `,
  product: gql`
    fragment ProductFragment on ProductVO {
      id
      label
      rankOrder
      individualCount
      subgroupCount
      weight
      weightCalculated
      comments
      updateDate
      taxonGroup {
        ...ReferentialFragment
      }
      saleType {
        ...ReferentialFragment
      }
      measurementValues
      qualityFlagId
      operationId
      saleId
      landingId
      batchId
      __typename
    }
    ${referential}
  `,
  fishingArea: gql`
    fragment FishingAreaFragment on FishingAreaVO {
      id
      qualityFlagId
      location {
        ...LocationFragment
      }
      distanceToCoastGradient {
        ...ReferentialFragment
      }
      depthGradient {
        ...ReferentialFragment
      }
      nearbySpecificArea {
        ...ReferentialFragment
      }
      operationId
      __typename
    }
    ${location}
    ${referential}
  `,
};

/** A document that uses it also adds the fragments of reference records and light departments. */
export const PhysicalGearFragments = {
  physicalGear: gql`
    fragment PhysicalGearFragment on PhysicalGearVO {
      id
      rankOrder
      updateDate
      creationDate
      comments
      gear {
        ...ReferentialFragment
      }
      recorderDepartment {
        ...LightDepartmentFragment
      }
      measurementValues
    }
  `,
};

export const OperationGroupFragments = {
  operationGroup: gql`
    fragment OperationGroupFragment on OperationGroupVO {
      id
      rankOrderOnPeriod
      physicalGearId
      tripId
      comments
      hasCatch
      updateDate
      metier {
        ...MetierFragment
      }
      physicalGear {
        ...PhysicalGearFragment
      }
      recorderDepartment {
        ...LightDepartmentFragment
      }
      measurements {
        ...MeasurementFragment
      }
      gearMeasurements {
        ...MeasurementFragment
      }
      packets {
        ...PacketFragment
      }
      products {
        ...ProductFragment
      }
      samples {
        ...SampleFragment
      }
      fishingAreas {
        ...FishingAreaFragment
      }
    }
    ${lightDepartment}
    ${metier}
    ${PhysicalGearFragments.physicalGear}
    ${DataCommonFragments.measurement}
    ${DataFragments.packet}
    ${DataFragments.product}
    ${DataFragments.sample}
    ${DataFragments.fishingArea}
  `,
};

const SALE = `
  id
  startDateTime
  creationDate
  updateDate
  comments
  saleType {
    ...ReferentialFragment
  }
  saleLocation {
    ...LocationFragment
  }
`;

export const SaleFragments = {
  lightSale: gql`
    fragment LightSaleFragment on SaleVO {
      ${SALE}
    }
    ${referential}
    ${location}
  `,
  sale: gql`
    fragment SaleFragment on SaleVO {
      ${SALE}
      measurements {
        ...MeasurementFragment
      }
      products {
        ...ProductFragment
      }
    }
    ${referential}
    ${location}
    ${DataCommonFragments.measurement}
    ${DataFragments.product}
  `,
};
