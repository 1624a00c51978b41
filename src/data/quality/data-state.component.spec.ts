import { TestBed } from '@angular/core/testing';
import { AlertController } from '@ionic/angular/alert-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { DataEntity } from '@core/model';
import { Outbox, Waiting } from '@data/services/outbox';
import { DataStateComponent } from './data-state.component';

const waiting = (id: number, error?: Waiting['error']): Waiting => {
  return { type: 'HaulVO', parentId: 7, owner: '', record: { id }, error };
};

it('says of a record what was refused beneath it, and leaves giving up to the list of those', async () => {
  const alert = { present: async () => undefined, onDidDismiss: async () => ({}) };
  const create = vi.fn(async (_options: { buttons: { role: string }[] }) => alert);
  const hauls = [waiting(-1), waiting(-2, { code: 521, message: 'Too late' })];
  const watch = (type: string) => of(type === 'HaulVO' ? hauls : []);
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: AlertController, useValue: { create } },
      { provide: Outbox, useValue: { watch } },
    ],
  });
  const fixture = TestBed.createComponent(DataStateComponent);
  const trip = Object.assign(new DataEntity(), { __typename: 'TripVO', id: 7 });
  fixture.componentRef.setInput('data', trip);
  fixture.componentRef.setInput('childType', 'HaulVO');
  await fixture.whenStable();
  const button: HTMLButtonElement = fixture.nativeElement.querySelector('button');
  expect(button.title).toBe('QUALITY.REFUSED');
  button.click();
  const [{ buttons }] = create.mock.calls[0];
  expect(buttons.map(({ role }) => role)).toEqual(['cancel', 'send']);
});
