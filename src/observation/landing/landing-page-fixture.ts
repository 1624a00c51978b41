/*
 * Builds the Angular providers that let a landing page run in a test without a server. The options
 * become one program, two strategies and a settings object, which the stub services at the end of
 * the list answer from memory. The landing and the visit are put together anew at each load, so a
 * test can change its own record after the page has opened and the next load will show it. The
 * listeners for changed data return NEVER, so these stubs push nothing to an open page.
 */
import { EnvironmentProviders, Provider } from '@angular/core';
import { ActivatedRoute, Params, provideRouter } from '@angular/router';
import { provideIonicAngular } from '@ionic/angular/provide';
import { provideTranslateService } from '@ngx-translate/core';
import { NEVER, of } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { EntitySource } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { PlatformService } from '@core/platform/platform.service';
import { DataServiceOptions } from '@core/services/data-service';
import { UsageMode } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { UserEventService } from '@core/social/user-event.service';
import { Outbox } from '@data/services/outbox';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Pmfm } from '@referential/model/pmfm';
import { Program, ProgramSource } from '@referential/model/program';
import { Strategy } from '@referential/model/strategy';
import { PersonService } from '@referential/services/person.service';
import { PmfmService } from '@referential/services/pmfm.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { StrategyRefService } from '@referential/services/strategy-ref.service';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { Landing } from '@trip/model/landing';
import { ObservedLocation } from '@trip/model/observed-location';
import { Trip } from '@trip/model/trip';
import { LandingService } from '@trip/services/landing.service';
import { ObservedLocationService } from '@trip/services/observed-location.service';
import { TripService } from '@trip/services/trip.service';

export const PROGRAM = { id: 1, label: 'VISITS' };
/**
 * The visit each load starts from. Its place and start are what a new landing below it is expected
 * to take over: location 14 and 06:00 on 4 May.
 */
const VISIT = {
  id: 12,
  program: PROGRAM,
  location: { id: 14, label: 'FRDRZ', name: 'Douarnenez' },
  startDateTime: '2026-05-04T06:00:00.000Z',
  observers: [{ id: 2, lastName: 'Le Bris' }],
};
/**
 * Departure and return differ in place and date, so a test can tell which end of the trip a
 * landing was given: location 15 and 3 May belong to the return.
 */
const TRIP = {
  id: 5,
  program: PROGRAM,
  vesselSnapshot: { id: 9, exteriorMarking: 'GV 9' },
  departureLocation: { id: 14, label: 'FRDRZ' },
  returnLocation: { id: 15, label: 'FRGVC' },
  departureDateTime: '2026-05-01T06:00:00.000Z',
  returnDateTime: '2026-05-03T18:00:00.000Z',
};
/** Measured on every landing and sample. */
export const LENGTH = 101;
/**
 * Route parameters are strings, hence '12' for the visit whose id is the number 12.
 */
export const BELOW_VISIT = { observedLocationId: '12' };

export interface LandingPageOptions {
  /**
   * Plain data of a stored landing. Its presence also makes the route ask for id '7' instead of
   * 'new'.
   */
  record?: object;
  params?: Params;
  queryParams?: Params;
  properties?: ProgramSource['properties'];
  usageMode?: UsageMode;
  /**
   * Fields laid over those of the default visit; what is not named here keeps its default.
   */
  visit?: object;
  /** What the server says of the visit, when the page finds an older state in the cache. */
  latestVisit?: object;
  online?: boolean;
  mobile?: boolean;
  save?: (landing: Landing) => Promise<Landing>;
  /** In place of what the service of programs answers otherwise. */
  programs?: Partial<ProgramRefService>;
  pmfms?: Pick<PmfmService, 'load'>;
}

/**
 * Exported so that a test can wrap it, for example to let the first call fail and the next ones
 * succeed.
 */
export const loadPmfm = async (id: number) => Pmfm.fromObject({ id, type: 'integer' } as never);

/** What the pages of landings need in their tests: a visit, a trip, and a program with two strategies. */
export function provideLandingPage(
  options: LandingPageOptions = {},
): (EnvironmentProviders | Provider)[] {
  const { record, params = BELOW_VISIT, queryParams = {}, properties = {} } = options;
  // Defaults are read from left to right, so latestVisit can fall back on the visit just before
  // it. A test that names neither, or only the visit, gets the same state from cache and server.
  const { visit = {}, latestVisit = visit } = options;
  const { usageMode = 'DESK', online = true, mobile = false, save, programs } = options;
  const { pmfms = { load: loadPmfm } } = options;
  // One id serves the three route parameters landingId, controlId and samplingId, so pages that
  // read different ones can share these providers.
  const id = record ? '7' : 'new';
  // The labels get ids 1 and 2. 'A12' begins with 'A1', so a test that asks for one of them also
  // shows whether labels are compared whole or by their beginning.
  const strategies = ['A1', 'A12'].map((label, index) => ({
    id: index + 1,
    label,
    programId: 1,
    denormalizedPmfms: [pmfmAt('SAMPLE', LENGTH)],
  }));
  // The strategies are nested in the program as well, because without network the form takes its
  // suggestions from there and not from the referential service.
  const program = Program.fromObject({ ...PROGRAM, properties, strategies } as never);
  const settings = {
    usageMode,
    mobile,
    isUsageMode: (mode: UsageMode) => mode === usageMode,
    // Without an argument this tells about the mode of the options; with one it tells about that
    // mode instead.
    isOnFieldMode: (mode?: UsageMode) => (mode ?? usageMode) === 'FIELD',
    getFieldDisplayAttributes: (_: string, attributes?: string[]) => attributes ?? ['label'],
    getPageSettings: () => undefined,
    addToPageHistory: async () => undefined,
    onChange: NEVER,
  };
  const landings = {
    // A clone for each load keeps the page from changing the test's record through shared nested
    // objects. The record is read at the time of the call, so what a test has assigned to it since
    // then is included.
    load: async () => Landing.fromObject(structuredClone(record) as EntitySource<Landing>),
    save,
    listenChanges: () => NEVER,
    watchAllByObservedLocation: () => of({ data: [] }),
  };
  return [
    provideIonicAngular(),
    provideRouter([]),
    provideTranslateService(),
    {
      provide: ActivatedRoute,
      useValue: {
        snapshot: {
          params: { ...params, landingId: id, controlId: id, samplingId: id },
          queryParams,
        },
        queryParams: of(queryParams),
      },
    },
    { provide: LandingService, useValue: landings },
    {
      provide: ObservedLocationService,
      useValue: {
        load: async (_: number, { fetchPolicy }: DataServiceOptions = {}) => {
          // Only an explicit 'cache-first' gets the older state. Any other policy, or no options
          // at all, counts as asking the server.
          const state = fetchPolicy === 'cache-first' ? visit : latestVisit;
          return ObservedLocation.fromObject({ ...VISIT, ...state } as never);
        },
      },
    },
    {
      provide: TripService,
      useValue: { load: async () => Trip.fromObject(TRIP as never) },
    },
    {
      provide: VesselSnapshotService,
      useValue: { load: async (id: number) => ({ id }), suggest: async () => [] },
    },
    {
      provide: PmfmService,
      useValue: pmfms,
    },
    { provide: LocalSettingsService, useValue: settings },
    { provide: ENVIRONMENT, useValue: { production: true } },
    { provide: PlatformService, useValue: { mobile } },
    { provide: UserEventService, useValue: {} },
    {
      provide: Outbox,
      useValue: { watch: () => of([]), watchArrival: () => NEVER, onConflict: NEVER },
    },
    { provide: AccountService, useValue: { onLogin: NEVER, isSupervisor: () => false } },
    {
      provide: NetworkService,
      useValue: { online, offline: !online, onNetworkStatusChanges: of('wifi') },
    },
    {
      provide: ProgramRefService,
      useValue: {
        // The defaults stand before the spread of the caller's programs, so a method given there
        // replaces the one of the same name and the others remain.
        watchByLabel: () => of(program),
        loadByLabel: async () => program,
        listenChanges: () => NEVER,
        canUserWrite: () => true,
        suggest: async () => [],
        // Answers for whatever acquisition level is asked, so landing and samples both get LENGTH.
        loadProgramPmfms: async (_: string, { acquisitionLevel }: { acquisitionLevel: string }) => [
          pmfmAt(acquisitionLevel, LENGTH),
        ],
        ...programs,
      },
    },
    {
      provide: StrategyRefService,
      useValue: {
        listenChangesByProgram: () => NEVER,
        // Compares the whole label: 'A1' finds the first strategy, while 'A' finds none and passes
        // undefined on.
        loadByLabel: async (label: string) =>
          Strategy.fromObject(strategies.find((strategy) => strategy.label === label) as never),
      },
    },
    ...[ReferentialRefService, PersonService].map((provide) => ({
      provide,
      useValue: { suggest: async () => [] },
    })),
  ];
}

function pmfmAt(acquisitionLevel: string, id: number): DenormalizedPmfmStrategy {
  return DenormalizedPmfmStrategy.fromObject({ id, type: 'integer', acquisitionLevel } as never);
}
