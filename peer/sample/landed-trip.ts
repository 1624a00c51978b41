/*
 * Builds one trip with its sale, plus the observed location and the landing it belongs to, and
 * stores these three records. Gears, groups, products, packets and samples are numbered first and
 * then nested in the trip, since later ones refer to the ids of earlier ones. The figures of the
 * sale follow from the landed products and the packet, so a changed weight or count there calls
 * for new figures in the sale.
 */
import { PmfmIds, SaleTypeIds } from '../../src/core/model/model-constants';
import { flattenTrees, numberChildren } from '../children';
import type { Doc, Store } from '../store';
import { fill, idOf, SAMPLE_DATE, valueOf } from './fill';

const VESSEL = { id: 20 };
const DEPARTURE = '2026-06-10T03:00:00.000Z';
const RETURN = '2026-06-11T15:00:00.000Z';

/** What a trip cost: quantity, value, and for baits the number in their list. Somebody has removed the second bait. */
const COSTS: [pmfm: string, value: number | string, rankOrder?: number][] = [
  ['TOTAL_COST', 900],
  ['FUEL_TYPE', 'GO'],
  // After a discount, the three don't fit.
  ['FUEL_VOLUME', 333],
  ['FUEL_UNIT_PRICE', 1.45],
  ['FUEL_COST', 480],
  ['ENGINE_OIL_VOLUME', 5],
  ['ENGINE_OIL_COST', 42.5],
  ['ICE_COUNT', 12],
  ['ICE_COST', 60],
  ['BAIT_TYPE', 'PIL', 1],
  ['BAIT_WEIGHT', 40, 1],
  ['BAIT_COST', 36, 1],
  ['BAIT_TYPE', 'SQC', 3],
  ['BAIT_COUNT', 2, 3],
];

/** A trip that was recorded in the port, with all that makes landed catches hard to keep together. */
export function fillLandedTrip(store: Store): void {
  // The ids are read from the returned list, so the code below goes on with the result and not
  // with the literals it passed.
  const number = (kind: string, children: object[]) =>
    numberChildren(store, kind, children, SAMPLE_DATE);
  // The default stands before the spread, so a product that sets weightCalculated itself, as three
  // of the sold ones do, keeps its own value.
  const numberProducts = (products: object[]) =>
    number(
      'Product',
      products.map((product) => ({ weightCalculated: false, ...product })),
    );
  const reference = (kind: string, label: string) => ({ id: idOf(store, kind, label) });
  // Measurement values are keyed by the id of the pmfm and held as text, even where the value is
  // itself the id of a qualitative value.
  const sorted = (size: string) => ({
    [PmfmIds.SIZE_CATEGORY]: String(valueOf(store, 'SIZE_CATEGORY', size)),
    [PmfmIds.PACKAGING]: String(valueOf(store, 'PACKAGING', 'BOX')),
  });
  const [sole, hake, monk] = ['SOL', 'HKE', 'MNZ'].map((label) => reference('TaxonGroup', label));
  const common = {
    entityName: undefined,
    program: reference('Program', 'LANDED'),
    recorderDepartment: { id: 2 },
    recorderPerson: { id: 3 },
    observers: [{ id: 3 }],
  };
  const location = reference('Location', 'FRGVC');
  // These ids are taken before anything is stored, because the landing names the trip and yet is
  // stored before it.
  const observedLocationId = store.nextId('ObservedLocation');
  const landingId = store.nextId('Landing');
  const tripId = store.nextId('Trip');

  const gears = number('PhysicalGear', [
    { gear: reference('Gear', 'OTB'), rankOrder: 1, measurementValues: {} },
    { gear: reference('Gear', 'GTR'), rankOrder: 2, measurementValues: {} },
  ]);
  // Groups and gears are matched by position, so both lists must keep the same order. Index 0 is
  // falsy, which gives the first group the soaking time of 6.5 and the second no measurement.
  const groups = number(
    'OperationGroup',
    ['OTB_DEF', 'GTR_DEF'].map((metier, index) => ({
      tripId,
      rankOrderOnPeriod: index + 1,
      metier: reference('Metier', metier),
      physicalGearId: gears[index].id,
      recorderDepartment: { id: 2 },
      measurements: index
        ? []
        : number('Measurement', [
            { pmfmId: idOf(store, 'Pmfm', 'SOAKING_TIME'), numericalValue: 6.5, rankOrder: 1 },
          ]),
      gearMeasurements: [],
      fishingAreas: [],
    })),
  );
  const [{ id: operationId }] = groups;
  // Two of one species and size, of which the first was weighed alone.
  const products = numberProducts([
    { rankOrder: 1, taxonGroup: sole, weight: 40, measurementValues: sorted('20') },
    {
      rankOrder: 2,
      taxonGroup: sole,
      weight: 12,
      individualCount: 32,
      measurementValues: sorted('20'),
    },
    { rankOrder: 3, taxonGroup: hake, weight: 3000, individualCount: 3, measurementValues: {} },
  ]);
  // The two sampled weights average 10, which times the number of 10 gives the weight of 100. The
  // ratios in a sampled column add up to 50 + 40 = 90.
  const packets = number('Packet', [
    {
      rankOrder: 1,
      number: 10,
      weight: 100,
      sampledWeights: [10.2, 9.8, null, null, null, null],
      // A tenth was of no commercial species.
      composition: number('PacketComposition', [
        { rankOrder: 1, taxonGroup: hake, ratios: [50, 50, null, null, null, null] },
        { rankOrder: 2, taxonGroup: monk, ratios: [40, 40, null, null, null, null] },
      ]),
    },
  ]);
  const samples = flattenTrees(
    store,
    'Sample',
    [1, 2].map((rankOrder) => ({
      label: `SAMPLE#${rankOrder}`,
      rankOrder,
      sampleDate: RETURN,
      taxonGroup: sole,
      measurementValues: { [PmfmIds.LENGTH_TOTAL_CM]: String(30 + rankOrder) },
    })),
    SAMPLE_DATE,
  );
  // Ties items to the first group by way of shallow copies; the numbered originals stay without an
  // operationId.
  const ofGroup = <T extends object>(items: T[]) => items.map((item) => ({ ...item, operationId }));

  const auction = { id: SaleTypeIds.AUCTION };
  const other = { id: SaleTypeIds.OTHER };
  const { SALE_ESTIMATED_RATIO, SALE_RANK_ORDER, AVERAGE_PRICE_WEI, TOTAL_PRICE } = PmfmIds;
  // The first sole line sells 10 of the 40 landed, hence the ratio of 25. The second sells 31 of
  // the 32 individuals that weigh 12 together: 31 / 32 gives 96.88 percent, and 31 * 12 / 32 gives
  // the weight of 11.63.
  const soldSole = { operationId, taxonGroup: sole };
  // Four of the ten in the packet are sold, which is 40 of its weight of 100. Hake at 50 percent
  // makes 20 and monk at 40 percent makes 16. Their prices share out 100 by weight: 20 / 36 gives
  // 55.56 and 16 / 36 gives 44.44.
  const ofPacket = { operationId, batchId: packets[0].id, rankOrder: 1, subgroupCount: 4 };
  const sale = {
    program: common.program,
    vesselSnapshot: VESSEL,
    startDateTime: RETURN,
    saleType: auction,
    measurements: [],
    products: numberProducts([
      {
        ...soldSole,
        rankOrder: 1,
        saleType: auction,
        weight: 10,
        measurementValues: {
          ...sorted('20'),
          [SALE_ESTIMATED_RATIO]: '25',
          [AVERAGE_PRICE_WEI]: '0.75',
        },
      },
      {
        ...soldSole,
        rankOrder: 2,
        saleType: other,
        individualCount: 31,
        weight: 11.63,
        weightCalculated: true,
        // Given away.
        measurementValues: {
          ...sorted('20'),
          [SALE_ESTIMATED_RATIO]: '96.88',
          [TOTAL_PRICE]: '0',
        },
      },
      ...[hake, monk].map((taxonGroup, index) => ({
        ...ofPacket,
        taxonGroup,
        saleType: auction,
        weight: [20, 16][index],
        weightCalculated: true,
        measurementValues: { [SALE_RANK_ORDER]: '1', [TOTAL_PRICE]: ['55.56', '44.44'][index] },
      })),
      // Cod was landed by nobody.
      {
        operationId,
        rankOrder: 9,
        taxonGroup: reference('TaxonGroup', 'COD'),
        saleType: other,
        weight: 5,
        measurementValues: { [TOTAL_PRICE]: '12.5' },
      },
    ]),
  };

  fill(store, 'ObservedLocation', [
    {
      ...common,
      id: observedLocationId,
      location,
      startDateTime: RETURN,
      measurementValues: {},
    },
  ]);
  fill(store, 'Landing', [
    {
      ...common,
      id: landingId,
      observedLocationId,
      tripId,
      vesselSnapshot: VESSEL,
      location,
      dateTime: RETURN,
      rankOrder: 1,
      rankOrderOnVessel: 1,
      measurementValues: {},
      samples: [],
    },
  ]);
  // Both groups are stored, but catches and samples go into the first alone, so the second shows a
  // group with nothing in it.
  fill(store, 'Trip', [
    {
      ...common,
      id: tripId,
      observedLocationId,
      vesselSnapshot: VESSEL,
      departureDateTime: DEPARTURE,
      returnDateTime: RETURN,
      departureLocation: location,
      returnLocation: location,
      metiers: groups.map(({ metier }) => metier),
      gears,
      measurements: number('Measurement', COSTS.map(measurementOf(store))),
      fishingArea: {
        ...number('FishingArea', [{}])[0],
        distanceToCoastGradient: reference('DistanceToCoastGradient', '3-12'),
        location: { id: store.find('Location', ({ levelId }) => levelId === 4)!.id },
      },
      operationGroups: groups.map((group, index) => ({
        ...group,
        products: index ? [] : ofGroup(products),
        packets: index ? [] : ofGroup(packets),
        samples: index ? [] : ofGroup(samples),
      })),
      sale: soldWith(number('Sale', [sale])[0]),
    },
  ]);
}

/**
 * The lines are numbered while the sale is being built, before it has an id of its own. Once it
 * has one, this writes it on copies of the lines.
 */
function soldWith(sale: Doc): Doc {
  const products = (sale['products'] as Doc[]).map((line) => ({ ...line, saleId: sale.id }));
  return { ...sale, products };
}

/**
 * Binds the store and returns the mapper for COSTS. The type of the value picks the field: 333
 * becomes a numericalValue, while 'GO' is looked up among the values of FUEL_TYPE and becomes a
 * qualitativeValue with an id. A row without a rank order gets 1.
 */
function measurementOf(store: Store) {
  return ([pmfm, value, rankOrder = 1]: (typeof COSTS)[number]) => ({
    pmfmId: idOf(store, 'Pmfm', pmfm),
    rankOrder,
    entityName: 'VesselUseMeasurement',
    ...(typeof value === 'number'
      ? { numericalValue: value }
      : { qualitativeValue: { id: valueOf(store, pmfm, value) } }),
  });
}
