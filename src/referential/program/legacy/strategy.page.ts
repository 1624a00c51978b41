/*
 * Edits one strategy on two tabs, with its head in the referential form and the rest in the
 * strategy form. The program is loaded for a new strategy as for an existing one, and then serves
 * the title and the way back. Setting a value hands the same entity to both forms, and getting it
 * merges their results into one strategy.
 */
import { Component, inject, signal, ViewChild } from '@angular/core';
import { addIcons } from 'ionicons';
import { informationCircle, list, people } from 'ionicons/icons';
import { escapeHtmlParameters, isNil } from '@core/functions';
import { DataServiceOptions } from '@core/services/data-service';
import { HistoryPageReference } from '@core/settings/local-settings';
import { ReferentialEditor } from '@referential/form/referential-editor';
import { OnlineToolbar } from '@referential/form/online-toolbar.component';
import { ReferentialForm } from '@referential/form/referential.form';
import { entityNameKey } from '@referential/model/entity-name';
import { Program } from '@referential/model/program';
import { Strategy } from '@referential/model/strategy';
import { ProgramService } from '@referential/services/program.service';
import { StrategyService } from '@referential/services/strategy.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { StrategyValidatorService } from '../strategy.validator';
import { StrategyForm } from './strategy.form';

const GENERAL_TAB = 0;
const PMFM_TAB = 1;

/** Edits a strategy: its head, its gears and taxa, and what is measured at each level. */
@Component({
  selector: 'app-strategy',
  templateUrl: './strategy.page.html',
  imports: [EDITOR_IMPORTS, OnlineToolbar, ReferentialForm, StrategyForm],
  host: { class: 'ion-page' },
})
export class StrategyPage extends ReferentialEditor<Strategy> {
  @ViewChild('strategyForm', { static: true }) readonly strategyForm!: StrategyForm;

  readonly form = inject(StrategyValidatorService).getFormGroup();

  protected readonly entityName = 'Strategy';
  protected readonly program = signal<Program | null>(null);
  private readonly strategies = inject(StrategyService);
  private readonly programs = inject(ProgramService);

  constructor() {
    // Injected again, because the field that holds the same service is initialised only after
    // super has returned.
    super(Strategy, inject(StrategyService), {
      pathIdAttribute: 'strategyId',
      tabCount: 2,
      autoOpenNextTab: false,
      i18nPrefix: 'PROGRAM.STRATEGY.',
    });
    this.defaultBackHref = '/referential/programs';
    this.historyIcon = { matIcon: 'date_range' };
    addIcons({ informationCircle, list, people });
  }

  /** On a phone, where the table has no such button. */
  protected get canAddPmfm(): boolean {
    return this.selectedTabIndex === PMFM_TAB && this.enabled;
  }

  protected get hasInvalidPmfm(): boolean {
    return this.strategyForm.pmfmsTable.invalid;
  }

  protected override registerForms(): void {
    // Registers the table and each list directly, next to the form of the head.
    this.addChildForms([this.referentialForm, ...this.strategyForm.children]);
  }

  protected override async onNewEntity(
    data: Strategy,
    options?: DataServiceOptions & { programId?: string },
  ): Promise<void> {
    await super.onNewEntity(data);
    // The option is text, so "12" becomes 12. It has to be set before the next line, which loads
    // the program by it.
    data.programId = Number(options?.programId);
    await this.loadProgram(data);
  }

  protected override onEntityLoaded(data: Strategy): Promise<void> {
    return this.loadProgram(data);
  }

  /**
   * Looks only within the strategy's own program, so another program may use the same label.
   */
  protected override existsByLabel(code: string): Promise<boolean> {
    return this.strategies.existsByLabel(code, { programId: this.data?.programId });
  }

  protected setValue(data: Strategy): void {
    this.referentialForm.setValue(data);
    this.strategyForm.setValue(data);
    // Comes last, because filling the forms is no edit by the user.
    this.markAsPristine();
  }

  /**
   * The parts of the strategy form are assigned last and win over fields of the same name. A table
   * that can't be saved makes this reject.
   */
  protected override async getValue(): Promise<Strategy> {
    return Object.assign(await super.getValue(), await this.strategyForm.getValue());
  }

  protected override getFirstInvalidTabIndex(): number {
    // The head goes first: the table's tab is chosen only if the head is valid and the table is
    // not.
    return this.referentialForm.valid && this.hasInvalidPmfm ? PMFM_TAB : GENERAL_TAB;
  }

  protected override async computeTitle(data: Strategy | null): Promise<string> {
    // Without an id there is no saved strategy to name, so the inherited title is used.
    if (isNil(data?.id)) return super.computeTitle(data);
    const parameters = { program: this.program()?.label, label: data.label };
    return this.translate.instant('PROGRAM.STRATEGY.EDIT.TITLE', escapeHtmlParameters(parameters));
  }

  protected override async computePageHistory(title: string): Promise<HistoryPageReference> {
    return { ...(await super.computePageHistory(title)), subtitle: entityNameKey('Program') };
  }

  /**
   * Appended to the parent's address: id 12 ends in /strategy/legacy/12.
   */
  protected override computePageUrl(id: number | 'new'): string {
    return `${this.getParentPageUrl()}/strategy/legacy/${id}`;
  }

  protected addPmfm(event: Event): void {
    // While saving, no row is added that the running save might miss.
    if (!this.saving) this.strategyForm.pmfmsTable.addRow(event);
  }

  /** With its classifications, which data screens don't need. */
  private async loadProgram({ programId }: Strategy): Promise<void> {
    // Needs the program's id on the strategy, which onNewEntity sets beforehand.
    const program = await this.programs.load(programId!);
    this.program.set(program ?? null);
    // Replaces the general list from the constructor, so that back leads to the program of this
    // strategy.
    this.defaultBackHref = `/referential/programs/${programId}?tab=1`;
  }
}
