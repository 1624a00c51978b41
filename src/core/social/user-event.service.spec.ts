import { TestBed } from '@angular/core/testing';
import { ToastController } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, of } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { ENVIRONMENT } from '@core/config/environment';
import { GraphqlService } from '@core/graphql/graphql.service';
import { ShowToastOptions, Toasts } from '@core/messages/toasts';
import { Entity } from '@core/model';
import { NetworkService } from '@core/network/network.service';
import { TrashRemoteService } from './trash-remote.service';
import { UserEvent } from './user-event';
import { UserEventService } from './user-event.service';

const TEXTS: Record<string, string> = {
  'ERROR.SAVE': 'Cannot save.<br/><small>Call us.</small>',
  'CONFIRM.SEND_DEBUG_DATA': 'Send?',
};

describe('UserEventService', () => {
  const toasts = vi.spyOn(Toasts, 'show');
  let isAdmin: boolean;
  let offline: boolean;
  let service: UserEventService;
  let sent: { userEvent?: Record<string, unknown>; id?: string }[];
  const watched = vi.fn((_: { variables: object }) => ({}));

  beforeEach(() => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    [isAdmin, offline, sent] = [false, false, []];
    toasts.mockReset().mockResolvedValue({ role: 'send' });
    watched.mockClear();
    TestBed.configureTestingModule({
      providers: [
        {
          provide: GraphqlService,
          useValue: {
            watchQueryRef: watched,
            queryRefValuesChanges: () => of({ userEvents: [] }),
            query: async () => ({ trashEntity: '' }),
            mutate: async ({ variables }: { variables: object }) => {
              sent.push(variables);
              await new Promise((resolve) => setTimeout(resolve, sent.length === 1 ? 5 : 0));
              sent.push({});
            },
          },
        },
        {
          provide: AccountService,
          useValue: { account: { pubkey: 'ME' }, isAdmin: () => isAdmin },
        },
        {
          provide: NetworkService,
          useValue: {
            get offline() {
              return offline;
            },
            tryOnline: async () => false,
          },
        },
        { provide: TranslateService, useValue: { instant: (key: string) => TEXTS[key] ?? key } },
        { provide: ToastController, useValue: {} },
        { provide: ENVIRONMENT, useValue: { production: true } },
      ],
    });
    service = TestBed.inject(UserEventService);
  });

  it.each([
    { admin: false, asked: 'OTHER', recipient: 'ME' },
    { admin: true, asked: 'OTHER', recipient: 'OTHER' },
    { admin: true, asked: undefined, recipient: 'ME' },
  ])(
    'shows the events of $recipient when $asked are asked for, administrator: $admin',
    async (test) => {
      isAdmin = test.admin;
      await firstValueFrom(service.watchAll(0, 10, null, null, { recipient: test.asked }));
      expect(watched.mock.calls[0][0].variables).toEqual({
        page: { offset: 0, size: 10, sortBy: 'updateDate', sortDirection: 'DESC' },
        filter: { recipient: test.recipient },
      });
    },
  );

  it('sends the administrators what an error happened to, once the user agrees', async () => {
    const trip = Object.assign(new Entity(), { id: -1, __typename: 'TripVO' });
    const error = { code: 1, message: 'ERROR.SAVE', details: new Error('No room') };
    await service.showToastErrorWithContext({ error, context: async () => trip });
    expect(toasts.mock.calls[0][2].message).toBe('Cannot save.<br/><br/><b>Send?</b>');
    const event = UserEvent.fromObject(sent[0].userEvent!);
    expect(event).toMatchObject({ issuer: 'ME', eventType: 'DEBUG_DATA', recipient: undefined });
    expect(event.content).toMatchObject({
      message: 'Cannot save.',
      error: { message: 'ERROR.SAVE', details: 'No room' },
      context: { id: -1, __typename: 'TripVO' },
    });

    toasts.mockResolvedValue({ role: 'close' });
    sent.length = 0;
    const context = vi.fn();
    await service.showToastErrorWithContext({ error, context });
    expect([sent, context.mock.calls]).toEqual([[], []]);
  });

  it('sends one request for each record', async () => {
    const context = async () => [{ id: -1 }, { id: -2 }];
    await service.showToastErrorWithContext({ error: 'Refused', context });
    const contents = sent.flatMap(({ userEvent }) => userEvent?.['content'] ?? []);
    expect(contents.map((content) => JSON.parse(content as string).context)).toEqual([
      '{"id":-1}',
      '{"id":-2}',
    ]);
  });

  it('says when that could not be sent', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const failure = { code: 5, message: 'ERROR.UNKNOWN_NETWORK_ERROR' };
    vi.spyOn(TestBed.inject(GraphqlService), 'mutate').mockRejectedValue(failure);
    await service.showToastErrorWithContext({ error: 'ERROR.SAVE' });
    expect(toasts.mock.lastCall![2]).toMatchObject({ type: 'error', message: failure.message });
  });

  it('says that nothing leaves when the network was lost before its user agreed', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    toasts.mockImplementationOnce(async () => {
      offline = true;
      return { role: 'send' };
    });
    await service.showToastErrorWithContext({ error: 'ERROR.SAVE' });
    expect(sent).toEqual([]);
    expect(toasts.mock.lastCall![2].message).toBe('ERROR.NETWORK_REQUIRED');
  });

  it.each([false, true])(
    'shows texts of the server as they are, offline: %s',
    async (isOffline) => {
      offline = isOffline;
      await service.showToastErrorWithContext({ error: '<img src=x>' });
      const options: ShowToastOptions = toasts.mock.calls[0][2];
      expect(options.message).toMatch(/^&lt;img src=x&gt;/);
      expect(!!options.buttons).toBe(!isOffline);
    },
  );

  it('leaves a content alone that is no JSON', () => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    expect(UserEvent.fromObject({ content: '{broken' }).content).toBe('{broken');
    expect(UserEvent.fromObject({ content: 'Hello' }).asObject()['content']).toBe('Hello');
  });

  it("empties the server's trash one by one", async () => {
    const trash = TestBed.inject(TrashRemoteService);
    await trash.deleteAll('Trip', [3, 4]);
    expect(sent).toEqual([
      { entityName: 'Trip', id: '3' },
      {},
      { entityName: 'Trip', id: '4' },
      {},
    ]);
    expect(await trash.load('Trip', 3)).toBeUndefined();
  });
});
