/*
 * Shows a single event from Anna in the real table, with stubs for the services, and checks what
 * its row tells and which actions it offers. show builds the table for a given content and waits
 * until it is stable. The actions are shared by the tests: one that needs some adds them, and
 * afterEach takes them out.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import { AccountService } from '@core/account/account.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { UserEvent } from '@core/social/user-event';
import { UserEventAction, UserEventService } from '@core/social/user-event.service';
import { PersonService } from '@referential/services/person.service';
import { UserEventsTable } from './user-events.table';

describe('UserEventsTable', () => {
  // Must stay the same array, as the stub of getActionsByTypename filters it at each call. That is
  // how an action added after show() is still found, and why afterEach sets the length to 0
  // instead of assigning a new array.
  const actions: UserEventAction[] = [];
  const anna = { id: 3, firstName: 'Anna', lastName: 'Le Goff', pubkey: 'key of Anna' };

  async function show(content: object) {
    const event = UserEvent.fromObject({
      id: 1,
      eventType: 'DEBUG_DATA',
      issuer: 'key of Anna',
      content: JSON.stringify(content),
    });
    TestBed.configureTestingModule({
      providers: [
        provideRouter([]),
        provideTranslateService(),
        { provide: AccountService, useValue: { isAdmin: () => true } },
        { provide: AlertController, useValue: {} },
        { provide: ModalController, useValue: {} },
        { provide: LocalSettingsService, useValue: { getPageSettings: () => undefined } },
        { provide: PersonService, useValue: { loadAll: async () => ({ data: [anna] }) } },
        {
          provide: UserEventService,
          useValue: {
            watchAll: () => of({ data: [event], total: 1 }),
            getActionsByTypename: (type: string) =>
              actions.filter(({ __typename }) => __typename === type),
          },
        },
      ],
    });
    // ERROR is a group, so the key 'ERROR' alone translates to an object and not to a text. Only
    // SAVE holds markup.
    const ERROR = { SAVE: 'Not saved.<br/><small>Call us</small>', FORBIDDEN: 'Forbidden access' };
    TestBed.inject(TranslateService).setTranslation('en', { ERROR });
    TestBed.inject(TranslateService).use('en');
    const fixture = TestBed.createComponent(UserEventsTable);
    // Both inputs must be set before the first rendering, since ngOnInit reads them for the filter
    // and the options of the data source.
    fixture.componentRef.setInput('recipient', 'SYSTEM');
    fixture.componentRef.setInput('withContent', 'true');
    await fixture.whenStable();
    const element: HTMLElement = fixture.nativeElement;
    return { fixture, element, message: element.querySelector('td.mat-column-message')! };
  }

  afterEach(() => (actions.length = 0));

  // The last number counts the elements that came from markup: 1 for the <small> of the
  // translation, 0 for the user's <img>, which must stay text. textContent puts nothing in place
  // of a line break, so "Not saved." and "Call us" run together.
  it.each([
    ['a text of the application', { error: { message: 'ERROR.SAVE' } }, 'Not saved.Call us', 1],
    ['what the user wrote', { message: 'Help <img src=x>' }, 'Help <img src=x>', 0],
    ['the name of a group of texts', { message: 'ERROR' }, 'ERROR', 0],
    ['why', { error: { message: 'No', details: 'ERROR.FORBIDDEN' } }, 'NoForbidden access', 0],
  ])('shows %s', async (_, content, text, markup) => {
    const { element, message } = await show(content);
    // The event holds only the key; the name comes from the person that the stub of PersonService
    // returns for it.
    expect(element.querySelector('td.mat-column-issuer')!.textContent?.trim()).toBe('Le Goff Anna');
    expect(message.textContent?.trim()).toBe(text);
    expect(message.querySelectorAll('img, span small')).toHaveLength(markup);
  });

  // An identifier below 0 marks data that the server doesn't have, so -3 gives a button and 3
  // gives none.
  it.each([-3, 3])('copies only what the server does not have: %i', async (id) => {
    actions.push({ __typename: 'GearVO', name: 'copy', title: 'Copy', executeAction: vi.fn() });
    const { element } = await show({ context: JSON.stringify({ __typename: 'GearVO', id }) });
    expect(!!element.querySelector('td button')).toBe(id < 0);
  });

  it('runs an action that came later on the data, and shows its failure literally', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const { fixture, element } = await show({ context: '{"__typename":"GearVO","id":-3}' });
    expect(element.querySelector('td button')).toBeNull();
    const executeAction = vi.fn().mockRejectedValue(new Error('No <b>room</b>'));
    actions.push({ __typename: 'GearVO', name: 'copy', title: 'Copy', executeAction });
    // A push to a plain array tells Angular nothing, so the view must be marked before the button
    // can appear.
    fixture.componentInstance.markForCheck();
    await fixture.whenStable();

    // Not while the list is loading.
    const button = () => element.querySelector<HTMLButtonElement>('td button')!;
    await vi.waitFor(() => expect(button().disabled).toBe(false));
    button().click();
    await fixture.whenStable();
    // The context went in as JSON text and must reach the action as an object.
    expect(executeAction.mock.calls[0][1]).toEqual({ __typename: 'GearVO', id: -3 });
    expect(element.querySelector('[role=alert]')!.textContent).toContain('No <b>room</b>');
    // Loading must also end when the action fails, or the table would stay busy.
    expect(fixture.componentInstance.loading).toBe(false);
  });
});
