import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { DeviceTrash } from './device-trash';
import { Outbox } from './outbox';
import { Waiting } from './outbox-waiting';
import { Landing, LandingServer, OutboxDevice, TYPE } from './outbox-fixture';

describe('A record that waits here and was changed elsewhere', () => {
  let device: OutboxDevice;
  let server: LandingServer;

  const outbox = () => TestBed.inject(Outbox);
  const save = (record: Landing) => outbox().save<Landing>(TYPE, record);
  const entry = async () => (await outbox().load<Landing>(TYPE, 301))!;
  const changeAtDesk = (comments: string) => {
    const [record] = server.records;
    server.records = [{ ...record, comments, updateDate: `2028-${comments.length}` }];
  };

  beforeEach(async () => {
    device = new OutboxDevice();
    ({ server } = device);
    await device.start();
    const saved = await save({ observedLocationId: 12, vessel: 'Albatros', comments: 'one' });
    device.goOffline();
    await save({ ...saved, comments: 'mine' });
    changeAtDesk('desk');
    await device.reconnect();
    await outbox().sendAll();
  });

  it('is kept with what its page saves since, though that is refused again', async () => {
    const conflicts: Waiting[] = [];
    outbox().onConflict.subscribe((conflict) => conflicts.push(conflict));
    const { record } = await entry();
    await save({ ...record, comments: 'mine again' });
    expect(await entry()).toMatchObject({ record: { comments: 'mine again' }, error: {} });
    expect(conflicts).toMatchObject([{ record: { id: 301 }, error: {} }]);
    expect(server.content).toEqual(['Albatros desk']);
  });

  it('replaces the state that its user has seen, and no later one', async () => {
    const seen = (await outbox().readStored(await entry()))!;
    changeAtDesk('desk again');
    await outbox().replace(await entry(), seen);
    expect(server.content).toEqual(['Albatros desk again']);
    const newest = (await outbox().readStored(await entry()))!;
    await outbox().replace(await entry(), newest);
    expect(server.content).toEqual(['Albatros mine']);
    expect((await entry()).sent).toMatchObject({ comments: 'mine' });
  });

  it('gives way to the text of the server, and can be read, but not restored', async () => {
    await outbox().delete(TYPE, 301, true);
    const [trashed] = await firstValueFrom(TestBed.inject(DeviceTrash).watch());
    expect(trashed).toMatchObject({ record: { comments: 'mine' }, note: { gaveWay: true } });
    await expect(TestBed.inject(DeviceTrash).restore(trashed)).rejects.toThrow('gave way');
    await outbox().sendAll();
    expect(server.content).toEqual(['Albatros desk']);
  });
});
