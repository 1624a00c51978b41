/*
 * Holds the GraphQL documents that AggregationService sends for products: reading, saving and
 * deleting them, and asking for the columns, cells and values of their strata. The queries and the
 * save that return products share one fragment, so a field added there reaches all of them. Those
 * for the map and its chart take the type, the filter and the stratum as variables.
 */
import { gql } from '@core/graphql/gql';
import { ReferentialFragments } from '@referential/model/referential-fragments';
import { ExtractionFragments } from './extraction.queries';

/**
 * Leaves out documentation, which load and save ask for themselves, so the products of a list come
 * without it. The fragments for person and department must be embedded below, or their names would
 * be unknown in the query.
 */
const typeFragment = gql`
  fragment AggregationTypeFragment on AggregationTypeVO {
    id
    category
    label
    name
    version
    sheetNames
    description
    docUrl
    creationDate
    updateDate
    comments
    filter
    isSpatial
    statusId
    processingFrequencyId
    stratum {
      id
      updateDate
      isDefault
      sheetName
      spatialColumnName
      timeColumnName
      aggColumnName
      aggFunction
      techColumnName
    }
    recorderPerson {
      ...LightPersonFragment
    }
    recorderDepartment {
      ...LightDepartmentFragment
    }
  }
  ${ReferentialFragments.lightPerson}
  ${ReferentialFragments.lightDepartment}
`;

/**
 * In loadAll, the alias data is the field name that watchAll gives as arrayFieldName; the two must
 * change together. The cells of geoJson come without a selection of fields, as one whole value.
 */
export const AggregationQueries = {
  load: gql`
    query AggregationType($id: Int!) {
      aggregationType(id: $id) {
        ...AggregationTypeFragment
        documentation
      }
    }
    ${typeFragment}
  `,
  loadAll: gql`
    query AggregationTypes($filter: AggregationTypeFilterVOInput) {
      data: aggregationTypes(filter: $filter) {
        ...AggregationTypeFragment
      }
    }
    ${typeFragment}
  `,
  columns: gql`
    query AggregationColumns($type: AggregationTypeVOInput, $sheet: String) {
      aggregationColumns(type: $type, sheet: $sheet) {
        ...ExtractionColumnFragment
        values
      }
    }
    ${ExtractionFragments.column}
  `,
  geoJson: gql`
    query AggregationGeoJson(
      $type: AggregationTypeVOInput
      $filter: ExtractionFilterVOInput
      $strata: AggregationStrataVOInput
      $offset: Int
      $size: Int
      $sortBy: String
      $sortDirection: String
    ) {
      aggregationGeoJson(
        type: $type
        filter: $filter
        strata: $strata
        offset: $offset
        size: $size
        sortBy: $sortBy
        sortDirection: $sortDirection
      )
    }
  `,
  tech: gql`
    query AggregationTech(
      $type: AggregationTypeVOInput
      $filter: ExtractionFilterVOInput
      $strata: AggregationStrataVOInput
      $sortBy: String
      $sortDirection: String
    ) {
      aggregationTech(
        type: $type
        filter: $filter
        strata: $strata
        sortBy: $sortBy
        sortDirection: $sortDirection
      ) {
        data
      }
    }
  `,
  techMinMax: gql`
    query AggregationTechMinMax(
      $type: AggregationTypeVOInput
      $filter: ExtractionFilterVOInput
      $strata: AggregationStrataVOInput
    ) {
      aggregationTechMinMax(type: $type, filter: $filter, strata: $strata) {
        min
        max
      }
    }
  `,
};

/**
 * The answer of save has the same fields as that of load, so it can take the place of the loaded
 * product. The delete takes a list, though the service sends one identifier per call.
 */
export const AggregationMutations = {
  save: gql`
    mutation SaveAggregation($type: AggregationTypeVOInput, $filter: ExtractionFilterVOInput) {
      data: saveAggregation(type: $type, filter: $filter) {
        ...AggregationTypeFragment
        documentation
      }
    }
    ${typeFragment}
  `,
  delete: gql`
    mutation DeleteAggregations($ids: [Int]) {
      deleteAggregations(ids: $ids)
    }
  `,
};
