/*
 * Edits one program on three tabs, on top of a base editor that holds the general handling of data
 * and forms. This class adds the list of location classifications, filled through a modal, and
 * tells the base which tab to show when a form is invalid. Strategies are not among the forms
 * here: opening one first settles pending changes, then leads to another page, whose kind is
 * picked by an option of the program.
 */
import { Component, inject, ViewChild } from '@angular/core';
import { FormArray, FormControl } from '@angular/forms';
import { ModalController } from '@ionic/angular/modal-controller';
import { addIcons } from 'ionicons';
import { build, calendar, contract, informationCircle, people } from 'ionicons/icons';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { changeCaseToUnderscore, isNil } from '@core/functions';
import { ReferentialRef, referentialToString, ReferentialUtils } from '@core/model';
import { withSuggestions } from '@referential/form/option-references';
import { OptionsEditor } from '@referential/form/options-editor';
import { OnlineToolbar } from '@referential/form/online-toolbar.component';
import { ReferentialForm } from '@referential/form/referential.form';
import { Program } from '@referential/model/program';
import { ProgramProperties } from '@referential/model/program-options';
import { ProgramService } from '@referential/services/program.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { ListForm } from '@shared/forms/list.form';
import { PropertyRow } from '@shared/forms/properties.form';
import { ProgramValidatorService } from './program.validator';
import { selectReferentials } from './select-referentials';
import { SamplingStrategiesTable } from './sampling/sampling-strategies.table';
import { StrategyTable } from './strategy.table';

/**
 * These positions have to match the order of the tabs in the template, and their number the
 * tabCount given to the base class.
 */
const GENERAL_TAB = 0;
const STRATEGIES_TAB = 1;
const OPTIONS_TAB = 2;

/** Edits a program: its head, the reference lists that it uses and its options. Leads to its strategies. */
@Component({
  selector: 'app-program',
  templateUrl: './program.page.html',
  styleUrl: './program.page.scss',
  imports: [EDITOR_IMPORTS, OnlineToolbar, ReferentialForm, SamplingStrategiesTable, StrategyTable],
  host: { class: 'ion-page' },
})
export class ProgramPage extends OptionsEditor<Program> {
  /**
   * A static query is resolved before the first change detection, so registerForms and setValue
   * can use the list early. Such a query only finds an element that stands outside conditional
   * blocks of the template.
   */
  @ViewChild('locationClassificationList', { static: true })
  readonly locationClassificationList!: ListForm<ReferentialRef>;

  readonly form = inject(ProgramValidatorService).getFormGroup();
  /** Apart from the head, so that a wrong option is looked for on its own tab. */
  readonly properties = new FormArray<PropertyRow>([]);
  /**
   * Field initializers of a subclass run after the base constructor, so defineReference already
   * finds the inherited referentialRefs.
   */
  readonly fieldDefinitions = {
    gearClassification: this.defineReference('gearClassification', 'GearClassification'),
    taxonGroupType: this.defineReference('taxonGroupType', 'TaxonGroupType'),
  };

  protected readonly entityName = 'Program';
  protected readonly referentialToString = referentialToString;
  protected readonly referentialEquals = ReferentialUtils.equals;
  private readonly modalCtrl = inject(ModalController);

  constructor() {
    super(Program, inject(ProgramService), ProgramProperties, {
      pathIdAttribute: 'programId',
      tabCount: 3,
      i18nPrefix: 'PROGRAM.',
    });
    // Supervisors can't open the other reference lists.
    this.defaultBackHref = this.account.isAdmin()
      ? '/referential/list?entity=Program'
      : '/referential/programs';
    this.historyIcon = { icon: 'contract' };
    addIcons({ build, calendar, contract, informationCircle, people });
  }

  get locationClassifications(): FormArray<FormControl<ReferentialRef | null>> {
    return this.form.controls['locationClassifications'] as FormArray;
  }

  /** Which table lists the strategies, and which page edits them. */
  get strategyEditor(): 'legacy' | 'sampling' {
    // While no program is loaded a blank one stands in, so that callers get a choice instead of an
    // error.
    return (this.data ?? new Program()).getPropertyAsChoice(
      ProgramProperties.PROGRAM_STRATEGY_EDITOR,
    );
  }

  /** On a phone, where the table has no such button. */
  protected get canAddStrategy(): boolean {
    // A new program has no id, and openStrategy does nothing without one, so the button has to
    // wait for the first save.
    return this.selectedTabIndex === STRATEGIES_TAB && !this.isNewData && this.enabled;
  }

  protected override registerForms(): void {
    super.registerForms();
    this.addChildForm(this.locationClassificationList);
  }

  /** Its status is left open: it is saved before it has strategies, and nobody can record with it so far. */
  protected override async onNewEntity(): Promise<void> {}

  protected override setValue(data: Program): void {
    super.setValue(data);
    this.locationClassificationList.setValue(data.locationClassifications);
  }

  /**
   * If both the head and the options are invalid, the head comes first: the options tab is chosen
   * only once the head is valid. The strategies tab is never chosen, since neither check concerns
   * it.
   */
  protected override getFirstInvalidTabIndex(): number {
    return this.referentialForm.valid && this.optionsForm.invalid ? OPTIONS_TAB : GENERAL_TAB;
  }

  protected override computePageUrl(id: number | 'new'): string {
    return `/referential/programs/${id}`;
  }

  protected async addLocationClassification(): Promise<void> {
    // Checked before the modal opens, so that nobody chooses items for a form that can't take
    // them.
    if (this.disabled) return;
    const chosen = await selectReferentials(
      this.modalCtrl,
      { entityName: 'LocationClassification' },
      { allowMultiple: true },
    );
    chosen.forEach((item) => this.locationClassificationList.add(item));
    // Leaving the modal with nothing chosen adds no item, and so must not mark the list as
    // changed.
    if (chosen.length) this.locationClassificationList.markAsDirty();
  }

  /**
   * The conditions run from left to right: a missing id or a program without one ends the call
   * before pending changes are dealt with. The kind of editor is read only after the save, from
   * the data as it stands then. For program 12, the sampling editor and a new strategy, the path
   * is /referential/programs/12/strategy/sampling/new.
   */
  protected async openStrategy(id: number | 'new' | undefined): Promise<void> {
    const programId = this.data?.id;
    if (isNil(id) || isNil(programId) || !(await this.saveIfDirtyAndConfirm())) return;
    this.markAsLoading();
    await this.openPage(['/referential/programs', programId, 'strategy', this.strategyEditor, id]);
    this.markAsLoaded();
  }

  /**
   * The key names the form control and also yields the translation key of the label, so renaming a
   * control calls for a new translation too.
   */
  private defineReference(key: string, entityName: string): FormFieldDefinition {
    return withSuggestions(
      {
        key,
        label: `PROGRAM.${changeCaseToUnderscore<never>(key).toUpperCase()}`,
        type: 'entity',
        required: true,
        autocomplete: { filter: { entityName } },
      },
      this.referentialRefs,
    );
  }
}
