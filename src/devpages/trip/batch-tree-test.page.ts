/*
 * Loads a sample catch into a mobile and a desktop batch tree editor, and lets the user print,
 * copy or reload what they hold. An example is flattened, numbered and rebuilt as a tree, of which
 * each editor gets its own clone. The program and gear fields feed two subjects, and the program
 * also decides which gears are offered. Printed trees end up as HTML in one record, keyed by their
 * source. Fields are registered and followed before the form is first filled, because the
 * subscriptions would otherwise miss those values.
 */
import { ChangeDetectorRef, Component, DestroyRef, inject, OnInit, ViewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { addIcons } from 'ionicons';
import { arrowDown, arrowForward, arrowUp, reloadCircle } from 'ionicons/icons';
import { BehaviorSubject, switchMap } from 'rxjs';
import { escapeHtml, isNotNil, isNotNilOrBlank, isString, sleep, toNumber } from '@core/functions';
import { EntityUtils, ReferentialRef } from '@core/model';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { SharedValidators } from '@core/validators/shared-validators';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ReferentialRefService } from '@referential/services/referential-ref.service';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { SharedModule } from '@shared/shared.module';
import { BatchTreeComponent } from '@trip/batch/tree/batch-tree.component';
import { Batch, BatchSource } from '@trip/model/batch';
import { BatchUtils } from '@trip/model/batch-utils';
import { BATCH_TREE_EXAMPLES } from './batch-tree-examples';

type Choice = Partial<Pick<ReferentialRef, 'id' | 'label' | 'name'>>;
type OutputName = 'example' | 'mobile' | 'desktop';

interface Button {
  text: string;
  icon: string;
  run(): Promise<void>;
}

const NO_RESULT = '&nbsp;No result';

/** Tries out the catch on examples, as it is typed on a phone and at a desk. */
@Component({
  selector: 'app-batch-tree-test',
  imports: [BatchTreeComponent, SharedModule],
  host: { class: 'ion-page' },
  templateUrl: './batch-tree-test.page.html',
  styleUrl: './batch-tree-test.page.scss',
})
export class BatchTreeTestPage implements OnInit {
  private readonly referentialRefs = inject(ReferentialRefService);
  private readonly programs = inject(ProgramRefService);
  private readonly entities = inject(EntitiesStorage);
  private readonly destroyed = inject(DestroyRef);
  private readonly cd = inject(ChangeDetectorRef);

  /**
   * Static queries are resolved before ngOnInit(), which already fills both editors. The elements
   * must therefore stay outside conditional blocks of the template.
   */
  @ViewChild('mobileBatchTree', { static: true }) mobileBatchTree!: BatchTreeComponent;
  @ViewChild('desktopBatchTree', { static: true }) desktopBatchTree!: BatchTreeComponent;

  readonly $programLabel = new BehaviorSubject<string | undefined>(undefined);
  readonly $gearId = new BehaviorSubject<number | null>(null);
  readonly autocomplete = new MatAutocompleteFieldConfigHolder();
  readonly outputs: Partial<Record<OutputName, string>> = {};
  readonly form = new FormGroup({
    program: newChoice({ id: 10, label: 'VOSKEL-MER' }),
    gear: newChoice(),
    example: new FormControl<Choice | null>(null, Validators.required),
  });

  protected readonly exampleButtons: Button[] = [
    { text: 'Output the example', icon: 'arrow-forward', run: () => this.dumpExample() },
    { text: 'Apply the example', icon: 'arrow-down', run: () => this.applyExample() },
  ];
  /**
   * The editors are read when a button runs, not here, where the queries are still unresolved.
   */
  protected readonly mobileButtons: Button[] = [
    {
      text: 'Output data to log',
      icon: 'arrow-forward',
      run: () => this.dumpBatchTree(this.mobileBatchTree, 'mobile'),
    },
    {
      text: 'Copy to desktop table',
      icon: 'arrow-down',
      run: () => this.copyBatchTree(this.mobileBatchTree, this.desktopBatchTree),
    },
    {
      text: 'Reload from himself data',
      icon: 'reload-circle',
      // Source and target are the same editor, so it is given its own saved value again.
      run: () => this.copyBatchTree(this.mobileBatchTree, this.mobileBatchTree),
    },
  ];
  protected readonly desktopButtons: Button[] = [
    {
      text: 'Output data to log',
      icon: 'arrow-forward',
      run: () => this.dumpBatchTree(this.desktopBatchTree, 'desktop'),
    },
    {
      text: 'Copy data to mobile table',
      icon: 'arrow-up',
      run: () => this.copyBatchTree(this.desktopBatchTree, this.mobileBatchTree),
    },
    {
      text: 'Reload from himself data',
      icon: 'reload-circle',
      run: () => this.copyBatchTree(this.desktopBatchTree, this.desktopBatchTree),
    },
  ];

  constructor() {
    // The buttons use the kebab-case names, so arrowDown serves 'arrow-down'.
    addIcons({ arrowDown, arrowForward, arrowUp, reloadCircle });
  }

  ngOnInit(): void {
    this.registerFields();
    this.followFields();
    this.form.patchValue({
      program: { id: 10, label: 'VOSKEL-MER' },
      gear: { id: 6, label: 'OTB' },
      example: { id: 1, label: 'default' },
    });
    // Without an argument the key is taken from the form, so this relies on the patch above and
    // applies 'default'.
    void this.applyExample();
  }

  /** The example keeps the identifiers that it is given, so that each use of it shows the same. */
  async getExampleTree(key?: string): Promise<Batch | null> {
    const example = BATCH_TREE_EXAMPLES[key ?? this.form.value.example?.label ?? 'default'];
    const nodes = EntityUtils.treeToArray(example) ?? [];
    // Identifiers have to be there before the loop below, which copies them from parent to child.
    await EntityUtils.fillLocalIds(nodes, (_, count) =>
      this.entities.nextValues(Batch.TYPENAME, count),
    );
    for (const node of nodes) {
      // The root has no parent and ends up with an undefined parentId. For the others the object
      // link gives way to an identifier, from which the tree is then rebuilt out of the flat list.
      node.parentId = node.parent?.id;
      delete node.parent;
    }
    const tree = Batch.fromObjectArrayAsTree(nodes as BatchSource[]);
    if (tree) BatchUtils.computeIndividualCount(tree);
    return tree;
  }

  async applyExample(key?: string): Promise<void> {
    this.updateView(await this.getExampleTree(key));
  }

  async dumpExample(key?: string): Promise<void> {
    this.dumpCatchBatch(await this.getExampleTree(key), 'example');
  }

  updateView(tree: Batch | null): void {
    for (const editor of [this.mobileBatchTree, this.desktopBatchTree]) {
      // Neither editor is awaited, so applyExample() resolves before they have finished loading.
      void this.showIn(editor, tree);
    }
  }

  async dumpBatchTree(editor: BatchTreeComponent, name: OutputName): Promise<void> {
    // The value is read once saving has finished, so the output shows the saved state.
    await editor.save();
    this.dumpCatchBatch(editor.value, name);
    // Sub batches are listed for the mobile editor alone.
    if (!editor.mobile) return;
    const subBatches = (await editor.getSubBatches()) ?? [];
    // A sub batch may print several lines, and each becomes an item of its own. linesOf() has
    // already escaped them, so they can be put between tags as they are.
    const items = subBatches.flatMap(linesOf).map((line) => `<li>${line}</li>`);
    const list = items.length ? `<ul>${items.join('')}</ul>` : NO_RESULT;
    // Appends to what dumpCatchBatch() has just assigned. In the reverse order the text would
    // begin with 'undefined' and then be overwritten.
    this.outputs[name] += `<br/>Sub batches :<br/>${list}`;
    this.cd.markForCheck();
  }

  dumpCatchBatch(batch: Batch | null | undefined, name: OutputName): void {
    const lines = batch ? linesOf(batch) : [];
    // Only an absent batch reads as no result; a batch that prints no lines gives an empty text.
    this.outputs[name] = batch ? lines.map((line) => `<br/>${line}`).join('') : NO_RESULT;
    console.debug(lines.join('\n'));
    this.cd.markForCheck();
  }

  async copyBatchTree(source: BatchTreeComponent, target: BatchTreeComponent): Promise<void> {
    await source.save();
    source.disable();
    target.disable();
    // Both editors are enabled again even if setting the value fails. Saving stays outside this
    // block, since nothing has been disabled by then.
    try {
      await target.setValue(source.value);
    } finally {
      source.enable();
      target.enable();
    }
  }

  doSubmit(_event?: Event): void {}

  protected outputOf(name: OutputName): string {
    return this.outputs[name] ?? '';
  }

  stringify(value: unknown): string {
    return JSON.stringify(value);
  }

  private async showIn(editor: BatchTreeComponent, tree: Batch | null): Promise<void> {
    // The clone keeps edits in one editor from reaching the tree of the other. The promise is held
    // and awaited further down, after the editor has been enabled, together with its readiness;
    // automatic filling comes last, once both are settled.
    const shown = editor.setValue(tree?.clone());
    editor.enable();
    await sleep();
    await Promise.all([shown, editor.ready()]);
    await editor.autoFill();
  }

  private registerFields(): void {
    const attributes = ['label', 'name'];
    this.autocomplete.add('program', {
      // entityName follows the spread, so a filter cannot redirect the search to another entity.
      suggestFn: (value, filter?: object) =>
        this.referentialRefs.suggest(value, { ...filter, entityName: 'Program' }),
      attributes,
    });
    // When the program changes, switchMap drops a gear list that is still loading, so a late
    // answer for the former program cannot replace the newer one. Without a program the list is
    // empty.
    this.autocomplete.add('gear', {
      items: this.$programLabel.pipe(
        switchMap(async (label) => (label ? this.programs.loadGears(label) : [])),
      ),
      attributes,
    });
    // Identifiers are positions counted from 1, so 'default' gets 1, the same as in the patch of
    // ngOnInit().
    this.autocomplete.add('example', {
      items: Object.keys(BATCH_TREE_EXAMPLES).map((label, index) => ({ id: index + 1, label })),
      attributes: ['label'],
    });
  }

  private followFields(): void {
    const { program, gear, example } = this.form.controls;
    // Passing the DestroyRef makes this work in ngOnInit(), which is no injection context. A
    // generic function is used because the three streams are not all typed alike.
    const untilDestroyed = <T>() => takeUntilDestroyed<T>(this.destroyed);
    program.valueChanges.pipe(untilDestroyed()).subscribe((value) => {
      // A cleared program or one without a label is ignored, so the gears of the last valid
      // program remain on offer.
      if (isNotNilOrBlank(value?.label)) this.$programLabel.next(value!.label!);
    });
    gear.valueChanges
      .pipe(untilDestroyed())
      .subscribe((value) => this.$gearId.next(toNumber(value?.id, null)));
    example.valueChanges.pipe(untilDestroyed()).subscribe((value) => {
      // A value without a label, or with one that is no key of the examples, prints nothing.
      const record = isString(value?.label) && BATCH_TREE_EXAMPLES[value.label];
      // This only prints the example; the editors keep their content until it is applied.
      if (record) this.dumpCatchBatch(Batch.fromObject(record as BatchSource), 'example');
    });
  }
}

function newChoice(value: Choice | null = null): FormControl<Choice | null> {
  return new FormControl(value, [Validators.required, SharedValidators.entity]);
}

function linesOf(batch: Batch): string[] {
  const lines: string[] = [];
  // The lines are read as soon as logTree() returns, so it has to print synchronously.
  BatchUtils.logTree(batch, { showAll: false, println: (line) => lines.push(line) });
  // Escaping comes before the tabs are replaced, as it would otherwise spoil the inserted
  // entities: a tab followed by 'a<b' becomes '&nbsp;&nbsp;a&lt;b'.
  return lines.filter(isNotNil).map((line) => escapeHtml(line).replaceAll('\t', '&nbsp;&nbsp;'));
}
