import {
  afterNextRender,
  ChangeDetectorRef,
  Component,
  DestroyRef,
  inject,
  Injector,
  Input,
  OnInit,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { arrowForward } from 'ionicons/icons';
import { debounceTime, Observable } from 'rxjs';
import { TripSettingsOptions } from '@core/config/trip-config';
import { AppFormUtils } from '@core/form/app-form-utils';
import { escapeHtmlParameters, isNotNil, isNotNilOrBlank, messageOf } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { referentialToString } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { UsageMode } from '@core/settings/local-settings';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { FieldErrorList } from '@data/editor/field-error-list';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { EditModal } from '@shared/modals/edit.modal';
import { SharedModule } from '@shared/shared.module';
import { Sample } from '@trip/model/sample';
import { hiddenFieldErrors } from './hidden-field-errors';
import { SampleForm } from './sample.form';

type Pmfms = DenormalizedPmfmStrategy[];

const TITLE_DELAY_MS = 250;
/** Which input shows each field that can be hidden. */
const SWITCHES = {
  label: 'showLabel',
  sampleDate: 'showDateTime',
  taxonGroup: 'showTaxonGroup',
  taxonName: 'showTaxonName',
} as const;

/**
 * Adds or edits a sample. In burst mode it hands over each one and goes on with the next; otherwise its result is the
 * `Sample`, or nothing.
 */
@Component({
  selector: 'app-sample-modal',
  templateUrl: './sample.modal.html',
  imports: [SampleForm, SharedModule],
})
export class SampleModal extends EditModal implements OnInit {
  private readonly settings = inject(LocalSettingsService);
  private readonly injector = inject(Injector);
  private readonly destroyRef = inject(DestroyRef);
  private readonly cd = inject(ChangeDetectorRef);
  private readonly fieldErrors = new FieldErrorList();

  @Input() i18nPrefix = 'TRIP.SAMPLE.TABLE.';
  @Input() acquisitionLevel: string = AcquisitionLevelCodes.SAMPLE;
  @Input() programLabel?: string | null;
  /** What to measure, when the opener knows it already. */
  @Input() pmfms?: Pmfms | Observable<Pmfms | null | undefined> | null;
  @Input() disabled = false;
  @Input() isNew?: boolean;
  @Input() usageMode: UsageMode = this.settings.usageMode;
  @Input() showLabel = false;
  @Input() showDateTime = true;
  @Input() showTaxonGroup = true;
  @Input() showTaxonName = true;
  @Input() canEditTaxonName = true;
  @Input() maxVisibleButtons?: number;
  @Input() enableBurstMode?: boolean;
  @Input() value?: Sample;
  /** The fields of a sample are drawn: of the first, and of each next one. */
  @Input() onReady?: (modal: SampleModal) => void;
  /** Takes the sample with which the modal closes. While it fails the modal stays open, or the sample would be lost. */
  @Input() onSave?: (sample: Sample) => Promise<unknown>;
  /** Takes a sample in burst mode, and gives the next one. */
  @Input() onSaveAndNew?: (sample: Sample) => Promise<Sample | undefined>;
  /** True: deleted. */
  @Input() onDelete?: (event: Event, sample: Sample) => Promise<boolean | undefined>;

  data!: Sample;
  readonly title = signal('');
  protected readonly edited = viewChild.required(SampleForm);
  private readonly content = viewChild.required(IonContent);

  constructor() {
    super();
    addIcons({ arrowForward });
  }

  get form(): SampleForm['form'] {
    return this.edited().form;
  }
  get $pmfms(): SampleForm['$pmfms'] {
    return this.edited().$pmfms;
  }

  ngOnInit(): void {
    this.isNew ??= !this.value;
    this.usageMode ??= this.settings.usageMode;
    this.enableBurstMode ??= this.settings.getPropertyAsBoolean(
      TripSettingsOptions.SAMPLE_BURST_MODE_ENABLE,
      this.usageMode === 'FIELD',
    );
    if (this.disabled) this.edited().disable();
    // It is given by the table.
    else this.form.controls['rankOrder'].clearValidators();
    this.show(this.value);
    if (this.isNew) return;
    this.form.valueChanges
      .pipe(debounceTime(TITLE_DELAY_MS), takeUntilDestroyed(this.destroyRef))
      .subscribe(() => this.computeTitle(this.edited().value));
  }

  ready(): Promise<void> {
    return this.edited().ready();
  }

  async close(event?: Event): Promise<void> {
    if (this.loading()) return;
    if (this.dirty) {
      const save = await Alerts.askSaveBeforeLeave(this.alertCtrl, this.translate, event);
      if (save === undefined) return;
      if (save) return this.onSubmit(event, true);
    }
    await this.modalCtrl.dismiss();
  }

  /** Keeps what was typed last; the next sample, which nobody has touched, goes. */
  async finish(event: Event): Promise<void> {
    if (this.dirty) await this.onSubmit(event, true);
    else await this.close(event);
  }

  async onSubmit(_event?: Event, isLast = !this.enableBurstMode): Promise<void> {
    if (this.disabled || this.loading()) return;
    this.loading.set(true);
    try {
      const sample = await this.getDataToSave();
      if (!sample) return;
      if (!isLast && this.onSaveAndNew) {
        this.reset(await this.onSaveAndNew(sample));
      } else {
        await this.onSave?.(sample);
        await this.modalCtrl.dismiss(sample);
      }
    } catch (error) {
      console.error('[sample-modal]', error);
      this.showError(messageOf(error));
    } finally {
      this.loading.set(false);
    }
  }

  async delete(event: Event): Promise<void> {
    if (this.disabled || !this.onDelete) return;
    const isDeleted = await this.onDelete(event, this.data);
    if (isDeleted && !event.defaultPrevented) await this.modalCtrl.dismiss();
  }

  toggleBurstMode(): void {
    this.enableBurstMode = !this.enableBurstMode;
    this.settings.setProperty(TripSettingsOptions.SAMPLE_BURST_MODE_ENABLE, this.enableBurstMode);
    void this.settings.persistLocally();
  }

  /** Nothing while something is wrong with it, which is then shown. */
  async getDataToSave(): Promise<Sample | undefined> {
    const form = this.edited();
    await AppFormUtils.waitWhilePending(form);
    if (form.valid) return form.value;
    AppFormUtils.logFormErrors(this.form, '[sample-modal]');
    form.markAsTouched({ emitEvent: true });
    const hidden = hiddenFieldErrors(this.form, (field) => this.isShown(field));
    this.showError(
      Object.keys(hidden).length
        ? this.fieldErrors.toMarkup(hidden, this.i18nPrefix)
        : 'COMMON.FORM.HAS_ERROR',
    );
    return undefined;
  }

  /** Goes on with another sample, a new one. */
  reset(sample?: Sample): void {
    this.isNew = true;
    this.show(sample);
    void this.scrollToTop();
  }

  computeTitle(sample = this.data): void {
    const prefix = this.hiddenTaxa(sample).join(' / ');
    const title = this.isNew
      ? this.translate.instant('TRIP.SAMPLE.NEW.TITLE')
      : this.translate.instant(
          'TRIP.SAMPLE.EDIT.TITLE',
          escapeHtmlParameters({ label: this.nameOf(sample) }),
        );
    const taxa =
      prefix &&
      this.translate.instant('TRIP.SAMPLE.NEW.TITLE_PREFIX', escapeHtmlParameters({ prefix }));
    this.title.set(taxa + title);
  }

  async scrollToTop(): Promise<void> {
    await this.content().scrollToTop();
  }

  /** Above the fields. */
  setError(error: string | null): void {
    this.edited().error = error;
    this.markForCheck();
  }

  markForCheck(): void {
    this.cd.markForCheck();
  }

  private show(sample = new Sample()): void {
    this.data = sample;
    this.edited().error = null;
    this.edited().value = sample;
    this.computeTitle();
    void this.tellReady();
  }

  /** Fields replace the rules of their controls when they are drawn: those of the opener come after, and stay. */
  private async tellReady(): Promise<void> {
    await this.ready();
    this.markForCheck();
    if (this.destroyRef.destroyed) return;
    afterNextRender(
      () => {
        this.onReady?.(this);
        // Rules about several fields mark them as touched, but nobody has had the time to fill them in.
        if (this.isNew) this.edited().markAsUntouched();
      },
      { injector: this.injector },
    );
  }

  private showError(error: string): void {
    this.setError(error);
    void this.scrollToTop();
  }

  private isShown(field: string): boolean {
    return this[SWITCHES[field as keyof typeof SWITCHES]];
  }

  private nameOf({ label, rankOrder }: Sample): string {
    if (this.showLabel && isNotNilOrBlank(label)) return label!;
    return this.translate.instant('TRIP.SAMPLE.EDIT.NUMBER', { rankOrder });
  }

  /** Those that the user can't see in the form. */
  private hiddenTaxa(sample: Sample): string[] {
    return (['taxonGroup', 'taxonName'] as const)
      .filter((field) => !this.isShown(field) && isNotNil(sample[field]?.id))
      .map((field) =>
        referentialToString(sample[field], this.settings.getFieldDisplayAttributes(field)),
      );
  }
}
