import { Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { AlertController } from '@ionic/angular/alert-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { DataEntity } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { UserEventService } from '@core/social/user-event.service';
import { DeviceTrash } from '@data/services/device-trash';
import { Outbox } from '@data/services/outbox';
import { Waiting } from '@data/services/outbox-waiting';
import { DataStateComponent } from './data-state.component';
import { RecordTexts } from './record-texts';

const waiting = (id: number, error?: Waiting['error'], parent: object = { tripId: 7 }): Waiting => {
  return { type: 'HaulVO', parentId: 7, owner: '', record: { id, ...parent }, error };
};

const nameOf = async () => 'Haul';

async function showTrip(create: unknown, providers: Provider[]) {
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: AlertController, useValue: { create } },
      { provide: RecordTexts, useValue: {} },
      { provide: DeviceTrash, useValue: {} },
      { provide: UserEventService, useValue: {} },
      ...providers,
    ],
  });
  const fixture = TestBed.createComponent(DataStateComponent);
  const trip = Object.assign(new DataEntity(), { __typename: 'TripVO', id: 7 });
  fixture.componentRef.setInput('data', trip);
  fixture.componentRef.setInput('children', { type: 'HaulVO', parentKey: 'tripId' });
  await fixture.whenStable();
  return fixture.nativeElement.querySelector('button') as HTMLButtonElement;
}

it('says of a record what was refused beneath it, and leaves giving up to the list of those', async () => {
  const alert = { present: async () => undefined, onDidDismiss: async () => ({}) };
  const create = vi.fn(async (_options: { buttons: { role: string }[] }) => alert);
  const hauls = [waiting(-1), waiting(-2, { code: 400, message: 'Too late' })];
  const watch = (type: string) => of(type === 'HaulVO' ? hauls : []);
  const button = await showTrip(create, [
    { provide: Outbox, useValue: { watch, nameOf } },
    { provide: NetworkService, useValue: {} },
  ]);
  expect(button.title).toBe('QUALITY.REFUSED: Too late');
  button.click();
  await vi.waitFor(() => expect(create).toHaveBeenCalled());
  const [{ buttons }] = create.mock.calls[0];
  expect(buttons.map(({ role }) => role)).toEqual(['cancel', 'help', 'retry']);
});

it('says nothing of what waits beneath a record of another type that has the same number', async () => {
  const watch = (type: string) =>
    of(type === 'HaulVO' ? [waiting(-1, undefined, { portId: 7 })] : []);
  const button = await showTrip(vi.fn(), [
    { provide: Outbox, useValue: { watch, nameOf } },
    { provide: NetworkService, useValue: {} },
  ]);
  expect(button).toBeNull();
});

it('looks for the network before it sends again: a phone would stay offline', async () => {
  const alert = { present: async () => undefined, onDidDismiss: async () => ({ role: 'retry' }) };
  const network = { offline: true, tryOnline: async () => (network.offline = false) };
  const sendAll = vi.fn(async () => expect(network.offline).toBe(false));
  const button = await showTrip(
    async () => alert,
    [
      { provide: Outbox, useValue: { watch: () => of([waiting(-1)]), sendAll, nameOf } },
      { provide: NetworkService, useValue: network },
    ],
  );
  button.click();
  await vi.waitFor(() => expect(sendAll).toHaveBeenCalled());
});
