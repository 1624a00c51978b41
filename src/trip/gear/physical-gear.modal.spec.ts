/*
 * Opens the gear modal with its real form and checks what it hands to the dismiss() of a stubbed
 * ModalController. open() creates the modal, sets its inputs and waits; the tests then type into
 * the controls, call settle() where measures must load, and save or cancel. The two gears share
 * one measure and have one each of their own, which shows what a change of type keeps.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormGroup } from '@angular/forms';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { ReferentialRef } from '@core/model';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmType } from '@referential/model/pmfm';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { PhysicalGear } from '@trip/model/physical-gear';
import { PhysicalGearForm } from './physical-gear.form';
import { PhysicalGearModal } from './physical-gear.modal';

const reference = (id: number, label: string) => ReferentialRef.fromObject({ id, label });
const TRAWL = reference(6, 'OTB');
const NET = reference(9, 'GTR');

const pmfm = (id: number, type: PmfmType) =>
  DenormalizedPmfmStrategy.fromObject({ id, type, name: `Measure ${id}` });
const [MESH, HEADLINE, LENGTH] = [pmfm(1, 'integer'), pmfm(2, 'double'), pmfm(3, 'double')];
/**
 * MESH is measured on both gears, HEADLINE only on the trawl, LENGTH only on the net.
 */
const MEASURED: Record<number, DenormalizedPmfmStrategy[]> = {
  [TRAWL.id!]: [MESH, HEADLINE],
  [NET.id!]: [MESH, LENGTH],
};

const gear = (source: object) => PhysicalGear.fromObject({ rankOrder: 1, gear: TRAWL, ...source });

describe('The modal of a gear', () => {
  const modalCtrl = { dismiss: vi.fn() };
  /** What the user answers to the question about changes. */
  let answer: string;
  let fixture: ComponentFixture<PhysicalGearModal>;
  let modal: PhysicalGearModal;
  let form: PhysicalGearForm;
  let group: FormGroup;

  async function open(inputs: Partial<PhysicalGearModal>): Promise<void> {
    fixture = TestBed.createComponent(PhysicalGearModal);
    modal = Object.assign(fixture.componentInstance, { program: 'SEA', mobile: true }, inputs);
    fixture.detectChanges();
    form = modal['edited']();
    group = form.form;
    await settle();
  }

  async function settle(): Promise<void> {
    await fixture.whenStable();
    // Without a gear there are no measures to wait for, as when a new gear is opened. The second
    // whenStable() lets what the loaded measures set off come to rest.
    if (form.gearId) await form.ready();
    await fixture.whenStable();
  }

  // setValue() alone leaves a control pristine; typing by a user also makes it dirty.
  function type(path: string, value: unknown): void {
    group.get(path)!.setValue(value);
    group.get(path)!.markAsDirty();
  }

  // Undefined as long as dismiss() was not called, and also when it was called without data.
  const result = () => modalCtrl.dismiss.mock.lastCall?.[0];

  beforeEach(() => {
    modalCtrl.dismiss.mockReset().mockResolvedValue(true);
    const alert = {
      present: () => undefined,
      // The answer is read when this is called, so a test may set it after the stub is made.
      onDidDismiss: () => Promise.resolve({ role: answer }),
    };
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: ModalController, useValue: modalCtrl },
        { provide: AlertController, useValue: { create: () => Promise.resolve(alert) } },
        { provide: AccountService, useValue: {} },
        { provide: PlatformService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: { getFieldDisplayAttributes: (_: string, attributes: string[]) => attributes },
        },
        {
          provide: ProgramRefService,
          useValue: {
            loadGears: () => Promise.resolve([TRAWL, NET]),
            loadProgramPmfms: (_: string, { gearId }: { gearId: number }) =>
              Promise.resolve(MEASURED[gearId]),
          },
        },
      ],
    });
  });

  it('gives back a gear whose type was changed, with what was typed before and what both types measure', async () => {
    await open({ value: gear({ id: 5, measurementValues: { 1: '80', 2: '30.5', 99: 'x' } }) });
    // Nothing has been changed yet: save() gives false and no result is handed over.
    expect(await modal.save()).toBe(false);
    expect(result()).toBeUndefined();
    type('comments', 'mended twice');
    type('gear', NET);
    await settle();
    expect(await modal.save()).toBe(true);
    expect(result()).toMatchObject({ id: 5, rankOrder: 1, comments: 'mended twice', gear: NET });
    // 1 is measured on both types and stays, 2 belongs to the trawl alone and goes, 99 is measured
    // on neither and is kept as it came.
    expect(result().measurementValues).toEqual({ 1: '80', 99: 'x' });
  });

  it('keeps the type of a gear that operations use: their metiers belong to it', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    await open({ value: gear({ id: 5 }), isUsed: async () => true });
    type('gear', NET);
    await settle();
    expect(await modal.save()).toBe(false);
    expect(form.error).toBe('TRIP.PHYSICAL_GEAR.ERROR.CANNOT_CHANGE_USED_GEAR');
    type('gear', TRAWL);
    type('rankOrder', null);
    await settle();
    // The type is the old one again, so only the missing number stops save(), and the former error
    // must be gone.
    expect([await modal.save(), form.error]).toEqual([false, null]);
    type('rankOrder', 1);
    type('comments', 'mended twice');
    await settle();
    await modal.save();
    expect(result()).toMatchObject({ gear: TRAWL, comments: 'mended twice' });
  });

  it('gives a new gear though nothing but its type was chosen', async () => {
    await open({ isNew: true, value: gear({ gear: null, rankOrder: 3 }) });
    expect(modal.valid).toBe(false);
    // Set without being marked dirty: a new gear must be saved all the same.
    group.get('gear')!.setValue(TRAWL);
    await settle();
    await modal.save();
    expect(result()).toMatchObject({ rankOrder: 3, gear: TRAWL });
  });

  it('refuses the number of another gear, and gives a copied one a free number', async () => {
    const isRankOrderUsed = (rankOrder: number) => rankOrder === 2;
    const value = gear({ gear: null, rankOrder: 3 });
    await open({ isNew: true, canEditRankOrder: true, isRankOrderUsed, value });
    type('comments', 'new ropes');
    const earlier = { id: 70, rankOrder: 2, gear: NET, tripId: 8, measurementValues: { 3: '50' } };
    // Plays the host and hands over an earlier gear, whose number 2 is taken. It subscribes first,
    // since an emitter keeps nothing for those who come later.
    modal.onCopyPreviousGearClick.subscribe(({ detail }) => detail.success(gear(earlier)));
    await modal.copyPreviousGear();
    await settle();
    type('rankOrder', 2);
    expect(group.get('rankOrder')!.errors).toEqual({ unique: true });
    type('rankOrder', 4);
    // After this second copy the result has neither the 4 just typed nor the 2 of the earlier
    // gear, but the free 3.
    await modal.copyPreviousGear();
    await settle();
    await modal.save();
    expect(result()).toMatchObject({
      gear: NET,
      rankOrder: 3,
      comments: 'new ropes',
      tripId: null,
    });
    // A copy is a gear of its own: it takes over the measures, but not the id 70.
    expect([result().id, result().measurementValues]).toEqual([undefined, { 3: '50' }]);
  });

  it.each([
    ['cancel', []],
    ['abort', [undefined]],
  ])('asks before changes are lost: %s', async (role, results) => {
    answer = role;
    await open({ value: gear({ id: 5 }) });
    type('comments', 'torn');
    await modal.cancel();
    // After cancel there is no call, so the modal stays open; after abort there is one call
    // without data, which closes it and drops the changes.
    expect(modalCtrl.dismiss.mock.calls.map(([data]) => data)).toEqual(results);
  });
});
