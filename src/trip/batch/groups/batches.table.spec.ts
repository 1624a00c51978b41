/*
 * Runs BatchesTable against the real BatchModal, with the services around them replaced by small
 * stubs. The table asks the stubbed ModalController for a modal, which Modals builds as a test
 * component, fills in through its typing callback and closes, so that the result travels back to
 * the table. One row is edited and one is added this way, then the saved batches are compared with
 * what was typed and with what was there before.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController, ModalOptions } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Batch } from '@trip/model/batch';
import { BatchModal } from '../group-modal/batch.modal';
import { BatchesTable } from './batches.table';

const [WEIGHT, SIZE] = [91, 92];
const PMFMS = [
  DenormalizedPmfmStrategy.fromObject({
    id: WEIGHT,
    label: 'BATCH_MEASURED_WEIGHT',
    type: 'double',
  }),
  DenormalizedPmfmStrategy.fromObject({ id: SIZE, label: 'SIZE', name: 'Size', type: 'double' }),
];
const cod = { id: 1, label: 'COD', name: 'Cod' };

/** Shows the real modal, and lets a test type in it and validate. */
class Modals {
  typing: (modal: BatchModal) => void = () => undefined;
  /**
   * Resolver of the latest modal's promise. Each create replaces it, so modals have to be opened
   * one after the other.
   */
  private closing?: (result: { data?: unknown }) => void;

  async create({ component, componentProps }: ModalOptions) {
    const fixture = TestBed.createComponent(component as typeof BatchModal);
    Object.assign(fixture.componentInstance, componentProps);
    // Made before the modal is presented, because present closes it as well. The promise keeps its
    // result, so onDidDismiss may be read afterwards.
    const closed = new Promise<{ data?: unknown }>((resolve) => (this.closing = resolve));
    const present = async () => {
      await fixture.whenStable();
      // Values typed before the form is ready could be lost when it is filled, hence the wait on
      // both sides.
      await fixture.componentInstance['edited']().ready();
      await fixture.whenStable();
      this.typing(fixture.componentInstance);
      await fixture.componentInstance.close();
    };
    return { present, onDidDismiss: () => closed };
  }
  async dismiss(data?: unknown) {
    this.closing?.({ data });
    return true;
  }
}

it('edits the species of a plain catch in a modal, and keeps what was weighed', async () => {
  const modals = new Modals();
  TestBed.configureTestingModule({
    providers: [
      provideRouter([]),
      provideTranslateService(),
      { provide: AlertController, useValue: {} },
      { provide: ModalController, useValue: modals },
      { provide: PlatformService, useValue: {} },
      { provide: AccountService, useValue: {} },
      {
        provide: ProgramRefService,
        useValue: {
          loadProgramPmfms: async () => PMFMS,
          suggestTaxonGroups: async () => ({ data: [cod] }),
          suggestTaxonNames: async () => ({ data: [] }),
        },
      },
      {
        provide: LocalSettingsService,
        useValue: {
          getPageSettings: () => undefined,
          // Falls back on the label when the caller proposes no attributes.
          getFieldDisplayAttributes: (_: string, attributes?: string[]) => attributes ?? ['label'],
        },
      },
    ],
  });
  const fixture = TestBed.createComponent(BatchesTable);
  const table = Object.assign(fixture.componentInstance, {
    programLabel: 'SEA',
    showTaxonNameColumn: false,
  });
  // Loading is ended by hand between two waits, so that what follows finds the table rendered.
  const settle = async () => {
    await fixture.whenStable();
    table.markAsLoaded();
    await fixture.whenStable();
  };
  await settle();
  // The weight has no column in this table, yet it is part of the row's batch and has to survive
  // the edit.
  table.value = [
    Batch.fromObject({
      id: 7,
      rankOrder: 1,
      label: 'SORTING_BATCH#1',
      taxonGroup: cod,
      measurementValues: { [WEIGHT]: '12.5', [SIZE]: '3' },
    }),
  ];
  await settle();
  const headers = [...fixture.nativeElement.querySelectorAll('th')].map((th) => th.textContent);
  expect(headers.join()).toContain('Size');
  expect(headers.join()).not.toContain('WEIGHT');

  // Serves both openings below, which is why the edited batch and the new one end up with the same
  // comment.
  modals.typing = (modal) => {
    modal['edited']().form.patchValue({ taxonGroup: cod, comments: 'on ice' });
  };
  await table.openRow(7, table.dataSource!.rows[0]);
  await table.openNewRowDetail();
  await table.save();
  // Properties left out here are not compared, but the number of batches must be exactly two. The
  // second gets label and rank 2 without anyone typing them: they come from the numbering done
  // before its modal opens.
  expect(table.value!.map((batch) => batch.asObject())).toMatchObject([
    {
      id: 7,
      label: 'SORTING_BATCH#1',
      comments: 'on ice',
      measurementValues: { [WEIGHT]: '12.5', [SIZE]: '3' },
    },
    { label: 'SORTING_BATCH#2', rankOrder: 2, comments: 'on ice' },
  ]);
});
