import { HttpErrorResponse } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { FakeRequest } from '@core/network/connection-fixture';
import { FakeStorage } from '@core/storage/fake-storage';
import { Outbox } from './outbox';
import { Landing, LandingServer, OutboxDevice, TYPE } from './outbox-fixture';

describe('The outbox, when something fails', () => {
  let device: OutboxDevice;
  let server: LandingServer;

  const outbox = () => TestBed.inject(Outbox);
  const save = (record: Landing, form?: object) => outbox().save(TYPE, record, form);
  const entries = () => firstValueFrom(outbox().watch<Landing>(TYPE));
  const landing: Landing = { observedLocationId: 12, vessel: 'Albatros', comments: 'one' };
  /** What becomes of the answers to saves. */
  const answerSaves = (answer: (request: FakeRequest) => unknown) =>
    (device.connection.answer = (request) =>
      request.operationName === 'SaveLanding' ? answer(request) : server.answer(request));

  beforeEach(async () => {
    device = new OutboxDevice();
    ({ server } = device);
    await device.start();
  });

  afterEach(() => vi.useRealTimers());

  it('creates a record once when the server fails after saving it, and the form saves again', async () => {
    let failures = 1;
    answerSaves((request) => {
      const answer = server.answer(request);
      // All that waits sets out at that moment.
      void outbox().sendAll();
      return failures-- > 0 ? { code: 500, message: 'Internal error' } : answer;
    });
    const form = {};
    await expect(save(landing, form)).rejects.toMatchObject({ serverCode: 500 });
    await outbox().sendAll();
    expect(server.content).toEqual(['Albatros one']);
    await save({ ...landing, comments: 'two' }, form);
    expect(server.content).toEqual(['Albatros two']);
  });

  it.each([
    ['lost', 'refused', 400],
    ['lost', 'a failure', 500],
    ['a failure', 'refused', 400],
    ['a failure', 'a failure', 500],
  ])(
    'has a record once when its first answer is %s, and the next one %s',
    async (first, _next, code) => {
      const answers = [
        (request: FakeRequest) => {
          server.answer(request);
          if (first === 'lost') throw new HttpErrorResponse({ status: 0 });
          return { code: 500, message: 'Internal error' };
        },
        () => ({ code, message: 'Not saved' }),
      ];
      answerSaves((request) => (answers.shift() ?? server.answer)(request));
      const form = {};
      // Told of a failure, the form still has a new record.
      const held = await save(landing, form).catch(() => landing);
      await expect(save({ ...held, comments: 'two' }, form)).rejects.toBeDefined();
      await outbox().sendAll();
      expect(server.content).toEqual(['Albatros one']);
      await save({ ...held, comments: 'three' }, form);
      expect(server.content).toEqual(['Albatros three']);
    },
  );

  it('still sends what waited for the network before a change that is refused', async () => {
    server.lostAnswers = 1;
    const held = await save(landing);
    device.goOffline();
    await save({ ...held, comments: 'two' });
    const answers = [{ code: 400, message: 'Not saved' }];
    answerSaves((request) => answers.shift() ?? server.answer(request));
    device.connection.changeDevice('wifi');
    await expect(save({ ...held, comments: 'three' })).rejects.toBeDefined();
    await outbox().sendAll();
    expect(server.content).toEqual(['Albatros two']);
  });

  it('says why a record does not leave that is too large for what stands before the server', async () => {
    device.goOffline();
    await save(landing);
    answerSaves(() => {
      throw new HttpErrorResponse({ status: 413, error: '<h1>Request Entity Too Large</h1>' });
    });
    await device.reconnect();
    await outbox().sendAll();
    expect((await entries())[0].error).toBeDefined();
  });

  it('refuses no record because the code that sends it could not be fetched', async () => {
    device.goOffline();
    await save(landing);
    device.connection.deviceType = 'wifi';
    await device.start();
    device.missingCode = 1;
    await outbox().sendAll();
    expect((await entries())[0].error).toBeUndefined();
    await outbox().sendAll();
    expect(server.content).toEqual(['Albatros one']);
  });

  it('counts what answers in the place of the server, until the record is there', async () => {
    answerSaves(() => {
      throw new HttpErrorResponse({ status: 502, error: '<h1>Bad gateway</h1>' });
    });
    vi.useFakeTimers();
    await save(landing);
    await vi.advanceTimersByTimeAsync(6 * 60_000);
    expect((await entries())[0]).toMatchObject({ failures: { status: 502, count: 2 } });
    answerSaves(server.answer);
    await vi.advanceTimersByTimeAsync(6 * 60_000);
    expect(server.content).toEqual(['Albatros one']);
    expect((await entries())[0].failures).toBeUndefined();
  });

  it('goes on with what was refused once, and has arrived without an answer since', async () => {
    device.goOffline();
    await save(landing);
    answerSaves(() => ({ code: 400, message: 'Too late' }));
    await device.reconnect();
    await outbox().sendAll();
    expect((await entries())[0].error).toBeDefined();
    vi.useFakeTimers();
    answerSaves(server.answer);
    server.lostAnswers = 1;
    await outbox().sendAll();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await entries()).toMatchObject([{ error: undefined, sent: { id: 301 } }]);
  });

  it('deletes on the server at once what was deleted here while it was on its way', async () => {
    vi.useFakeTimers();
    let release = () => undefined as void;
    answerSaves(async (request) => {
      const answer = server.answer(request);
      await new Promise<void>((resolve) => (release = resolve));
      return answer;
    });
    const saving = save(landing);
    await vi.advanceTimersByTimeAsync(11_000);
    await outbox().delete(TYPE, (await saving).id);
    release();
    await vi.advanceTimersByTimeAsync(1000);
    expect(server.content).toEqual([]);
  });

  it('sends a record once when the device is full, also after a restart', async () => {
    device.goOffline();
    await save(landing);
    await vi.waitFor(() =>
      expect(JSON.stringify([...device.storage.content])).toContain('Albatros'),
    );
    device.storage.refuses = () => true;
    await device.reconnect();
    await outbox().sendAll();
    device.storage = new FakeStorage(device.storage.content);
    await device.start();
    await outbox().sendAll();
    expect(server.content).toEqual(['Albatros one']);
  });
});
