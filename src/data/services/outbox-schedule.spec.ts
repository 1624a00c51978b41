import { TestBed } from '@angular/core/testing';
import { NetworkService } from '@core/network/network.service';
import { Peer } from '@core/network/peer';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { DeviceTrash } from './device-trash';
import { Outbox } from './outbox';
import { FakeLocks, OutboxDevice, TYPE } from './outbox-fixture';
import { OutboxSchedule } from './outbox-schedule';

describe('OutboxSchedule', () => {
  let device: OutboxDevice;
  const save = (vessel: string) =>
    TestBed.inject(Outbox).save(TYPE, { observedLocationId: 12, vessel, comments: '' });
  async function start(user: string, locks?: FakeLocks): Promise<void> {
    await device.start(user, locks);
    TestBed.inject(OutboxSchedule).start();
  }

  beforeEach(() => (device = new OutboxDevice()));

  it('sends after each connection and each start, and asks for services only then', async () => {
    const { server } = device;
    await start('jane');
    await device.reconnect();
    expect(device.loads).toBe(0);
    device.goOffline();
    await save('Albatros');
    await device.reconnect();
    await vi.waitFor(() => expect(server.records).toHaveLength(1));
    device.goOffline();
    await save('Belle');
    device.connection.deviceType = 'wifi';
    await start('jane');
    await vi.waitFor(() => expect(server.records).toHaveLength(2));
  });

  it('sends what a form is still saving when the network returns', async () => {
    await start('jane');
    device.goOffline();
    let findParent = (_parent: undefined) => {};
    const parent = new Promise<undefined>((resolve) => (findParent = resolve));
    const reading = vi.spyOn(TestBed.inject(DeviceTrash), 'findParent').mockReturnValue(parent);
    const saving = save('Albatros');
    await vi.waitFor(() => expect(reading).toHaveBeenCalled());
    await device.reconnect();
    await new Promise((resolve) => setTimeout(resolve, 10));
    findParent(undefined);
    await saving;
    await vi.waitFor(() => expect(device.server.records).toHaveLength(1));
  });

  it('sends what was saved without network while an earlier record is still on its way', async () => {
    const { server, connection } = device;
    await start('jane');
    device.goOffline();
    await save('Albatros');
    let release = () => {};
    const held = new Promise<void>((resolve) => (release = resolve));
    connection.answer = async (request) => {
      if (request.operationName === 'SaveLanding') await held;
      return server.answer(request);
    };
    await device.reconnect();
    await vi.waitFor(() => expect(connection.operations).toContain('SaveLanding'));
    device.goOffline();
    await save('Belle');
    await device.reconnect();
    release();
    await vi.waitFor(() => expect(server.records).toHaveLength(2));
  });

  it('tells once after a login what other users have on the device, and sends it when they come', async () => {
    const told = () => device.connection.toasts.filter(({ type }) => type === 'warning');
    await start('jane');
    device.goOffline();
    await save('Albatros');
    await save('Belle');
    device.connection.deviceType = 'wifi';
    await start('john');
    await vi.waitFor(() => expect(told()).toHaveLength(1));
    expect(told()[0].messageParams).toEqual({ count: 2, names: 'jane' });
    await device.reconnect();
    device.login('john');
    await new Promise((resolve) => setTimeout(resolve, 10));
    expect(device.server.records).toEqual([]);
    device.login('jane');
    await vi.waitFor(() => expect(device.server.records).toHaveLength(2));
    expect(told()).toHaveLength(1);
  });

  it('tells who chooses another server what waits for the former one', async () => {
    const { connection } = device;
    await start('jane');
    device.goOffline();
    await save('Albatros');
    connection.servers.set('http://other', '2.0.0');
    await TestBed.inject(NetworkService).restart(Peer.parseUrl('http://other'));
    const message = 'NETWORK.INFO.RECORDS_OF_FORMER_SERVER';
    const messageParams = { count: 1, url: 'http://node' };
    await vi.waitFor(() =>
      expect(connection.toasts).toContainEqual(expect.objectContaining({ message, messageParams })),
    );
  });

  it('sends what its user has recorded before a new password', async () => {
    await start('jane');
    device.goOffline();
    await save('Albatros');
    device.login('jane', 'new key');
    await device.reconnect();
    await vi.waitFor(() => expect(device.server.records).toMatchObject([{ by: 'token new key' }]));
    expect(device.connection.toasts.map(({ message }) => message)).not.toContain(
      'NETWORK.INFO.RECORDS_OF_OTHERS',
    );
  });

  it('sends what another tab had kept before a new password, once that is closed', async () => {
    const locks = new FakeLocks();
    await device.start('jane', locks);
    device.goOffline();
    await save('Albatros');
    const first = TestBed.inject(EntitiesStorage);
    device.connection.changeDevice('wifi');
    await start('jane', locks);
    expect(await TestBed.inject(Outbox).canKeep()).toBe(false);
    device.login('jane', 'new key');
    await new Promise((resolve) => setTimeout(resolve, 10));
    await first.stop();
    await vi.waitFor(() => expect(device.server.records).toMatchObject([{ by: 'token new key' }]));
  });

  it('sends what is saved after a logout in another tab when its user is back, and says so', async () => {
    await start('jane');
    device.logout();
    const kept = await save('Albatros');
    await TestBed.inject(Outbox).save(TYPE, { ...kept, comments: 'Corrected' });
    const told = device.connection.toasts.map(({ message }) => message);
    expect(told).toContain('NETWORK.INFO.WAITS_FOR_LOGIN');
    device.login('john');
    await new Promise((resolve) => setTimeout(resolve, 10));
    expect(device.server.records).toEqual([]);
    device.login('jane');
    await vi.waitFor(() =>
      expect(device.server.records).toMatchObject([{ comments: 'Corrected' }]),
    );
  });
});
