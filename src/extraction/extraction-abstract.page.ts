import {
  computed,
  DestroyRef,
  Directive,
  inject,
  OnInit,
  signal,
  Signal,
  ViewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Params, Router } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { merge, Observable, retry, Subject, tap, timer } from 'rxjs';
import { getFromModal } from '@app/open-modal';
import { AccountService } from '@core/account/account.service';
import { escapeHtml, isNotNilOrBlank, messageOf, propertyComparator } from '@core/functions';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { PlatformService } from '@core/platform/platform.service';
import { prepareFilter, readCriteria } from './criteria/criteria';
import { ExtractionCriteriaForm } from './criteria/extraction-criteria.form';
import { ExtractionUtils } from './criteria/extraction-utils';
import { Criterion, ExtractionFilter } from './model/extraction-filter';
import {
  ExtractionQuestion,
  hasSameCriteria,
  isSameSheet,
  nextQuestion,
} from './model/extraction-question';
import { ExtractionType } from './model/extraction-type';
import { ExtractionTitles } from './services/extraction-titles.service';
import { ExtractionService } from './services/extraction.service';

const ADDRESS_DELAY = 500;
const NEXT_ATTEMPT_MS = 10_000;

/** An answer together with its question, so that nothing stands beside data that it doesn't belong to. */
export interface Answered<T extends ExtractionType, A> {
  question: ExtractionQuestion<T>;
  answer: A;
}

/**
 * Base of the pages that show extracted data. What the user chooses becomes a question to the server, and the page shows
 * the answer to the last one. Its template holds the criteria form as `#criteriaForm`, outside of any condition.
 */
@Directive()
export abstract class ExtractionAbstractPage<T extends ExtractionType, A> implements OnInit {
  protected readonly accounts = inject(AccountService);
  protected readonly platform = inject(PlatformService);
  protected readonly service = inject(ExtractionService);
  protected readonly titles = inject(ExtractionTitles);
  protected readonly translate = inject(TranslateService);
  protected readonly modalCtrl = inject(ModalController);
  protected readonly route = inject(ActivatedRoute);
  protected readonly router = inject(Router);
  protected readonly destroyRef = inject(DestroyRef);
  private readonly connection = inject(ConnectionSequence);

  @ViewChild('criteriaForm', { static: true }) criteriaForm!: ExtractionCriteriaForm;

  /** Those that the user can choose, by name. Nothing before the list has come. */
  readonly types = signal<T[] | undefined>(undefined);
  /** What was asked last: the choices that menus and tabs show. */
  readonly question = signal<ExtractionQuestion<T> | undefined>(undefined);
  /** What is on screen. Titles, columns, legends and files follow this, not the choices. */
  readonly shown = signal<Answered<T, A> | undefined>(undefined);
  readonly loading = signal(true);
  /** Translation key or text. */
  readonly error = signal<string | null>(null);
  readonly filterOpen = signal(false);

  readonly type: Signal<T | undefined> = computed(() => this.question()?.type);
  readonly sheetName = computed(() => this.question()?.sheetName);
  readonly canEdit = computed(() => this.canUserWrite(this.type()));

  /** Reads the list of types again if it has failed. */
  protected readonly attempts = new Subject<void>();
  private asking = Promise.resolve(false);
  private addressTimer?: ReturnType<typeof setTimeout>;

  protected abstract watchTypes(): Observable<T[]>;
  protected abstract answer(question: ExtractionQuestion<T>): Promise<A>;

  constructor() {
    this.destroyRef.onDestroy(() => clearTimeout(this.addressTimer));
  }

  ngOnInit(): void {
    this.criteriaForm.enable();
    this.followTypes();
  }

  /** False while the criteria are others than those of the data on screen. */
  get isFilterApplied(): boolean {
    const question = this.shown()?.question;
    return (
      !!question &&
      !this.criteriaForm.invalid &&
      hasSameCriteria(question.filter, this.getFilterValue())
    );
  }

  /**
   * Asks the server for what the user now wants to see; what isn't changed stays as it was asked last. Gives false when a
   * criterion is incomplete or the answer failed. When another question follows meanwhile, that one's answer counts.
   */
  async ask(change: Partial<ExtractionQuestion<T>> = {}): Promise<boolean> {
    const previous = this.question();
    const type = change.type ?? previous?.type;
    if (!type) return false;
    if (!this.checkCriteria()) return false;
    const question = nextQuestion(previous, { filter: this.getFilterValue(), ...change, type });
    if (!isSameSheet(question, this.shown()?.question)) this.shown.set(undefined);
    this.question.set(question);
    this.criteriaForm.sheetName = question.sheetName;
    // The first question comes from the address, unless that has led nowhere or somebody was faster.
    if (previous || this.error() || !this.types()) this.updateLocationParams();
    this.asking = this.load(question);
    return this.asking;
  }

  /** Also reads the list of types again when that had failed. */
  refresh(): Promise<boolean> {
    this.attempts.next();
    return this.ask();
  }

  /** One that is not offered to the user is not asked for. */
  async setType(
    wanted: Pick<T, 'category' | 'label'>,
    change: Partial<ExtractionQuestion<T>> = {},
  ): Promise<boolean> {
    const type = this.types()?.find((other) => ExtractionType.equals(other, wanted));
    if (!type) {
      this.fail({ message: 'ERROR.DATA_NO_FOUND' });
      return false;
    }
    return this.showType(type, change);
  }

  /** The file has all sheets. */
  async downloadAsFile(): Promise<void> {
    if (!(await this.applyFilter())) return;
    const { type, filter } = this.shown()!.question;
    await this.run(async () => {
      const url = await this.service.downloadFile(type, { criteria: filter.criteria });
      if (url) this.platform.download(url);
    });
  }

  async openHelpModal(): Promise<void> {
    const type = this.type();
    if (!type) return;
    const { name, description, docUrl } = type;
    const heading = this.translate.instant('EXTRACTION.HELP.MODAL.DESCRIPTION');
    const markdownContent = isNotNilOrBlank(description) && `# ${heading}\n\n${description}\n`;
    await getFromModal(
      this.modalCtrl,
      () => import('@shared/modals/help.modal').then((m) => m.AppHelpModal),
      {
        componentProps: { title: escapeHtml(name), markdownContent, docUrl },
        cssClass: 'modal-large',
      },
    );
  }

  /** For the server: the criteria of all sheets, and the sheet whose rows are wanted. */
  getFilterValue(): ExtractionFilter {
    const criteria = this.criteriaForm.getValueAsCriteriaArray();
    return prepareFilter({ sheetName: this.sheetName(), criteria });
  }

  /** Products only, as the rights of their department say. */
  canUserWrite(type: ExtractionType | undefined): boolean {
    if (type?.category !== 'PRODUCT') return false;
    const { accounts } = this;
    return (
      accounts.isAdmin() ||
      (accounts.isSupervisor() && accounts.canUserWriteDataForDepartment(type.recorderDepartment))
    );
  }

  /** Name what was asked last, here or on the other page. */
  protected getQueryParams(): Params {
    const criteria = this.getAddressCriteria();
    return ExtractionUtils.asQueryParams(this.type(), { sheetName: this.sheetName(), criteria });
  }

  protected getAddressCriteria(): Criterion[] {
    return this.criteriaForm.getValueAsCriteriaArray();
  }

  /** Takes over the criteria of the address; gives what else it asks for. */
  protected useAddress(
    criteria: Criterion[],
    _type?: T,
    sheetName?: string,
  ): Partial<ExtractionQuestion<T>> {
    this.criteriaForm.setCriteria(criteria);
    return { sheetName };
  }

  /** Another type begins without criteria. */
  protected showType(type: T, change: Partial<ExtractionQuestion<T>> = {}): Promise<boolean> {
    this.criteriaForm.type = type;
    return this.ask({ ...change, type });
  }

  /** Shows what a started criterion lacks. */
  protected checkCriteria(): boolean {
    if (!this.criteriaForm.invalid) return true;
    this.filterOpen.set(true);
    this.criteriaForm.markAsTouched();
    return false;
  }

  /** Applies criteria that wait for it, so that files and products hold what is on screen. */
  protected applyFilter(): Promise<boolean> {
    return this.isFilterApplied ? this.asking : this.ask();
  }

  /** Runs an action on what is shown. Its failure is told beside the data, which stays. */
  protected async run(action: () => Promise<unknown>): Promise<void> {
    this.loading.set(true);
    this.error.set(null);
    try {
      await action();
    } catch (error) {
      this.fail(error);
    } finally {
      this.loading.set(false);
    }
  }

  /** Shows what the address names, else the first type. */
  protected async start(types: T[]): Promise<void> {
    const { category, label, sheet, q } = this.route.snapshot.queryParams;
    const wanted = category && label ? { category, label } : types[0];
    this.loading.set(false);
    if (!wanted) return;
    const type = types.find((other) => ExtractionType.equals(other, wanted));
    this.criteriaForm.type = type;
    const criteria = readCriteria(q ?? '', sheet ?? type?.sheetNames?.[0] ?? '');
    await this.setType(wanted, this.useAddress(criteria, type, sheet));
  }

  /** A list that has failed is read again by itself, and at once when the user asks for it. */
  private followTypes(): void {
    const { onReadable } = this.connection;
    this.watchTypes()
      .pipe(
        tap({ error: (error) => this.onMissingTypes(error) }),
        retry({ delay: () => merge(timer(NEXT_ATTEMPT_MS), onReadable, this.attempts) }),
        takeUntilDestroyed(this.destroyRef),
      )
      .subscribe((types) => this.onTypes(types));
  }

  /** Also without the list: the user may have chosen from another one. */
  private get hasBegun(): boolean {
    return !!(this.types() ?? this.question());
  }

  private onMissingTypes(error: unknown): void {
    if (this.hasBegun) return console.warn('[extraction] Cannot follow the list of types', error);
    this.loading.set(false);
    this.fail(error);
  }

  private onTypes(types: T[]): void {
    const isFirst = !this.hasBegun;
    if (isFirst) this.error.set(null);
    types.forEach((type) => (type.name ||= this.titles.getI18nTypeName(type)));
    this.types.set(types.sort(propertyComparator('name')));
    if (isFirst) void this.start(types);
  }

  private async load(question: ExtractionQuestion<T>): Promise<boolean> {
    this.loading.set(true);
    this.error.set(null);
    let answered: Answered<T, A> | undefined;
    try {
      answered = { question, answer: await this.answer(question) };
    } catch (error) {
      if (question === this.question()) this.fail(error);
    }
    if (question !== this.question()) return this.asking;
    this.shown.set(answered);
    this.loading.set(false);
    return !!answered;
  }

  protected fail(error: unknown): void {
    console.error('[extraction]', error);
    this.error.set(messageOf(error));
  }

  /** A little later, and never in the way of a user who leaves. */
  private updateLocationParams(): void {
    clearTimeout(this.addressTimer);
    this.addressTimer = setTimeout(() => {
      if (this.destroyRef.destroyed || this.router.currentNavigation()) return;
      void this.router.navigate([], {
        relativeTo: this.route,
        queryParams: this.getQueryParams(),
        replaceUrl: true,
      });
    }, ADDRESS_DELAY);
  }
}
