import {
  afterNextRender,
  Component,
  computed,
  inject,
  Injector,
  OnInit,
  signal,
  ViewChild,
} from '@angular/core';
import { AbstractControl, ValidationErrors, Validators } from '@angular/forms';
import { addIcons } from 'ionicons';
import { informationCircle, list } from 'ionicons/icons';
import { distinctUntilChanged, filter, switchMap } from 'rxjs';
import { isNil } from '@core/functions';
import { ReferentialUtils, StatusIds } from '@core/model';
import { DataServiceOptions } from '@core/services/data-service';
import { ReferentialEditor } from '@referential/form/referential-editor';
import { OnlineToolbar } from '@referential/form/online-toolbar.component';
import { ReferentialForm } from '@referential/form/referential.form';
import { Parameter } from '@referential/model/parameter';
import { Pmfm } from '@referential/model/pmfm';
import { loadTexts } from '@referential/services/load-texts';
import { ParameterService } from '@referential/services/parameter.service';
import { PmfmService } from '@referential/services/pmfm.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { ReferentialService } from '@referential/services/referential.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { AppFormField } from '@shared/fields/form-field';
import { PageDraft } from '@shared/routing/page-draft';
import { CHANGES_SETTLED } from '@shared/routing/unsaved-changes.guard';
import { pmfmFieldDefinitions } from './pmfm-fields';
import { PmfmValidatorService } from './pmfm.validator';

/** Edits a PMFM: what is measured, on which fraction of what, by which method, in which unit and bounds. */
@Component({
  selector: 'app-pmfm',
  templateUrl: './pmfm.page.html',
  styleUrl: './pmfm.page.scss',
  imports: [EDITOR_IMPORTS, OnlineToolbar, ReferentialForm],
  host: { class: 'ion-page' },
})
export class PmfmPage extends ReferentialEditor<Pmfm> implements OnInit {
  @ViewChild('fractionField', { static: true }) private readonly fractionField!: AppFormField;

  readonly form = inject(PmfmValidatorService).getFormGroup();
  readonly fieldDefinitions = pmfmFieldDefinitions((value, filter) =>
    this.suggestReferences(value, filter as object),
  );

  /** By lines. */
  protected readonly numberFields = [
    ['minValue', 'maxValue', 'defaultValue'],
    ['maximumNumberDecimals', 'signifFiguresNumber'],
  ] as const;

  protected readonly entityName = Pmfm.TYPENAME;
  /** With its type, which the parameter field may not know. None until it is loaded. */
  protected readonly parameter = signal<Parameter | undefined>(undefined);
  protected readonly hasUnit = computed(() => !this.parameter()?.isQualitative);
  /** Fields that came only once the type is known would take the place of those that the user goes on to. */
  protected readonly canBeNumeric = computed(() => this.parameter()?.isNumeric !== false);

  private readonly parameters = inject(ParameterService);
  private readonly referentials = inject(ReferentialService);
  private readonly referentialRefs = inject(ReferentialRefService);
  private readonly draft = inject(PageDraft);
  private readonly injector = inject(Injector);

  constructor() {
    super(Pmfm, inject(PmfmService), { i18nPrefix: 'REFERENTIAL.PMFM.' });
    this.defaultBackHref = '/referential/list?entity=Pmfm';
    this.historyIcon = { icon: 'list' };
    addIcons({ informationCircle, list });
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { fraction, matrix, parameter } = this.form.controls;
    fraction.addAsyncValidators((control) => this.checkFraction(control));
    this.follow(matrix.valueChanges.pipe(distinctUntilChanged(ReferentialUtils.equals)), () => {
      fraction.updateValueAndValidity();
      this.fractionField.reloadItems();
    });
    this.follow(
      parameter.valueChanges.pipe(
        filter((value) => ReferentialUtils.isNotEmpty(value)),
        switchMap(({ id }) => this.loadParameter(id)),
      ),
      (loaded) => this.showParameter(loaded),
    );
  }

  override async load(id?: number, options?: DataServiceOptions): Promise<void> {
    await super.load(id, options);
    const draft = this.draft.take();
    if (!draft || this.disabled) return;
    this.form.patchValue(draft);
    this.form.markAsDirty();
    this.markForCheck();
  }

  /** Leaves at once: what was typed here is there again on the way back. */
  async addNewParameter(): Promise<boolean> {
    if (this.dirty) this.draft.keep(this.form.getRawValue());
    return this.router.navigateByUrl('/referential/parameter/new', { info: CHANGES_SETTLED });
  }

  protected override onEntityLoaded(data: Pmfm): Promise<void> {
    return loadTexts(this.referentials, data);
  }

  protected override toCode(text: string): string {
    return text.toUpperCase();
  }

  protected setValue(data: Pmfm): void {
    this.form.patchValue({ ...data.asObject(), entityName: this.entityName }, { emitEvent: false });
    // After a save, the parameter is the one picked in the field, which may lack its type.
    if (!data.parameter || data.parameter.type) this.showParameter(data.parameter);
    this.markAsPristine();
  }

  protected override computePageUrl(id: number | 'new'): string {
    return `/referential/pmfm/${id}`;
  }

  private async loadParameter(id: number): Promise<Parameter | undefined> {
    if (id === this.parameter()?.id) return this.parameter();
    this.showParameter(undefined);
    try {
      return await this.parameters.load(id);
    } catch (error) {
      this.setError(error);
      return undefined;
    }
  }

  /** A unit is asked for only where it is shown; a hidden one is kept. */
  private showParameter(parameter: Parameter | undefined): void {
    this.parameter.set(parameter);
    const { unit } = this.form.controls;
    if (this.hasUnit()) unit.addValidators(Validators.required);
    else unit.removeValidators(Validators.required);
    // The field itself adds a check, which goes with the field.
    afterNextRender(() => unit.updateValueAndValidity(), { injector: this.injector });
  }

  /** Of the fractions, those of the chosen matrix, which is their level. */
  private suggestReferences(value: unknown, filter: { entityName?: string }) {
    const levelId = filter.entityName === 'Fraction' ? this.matrixId : undefined;
    return this.referentialRefs.suggest(value, { ...filter, levelId });
  }

  private async checkFraction({
    value,
    disabled,
  }: AbstractControl): Promise<ValidationErrors | null> {
    const { matrixId: levelId } = this;
    if (disabled || !ReferentialUtils.isNotEmpty(value)) return null;
    if (isNil(levelId)) return { entity: true };
    const { DISABLE, ENABLE, TEMPORARY } = StatusIds;
    const statusIds = [DISABLE, ENABLE, TEMPORARY];
    const filter = { entityName: 'Fraction', id: value.id, levelId, statusIds };
    // The device has no fractions: offline, none would be right.
    const options = { fetchPolicy: 'network-only' } as const;
    try {
      const { data } = await this.referentialRefs.loadAll(0, 1, null, null, filter, options);
      return data.length ? null : { entity: true };
    } catch (error) {
      console.error('[pmfm] Could not check the fraction', error);
      return null;
    }
  }

  private get matrixId(): number | undefined {
    return this.form.controls['matrix'].value?.id;
  }
}
