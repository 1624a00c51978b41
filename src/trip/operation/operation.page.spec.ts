import { ComponentFixture, TestBed } from '@angular/core/testing';
import { Params } from '@angular/router';
import { ModalController } from '@ionic/angular';
import { BehaviorSubject, of } from 'rxjs';
import { PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { Program } from '@referential/model/program';
import { Trip } from '@trip/model/trip';
import { provideTripPage, TripServiceFixture } from '@trip/pages/trip/trip-page-fixture';
import { OperationService } from '@trip/services/operation.service';
import { OperationPage } from './operation.page';

const toPmfm = (id: number, type: string) =>
  DenormalizedPmfmStrategy.fromObject({ id, type } as never);
const PMFMS: Record<string, DenormalizedPmfmStrategy[]> = {
  OPERATION: [toPmfm(PmfmIds.IS_SAMPLING, 'boolean')],
  SORTING_BATCH_INDIVIDUAL: [toPmfm(92, 'double')],
};

describe('The page of an operation', () => {
  let fixture: ComponentFixture<OperationPage>;

  async function openNew(properties = {}, queryParams: Params = {}): Promise<OperationPage> {
    const service = new TripServiceFixture();
    service.trip = Trip.fromObject({ id: 3, program: { id: 1, label: 'SEA' } });
    TestBed.configureTestingModule({
      providers: [
        provideTripPage({
          service,
          program$: new BehaviorSubject(Program.fromObject({ id: 1, label: 'SEA', properties })),
          loadPmfms: async (_, options) => PMFMS[options!.acquisitionLevel!] ?? [],
          answer: () => 'cancel',
          params: { tripId: '3', operationId: 'new' },
          queryParams,
        }),
        { provide: ModalController, useValue: {} },
        { provide: OperationService, useValue: { watchAll: () => of({ data: [] }) } },
      ],
    });
    fixture = TestBed.createComponent(OperationPage);
    fixture.detectChanges();
    const page = fixture.componentInstance;
    await vi.waitFor(() => expect(page.loading).toBe(false));
    await vi.waitFor(() => expect(page.measurementsForm.$pmfms.value).toHaveLength(1));
    return page;
  }

  const sample = ({ measurementsForm }: OperationPage, isSampling: boolean) =>
    measurementsForm.form.patchValue({ [PmfmIds.IS_SAMPLING]: isSampling });

  it('begins with the species of the program, once, as soon as the catch is to be sorted', async () => {
    const page = await openNew({ 'brenthal.trip.operation.batch.autoFill': 'true' });
    const autoFill = vi.spyOn(page.batchTree, 'autoFill').mockResolvedValue();
    sample(page, false);
    expect(autoFill).not.toHaveBeenCalled();
    sample(page, true);
    sample(page, false);
    sample(page, true);
    expect(autoFill).toHaveBeenCalledTimes(1);
  });

  it('shows the individuals when the address names their tab', async () => {
    const page = await openNew({}, { tab: '1', subtab: '1' });
    sample(page, true);
    await fixture.whenStable();
    expect(page.batchTree.selectedTabIndex).toBe(1);
  });
});
