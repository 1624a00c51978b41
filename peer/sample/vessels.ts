/*
 * Stores thirty vessels from a text table, each with one set of features and one registration that
 * both start in 2015. Afterwards fillHistory reads two of them back and writes them again, one
 * with earlier periods and one without registrations. The order matters, as the history is made
 * from the records stored first. The program, ports and metiers are looked up by label, so they
 * must already be in the store, and each port needs a parent location to serve as its place of
 * registration.
 */
import type { Vessel } from '../operations/vessels';
import type { Store } from '../store';
import { SAMPLE_DATE, fill, idOf, lines } from './fill';

/** Name, marking, port, length, power, metiers, and the status of those that are not enabled. */
const VESSELS = `
  An Avel Mor       | GV 642871 | FRGVC | 22.5 | 442 | OTT_CRU, OTB_DEF
  Bag Ruz           | GV 711204 | FRGVC | 24.0 | 516 | OTB_DEF
  Kenavo Deiz       | GV 584320 | FRLOC | 15.9 | 220 | OTT_CRU
  Ster Vraz         | GV 925117 | FRSGR | 23.2 | 478 | OTB_DEF, OTB_MCD
  Penn Sardin       | DZ 318842 | FRDRZ | 16.6 | 259 | PS_SPF
  Perle d'Iroise    | BR 753029 | FRBES | 11.9 | 147 | GTR_DEF, FPO_CRU
  Vent d'Ouest      | BR 820561 | FRBES | 9.8  | 110 | LHP_DEF, LLS_DEF | 2
  Goéland Bleu      | CC 284715 | FRCOC | 20.4 | 400 | OTB_DEF
  Marée Haute       | CC 731190 | FRCOC | 12.0 | 162 | GNS_DEF, GTR_DEF
  Belle Étoile      | LO 686472 | FRLRT | 16.0 | 235 | OTT_CRU
  Écume             | LO 912035 | FRLRT | 11.5 | 130 | FPO_CRU, GTR_DEF
  Roc'h Glas        | MX 534810 | FRROS | 14.9 | 199 | FPO_CRU
  Fleur de Sel      | MX 604733 | FRROS | 17.8 | 313 | GNS_CRU
  L'Estran          | SM 478256 | FRSML | 12.0 | 184 | DRB_MOL, OTB_CEP
  Côte d'Émeraude   | SM 893014 | FRSML | 24.5 | 589 | OTB_DEF
  La Godaille       | CH 617305 | FRCER | 15.9 | 257 | DRB_MOL, OTB_DEF
  Petit Mousse      | CH 902648 | FRGFR | 9.9  | 118 | FPO_MOL
  Nordet            | BL 752901 | FRBOL | 24.9 | 662 | OTB_DEF, SDN_DEF
  Grand Large       | BL 863427 | FRBOL | 22.8 | 441 | SDN_DEF
  Reine des Flots   | DP 549183 | FRDPE | 15.8 | 242 | DRB_MOL
  Sainte Marine     | FC 317604 | FRFEC | 11.9 | 147 | GTR_DEF
  Courlis           | LS 661270 | FRLSO | 14.8 | 221 | OTB_CEP, OTB_DEF
  Mer Calme         | LR 924518 | FRLRH | 11.3 | 125 | GNS_DEF
  Itsas Argia       | BA 725846 | FRSJL | 23.8 | 367 | GNS_DEF, LLS_DEF
  Hegoa             | BA 811392 | FRSJL | 19.5 | 312 | PS_SPF
  Pride of Penwith  | PZ 1082   | GBNYL | 21.0 | 370 | TBB_DEF
  Silver Gannet     | PZ 624    | GBNYL | 12.5 | 165 | GNS_DEF
  Saint Ciarán      | S 417     | IECTB | 23.4 | 485 | OTB_DEF
  Nuestra Señora    | VI 5 2904 | ESVGO | 29.7 | 548 | OTB_DEF
  Noordster         | Z 318     | BEZEE | 37.8 | 883 | TBB_DEF          | 0
`;

/**
 * The sample trips refer to vessels by row number, such as 24 for Itsas Argia, so new vessels
 * belong at the end of the table.
 */
export function fillVessels(store: Store): void {
  const program = { id: idOf(store, 'Program', 'SEA-OBS') };
  const vessels = lines(VESSELS, 'name', 'marking', 'port', 'length', 'power', 'metiers', 'status');
  fill(
    store,
    'Vessel',
    vessels.map(({ name, marking, port, length, power, metiers, status }, index) => {
      // The features and the registration repeat this id, so it has to agree with the id that the
      // record itself gets in the store. They also use it as their own id, which is free to do so
      // because each has one per vessel.
      const vesselId = index + 1;
      const basePortLocation = { id: idOf(store, 'Location', port) };
      // Keeps the digits of the marking and pads them to nine: "GV 642871" gives 000642871, and
      // "VI 5 2904" gives 000052904. The first two letters of the port go in front, so the codes
      // of the former are FR000642871 and FRA000642871.
      const code = marking.replace(/\D/g, '').padStart(9, '0');
      // A vessel without a status gets 1. The ?? catches only a missing value; an empty text would
      // pass it and become 0.
      return {
        entityName: undefined,
        program,
        vesselType: { id: 1 },
        recorderDepartment: { id: 1 },
        recorderPerson: { id: 1 },
        statusId: Number(status ?? 1),
        metierIds: metiers.split(', ').map((label) => idOf(store, 'Metier', label)),
        features: [
          {
            id: vesselId,
            vesselId,
            name,
            exteriorMarking: marking,
            startDate: '2015-01-01T00:00:00.000Z',
            lengthOverAll: Number(length),
            administrativePower: Number(power),
            basePortLocation,
            creationDate: SAMPLE_DATE,
            updateDate: SAMPLE_DATE,
          },
        ],
        registrations: [
          {
            id: vesselId,
            vesselId,
            registrationCode: port.slice(0, 2) + code,
            intRegistrationCode: `${port.slice(0, 2)}A${code}`,
            startDate: '2015-01-01T00:00:00.000Z',
            registrationLocation: { id: store.get('Location', basePortLocation.id)!['parentId'] },
          },
        ],
      };
    }),
  );
  // Last, because it looks up vessels that were stored just above.
  fillHistory(store);
}

/** One vessel was renamed, then lengthened, and has moved to another register; another one was never registered. */
function fillHistory(store: Store): void {
  // Compares the first features only. Once the history is written, "Ster Vraz" has its former name
  // there and is no longer found by the present one, so this can't run twice on the same store.
  const find = (name: string) =>
    store.find<Vessel>('Vessel', ({ features }) => features[0].name === name)!;
  const renamed = find('Ster Vraz');
  const [features] = renamed.features;
  const [registration] = renamed.registrations;
  // The values before the renaming and lengthening; what isn't listed, such as the port, is taken
  // over unchanged.
  const former = { name: 'Men Du', lengthOverAll: 21.6, administrativePower: 397 };
  // The periods run from oldest to newest without overlap, each ending a second before the next
  // starts. Men Du at 21.6 metres lasts until April 2018, Ster Vraz at 21.6 until August 2021, and
  // Ster Vraz at 23.2 has no end. In the middle period the name is set again after the spread of
  // former, which would otherwise bring back the old one. The added ids start at 101, clear of the
  // thirty from the table.
  store.put('Vessel', {
    ...renamed,
    features: [
      { ...features, ...former, id: 101, endDate: '2018-04-30T23:59:59.000Z' },
      {
        ...features,
        ...former,
        id: 102,
        name: features.name,
        startDate: '2018-05-01T00:00:00.000Z',
        endDate: '2021-08-31T23:59:59.000Z',
      },
      { ...features, startDate: '2021-09-01T00:00:00.000Z' },
    ],
    registrations: [
      {
        ...registration,
        id: 103,
        registrationCode: 'FR000318204',
        endDate: '2018-04-30T23:59:59.000Z',
      },
      { ...registration, startDate: '2018-05-01T00:00:00.000Z' },
    ],
  });
  // The rest of the record stays as it was; only the list of registrations is emptied.
  store.put('Vessel', { ...find('Petit Mousse'), registrations: [] });
}
