/*
 * Runs the real modal with its real form, while the Ionic controllers, the settings and the
 * program service are stubs. A test opens the modal with inputs, types into the form group, then
 * calls the modal's own methods as its buttons would. What counts is what reaches the callbacks
 * and `dismiss`. The stub of `dismiss` closes nothing, so a test can go on with the same modal
 * afterwards. The spies are shared by all tests and reset before each.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormGroup } from '@angular/forms';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import { AccountService } from '@core/account/account.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { Sample } from '@trip/model/sample';
import { SampleModal } from './sample.modal';

/**
 * The one thing that a sample of `sampleOf` lacks: it is mandatory, so such a sample stays invalid
 * until measure 1 is typed.
 */
const LENGTH = DenormalizedPmfmStrategy.fromObject({ id: 1, type: 'double', isMandatory: true });
const sampleOf = (rankOrder: number, more?: object) =>
  Sample.fromObject({
    rankOrder,
    label: `SAMPLE#${rankOrder}`,
    sampleDate: dayjs('2026-03-01T12:00:00Z'),
    taxonName: { id: 7, label: 'SOL', name: 'Solea solea' },
    ...more,
  });

const nothing = () => Promise.resolve({ data: [] });

describe('The modal of a sample', () => {
  const modalCtrl = { dismiss: vi.fn() };
  const alertCtrl = { create: vi.fn() };
  let stored: string | undefined;
  let fixture: ComponentFixture<SampleModal>;
  let modal: SampleModal;
  let group: FormGroup;

  async function open(inputs: Partial<SampleModal>): Promise<void> {
    fixture = TestBed.createComponent(SampleModal);
    // Set before the first change detection, because `ngOnInit` reads the inputs and settles what
    // was left open, such as burst mode.
    modal = Object.assign(fixture.componentInstance, { pmfms: [LENGTH] }, inputs);
    fixture.detectChanges();
    group = modal.form;
    // The modal calls `onReady` after the next render, so the form being ready is not enough: the
    // view must have settled too.
    await modal.ready();
    await fixture.whenStable();
  }

  function type(path: string, value: unknown): void {
    group.get(path)!.setValue(value);
    // Setting a value from code leaves a control clean, but `finish` and `close` decide by `dirty`
    // whether there is anything to save.
    group.get(path)!.markAsDirty();
  }

  beforeEach(() => {
    stored = undefined;
    modalCtrl.dismiss.mockReset().mockResolvedValue(true);
    // Answers every question at once with the role `confirm`, so leaving a changed sample goes on
    // to save it.
    alertCtrl.create.mockReset().mockResolvedValue({
      present: () => undefined,
      onDidDismiss: () => Promise.resolve({ role: 'confirm' }),
    });
    const settings = {
      usageMode: 'FIELD',
      mobile: true,
      getFieldDisplayAttributes: () => ['label', 'name'],
      // With nothing stored the modal's own fallback counts. It is true for the usage mode
      // `FIELD`, so these tests run in burst mode unless they say otherwise.
      getPropertyAsBoolean: (_: unknown, missing: boolean) =>
        stored ? stored === 'true' : missing,
      setProperty: (_: unknown, value: boolean) => (stored = String(value)),
      persistLocally: () => Promise.resolve(),
    };
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ModalController, useValue: modalCtrl },
        { provide: AlertController, useValue: alertCtrl },
        { provide: AccountService, useValue: {} },
        { provide: PlatformService, useValue: {} },
        { provide: LocalSettingsService, useValue: settings },
        {
          provide: ProgramRefService,
          useValue: { suggestTaxonGroups: nothing, suggestTaxonNames: nothing },
        },
      ],
    });
  });

  it('hands over one sample after the other, and closes without a question', async () => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const saved: Sample[] = [];
    const onReady = vi.fn();
    const onSaveAndNew = async (sample: Sample) => {
      saved.push(sample);
      return sampleOf(saved.length + 1);
    };
    await open({ isNew: true, value: sampleOf(1, { operationId: 5 }), onReady, onSaveAndNew });
    // Measure 1 is still empty, so this submit must hand over nothing.
    await modal.onSubmit();
    expect(saved).toEqual([]);
    type('measurementValues.1', 31);
    // The second call finds the modal loading and returns; otherwise the same sample would be
    // saved twice.
    await Promise.all([modal.onSubmit(), modal.onSubmit()]);
    await fixture.whenStable();
    expect(saved).toMatchObject([{ rankOrder: 1, operationId: 5, measurementValues: { 1: '31' } }]);
    expect(group.getRawValue()).toMatchObject({ rankOrder: 2, measurementValues: { 1: null } });
    // Once for the first sample and once for the one that `onSaveAndNew` gave back.
    expect(onReady).toHaveBeenCalledTimes(2);
    await modal.close();
    expect(alertCtrl.create).not.toHaveBeenCalled();
    // No argument: the opener got its sample through `onSaveAndNew`, and the untouched second one
    // is dropped.
    expect(modalCtrl.dismiss).toHaveBeenCalledExactlyOnceWith();
  });

  it('keeps a complete fish when the user is done, says what an incomplete one lacks, and drops an untouched one', async () => {
    const onSave = vi.fn();
    await open({ isNew: true, value: sampleOf(1), onSave, onSaveAndNew: async () => sampleOf(2) });
    const done = () => modal.finish(new Event('click'));
    type('comments', 'torn');
    // The comment makes the form dirty, so this tries to save, and the missing length stops it.
    await done();
    expect([group.get('measurementValues.1')!.touched, onSave.mock.calls]).toEqual([true, []]);
    type('measurementValues.1', 31);
    await done();
    expect(onSave).toHaveBeenCalledTimes(1);
    // The modal is still there after the stubbed `dismiss`. The new sample is untouched, so
    // finishing closes without a save: `onSave` stays at one call while `dismiss` reaches two.
    modal.reset(sampleOf(2));
    await done();
    expect([onSave.mock.calls.length, alertCtrl.create.mock.calls]).toEqual([1, []]);
    expect(modalCtrl.dismiss).toHaveBeenCalledTimes(2);
  });

  it('opens the next sample as a new one after a former one was corrected', async () => {
    await open({ value: sampleOf(1), onSaveAndNew: async () => sampleOf(2) });
    type('measurementValues.1', 31);
    // No translations are loaded, so a title is its bare key. `isNew` was not given and follows
    // from the value: a sample was passed, so it is an edit.
    expect(modal.title()).toBe('TRIP.SAMPLE.EDIT.TITLE');
    await modal.onSubmit();
    expect(modal.title()).toBe('TRIP.SAMPLE.NEW.TITLE');
  });

  it('opens without errors, though a new sample has no species yet', async () => {
    await open({ isNew: true, value: sampleOf(1, { taxonName: null }) });
    expect([group.invalid, group.get('taxonName')!.touched]).toEqual([true, false]);
  });

  it('keeps a sample that its opener refuses, and gives it back when the user leaves with it', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const refuse = (reason: string) => () => Promise.reject(new Error(reason));
    // Only the first call is refused; later ones return undefined, which the modal takes as
    // success.
    const onSave = vi.fn().mockImplementationOnce(refuse('Not now'));
    await open({ value: sampleOf(4), onSaveAndNew: refuse('No room left'), onSave });
    type('measurementValues.1', 31);
    await modal.onSubmit();
    await fixture.whenStable();
    expect(fixture.nativeElement.textContent).toContain('No room left');
    type('comments', 'typed after it');
    // The question is answered with yes, so this saves as the last sample through `onSave`, not
    // `onSaveAndNew`, and meets the other refusal.
    await modal.close();
    await fixture.whenStable();
    expect(fixture.nativeElement.textContent).toContain('Not now');
    expect(modalCtrl.dismiss).not.toHaveBeenCalled();
    // Now `onSave` succeeds, and the modal closes with the sample, including the comment typed
    // after the first refusal.
    await modal.close();
    expect(modalCtrl.dismiss.mock.lastCall![0]).toMatchObject({
      rankOrder: 4,
      comments: 'typed after it',
    });
    // Leaving is no choice for the next samples.
    expect(stored).toBeUndefined();
  });

  it('asks for what is limited to one species only there, and keeps what is stored', async () => {
    // Mandatory, but only for commercial species 3. The sample is of species 4, so the field is
    // absent and its stored '3' must survive a save.
    const pmfm = { id: 5, type: 'double', isMandatory: true, taxonGroupIds: [3] };
    const ofHake = DenormalizedPmfmStrategy.fromObject(pmfm as never);
    const taxonGroup = { id: 4, label: 'GUR' };
    await open({
      pmfms: [ofHake],
      value: sampleOf(1, { taxonGroup, measurementValues: { 5: '3' } }),
    });
    const fields = () => fixture.nativeElement.querySelectorAll('app-pmfm-field').length;
    expect(fields()).toBe(0);
    expect((await modal.getDataToSave())?.measurementValues).toEqual({ 5: '3' });
    type('taxonGroup', { id: 3, label: 'HKE' });
    type('measurementValues.5', null);
    modal.markForCheck();
    await fixture.whenStable();
    // With species 3 the field is drawn and required. It was emptied, so there is nothing to save.
    expect([fields(), await modal.getDataToSave()]).toEqual([1, undefined]);
  });

  it('changes nothing of a sample that may only be read', async () => {
    const onDelete = vi.fn();
    // Without burst mode a submit would end in `dismiss`, so the empty list of calls below shows
    // that `disabled` stopped it.
    await open({ value: sampleOf(4), disabled: true, enableBurstMode: false, onDelete });
    await modal.onSubmit();
    await modal.delete(new Event('click'));
    expect([onDelete.mock.calls, modalCtrl.dismiss.mock.calls]).toEqual([[], []]);
    await modal.close();
    expect(modalCtrl.dismiss).toHaveBeenCalledExactlyOnceWith();
  });
});
