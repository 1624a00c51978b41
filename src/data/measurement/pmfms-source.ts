import { DestroyRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  BehaviorSubject,
  catchError,
  debounce,
  defer,
  EMPTY,
  filter,
  firstValueFrom,
  from,
  Observable,
  of,
  Subject,
  switchMap,
  tap,
} from 'rxjs';
import { AppError, isNil, isNotNil } from '@core/functions';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { RenewedPrograms } from '@referential/services/renewed-programs';

type PmfmList = DenormalizedPmfmStrategy[];

/** Changes a list before it is used; the PMFMs are copies that it may change. */
export type MapPmfms = (pmfms: PmfmList) => PmfmList | Promise<PmfmList>;

/** Where something is measured. */
export interface PmfmsQuery {
  programLabel?: string | null;
  strategyLabel?: string | null;
  acquisitionLevel?: string | null;
  gearId?: number | null;
  taxonGroupId?: number | null;
  /** Nothing has to be filled in. */
  forceOptional?: boolean;
  /** Nothing is measured before there is a strategy. */
  requiredStrategy?: boolean;
  /** Nothing is measured before there is a gear. */
  requiredGear?: boolean;
}

interface PmfmsSourceOptions {
  mapPmfms?: MapPmfms | null;
  /** The user has begun to type. */
  isInUse?: () => boolean;
}

/**
 * Knows what a form or table measures. It keeps its list until another one is asked for, or the page finds that the
 * program which it has just shown was an old one: a change on the server never redraws fields under the user's hands.
 */
export class PmfmsSource {
  /** Undefined before anything is known, null while loading or after a failure. An equal list is the same object. */
  readonly $pmfms = new BehaviorSubject<PmfmList | null | undefined>(undefined);
  /** What `set` has asked for. */
  query: Readonly<PmfmsQuery> = {};
  /** Why the last list could not be loaded. */
  error?: AppError;
  /** The present list is a newer one of the same query. */
  isRenewed = false;

  private readonly programs = inject(ProgramRefService);
  private readonly requests = new Subject<Observable<PmfmList>>();
  private isGiven = false;
  private last?: PmfmList;
  private lastText?: string;
  /** The present list before it was mapped. */
  private unmapped?: PmfmList;

  constructor(private readonly options: PmfmsSourceOptions = {}) {
    this.requests
      .pipe(
        // What is set in one turn makes one load.
        debounce(() => Promise.resolve()),
        switchMap((list) => list.pipe(catchError((error) => this.fail(error)))),
      )
      .subscribe((list) => this.publish(list));
    // What the device lacks, the server may have.
    inject(ConnectionSequence)
      .onReadable.pipe(takeUntilDestroyed())
      .subscribe(() => this.retry());
    inject(RenewedPrograms)
      .pipe(
        takeUntilDestroyed(),
        filter((label) => label === this.query.programLabel && !options.isInUse?.()),
      )
      .subscribe(() => this.renew());
    inject(DestroyRef).onDestroy(() => {
      this.requests.complete();
      this.$pmfms.complete();
    });
  }

  get pmfms(): PmfmList | null | undefined {
    return this.$pmfms.value;
  }

  get loading(): boolean {
    return this.$pmfms.value === null && !this.error;
  }

  /** A missing program, level, gear or commercial species keeps the former one. */
  set(change: PmfmsQuery): void {
    const query = { ...this.query, ...change };
    for (const name of ['programLabel', 'acquisitionLevel', 'gearId', 'taxonGroupId'] as const) {
      if (isNil(query[name])) query[name] = this.query[name] as never;
    }
    const names = Object.keys(query) as (keyof PmfmsQuery)[];
    if (names.every((name) => (query[name] ?? undefined) === (this.query[name] ?? undefined))) {
      return;
    }
    this.query = query;
    this.reload();
  }

  /** Uses this list, or the first one of the stream, whatever the program measures. */
  give(list: PmfmList | Observable<PmfmList | null | undefined> | null | undefined): void {
    if (isNil(list)) return;
    const given = list instanceof Observable ? list : of(list);
    // What is asked for is the same: the program has changed.
    const isRenewed = this.isGiven;
    this.isGiven = true;
    this.request(
      defer(() => firstValueFrom(given.pipe(filter(isNotNil)))),
      isRenewed,
    );
  }

  /** Asks the program again, as a page does that is loaded again. */
  reload(): void {
    const list = this.ask();
    if (!list) return;
    this.isGiven = false;
    this.request(list);
  }

  /** Only after a failure: a list that is there stays. */
  retry(): void {
    if (this.error) this.reload();
  }

  /** To be called when something has changed on which `mapPmfms` depends. */
  remap(): void {
    // A list that is on its way will be mapped when it arrives.
    if (this.pmfms && this.unmapped) this.requests.next(from(this.map(this.unmapped)));
  }

  /** Resolves with the list as soon as there is one, and with nothing after a failure. */
  async ready(): Promise<PmfmList | undefined> {
    const list = await firstValueFrom(
      this.$pmfms.pipe(filter((pmfms) => isNotNil(pmfms) || !!this.error)),
      { defaultValue: undefined },
    );
    return list ?? undefined;
  }

  /** For what was stored before another gear was chosen. */
  async loadOfAnyGear(): Promise<PmfmList> {
    const { isGiven, query } = this;
    const list = isGiven || isNil(query.gearId) ? undefined : this.ask({ ...query, gearId: null });
    return list ? firstValueFrom(list) : (this.unmapped ?? []);
  }

  /** The fields stay until the new list is there. */
  private renew(): void {
    const list = this.pmfms && !this.isGiven ? this.ask() : undefined;
    if (list) this.requests.next(this.mapped(list.pipe(catchError(() => EMPTY)), true));
  }

  /** What the program measures; nothing while something that decides it is missing. */
  private ask(query = this.query): Observable<PmfmList> | undefined {
    const { programLabel, acquisitionLevel, strategyLabel, gearId, taxonGroupId } = query;
    const { requiredStrategy, requiredGear } = query;
    if (!programLabel || !acquisitionLevel) return undefined;
    if ((requiredStrategy && !strategyLabel) || (requiredGear && isNil(gearId))) return undefined;
    return defer(() =>
      this.programs.loadProgramPmfms(programLabel, {
        acquisitionLevel,
        strategyLabel: strategyLabel ?? undefined,
        gearId: gearId ?? undefined,
        taxonGroupId: taxonGroupId ?? undefined,
      }),
    ).pipe(switchMap(async (pmfms) => (pmfms ?? []).map((pmfm) => this.toOwn(pmfm))));
  }

  private request(list: Observable<PmfmList>, isRenewed?: boolean): void {
    this.error = undefined;
    if (this.$pmfms.value !== null) this.$pmfms.next(null);
    this.requests.next(this.mapped(list, isRenewed));
  }

  private mapped(list: Observable<PmfmList>, isRenewed = false): Observable<PmfmList> {
    return list.pipe(
      tap((pmfms) => Object.assign(this, { unmapped: pmfms, isRenewed })),
      switchMap((pmfms) => from(this.map(pmfms))),
    );
  }

  private async map(pmfms: PmfmList): Promise<PmfmList> {
    const { mapPmfms } = this.options;
    return mapPmfms ? mapPmfms(pmfms.map((pmfm) => pmfm.clone())) : pmfms;
  }

  private toOwn(pmfm: DenormalizedPmfmStrategy): DenormalizedPmfmStrategy {
    const own = pmfm.clone();
    if (this.query.forceOptional) own.required = false;
    return own;
  }

  /** Who maps a list may keep more than its result: columns that look the same may stand for other weights. */
  private publish(list: PmfmList): void {
    const text = JSON.stringify([this.unmapped, list]);
    if (text !== this.lastText) this.last = list;
    this.lastText = text;
    this.$pmfms.next(this.last);
  }

  private fail(error: AppError): Observable<never> {
    console.error(`[pmfms-source] ${error?.message ?? error}`, error);
    this.error = error ?? { code: 0, message: 'ERROR.LOAD_DATA_ERROR' };
    this.$pmfms.next(null);
    return new Observable<never>((subscriber) => subscriber.complete());
  }
}
