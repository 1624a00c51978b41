import { Directive, inject, OnDestroy, OnInit } from '@angular/core';
import {
  BehaviorSubject,
  combineLatest,
  defer,
  distinctUntilChanged,
  EMPTY,
  filter,
  map,
  merge,
  Observable,
  ObservableInput,
  of,
  startWith,
  Subject,
  Subscription,
  switchMap,
  tap,
} from 'rxjs';
import {
  MatAutocompleteFieldAddOptions,
  MatAutocompleteFieldConfig,
} from '@core/form/autocomplete-field-config';
import { FormUpdateOptions } from '@core/form/child-form';
import { AppError, escapeHtml, isNil, isNilOrBlank, isNotNilOrBlank } from '@core/functions';
import { EntitySource, PlainObject, ReferentialRef } from '@core/model';
import { DataServiceOptions, EditorDataService } from '@core/services/data-service';
import { HistoryPageReference, UsageMode } from '@core/settings/local-settings';
import { PageHistoryOptions } from '@core/settings/page-history';
import { PmfmsForm } from '@data/measurement/pmfms-form';
import { RootDataEntity } from '@data/model/root-data-entity';
import { SynchronizationStatus } from '@data/model/synchronization-status';
import { askToDeleteUnanswered } from '@data/quality/ask-to-delete-unanswered';
import { Outbox } from '@data/services/outbox';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { Strategy } from '@referential/model/strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { RenewedPrograms } from '@referential/services/renewed-programs';
import { StrategyRefService } from '@referential/services/strategy-ref.service';
import {
  AppEntityEditor,
  AppEntityEditorOptions,
  MarkupDetails,
  UpdateViewOptions,
} from '@shared/editor/entity-editor';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { isSameValue } from '@shared/table/same-value';
import { FieldErrorList, FieldErrors } from './field-error-list';

/** What a list of records keeps of its filter. */
export interface ListFilter {
  program?: EntitySource<ReferentialRef> | null;
  location?: EntitySource<ReferentialRef> | null;
  synchronizationStatus?: SynchronizationStatus | null;
}

/**
 * Base of the pages of root records. What they show and ask depends on the record's program and strategy: a page gives
 * their labels, and hears of both, and of their later changes, in `setProgram` and `setStrategy`.
 */
@Directive()
export abstract class AppRootDataEditor<T extends RootDataEntity>
  extends AppEntityEditor<T>
  implements OnInit, OnDestroy
{
  readonly $programLabel = new BehaviorSubject<string | null | undefined>(undefined);
  readonly $program = new BehaviorSubject<Program | undefined>(undefined);
  readonly $strategyLabel = new BehaviorSubject<string | null | undefined>(undefined);
  readonly $strategy = new BehaviorSubject<Strategy | undefined>(undefined);

  /** The record whose recorder and department alone may write here. */
  ofOthers: RootDataEntity | null = null;

  protected readonly programRefService = inject(ProgramRefService);
  protected readonly strategyRefService = inject(StrategyRefService);

  private readonly outbox = inject(Outbox);
  private readonly renewedPrograms = inject(RenewedPrograms);
  private readonly programReloads = new Subject<void>();
  private readonly strategyReloads = new Subject<void>();
  private programChoices?: Subscription;
  private remoteProgramSubscription?: Subscription;
  private remoteStrategySubscription?: Subscription;
  private readonly fieldErrors = new FieldErrorList();
  /** What the page shows of a program or strategy that could not be loaded. */
  private failure: string | null = null;
  private readonly autocomplete = new MatAutocompleteFieldConfigHolder({
    getUserAttributes: (field, attributes) =>
      this.settings.getFieldDisplayAttributes(field, attributes),
  });

  protected constructor(
    dataType: new () => T,
    dataService: EditorDataService<T>,
    options?: AppEntityEditorOptions,
  ) {
    super(dataType, dataService, options);
  }

  get program(): Program | undefined {
    return this.$program.value;
  }
  /** Back online, the server gives the same program again: nothing has changed for the page. */
  set program(program: Program | undefined) {
    if (program && !isSameValue(program, this.program)) this.$program.next(program);
  }

  get strategy(): Strategy | undefined {
    return this.$strategy.value;
  }
  set strategy(strategy: Strategy | undefined) {
    if (strategy && strategy !== this.strategy) this.$strategy.next(strategy);
  }

  get autocompleteFields(): Record<string, MatAutocompleteFieldConfig> {
    return this.autocomplete.fields;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.watchProgram(), (program) => (this.program = program));
    this.follow(
      this.watchStrategy().pipe(filter((strategy) => strategy !== this.strategy)),
      (strategy) => this.$strategy.next(strategy),
    );
    this.follow(this.watchArrival(), () => void this.followToServer());
    this.follow(this.$program, (program) => {
      this.nameProgram();
      void this.tryTo(() => this.setProgram(program));
    });
    this.follow(this.$strategy, (strategy) => void this.tryTo(() => this.setStrategy(strategy)));
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    this.$programLabel.complete();
    this.$program.complete();
    this.$strategyLabel.complete();
    this.$strategy.complete();
  }

  override async load(id?: number, options?: DataServiceOptions): Promise<void> {
    await super.load(id, options);
    if (isNil(id) && !this.destroyed) this.startListenProgramChanges();
  }

  /** On a phone, one tap has chosen the vessel of a new record: the way back must not lose it unasked. */
  override async updateView(data: T | null, options?: UpdateViewOptions): Promise<void> {
    await super.updateView(data, options);
    this.nameProgram();
    const isVesselChosen = isNotNilOrBlank(this.route.snapshot.queryParams['vessel']);
    if (this.settings.mobile && data && isNil(data.id) && isVesselChosen) this.markAsDirty();
  }

  /** A validated record stays closed, whoever looks at it. The program of a saved one can't be changed. */
  override enable(options?: FormUpdateOptions): void {
    if (!this.data || this.data.validationDate) return;
    super.enable(options);
    if (!this.isNewData) this.form.controls['program']?.disable({ emitEvent: false });
  }

  /** Before a record is completed, what it shows as default is stored: nobody has asked for it by opening the page. */
  override async saveAndGetDataIfValid(): Promise<T | undefined> {
    await this.waitWhilePending();
    if (this.enabled && !this.data?.controlDate) {
      this.children.forEach((child) => {
        if (child instanceof PmfmsForm && child.showsDefaults) child.markAsDirty();
      });
    }
    return super.saveAndGetDataIfValid();
  }

  /** Lists the fields that the control of a record has found wrong. */
  override setError(error: unknown): void {
    const errors = (error as { details?: { errors?: FieldErrors } } | null)?.details?.errors;
    if (!errors) return super.setError(error);
    const list = this.fieldErrors.toMarkup(errors, this.options.i18nPrefix, this.program);
    super.setError({ ...(error as AppError), details: new MarkupDetails(list) });
  }

  registerAutocompleteField<E = unknown, F = unknown>(
    fieldName: string,
    options?: MatAutocompleteFieldAddOptions<E, F>,
  ): MatAutocompleteFieldConfig<E, F> {
    return this.autocomplete.add(fieldName, options);
  }

  /** Called at the start without a program, then with each one that is new or has changed. */
  protected setProgram(_program: Program | undefined): void | Promise<void> {
    // For subclasses.
  }

  /** What the page shows and asks stays unknown. */
  protected onProgramFailed(error: unknown): void {
    this.setError(error);
  }

  /** As `setProgram`. */
  protected setStrategy(_strategy: Strategy | undefined): void | Promise<void> {
    // For subclasses.
  }

  /** An option of the program. */
  protected isOn(name: keyof typeof ProgramProperties): boolean {
    return !!this.program?.getPropertyAsBoolean(ProgramProperties[name]);
  }

  /** A record of the device is edited as in the field, also at a desk. */
  protected override computeUsageMode(data: T): UsageMode {
    return data.synchronizationStatus === 'DIRTY' ? 'FIELD' : super.computeUsageMode(data);
  }

  /** In the field, a new record begins with what its list was last filtered by. Gives the rest of that filter. */
  protected takeListFilter<F extends ListFilter>(
    data: T,
    { PAGE_ID, FILTER_KEY }: { PAGE_ID: string; FILTER_KEY: string },
  ): Omit<F, 'program' | 'synchronizationStatus'> | undefined {
    const filter = this.settings.getPageSettings<F>(PAGE_ID, FILTER_KEY);
    const { program, synchronizationStatus } = filter ?? {};
    if (synchronizationStatus && synchronizationStatus !== 'SYNC') {
      data.synchronizationStatus = 'DIRTY';
    }
    if (isNotNilOrBlank(program?.label)) data.program = ReferentialRef.fromObject(program);
    return filter;
  }

  protected override async askDeleteConfirmation(event?: Event): Promise<boolean> {
    const { alertCtrl, data, translate } = this;
    const answer = await askToDeleteUnanswered([data!], alertCtrl, translate, event);
    return answer ?? super.askDeleteConfirmation(event);
  }

  protected canUserWrite(data: T): boolean {
    return !data.validationDate && this.programRefService.canUserWrite(this.decidingRecord(data));
  }

  /** Whoever may write this one may write the data. */
  protected decidingRecord(data: T): RootDataEntity | null {
    return data;
  }

  protected override updateViewState(data: T, options?: FormUpdateOptions): void {
    super.updateViewState(data, options);
    const record = this.decidingRecord(data);
    this.ofOthers = this.programRefService.canUserWrite(record) ? null : record;
  }

  /** The page has given the program its name. Another program can't be chosen. */
  protected override contentOf(record: T): PlainObject {
    return { ...super.contentOf(record), program: record.program?.id };
  }

  protected override addToPageHistory(
    page: HistoryPageReference,
    options?: PageHistoryOptions,
  ): Promise<void> {
    const subtitle = page.subtitle || escapeHtml(this.data?.program?.label);
    return super.addToPageHistory({ ...page, subtitle }, options);
  }

  /** A new record follows the program that is chosen in its form. */
  protected startListenProgramChanges(): void {
    this.programChoices?.unsubscribe();
    const control = this.form.controls['program'];
    if (!control) return;
    this.programChoices = this.registerSubscription(
      control.valueChanges
        .pipe(
          startWith(control.value),
          map((program: ReferentialRef | null) => program?.label),
          filter(isNotNilOrBlank),
        )
        .subscribe((label) => this.$programLabel.next(label)),
    );
  }

  /** For `setProgram`: the program is read again when the server has a newer one. */
  protected startListenProgramRemoteChanges(program: Program | undefined): void {
    if (isNil(program?.id)) return;
    this.remoteProgramSubscription?.unsubscribe();
    this.remoteProgramSubscription = this.registerSubscription(
      this.programRefService
        .listenChanges(program.id)
        .pipe(filter((change) => !!change?.updateDate?.isAfter(program.updateDate)))
        .subscribe({ next: () => void this.reloadProgram(), error: warnOfEnd }),
    );
  }

  /** The same for its strategies. */
  protected startListenStrategyRemoteChanges(program: Program | undefined): void {
    if (isNil(program?.id)) return;
    this.remoteStrategySubscription?.unsubscribe();
    this.remoteStrategySubscription = this.registerSubscription(
      this.strategyRefService
        .listenChangesByProgram(program.id)
        .pipe(filter((strategies) => strategies.length > 0))
        .subscribe({ next: () => void this.reloadStrategy(), error: warnOfEnd }),
    );
  }

  protected async reloadProgram(): Promise<void> {
    await this.programRefService.clearCache();
    this.programReloads.next();
  }

  /** The program goes with it: it holds its strategies. */
  protected async reloadStrategy(): Promise<void> {
    await this.strategyRefService.clearCache();
    await this.reloadProgram();
    this.strategyReloads.next();
  }

  /** A stored record has only the code of its program. */
  private nameProgram(): void {
    const control = this.form.controls['program'];
    const program: ReferentialRef | null | undefined = control?.value;
    if (!program || program.name || program.label !== this.program?.label) return;
    const { name } = this.program!;
    control.setValue(ReferentialRef.fromObject({ ...program, name }), { emitEvent: false });
  }

  /** Emits when the server has the record that was made here. */
  private watchArrival(): Observable<number> {
    const { __typename } = new this.dataType();
    return this.onUpdateView.pipe(
      map(({ id }) => id),
      distinctUntilChanged(),
      switchMap((id) => (isNil(id) || id >= 0 ? EMPTY : this.outbox.watchArrival(__typename!, id))),
    );
  }

  /** What lies below the record is found only by its new number. */
  private async followToServer(): Promise<void> {
    const { data, pagePath } = this;
    // Sent from this page, it is closed meanwhile, and shown by who has sent it. What was typed is saved under the new number.
    if (!data || this.disabled || this.dirty) return;
    await this.showLatest(data);
    if (this.data === data) return;
    await this.settings.removePageHistory(pagePath);
    this.startListenRemoteChanges();
  }

  private watchProgram(): Observable<Program> {
    const label$ = this.$programLabel.pipe(filter(isNotNilOrBlank), distinctUntilChanged());
    const reloadedLabel$ = this.programReloads.pipe(
      map(() => this.$programLabel.value),
      filter(isNotNilOrBlank),
    );
    return merge(label$, reloadedLabel$).pipe(
      switchMap((label) =>
        this.orError(
          () => this.programRefService.watchByLabel(label),
          (error) => this.onProgramFailed(error),
        ),
      ),
    );
  }

  /** Labels of strategies are unique in one program only. */
  private watchStrategy(): Observable<Strategy | undefined> {
    const programId$ = combineLatest([this.$program, this.$programLabel]).pipe(
      // Until the program just chosen is there, the former one says nothing.
      map(([program, label]) =>
        isNilOrBlank(label) || program?.label === label ? program?.id : undefined,
      ),
      distinctUntilChanged(),
    );
    const label$ = this.$strategyLabel.pipe(distinctUntilChanged());
    const reload$ = merge(this.strategyReloads, this.renewedPrograms).pipe(startWith(undefined));
    return combineLatest([programId$, label$, reload$]).pipe(
      switchMap(([programId, label]) =>
        isNil(programId) || isNilOrBlank(label)
          ? of(undefined)
          : this.orError(() => this.strategyRefService.loadByLabel(label, { programId })),
      ),
    );
  }

  /** Shows a failure until the next success, and tries again once a server answers. */
  private orError<R>(
    read: () => ObservableInput<R>,
    onError = (error: unknown) => this.setError(error),
  ): Observable<R> {
    return defer(read).pipe(
      tap(() => this.forgetFailure()),
      this.connection.retryWhenReadable((error) => {
        onError(error);
        this.failure = this.error;
      }),
    );
  }

  private forgetFailure(): void {
    if (!this.failure || this.error !== this.failure) return;
    this.error = null;
    this.markForCheck();
  }

  private async tryTo(follow: () => void | Promise<void>): Promise<void> {
    try {
      await follow();
    } catch (error) {
      this.setError(error);
    }
  }
}

function warnOfEnd(error: unknown): void {
  console.warn('[root-data-editor] Stopped listening to changes of the program', error);
}
