/*
 * Shows the strategy of an editor's record in short and leads to the page of that strategy. A
 * strategy comes in through the value input or is taken from the editor when that announces an
 * update of its view; both ways end in updateView, which alone sets what is shown. To open the
 * page, the program is read first, since one of its properties is part of the route.
 */
import { ChangeDetectorRef, Component, DestroyRef, inject, Input, OnInit } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { addIcons } from 'ionicons';
import { eye } from 'ionicons/icons';
import { Observable } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { isNil } from '@core/functions';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { ProgramProperties } from '@referential/model/program-options';
import { Strategy } from '@referential/model/strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { SharedModule } from '@shared/shared.module';

export const STRATEGY_SUMMARY_DEFAULT_I18N_PREFIX = 'PROGRAM.STRATEGY.SUMMARY.';

/** The editor of a record, as far as the card needs it. */
interface StrategyEditor {
  readonly strategy?: Strategy;
  readonly onUpdateView: Observable<unknown>;
}

/** Where and on which species the strategy of an editor's record applies. */
@Component({
  selector: 'app-strategy-summary-card',
  templateUrl: './strategy-summary.card.html',
  styleUrl: './strategy-summary.card.scss',
  imports: [SharedModule],
})
export class StrategySummaryCard implements OnInit {
  @Input({ required: true }) editor!: StrategyEditor;
  @Input() i18nPrefix = STRATEGY_SUMMARY_DEFAULT_I18N_PREFIX;
  /** A translation key or a text. */
  @Input() title?: string;

  /**
   * Undefined as long as there is no strategy with an id; the card then counts as loading.
   */
  data?: Strategy;

  /** Its page is for those who may change it. */
  protected readonly canOpen = inject(AccountService).isSupervisor();
  protected readonly displayAttributes: Record<'location' | 'taxonGroup' | 'taxonName', string[]>;
  private readonly programs = inject(ProgramRefService);
  private readonly router = inject(Router);
  private readonly cd = inject(ChangeDetectorRef);
  private readonly destroyRef = inject(DestroyRef);

  constructor() {
    const settings = inject(LocalSettingsService);
    this.displayAttributes = {
      location: settings.getFieldDisplayAttributes('location'),
      taxonGroup: settings.getFieldDisplayAttributes('taxonGroup'),
      taxonName: ['name'],
    };
    addIcons({ eye });
  }

  @Input()
  set value(strategy: Strategy | undefined) {
    // Undefined makes the default parameter of updateView apply, so it doesn't empty the card: the
    // strategy shown stays, or else that of the editor is taken.
    this.updateView(strategy);
  }
  get value(): Strategy | undefined {
    return this.data;
  }

  get loading(): boolean {
    return !this.data;
  }

  ngOnInit(): void {
    // Built once, from the prefix of that moment; a prefix that changes later leaves the title as
    // it is. A title given from outside wins.
    this.title ??= `${this.i18nPrefix}TITLE`;
    this.editor.onUpdateView
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(() => this.updateView());
  }

  /** Without a new strategy, the card keeps the one that it shows. */
  updateView(strategy = this.data ?? this.editor?.strategy): void {
    // A strategy without an id can't be opened and is treated as none.
    this.data = isNil(strategy?.id) ? undefined : strategy;
    this.cd.markForCheck();
  }

  async open(_event?: Event): Promise<void> {
    const { id, programId } = this.data ?? {};
    if (isNil(id) || isNil(programId)) return;
    const program = await this.programs.load(programId, { fetchPolicy: 'cache-first' });
    // The card may have been destroyed while the program was loading, and the user should not be
    // carried off from another page.
    if (!program || this.destroyRef.destroyed) return;
    const editor = program.getPropertyAsChoice(ProgramProperties.PROGRAM_STRATEGY_EDITOR);
    await this.router.navigate(['/referential/programs', programId, 'strategy', editor, id]);
  }
}
