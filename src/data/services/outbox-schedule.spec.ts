import { TestBed } from '@angular/core/testing';
import { Outbox } from './outbox';
import { OutboxDevice, TYPE } from './outbox-fixture';
import { OutboxSchedule } from './outbox-schedule';

describe('OutboxSchedule', () => {
  let device: OutboxDevice;
  const save = (vessel: string) =>
    TestBed.inject(Outbox).save(TYPE, { observedLocationId: 12, vessel, comments: '' });
  async function start(user: string): Promise<void> {
    await device.start(user);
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
