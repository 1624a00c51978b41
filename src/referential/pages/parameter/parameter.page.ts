/*
 * Edits one parameter over two tabs: its form on the first, the values that it allows in a table
 * on the second. The type decides whether the second tab counts, both when a record is shown and
 * when the user picks another type. Data comes in through setValue, which fills form and table
 * together, and goes out through getValue, which has the table save before its rows are read. Both
 * steps leave the values alone when the type isn't qualitative; only a row still being edited may
 * be given up.
 */
import { Component, computed, inject, OnInit, signal, ViewChild } from '@angular/core';
import { addIcons } from 'ionicons';
import { informationCircle, list } from 'ionicons/icons';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { ReferentialEditor } from '@referential/form/referential-editor';
import { OnlineToolbar } from '@referential/form/online-toolbar.component';
import { ReferentialForm } from '@referential/form/referential.form';
import { Parameter } from '@referential/model/parameter';
import { loadTexts } from '@referential/services/load-texts';
import { ParameterService } from '@referential/services/parameter.service';
import { ReferentialService } from '@referential/services/referential.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { UpdateViewOptions } from '@shared/editor/entity-editor';
import { ParameterValidatorService } from './parameter.validator';
import { SimpleReferentialTable } from './simple-referential.table';

const QUALITATIVE = 'qualitative_value';
/**
 * A type that isn't listed here can't be picked for a parameter, unless the loaded record has it
 * already.
 */
const TYPES = ['double', 'string', QUALITATIVE, 'date', 'boolean'];

/** Edits what can be measured: a parameter, with the values that a qualitative one allows. */
@Component({
  selector: 'app-parameter',
  templateUrl: './parameter.page.html',
  imports: [EDITOR_IMPORTS, OnlineToolbar, ReferentialForm, SimpleReferentialTable],
  host: { class: 'ion-page' },
})
export class ParameterPage extends ReferentialEditor<Parameter> implements OnInit {
  /**
   * Static, so it is set before ngOnInit and whatever the type; the template therefore can't put
   * the table inside a condition.
   */
  @ViewChild('qualitativeValuesTable', { static: true })
  readonly qualitativeValuesTable!: SimpleReferentialTable;

  readonly form = inject(ParameterValidatorService).getFormGroup();
  /**
   * Built anew when otherType changes, since the choices of the field depend on the record shown.
   */
  readonly fieldDefinitions = computed(() => ({ type: defineType(this.otherType()) }));
  /**
   * Rests on the account alone until onEntityLoaded decides again for the record itself.
   */
  canEdit = this.account.isAdmin();

  protected readonly entityName = Parameter.TYPENAME;
  /** Given elsewhere: it can't be chosen here, but must show. */
  private readonly otherType = signal<string | undefined>(undefined);
  private readonly referentials = inject(ReferentialService);

  constructor() {
    super(Parameter, inject(ParameterService), {
      tabCount: 2,
      i18nPrefix: 'REFERENTIAL.PARAMETER.',
    });
    this.defaultBackHref = '/referential/list?entity=Parameter';
    this.historyIcon = { icon: 'list' };
    addIcons({ informationCircle, list });
  }

  get type(): string | null {
    return this.form.controls['type'].value;
  }
  get isQualitative(): boolean {
    return this.type === QUALITATIVE;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // Runs for changes of the user: setValue fills the form without events, so updateView counts
    // the tabs for loaded data.
    this.follow(this.form.controls['type'].valueChanges, () => {
      this.countTabs(this.type);
      if (!this.isQualitative) this.closeEditedValue();
    });
  }

  /**
   * Without data or without a type, one tab is left. With tab 1 asked for and a tab count of 1,
   * the index is out of range and tab 0 is shown.
   */
  override async updateView(data: Parameter | null, options?: UpdateViewOptions): Promise<void> {
    // First: a new parameter goes on to its values, if it has some.
    this.countTabs(data?.type);
    await super.updateView(data, options);
    // The address may name the tab that this parameter doesn't have.
    if (this.selectedTabIndex >= this.tabCount) this.updateTabIndex(0);
  }

  protected override registerForms(): void {
    this.addChildForms([this.qualitativeValuesTable, this.referentialForm]);
  }

  protected override async onEntityLoaded(data: Parameter): Promise<void> {
    await loadTexts(this.referentials, data);
    this.canEdit = this.canUserWrite(data);
  }

  protected override toCode(text: string): string {
    return text.toUpperCase();
  }

  protected setValue(data: Parameter): void {
    this.form.patchValue(data.asObject(), { emitEvent: false });
    // A type 'integer' is not in TYPES and becomes a sixth choice; 'date' is, and clears what an
    // earlier record left here.
    this.otherType.set(data.type && !TYPES.includes(data.type) ? data.type : undefined);
    // The copy keeps rows added to or removed from this array out of the record's own list.
    this.qualitativeValuesTable.value = [...(data.qualitativeValues ?? [])];
    this.markAsPristine();
  }

  /** With the values in any case: those of a parameter that isn't qualitative any more may be wanted again. */
  protected override async getValue(): Promise<Parameter> {
    const data = await super.getValue();
    // Must end before the value is read on the next line, or what the table still has to save
    // would be missing.
    await this.qualitativeValuesTable.save();
    data.qualitativeValues = this.qualitativeValuesTable.value ?? [];
    return data;
  }

  /**
   * With errors in both places, the form's tab comes first. The table's tab is named only while
   * the type is qualitative, as otherwise index 1 doesn't exist.
   */
  protected override getFirstInvalidTabIndex(): number {
    return this.referentialForm.valid && this.isQualitative && this.qualitativeValuesTable.invalid
      ? 1
      : 0;
  }

  protected override computePageUrl(id: number | 'new'): string {
    return `/referential/parameter/${id}`;
  }

  /**
   * Ignored during a save, whose values may have been collected already.
   */
  protected addValue(event: Event): void {
    if (!this.saving) this.qualitativeValuesTable.addRow(event);
  }

  private countTabs(type?: string | null): void {
    this.tabCount = type === QUALITATIVE ? 2 : 1;
  }

  /** An invalid value that nobody sees would keep the parameter from being saved. */
  private closeEditedValue(): void {
    const table = this.qualitativeValuesTable;
    const row = table.editedRow;
    // A row that can be confirmed stays in the table; only one that is refused is given up.
    if (row && !table.confirmEditCreate()) void table.cancelOrDelete(undefined, row, true);
  }
}

/**
 * The key makes the translation key too: 'date' gives REFERENTIAL.PARAMETER.TYPE_ENUM.DATE, so
 * another type needs a text of its own there.
 */
function defineType(otherType?: string): FormFieldDefinition {
  return {
    key: 'type',
    label: 'REFERENTIAL.PARAMETER.TYPE',
    type: 'enum',
    required: true,
    values: (otherType ? [...TYPES, otherType] : TYPES).map((key) => ({
      key,
      value: `REFERENTIAL.PARAMETER.TYPE_ENUM.${key.toUpperCase()}`,
    })),
  };
}
