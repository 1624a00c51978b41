/*
 * Runs the sampling strategy form inside the general online editor, which supplies loading and
 * saving. New and loaded strategies alike first fetch their program, whose label and options go
 * into the title and whose id gives the way back. A save checks the code again and asks before a
 * stored strategy gets another one; only then does the editor's own save run. After a new strategy
 * is stored, a desktop returns to the program, while a phone stays on the page.
 */
import { Component, inject, signal, ViewChild } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { Params } from '@angular/router';
import dayjs from 'dayjs';
import { addIcons } from 'ionicons';
import { informationCircle } from 'ionicons/icons';
import { escapeHtml, escapeHtmlParameters, isNil } from '@core/functions';
import { Alerts } from '@core/messages/alerts';
import { StatusIds } from '@core/model';
import { TranslateContextService } from '@core/pipes/translate-context.service';
import { DataServiceOptions } from '@core/services/data-service';
import { HistoryPageReference } from '@core/settings/local-settings';
import { OnlineEditor } from '@referential/form/online-editor';
import { OnlineToolbar } from '@referential/form/online-toolbar.component';
import { entityNameKey } from '@referential/model/entity-name';
import { Program } from '@referential/model/program';
import { i18nSuffixOf } from '@referential/model/program-options';
import { Strategy } from '@referential/model/strategy';
import { ProgramService } from '@referential/services/program.service';
import { StrategyService } from '@referential/services/strategy.service';
import { EDITOR_IMPORTS } from '@shared/editor/editor.imports';
import { SamplingStrategyForm } from './sampling-strategy.form';

/** Edits one line of a program's sampling plan. */
@Component({
  selector: 'app-sampling-strategy-page',
  templateUrl: './sampling-strategy.page.html',
  imports: [EDITOR_IMPORTS, OnlineToolbar, SamplingStrategyForm],
  host: { class: 'ion-page' },
})
export class SamplingStrategyPage extends OnlineEditor<Strategy> {
  /**
   * Static, so that the form is there before the first change detection and the `form` getter can
   * be used early.
   */
  @ViewChild('strategyForm', { static: true }) readonly strategyForm!: SamplingStrategyForm;

  protected readonly program = signal<Program | null>(null);
  private readonly strategies = inject(StrategyService);
  private readonly programs = inject(ProgramService);
  private readonly translateContext = inject(TranslateContextService);
  /**
   * Set while the user is being asked about the code, and shared by the saves that arrive
   * meanwhile.
   */
  private question?: Promise<boolean>;

  constructor() {
    // `this` can't be used before `super` returns, so the service is injected here as well as in
    // the field.
    super(Strategy, inject(StrategyService), {
      pathIdAttribute: 'strategyId',
      tabCount: 1,
      autoOpenNextTab: false,
      i18nPrefix: 'PROGRAM.STRATEGY.',
    });
    this.defaultBackHref = '/referential/programs';
    this.historyIcon = { matIcon: 'date_range' };
    addIcons({ informationCircle });
  }

  get form(): FormGroup {
    return this.strategyForm.form;
  }

  /** Somebody else may have taken the code meanwhile. */
  override async save(event?: Event, options?: DataServiceOptions): Promise<boolean> {
    if (this.dirty && !this.loading && !this.saving) {
      // The value has not changed, so its validators would not run again by themselves. Waiting
      // afterwards lets a pending check finish before `confirmCode` reads `invalid`.
      this.form.controls['label'].updateValueAndValidity();
      await this.waitWhilePending();
      // A second save during the question waits for the same answer instead of opening another
      // dialog. Clearing it at the end lets the next save ask anew.
      this.question ??= this.confirmCode().finally(() => (this.question = undefined));
      if (!(await this.question)) return false;
    }
    return super.save(event, options);
  }

  protected registerForms(): void {
    this.addChildForm(this.strategyForm);
  }

  protected override async onNewEntity(
    data: Strategy,
    options?: DataServiceOptions & { programId?: string },
  ): Promise<void> {
    // The program arrives as text in the options. It must be set before `loadProgram`, which reads
    // it from the strategy.
    data.programId = Number(options?.programId);
    data.statusId = StatusIds.ENABLE;
    data.creationDate = dayjs();
    await this.loadProgram(data);
  }

  protected override onEntityLoaded(data: Strategy): Promise<void> {
    return this.loadProgram(data);
  }

  protected canUserWrite(data: Strategy): boolean {
    return this.strategies.canUserWrite(data);
  }

  protected setValue(data: Strategy): void {
    this.strategyForm.setValue(data);
  }

  protected override async getValue(): Promise<Strategy> {
    return this.strategyForm.getValue();
  }

  protected async computeTitle(data: Strategy): Promise<string> {
    const program = this.program();
    const { prefix } = this.i18nContext;
    // Without an id the key ends in NEW.TITLE, otherwise in EDIT.TITLE. The program's suffix
    // selects its own wording, and the labels are escaped before they go into the text.
    return this.translateContext.instant(
      `${prefix}${isNil(data.id) ? 'NEW' : 'EDIT'}.TITLE`,
      i18nSuffixOf(program),
      escapeHtmlParameters({ program: program?.label, label: data.label }),
    );
  }

  protected override async computePageHistory(title: string): Promise<HistoryPageReference> {
    // The recent pages show code and name instead of the page title. Spreading the inherited entry
    // first lets these two fields win.
    const { label, name } = this.data!;
    return {
      ...(await super.computePageHistory(title)),
      title: escapeHtml(`${label} - ${name}`),
      subtitle: entityNameKey('Program'),
    };
  }

  /**
   * Gives, for instance, /strategy/sampling/new or /strategy/sampling/12 below the address of the
   * parent page.
   */
  protected override computePageUrl(id: number | 'new'): string {
    return `${this.getParentPageUrl()}/strategy/sampling/${id}`;
  }

  /** A new line is one of many: its program leads to the next. On a phone, its own page stays. */
  protected override async updateRoute(data: Strategy, queryParams: Params): Promise<void> {
    if (this.settings.mobile) return super.updateRoute(data, queryParams);
    // A page that is gone notes nothing among the recent ones.
    await this.updateTitle(data);
    // The user may have left during the wait; navigating now would pull them away from where they
    // went.
    if (this.destroyed) return;
    // Replaces the history entry, so that going back does not open the form for a new strategy
    // again.
    await this.router.navigateByUrl(this.defaultBackHref!, { replaceUrl: true });
  }

  /** Another year, too, gives a strategy another code. Landings name it by the one that it had. */
  private async confirmCode(): Promise<boolean> {
    // `data` holds the code as loaded, the control the one now in the form.
    const { label, id } = this.data!;
    const code: string = this.form.controls['label'].value;
    // Nothing to ask for a new strategy or an unchanged code. An invalid form passes as well and
    // is left to the save that follows.
    if (isNil(id) || code === label || this.invalid) return true;
    const { alertCtrl, translate } = this;
    const question = 'PROGRAM.STRATEGY.CONFIRM_CODE';
    const params = { label, code };
    // Closing the dialog without an answer counts as a no.
    return !!(await Alerts.askConfirmation(question, alertCtrl, translate, undefined, params));
  }

  /** With its options, which say how the texts read. */
  private async loadProgram({ programId }: Strategy): Promise<void> {
    const program = await this.programs.load(programId!);
    this.program.set(program ?? null);
    // Needs the id alone, so the way back leads to the program even if loading gave nothing.
    this.defaultBackHref = `/referential/programs/${programId}?tab=1`;
  }
}
