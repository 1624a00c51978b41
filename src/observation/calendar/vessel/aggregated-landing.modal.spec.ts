/*
 * Opens the modal on one vessel and checks what it hands to the mocked `dismiss`: looking at days
 * changes nothing, typed values are kept, and a closed calendar cannot be edited. `open` builds
 * the data and the component and returns helpers for the tests. Cards are drawn and made ready
 * asynchronously, so `settle` has to run before they are read or counted.
 */
import { TestBed } from '@angular/core/testing';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { Alerts } from '@core/messages/alerts';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { MetierRefService } from '@referential/services/metier-ref.service';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { VesselActivityForm } from '../activity/vessel-activity.form';
import { AggregatedLanding } from '../model/aggregated-landing';
import { calendarDays, isOnDay } from '../model/calendar-days';
import { AggregatedLandingForm } from './aggregated-landing.form';
import { AggregatedLandingModal, AggregatedLandingModalResult } from './aggregated-landing.modal';

const [REQUIRED, OPTIONAL] = [11, 12];
/**
 * The first measure is mandatory, so an activity that was just added is wrong until it has a
 * value. The test of days that are not left rests on this.
 */
const PMFMS = [
  DenormalizedPmfmStrategy.fromObject({ id: REQUIRED, type: 'integer', isMandatory: true }),
  DenormalizedPmfmStrategy.fromObject({ id: OPTIONAL, type: 'integer' }),
];
/**
 * The midnights of 2 to 8 March: index 0 is the 2nd. The vessel has two activities on day 0, one
 * on day 1 and none on day 2.
 */
const DAYS = calendarDays(dayjs('2026-03-02T08:00'), 7);

describe('The days of a vessel', () => {
  const modalCtrl = { dismiss: vi.fn() };
  // Undefined as long as the modal has not been dismissed.
  const result = (): AggregatedLandingModalResult => modalCtrl.dismiss.mock.lastCall?.[0];

  async function open(inputs: Partial<AggregatedLandingModal> = {}) {
    // The mock is shared by the tests. Calls left from an earlier one would spoil the checks that
    // nothing was dismissed.
    modalCtrl.dismiss.mockReset();
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ModalController, useValue: modalCtrl },
        { provide: AlertController, useValue: {} },
        { provide: PlatformService, useValue: {} },
        { provide: MetierRefService, useValue: { suggest: async () => ({ data: [] }) } },
        { provide: ProgramRefService, useValue: { loadProgramPmfms: async () => PMFMS } },
        {
          provide: LocalSettingsService,
          useValue: {
            getFieldDisplayAttributes: (_: string, attributes?: string[]) =>
              attributes ?? ['label', 'name'],
          },
        },
      ],
    });
    const activity = (day: number, rankOrder: number, more: object) => ({
      date: DAYS[day].toISOString(),
      rankOrder,
      measurementValues: { [REQUIRED]: '4', [OPTIONAL]: '5' },
      ...more,
    });
    const data = AggregatedLanding.fromObject({
      vesselSnapshot: { id: 3, exteriorMarking: 'LO 3', name: 'Marie' },
      vesselActivities: [
        // Two of one number, and one with nothing but a comment: each is one of its own.
        activity(0, 1, { metiers: [{ id: 1, label: 'OTB' }], tripId: 8, observedLocationId: 9 }),
        activity(0, 1, { comments: 'second' }),
        { date: DAYS[1].toISOString(), rankOrder: 1, comments: 'at the quay' },
      ],
    } as never);
    // Taken before the modal gets the data, so that it shows the state before anything was opened.
    const before = data.asObject();
    const fixture = TestBed.createComponent(AggregatedLandingModal);
    // An element can take the focus only within the document, and one test looks at
    // `document.activeElement`.
    document.body.append(fixture.nativeElement);
    // The inputs of a test come last and so replace the defaults, as `disabled` does.
    const modal = Object.assign(fixture.componentInstance, {
      data,
      dates: DAYS,
      initialDate: DAYS[0],
      programLabel: 'CALENDAR',
      ...inputs,
    });
    // The cards must be drawn before they can be asked whether they are ready, and what they do
    // until then must be drawn as well.
    const settle = async () => {
      await fixture.whenStable();
      await Promise.all(cards().map((card) => card.ready()));
      await fixture.whenStable();
    };
    const form = (): AggregatedLandingForm => modal['form']();
    const cards = (): readonly VesselActivityForm[] => form()['cards']();
    const show = async (day: number) => {
      form().date.setValue(DAYS[day]);
      await settle();
    };
    await settle();
    return { modal, before, cards, form, show, settle };
  }

  it('are the same after all of them were looked at', async () => {
    const { modal, before, cards, show } = await open();
    expect(cards()).toHaveLength(2);
    await show(1);
    expect(cards()).toHaveLength(1);
    await show(2);
    await show(0);
    expect(modal.dirty).toBe(false);
    await modal.onSave();
    const { vesselActivities } = result().aggregatedLanding!.asObject();
    expect(vesselActivities).toHaveLength(3);
    // The order is not kept: activities of a day that is left go to the end. After days 1, 2 and
    // 0, the one of day 1 comes first. Together with the length of 3, this shows that none was
    // lost or doubled.
    expect(vesselActivities).toEqual(
      expect.arrayContaining(before['vesselActivities'] as unknown[]),
    );
  });

  it('keep what was typed on each, and are not left while something is missing', async () => {
    const { modal, cards, form, show, settle } = await open();
    cards()[0].form.patchValue({ comments: 'changed' });
    // Patching a form does not make it dirty, and a card that is not dirty is not read: its
    // activity would be taken as it was.
    cards()[0].markAsDirty();
    form().addActivity();
    await settle();
    await show(1);
    // The new card lacks its mandatory measure, so the field goes back to the day that is still
    // shown.
    await vi.waitFor(() => expect(form().date.value).toBe(DAYS[0]));
    // Index 2 is the added card, after the two recorded ones. With a value it is valid, and the
    // day can be left.
    cards()[2].measurementValuesForm.get(`${REQUIRED}`)!.setValue(7);
    cards()[2].markAsDirty();
    await show(1);
    await modal.onSave();
    const onFirstDay = result().aggregatedLanding!.vesselActivities.filter((activity) =>
      isOnDay(activity, DAYS[0]),
    );
    // The new number is 2, though it is the third activity: both others have 1, and the highest
    // number plus one is taken.
    expect(onFirstDay).toMatchObject([
      { comments: 'changed', measurementValues: { [REQUIRED]: '4', [OPTIONAL]: '5' } },
      { comments: 'second' },
      { rankOrder: 2, measurementValues: { [REQUIRED]: '7' } },
    ]);
  });

  it('lead to the measure of an activity that was just added', async () => {
    const { form, settle } = await open();
    form().addActivity();
    await settle();
    const [card] = [...document.querySelectorAll('app-vessel-activity-form')].slice(-1);
    // The focus comes only after the card is ready, hence the wait.
    await vi.waitFor(() =>
      expect(document.activeElement).toBe(card.querySelector('app-pmfm-field input')),
    );
  });

  it.each([
    { way: 'on', days: [1, 2] },
    { way: 'back', days: [1, 0] },
  ])(
    'are those of the day above them when the user goes $way before it is checked',
    async ({ days }) => {
      const { modal, cards, form } = await open();
      const [card] = cards();
      card.form.patchValue({ comments: 'changed' });
      card.markAsDirty();
      // Holds up the check that runs before a day is left, so that the date can change again
      // meanwhile.
      const pending = vi.spyOn(card, 'pending', 'get').mockReturnValue(true);
      // Going on, the check for day 1 finds day 2 in the field and gives up, and the one for day 2
      // goes through. Going back, day 0 is still the active one, so only the check for day 1 runs,
      // and it gives up too.
      for (const day of days) form().date.setValue(DAYS[day]);
      const checked = form()['checkCards']();
      pending.mockReturnValue(false);
      await checked;
      await modal.onSave();
      // A new activity takes the active day, so this shows that the cards and the field agree
      // again.
      expect(isOnDay(form().newActivity(), form().date.value!)).toBe(true);
      const comments = result().aggregatedLanding!.vesselActivities.map(
        (activity) => activity.comments,
      );
      // Sorted, as the order depends on the way taken. Each comment is there once: two checks at a
      // time have not added the cards twice.
      expect(comments.sort()).toEqual(['at the quay', 'changed', 'second']);
    },
  );

  // Yes hands over the vessel to be saved, no leaves it out, and no answer keeps the modal open.
  it.each([
    { answer: true, expected: { saveOnDismiss: true, id: 3 } },
    { answer: false, expected: { saveOnDismiss: false, id: undefined } },
    { answer: undefined, expected: undefined },
  ])('lead to a trip after the question about changes: $answer', async ({ answer, expected }) => {
    const { cards, form } = await open();
    cards()[0].markAsDirty();
    const ask = vi.spyOn(Alerts, 'askSaveBeforeLeave').mockResolvedValue(answer);
    // The first activity is the one with both a trip and an observed location. Without either,
    // nothing would be emitted.
    form().openTrip(form()['activities']()[0]);
    // Waits for the question first, or the check that nothing was dismissed could pass before it
    // was even asked.
    await vi.waitFor(() => expect(ask).toHaveBeenCalled());
    if (!expected) return expect(modalCtrl.dismiss).not.toHaveBeenCalled();
    await vi.waitFor(() => expect(modalCtrl.dismiss).toHaveBeenCalled());
    const { saveOnDismiss, aggregatedLanding, tripToOpen } = result();
    expect({ saveOnDismiss, id: aggregatedLanding?.id }).toEqual(expected);
    expect(tripToOpen).toMatchObject({ tripId: 8 });
  });

  it('can only be read when the calendar is closed', async () => {
    const { modal, cards, form } = await open({ disabled: true });
    expect(cards().every((card) => card.form.disabled)).toBe(true);
    form().addActivity();
    await modal.onSave();
    // Adding has no effect here, so nothing becomes dirty, and saving does not dismiss the modal.
    expect([modal.dirty, modalCtrl.dismiss.mock.calls.length]).toEqual([false, 0]);
  });
});
