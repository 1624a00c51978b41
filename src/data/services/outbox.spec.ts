import { TestBed } from '@angular/core/testing';
import { firstValueFrom } from 'rxjs';
import { EntitiesStorage } from '@core/storage/entities-storage';
import { FakeStorage } from '@core/storage/fake-storage';
import { Outbox } from './outbox';
import { withWaiting } from './outbox-waiting';
import { FakeLocks, Landing, LandingServer, OutboxDevice, TYPE } from './outbox-fixture';

describe('Outbox', () => {
  let device: OutboxDevice;
  let server: LandingServer;

  const outbox = () => TestBed.inject(Outbox);
  /** It was open already when the first one is closed, and takes over the offline data. */
  const goOnInSecondTab = async (locks: FakeLocks) => {
    const first = TestBed.inject(EntitiesStorage);
    await device.start('jane', locks);
    expect(await outbox().canKeep()).toBe(false);
    await first.stop();
    await vi.waitFor(async () => expect(await outbox().canKeep()).toBe(true));
  };
  const save = (record: Landing) => outbox().save(TYPE, record);
  const landing = (vessel: string, comments = 'one'): Landing => ({
    observedLocationId: 12,
    vessel,
    comments,
  });
  const entries = () => firstValueFrom(outbox().watch<Landing>(TYPE));
  const waiting = async () =>
    (await entries())
      .filter(({ sent }) => !sent)
      .map(({ record: { id, vessel, comments }, error }) =>
        [id, vessel, comments, error && (error.serverCode ?? error.code)].filter(Boolean).join(' '),
      );
  const trash = async () =>
    (await TestBed.inject(EntitiesStorage).loadAll<Landing>(`Trash#${TYPE}`)).data.map(
      ({ vessel, comments }) => `${vessel} ${comments}`,
    );
  async function goOnline(): Promise<void> {
    await device.reconnect();
    await outbox().sendAll();
  }

  beforeEach(() => {
    device = new OutboxDevice();
    ({ server } = device);
  });

  afterEach(() => vi.useRealTimers());

  it.each([
    ['computer', []],
    ['phone', ['mobile']],
  ])('keeps, changes and deletes without network, and creates once: %s', async (_, platforms) => {
    device.connection.platforms = platforms;
    await device.start();
    device.goOffline();
    const first = await save(landing('Albatros'));
    const second = await save(landing('Belle'));
    await save(landing('Corail'));
    await save({ ...second, comments: 'two' });
    expect(await outbox().delete(TYPE, first.id)).toBe(true);
    await device.start();
    expect(await waiting()).toEqual(['-2 Belle two', '-3 Corail one']);
    const held = await outbox().load<Landing>(TYPE, -3);
    await save({ ...held!.record, comments: 'three' });
    expect(server.content).toEqual([]);
    await Promise.all([goOnline(), outbox().sendAll()]);
    expect(server.content).toEqual(['Belle two', 'Corail three']);
    await device.start();
    await outbox().sendAll();
    expect(server.content).toHaveLength(2);
    expect(await waiting()).toEqual([]);
    expect(await trash()).toEqual(['Albatros one']);
  });

  it('creates once when answers are lost, with what was typed since', async () => {
    await device.start();
    server.records = [{ ...landing('Albatros', 'of a colleague'), id: 7, updateDate: 'x' }];
    server.lostAnswers = 1;
    const held = await save(landing('Albatros'));
    expect(held.id).toBe(-1);
    expect(server.records).toHaveLength(2);
    device.goOffline();
    await save({ ...held, vessel: 'Belle', comments: 'two' });
    server.lostAnswers = 1;
    await goOnline();
    expect(await waiting()).toEqual(['301 Belle two']);
    await device.start();
    await outbox().sendAll();
    expect(server.content).toEqual(['Albatros of a colleague', 'Belle two']);
    expect(await waiting()).toEqual([]);
  });

  it('creates once wherever the application is killed, and keeps what was typed meanwhile', async () => {
    for (let writes = 0, killed = true; killed; writes++) {
      device = new OutboxDevice();
      ({ server } = device);
      await device.start();
      device.goOffline();
      const saved = await save(landing('Albatros'));
      const { storage } = device;
      storage.writesLeft = writes;
      let typed: Promise<unknown> | undefined;
      let last = 'one';
      device.connection.answer = (request) => {
        if (request.operationName === 'SaveLanding')
          typed ??= save({ ...saved, comments: 'two' }).then(() => (last = 'two'));
        return server.answer(request);
      };
      let done = false;
      void goOnline()
        .then(() => typed)
        .then(() => (done = true));
      await vi.waitFor(() => expect(done || storage.writesLeft < 0).toBe(true));
      await new Promise((resolve) => setTimeout(resolve, 20));
      killed = !done;
      device.connection.answer = server.answer;
      device.storage = new FakeStorage(storage.content);
      await device.start();
      await outbox().sendAll();
      expect(server.records, `killed after ${writes} writes`).toHaveLength(1);
      if (last === 'two') expect(server.content).toEqual(['Albatros two']);
      expect(await waiting(), `killed after ${writes} writes`).toEqual([]);
    }
  }, 30_000);

  it.each([
    { desk: undefined, expected: [] },
    { desk: 'of a desk', expected: ['Albatros of a desk'] },
  ])(
    'deletes on the server what has arrived without an answer, unless changed there: $desk',
    async ({ desk, expected }) => {
      await device.start();
      server.lostAnswers = 1;
      const held = await save(landing('Albatros'));
      device.goOffline();
      expect(await outbox().delete(TYPE, held.id)).toBe(true);
      expect([await waiting(), await trash()]).toEqual([[], ['Albatros one']]);
      if (desk) server.records[0].comments = desk;
      await goOnline();
      expect(server.content).toEqual(expected);
    },
  );

  it.each([
    { typed: undefined, expected: [] },
    { typed: 'two', expected: ['301 Albatros two 521'] },
  ])(
    'asks whether a record is one that a desk has corrected, and overwrites nothing: $typed',
    async ({ typed, expected }) => {
      await device.start();
      server.lostAnswers = 1;
      const held = await save(landing('Albatros'));
      Object.assign(server.records[0], { comments: 'of a desk', updateDate: '2028' });
      if (typed) await save({ ...held, comments: typed });
      for (const _round of [1, 2]) await outbox().sendAll();
      expect(server.content).toEqual(['Albatros of a desk']);
      const [entry] = await entries();
      expect(entry).toMatchObject({
        error: { message: 'NETWORK.ERROR.LOOKS_ALIKE' },
        alike: [{ id: 301, comments: 'of a desk' }],
      });
      await outbox().isSame(entry, entry.alike![0]);
      expect(server.content).toEqual(['Albatros of a desk']);
      expect(await waiting()).toEqual(expected);
    },
  );

  it('finds the change that waits when a record was changed under both its numbers', async () => {
    await device.start();
    server.lostAnswers = 1;
    await save(landing('Albatros'));
    // From the list of the server, before this device knows that it is the same.
    const [{ by: _by, ...listed }] = server.records;
    device.goOffline();
    await save({ ...listed, comments: 'two' });
    server.records[0] = { ...server.records[0], comments: 'of a desk', updateDate: '2028' };
    await goOnline();
    const first = (await outbox().load(TYPE, -1))!;
    await outbox().isSame(first, first.alike![0]);
    expect(await outbox().load(TYPE, 301)).toMatchObject({
      record: { comments: 'two' },
      error: {},
    });
  });

  it('sends a second record of a vessel beside one that has come since, once its user says so', async () => {
    await device.start();
    vi.useFakeTimers();
    server.lostMessages = 1;
    await save(landing('Albatros'));
    await save(landing('Albatros', 'second'));
    server.records.push({ ...landing('Albatros', 'of a desk'), id: 7, updateDate: 'x' });
    await outbox().sendAll();
    expect(server.content).toEqual(['Albatros of a desk', 'Albatros second']);
    await outbox().isAnother((await entries()).find(({ alike }) => alike)!);
    await vi.advanceTimersByTimeAsync(400_000);
    expect(server.content).toEqual(['Albatros of a desk', 'Albatros one', 'Albatros second']);
  });

  it.each([true, false])(
    'sends once what a slow server saves after a restart: %s',
    async (isSaved) => {
      await device.start();
      vi.useFakeTimers();
      server.isBusy = true;
      await save(landing('Albatros'));
      await device.start();
      await outbox().sendAll();
      await vi.advanceTimersByTimeAsync(200_000);
      expect(server.content).toEqual([]);
      if (isSaved) server.saveLate!();
      await vi.advanceTimersByTimeAsync(200_000);
      expect(server.content).toEqual(['Albatros one']);
      expect(await waiting()).toEqual([]);
    },
  );

  it('sends once what the server saves while its list is on its way', async () => {
    await device.start();
    vi.useFakeTimers();
    server.isBusy = true;
    await save(landing('Albatros'));
    await vi.advanceTimersByTimeAsync(299_000);
    device.connection.answer = async (request) => {
      const answer = server.answer(request);
      server.saveLate?.();
      server.saveLate = undefined;
      await new Promise((resolve) => setTimeout(resolve, 2000));
      return answer;
    };
    void outbox().sendAll();
    await vi.advanceTimersByTimeAsync(100_000);
    expect(server.content).toEqual(['Albatros one']);
    expect(await waiting()).toEqual([]);
  });

  it('brings what an earlier version has sent without an answer to the server once', async () => {
    await device.start();
    device.goOffline();
    await save(landing('Albatros'));
    server.records = [{ ...landing('Albatros'), id: 7, updateDate: 'x' }];
    const note = { content: { vessel: 'Albatros' }, known: [] };
    device.storage.content.set('sendingJournal', { [`${TYPE}:-1`]: note });
    await goOnline();
    expect(server.records).toHaveLength(1);
    expect(await waiting()).toEqual([]);
  });

  it('sends nothing as another user or to another server, also when they change on the way', async () => {
    const { connection } = device;
    connection.servers.set('http://other', '2.0.0');
    await device.start();
    device.goOffline();
    await save(landing('Albatros'));
    device.login('john');
    expect(await waiting()).toEqual([]);
    await goOnline();
    device.login('jane');
    connection.answer = (request) => {
      // The list is asked for right before the record leaves.
      if (request.operationName === 'Landings') device.login('john');
      return server.answer(request);
    };
    await outbox().sendAll();
    connection.answer = server.answer;
    connection.settings.peerUrl = 'http://other';
    await device.start();
    await outbox().sendAll();
    expect(server.records).toEqual([]);
    connection.settings.peerUrl = 'http://node';
    await device.start();
    await outbox().sendAll();
    expect(server.records).toMatchObject([{ vessel: 'Albatros', by: 'token jane' }]);
  });

  it('shows what the server refuses until it is corrected or given up, and tells it once', async () => {
    const told = () => device.connection.toasts.filter(({ type }) => type === 'error');
    await device.start();
    device.goOffline();
    const first = await save(landing('Albatros'));
    const second = await save(landing('Belle'));
    server.refusal = { code: 400, message: 'Too late' };
    await goOnline();
    await outbox().sendAll();
    expect(told().map(({ messageParams }) => messageParams)).toEqual([
      { name: 'Albatros', reason: 'Too late' },
      { name: 'Belle', reason: 'Too late' },
    ]);
    await expect(save({ ...first, comments: 'two' })).rejects.toMatchObject({ code: 252 });
    await device.start();
    expect(await waiting()).toEqual(['-1 Albatros one 400', '-2 Belle one 400']);
    server.refusal = undefined;
    expect(await save({ ...first, comments: 'two' })).toMatchObject({ id: 301 });
    expect(await outbox().delete(TYPE, second.id)).toBe(true);
    expect(await waiting()).toEqual([]);
    expect(server.content).toEqual(['Albatros two']);
    // A new record that is refused while its form is open leaves nothing behind.
    server.refusal = { code: 400, message: 'Too late' };
    await expect(save(landing('Corail'))).rejects.toMatchObject({ details: 'Too late' });
    expect(await waiting()).toEqual([]);
    expect(told()).toHaveLength(2);
  });

  it('moves a change to the trash when the server no longer has the record', async () => {
    await device.start();
    const saved = await save(landing('Albatros'));
    device.goOffline();
    await save({ ...saved, comments: 'two' });
    server.records = [];
    await goOnline();
    expect(await waiting()).toEqual([]);
    expect(await trash()).toEqual(['Albatros two']);
    expect(device.connection.toasts.at(-1)).toMatchObject({ messageParams: { name: 'Albatros' } });
  });

  it('lets an open page go on with a record that was sent meanwhile', async () => {
    await device.start();
    device.goOffline();
    const open = await save(landing('Albatros'));
    const arrival = firstValueFrom(outbox().watchArrival(TYPE, open.id));
    await goOnline();
    expect(await arrival).toBe(301);
    expect(await outbox().load(TYPE, open.id)).toMatchObject({ sent: { id: 301 } });
    await save({ ...open, comments: 'two' });
    const saved = await save({ ...open, comments: 'three' });
    device.goOffline();
    const again = await save({ ...saved, comments: 'four' });
    await goOnline();
    // The page still has the date from before it was sent.
    expect(await save({ ...again, comments: 'five' })).toMatchObject({ id: 301 });
    expect(server.content).toEqual(['Albatros five']);
    expect(await outbox().delete(TYPE, open.id)).toBe(false);
  });

  it('knows for good what a record is called on the server, also one that an older version has sent', async () => {
    await device.start();
    device.goOffline();
    const open = await save(landing('Albatros'));
    await goOnline();
    await new Promise((resolve) => setTimeout(resolve, 50));
    device.storage.content.delete('entities#SentNumbers');
    await device.start();
    await save(landing('Belle'));
    const sent = (await entries()).map(({ id }) => id!);
    await TestBed.inject(EntitiesStorage).deleteMany(sent, { entityName: 'Waiting' });
    const read = async (id: number) => server.records.find((record) => record.id === id);
    expect(await outbox().loadNewest<Landing>(TYPE, open.id, read)).toMatchObject({ id: 301 });
    // Nobody knows any more on which state this was typed.
    await expect(save({ ...open, comments: 'two' })).rejects.toMatchObject({ code: 521 });
    expect(server.content).toEqual(['Albatros one', 'Belle one']);
  });

  it('has what a form of a second tab has sent once, however long the server is busy', async () => {
    const locks = new FakeLocks();
    await device.start('jane', locks);
    const first = TestBed.inject(EntitiesStorage);
    await first.ready();
    await device.start('jane', locks);
    const form = {};
    const saveForm = (comments: string) =>
      outbox().save(TYPE, { ...landing('Albatros'), comments }, form);
    server.isBusy = true;
    await expect(saveForm('one')).rejects.toMatchObject({ message: 'ERROR.NOTHING_SAVED_YET' });
    await expect(saveForm('two')).rejects.toMatchObject({ message: 'ERROR.NOTHING_SAVED_YET' });
    // Another form has another landing of the vessel.
    await outbox().save(TYPE, landing('Albatros'), {});
    server.saveLate!();
    await first.stop();
    await vi.waitFor(async () => expect(await outbox().canKeep()).toBe(true));
    expect(await saveForm('three')).toMatchObject({ comments: 'three' });
    expect(server.content).toEqual(['Albatros one', 'Albatros three']);
  });

  describe('in a second tab', () => {
    const form = {};
    const saveForm = (comments: string, record: Landing = landing('Albatros')) =>
      outbox().save<Landing>(TYPE, { ...record, comments }, form);
    const nothingYet = { message: 'ERROR.NOTHING_SAVED_YET' };

    beforeEach(async () => {
      const locks = new FakeLocks();
      await device.start('jane', locks);
      await TestBed.inject(EntitiesStorage).ready();
      await device.start('jane', locks);
    });

    it('has a new record once when what was typed after a lost answer is refused', async () => {
      server.lostAnswers = 1;
      await expect(saveForm('one')).rejects.toMatchObject(nothingYet);
      server.refusal = { code: 400, message: 'Too late' };
      await expect(saveForm('two')).rejects.toMatchObject({ details: 'Too late' });
      server.refusal = undefined;
      await saveForm('three');
      expect(server.content).toEqual(['Albatros three']);
    });

    it('knows a record by an answer that came late, and overwrites no correction', async () => {
      vi.useFakeTimers();
      let release = () => undefined as void;
      device.connection.answer = async (request) => {
        const answer = server.answer(request);
        if (request.operationName === 'SaveLanding')
          await new Promise<void>((resolve) => (release = resolve));
        return answer;
      };
      const saving = expect(saveForm('one')).rejects.toMatchObject(nothingYet);
      await vi.advanceTimersByTimeAsync(11_000);
      await saving;
      device.connection.answer = server.answer;
      release();
      await vi.advanceTimersByTimeAsync(100);
      Object.assign(server.records[0], { comments: 'of a desk', updateDate: '2028' });
      await expect(saveForm('two')).rejects.toMatchObject({ code: 521 });
      expect(server.content).toEqual(['Albatros of a desk']);
    });

    it('takes an earlier change of its own form for no conflict', async () => {
      const saved = await saveForm('one');
      server.isBusy = true;
      await expect(saveForm('two', saved)).rejects.toMatchObject(nothingYet);
      device.connection.answer = (request) => {
        if (request.operationName === 'SaveLanding') server.saveLate!();
        return server.answer(request);
      };
      await saveForm('three', saved);
      expect(server.content).toEqual(['Albatros three']);
    });
  });

  it('brings nothing back that was deleted here when its page is still open', async () => {
    await device.start();
    device.goOffline();
    const open = await save(landing('Albatros'));
    await outbox().delete(TYPE, open.id);
    await expect(save(open)).rejects.toMatchObject({ message: 'ERROR.NO_LONGER_ON_DEVICE' });
  });

  it('takes what a page types while its last two changes leave slowly for no conflict', async () => {
    await device.start();
    const saved = await save(landing('Albatros'));
    vi.useFakeTimers();
    const releases: (() => void)[] = [];
    device.connection.answer = async (request) => {
      if (request.operationName === 'SaveLanding')
        await new Promise<void>((resolve) => releases.push(resolve));
      return server.answer(request);
    };
    const typed = ['two', 'three', 'four'].map((comments) => save({ ...saved, comments }));
    for (let sendings = 1; sendings <= 3; sendings++) {
      await vi.advanceTimersByTimeAsync(11_000);
      releases.forEach((release) => release());
    }
    await vi.advanceTimersByTimeAsync(11_000);
    await Promise.all(typed);
    const last = save({ ...saved, comments: 'five' });
    await vi.advanceTimersByTimeAsync(100);
    releases.forEach((release) => release());
    await last;
    expect(server.content).toEqual(['Albatros five']);
  });

  it('lists without network what was sent in a short connection', async () => {
    await device.start();
    device.goOffline();
    await save(landing('Albatros'));
    const second = await save(landing('Belle'));
    await goOnline();
    const older = server.records;
    await save({ ...second, comments: 'two' });
    device.goOffline();
    await save({ ...older[0], comments: 'three' });
    await save(landing('Corail'));
    const held = await entries();
    const shown = (rows: Landing[], offline: boolean) =>
      withWaiting(rows, held, offline).map(({ id, vessel, comments }) =>
        [id, vessel, comments].join(' '),
      );
    expect(shown([], true)).toEqual(['301 Albatros three', '302 Belle two', '-3 Corail one']);
    expect(shown(older, true)).toEqual(['-3 Corail one', '301 Albatros three', '302 Belle two']);
    const newer = [{ ...older[1], comments: 'of a colleague', updateDate: '2028-01-01T00:00:00Z' }];
    expect(shown(newer, true)).toContain('302 Belle of a colleague');
    expect(shown(newer, false)).toEqual(['-3 Corail one', '302 Belle of a colleague']);
  });

  it('changes a record once when the answer is lost, but not over a colleague', async () => {
    await device.start();
    const saved = await save(landing('Albatros'));
    server.lostAnswers = 1;
    await save({ ...saved, comments: 'two' });
    expect(await waiting()).toEqual(['301 Albatros two']);
    device.goOffline();
    await save({ ...saved, comments: 'three' });
    await goOnline();
    expect(server.content).toEqual(['Albatros three']);

    device.goOffline();
    const [current] = server.records;
    await save({ ...current, comments: 'mine' });
    server.records = [{ ...current, comments: 'of a colleague', updateDate: 'later' }];
    await goOnline();
    expect(server.content).toEqual(['Albatros of a colleague']);
    expect(await waiting()).toEqual(['301 Albatros mine 521']);
  });

  it('lets no form wait for a slow server, and sends what was typed during the sending', async () => {
    await device.start();
    vi.useFakeTimers();
    let release = () => undefined as void;
    device.connection.answer = async (request) => {
      const answer = server.answer(request);
      if (request.operationName === 'SaveLanding' && server.records.length === 1) {
        await new Promise<void>((resolve) => (release = resolve));
      }
      return answer;
    };
    const saving = save(landing('Albatros'));
    await vi.advanceTimersByTimeAsync(10_000);
    const slow = await saving;
    expect(slow.id).toBe(-1);
    const newer = save({ ...slow, comments: 'two' });
    await vi.advanceTimersByTimeAsync(10);
    device.connection.answer = server.answer;
    release();
    expect(await newer).toMatchObject({ id: 301, comments: 'two' });
    expect(server.content).toEqual(['Albatros two']);
    expect(await waiting()).toEqual([]);
  });

  it('tries again each minute what got no answer', async () => {
    await device.start();
    vi.useFakeTimers();
    server.lostAnswers = 1;
    await save(landing('Albatros'));
    await vi.advanceTimersByTimeAsync(50_000);
    expect(await waiting()).toEqual(['-1 Albatros one']);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await waiting()).toEqual([]);
    expect(server.content).toEqual(['Albatros one']);
  });

  it('does not undo with a page of a second tab what the first one has saved before it was closed', async () => {
    const locks = new FakeLocks();
    await device.start('jane', locks);
    const opened = await save(landing('Albatros'));
    await save({ ...opened, comments: 'typed in the first tab' });
    await goOnInSecondTab(locks);
    await expect(save({ ...opened, vessel: 'Belle' })).rejects.toMatchObject({ code: 521 });
    expect(server.content).toEqual(['Albatros typed in the first tab']);
    // Opened anew, it can be changed as often as anywhere.
    const { by: _by, ...current } = server.records[0];
    for (const comments of ['two', 'three']) await save({ ...current, comments });
    expect(server.content).toEqual(['Albatros three']);
  });

  it('does not replace with a page of a second tab what still waits since the first one was closed', async () => {
    const locks = new FakeLocks();
    await device.start('jane', locks);
    const opened = await save(landing('Albatros'));
    device.goOffline();
    await save({ ...opened, comments: 'typed in the first tab' });
    await goOnInSecondTab(locks);
    const saveOld = () => save({ ...opened, vessel: 'Belle' });
    await expect(saveOld()).rejects.toMatchObject({ code: 521 });
    // Opened anew, it can be changed as often as anywhere.
    let { record } = (await outbox().load<Landing>(TYPE, opened.id))!;
    for (const comments of ['two', 'three']) record = await save({ ...record, comments });
    await expect(saveOld()).rejects.toMatchObject({ code: 521 });
    await goOnline();
    expect(server.content).toEqual(['Albatros three']);
    await expect(saveOld()).rejects.toMatchObject({ code: 521 });
    await save({ ...record, comments: 'four' });
    expect(server.content).toEqual(['Albatros four']);
  });

  it('serves the tab that has the offline data; another one can send, but not keep', async () => {
    const locks = new FakeLocks();
    await device.start('jane', locks);
    const first = TestBed.inject(EntitiesStorage);
    device.goOffline();
    await save(landing('Albatros'));
    device.connection.changeDevice('wifi');
    await device.start('jane', locks);
    expect(await waiting()).toEqual([]);
    await outbox().sendAll();
    expect(server.records).toEqual([]);
    expect(await save(landing('Belle'))).toMatchObject({ id: 301 });
    device.goOffline();
    await expect(save(landing('Corail'))).rejects.toMatchObject({ code: 12 });
    await first.stop();
    await vi.waitFor(async () => expect(await waiting()).toEqual(['-1 Albatros one']));
    await goOnline();
    expect(server.content).toEqual(['Albatros one', 'Belle one']);
  });
});
