/*
 * Runs the catch editor with stubbed services and checks when a catch is shown, saved or given
 * back untouched. Most tests hand over a catch, set the label of a program, and compare the saved
 * tree with what the table of species holds. The order of these steps is what matters: a catch may
 * arrive before its program, while the options are still awaited, or while another catch is
 * loading. Tab changes are checked against a stubbed route and a spied router.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { MatTabChangeEvent } from '@angular/material/tabs';
import { ActivatedRoute, Params, provideRouter, Router } from '@angular/router';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { of, Subject } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { PmfmIds, QualitativeValueIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Program } from '@referential/model/program';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Batch } from '@trip/model/batch';
import { BatchTreeComponent } from './batch-tree.component';

const { LANDING } = QualitativeValueIds.DISCARD_OR_LANDING;
const SORTING = PmfmIds.DISCARD_OR_LANDING;

/**
 * The cast lets these partial literals stand for complete definitions. They are handed out for the
 * level of the sorted species alone; other levels get an empty list.
 */
const PMFMS = [
  { id: SORTING, type: 'qualitative_value', qualitativeValues: [{ id: LANDING, label: 'LAN' }] },
  { id: 91, type: 'double', label: 'BATCH_MEASURED_WEIGHT', rankOrder: 2 },
].map((source) => DenormalizedPmfmStrategy.fromObject(source as never));

/**
 * The weight serves as identifier of the root and as value of the innermost batch. A tree put
 * together from two catches would thus give itself away, for example as [7, '6'].
 */
const catchOf = (weight: number, label = 'CATCH_BATCH') =>
  Batch.fromObject({
    id: weight,
    label,
    children: [
      {
        label: 'SORTING_BATCH#1',
        rankOrder: 1,
        children: [
          {
            label: 'SORTING_BATCH#1.LAN',
            rankOrder: 1,
            measurementValues: { [SORTING]: `${LANDING}`, 91: `${weight}` },
          },
        ],
      },
    ] as unknown as Batch[],
  });

const weightOf = (tree: Batch | null) => [
  tree?.id,
  tree?.children[0]?.children[0]?.measurementValues[91],
];

describe('The catch of a haul', () => {
  let fixture: ComponentFixture<BatchTreeComponent>;
  let tree: BatchTreeComponent;
  let address: Subject<Params>;

  beforeEach(() => {
    // A plain subject holds no parameters, so the address says nothing until a test emits some.
    address = new Subject();
    const programs = {
      loadProgramPmfms: async (_: string, { acquisitionLevel }: { acquisitionLevel: string }) =>
        acquisitionLevel === 'SORTING_BATCH' ? PMFMS : [],
      watchByLabel: () => of(new Program()),
    };
    const settings = {
      getPageSettings: () => undefined,
      getFieldDisplayAttributes: (_: string, attributes: string[]) => attributes,
    };
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        { provide: ActivatedRoute, useValue: { queryParams: address } },
        provideTranslateService(),
        { provide: AlertController, useValue: {} },
        { provide: ModalController, useValue: {} },
        { provide: PlatformService, useValue: { mobile: false } },
        { provide: AccountService, useValue: {} },
        { provide: ProgramRefService, useValue: programs },
        { provide: LocalSettingsService, useValue: settings },
      ],
    });
    fixture = TestBed.createComponent(BatchTreeComponent);
    tree = fixture.componentInstance;
    // Enabling comes before the first change detection, which works because the table of species
    // is a static query. The tables themselves stay disabled until a catch is shown in them.
    tree.enable();
  });

  it('is saved whole before its program is known, and shown as soon as it is', async () => {
    await tree.setValue(catchOf(5));
    await tree.save();
    // Without a program label the catch does not wait for the tables, and saving still returns the
    // weight of the innermost batch, although no row can be added yet.
    expect([weightOf(tree.value), tree.canAddRows]).toEqual([[5, '5'], false]);
    fixture.componentRef.setInput('programLabel', 'SEA');
    await fixture.whenStable();
    // The tables are filled in a turn that may end after the fixture is stable, hence the repeated
    // check.
    await vi.waitFor(() => expect(tree.canAddRows).toBe(true));
    // Filling the table once the program is known is not an edit of the user, so nothing becomes
    // dirty.
    expect([tree.batchGroupsTable.value!.length, tree.dirty]).toEqual([1, false]);
  });

  it('says why nothing is shown when its program is not on the device', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const failure = { message: 'PROGRAM.ERROR.LOAD_PROGRAM_ERROR' };
    // Only the definitions fail to load. The program itself is still found, so its options are
    // applied and the catch doesn't wait for them forever.
    vi.spyOn(TestBed.inject(ProgramRefService), 'loadProgramPmfms').mockRejectedValue(failure);
    fixture.componentRef.setInput('showBatchTables', false);
    fixture.componentRef.setInput('programLabel', 'SEA');
    await tree.setValue(catchOf(5));
    await tree.save();
    await fixture.whenStable();
    expect(fixture.nativeElement.querySelector('app-error-line')?.textContent).toContain(
      failure.message,
    );
    expect(weightOf(tree.value)).toEqual([5, '5']);
  });

  it('is shown only with the options of its program: a species would ask for what they hide', async () => {
    const program$ = new Subject<Program>();
    vi.spyOn(TestBed.inject(ProgramRefService), 'watchByLabel').mockReturnValue(program$);
    fixture.componentRef.setInput('programLabel', 'SEA');
    await fixture.whenStable();
    // Not awaited here, since it can't end before the program is emitted below.
    const shown = tree.setValue(catchOf(5));
    await tree.batchGroupsTable.ready();
    await fixture.whenStable();
    // The table is ready by now, so the options of the program are all that keeps the species
    // back.
    expect(tree.batchGroupsTable.value).toEqual([]);
    program$.next(new Program());
    await shown;
    expect(tree.batchGroupsTable.value).toHaveLength(1);
  });

  it('never mixes with another: the last one given is shown and saved', async () => {
    fixture.componentRef.setInput('programLabel', 'SEA');
    await fixture.whenStable();
    await tree.setValue(catchOf(5));
    // Neither load is awaited, so the save queues behind both. When the turn of 6 comes, 7 has
    // already replaced it, and 6 is dropped without being shown.
    const loads = [tree.setValue(catchOf(6)), tree.setValue(catchOf(7))];
    await tree.save();
    await Promise.all(loads);
    expect([weightOf(tree.value), tree.loading]).toEqual([[7, '7'], false]);

    const strange = catchOf(8, 'SORTING_BATCH#1');
    await expect(tree.setValue(strange)).rejects.toThrow('label=CATCH_BATCH');
    await tree.save();
    // A refused catch is given back as it came, even after a save, while the table stays empty.
    expect([tree.value, tree.batchGroupsTable.value]).toEqual([strange, []]);
  });

  it('keeps its tab when the page around it changes its own', async () => {
    await fixture.whenStable();
    // The parameter of the surrounding page has no effect on these tabs; they follow their own
    // one, 'subtab'.
    address.next({ tab: 1 });
    expect(tree.selectedTabIndex).toBe(0);
    address.next({ tab: 1, subtab: 1 });
    expect(tree.selectedTabIndex).toBe(1);
  });

  it('leaves the address to the samples that are shown in its place', () => {
    // The stub keeps the router from really navigating, should the call be made.
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    fixture.componentRef.setInput('showBatchTables', false);
    tree.onTabChange({ index: 1 } as MatTabChangeEvent);
    expect(navigate).not.toHaveBeenCalled();
  });
});
