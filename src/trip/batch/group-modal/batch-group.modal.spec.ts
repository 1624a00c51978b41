import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormGroup } from '@angular/forms';
import { AlertController, ModalController } from '@ionic/angular';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { sleep } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { MethodIds, PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { TaxonName } from '@referential/model/taxon';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { RenewedPrograms } from '@referential/services/renewed-programs';
import { BatchSource } from '@trip/model/batch';
import { BatchGroup, BatchGroupSource } from '@trip/model/batch-group';
import { BatchForm } from './batch.form';
import { BatchGroupModal } from './batch-group.modal';

const { DISCARD_OR_LANDING: FATE } = PmfmIds;
const [MEASURED, ESTIMATED, CALCULATED, REASON, GRADE] = [201, 202, 203, 204, 205];
const [LANDING, DISCARD] = [
  { id: 191, label: 'LAN', name: 'Landing' },
  { id: 190, label: 'DIS', name: 'Discard' },
];

const pmfm = (source: object) => DenormalizedPmfmStrategy.fromObject(source);
const weight = (id: number, methodId: number) =>
  pmfm({ id, methodId, label: `BATCH_${id}_WEIGHT`, type: 'double', maxValue: 500 });
const PMFMS = [
  pmfm({ id: FATE, type: 'qualitative_value', qualitativeValues: [DISCARD, LANDING] }),
  weight(MEASURED, MethodIds.MEASURED_BY_OBSERVER),
  weight(ESTIMATED, MethodIds.ESTIMATED_BY_OBSERVER),
  weight(CALCULATED, MethodIds.CALCULATED),
  pmfm({ id: REASON, type: 'qualitative_value', qualitativeValues: [{ id: 8, label: 'SIZE' }] }),
];

const species = (id: number, label: string) => ReferentialRef.fromObject({ id, label });
const [COD, HAKE] = [species(1, 'COD'), species(2, 'HKE')];

const LABEL = 'SORTING_BATCH#4';
const part = (value: { id: number; label: string }, id: number, others: BatchSource) => ({
  id,
  label: `${LABEL}.${value.label}`,
  ...others,
  measurementValues: { [FATE]: String(value.id), ...others.measurementValues },
});
const sampleOf = (label: string, others: BatchSource) => [
  { label: `${LABEL}.${label}.%`, rankOrder: 1, ...others },
];
const group = (source: object) =>
  BatchGroup.fromObject({
    label: LABEL,
    rankOrder: 4,
    taxonGroup: COD,
    ...source,
  } as BatchGroupSource);

/** Without what is empty. */
const stored = (batch: BatchGroup) =>
  JSON.parse(JSON.stringify(batch.asObject(), (_, value) => value ?? undefined));

describe('The modal of a species', () => {
  const modalCtrl = { dismiss: vi.fn() };
  /** What the user answers to the question about changes. */
  let answer: string;
  let fixture: ComponentFixture<BatchGroupModal>;
  let modal: BatchGroupModal;

  async function open(inputs: Partial<BatchGroupModal>): Promise<void> {
    fixture = TestBed.createComponent(BatchGroupModal);
    modal = Object.assign(fixture.componentInstance, { programLabel: 'SEA' }, inputs);
    fixture.detectChanges();
    await modal.form.ready();
    await settle();
  }

  async function settle(): Promise<void> {
    await fixture.whenStable();
    await modal.form.ready();
    await fixture.whenStable();
  }

  function type(form: FormGroup, path: string, value: unknown): void {
    const control = form.get(path)!;
    expect(control.disabled, `${path} can't be typed`).toBe(false);
    control.markAsDirty();
    control.setValue(value);
  }

  const parts = (): readonly BatchForm[] => modal.form.childrenForms();
  const result = (): BatchGroup => modalCtrl.dismiss.mock.lastCall?.[0];

  beforeEach(() => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined);
    modalCtrl.dismiss.mockReset().mockResolvedValue(true);
    const alert = {
      present: () => undefined,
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
          useValue: {
            mobile: true,
            getFieldDisplayAttributes: (_: string, attributes?: string[]) =>
              attributes ?? ['label', 'name'],
          },
        },
        {
          provide: ProgramRefService,
          useValue: {
            loadProgramPmfms: () => Promise.resolve(PMFMS),
            suggestTaxonGroups: () => Promise.resolve({ data: [COD, HAKE] }),
            suggestTaxonNames: () => Promise.resolve({ data: [] }),
          },
        },
      ],
    });
  });

  it('changes nothing but what was typed', async () => {
    const value = group({
      id: 40,
      operationId: 7,
      exhaustiveInventory: true,
      measurementValues: { 99: 'of the species' },
      children: [
        part(DISCARD, 42, {
          measurementValues: { [ESTIMATED]: '3.250', [REASON]: '8' },
          children: sampleOf('DIS', { id: 43, samplingRatio: 5 / 7, samplingRatioText: '5/7' }),
        } as BatchSource),
        part(LANDING, 41, {
          comments: 'on ice',
          measurementValues: { [MEASURED]: '100' },
          children: sampleOf('LAN', {
            id: 44,
            samplingRatio: 0.29,
            samplingRatioText: '29%',
            measurementValues: { [CALCULATED]: '29' },
          }),
        } as BatchSource),
        { id: 45, label: 'another kind of batch' },
      ],
    });
    const before = stored(value);
    await open({ value });
    expect(modal.dirty).toBe(false);
    const [landings, discards] = parts();
    expect([landings, discards].map(({ weightForm }) => weightForm.value.value)).toEqual([
      100, 3.25,
    ]);
    expect(discards.form.get('children.0.samplingRatio')!.value).toBe(71.43);
    type(landings.form, 'weight.value', 50);
    type(discards.form, 'comments', 'small');
    await modal.close();
    expect(stored(value)).toEqual(before);

    const [expectedDiscards, expectedLandings, other] = value.clone().children;
    expectedLandings.measurementValues[MEASURED] = '50';
    expectedLandings.children[0].measurementValues[CALCULATED] = '14.5';
    expectedDiscards.comments = 'small';
    const expected = value.clone();
    expected.children = [expectedLandings, expectedDiscards, other];
    expected.children.slice(0, 2).forEach((child, index) => (child.rankOrder = index + 1));
    expect(stored(result())).toEqual(stored(expected));
  });

  it.each([
    { typed: { 'weight.value': 7, 'children.0.weight.value': 5 }, ratio: 5 / 7, text: '7/5' },
    { typed: { 'weight.value': 7, 'children.0.samplingRatio': 12.5 }, ratio: 0.125, text: '12.5%' },
  ])(
    'gives a new species with the sample that was typed: $text',
    async ({ typed, ratio, text }) => {
      await open({ value: group({}), isNew: true });
      modal.form.hasIndividualMeasure = true;
      await settle();
      Object.entries(typed).forEach(([path, value]) => type(parts()[1].form, path, value));
      await modal.close();
      const discards = result().children[1];
      expect(discards).toMatchObject({
        label: `${LABEL}.DIS`,
        measurementValues: { [FATE]: String(DISCARD.id), [MEASURED]: '7' },
        children: [{ label: `${LABEL}.DIS.%`, samplingRatio: ratio, samplingRatioText: text }],
      });
      modal.form.hasIndividualMeasure = false;
      await settle();
      expect(modal.form.value.children.map(({ children }) => children)).toEqual([[], []]);
    },
  );

  it.each([
    { what: 'missing', typed: null, isAccepted: true },
    { what: 'too heavy', typed: 501, isAccepted: false },
    { what: 'too exact', typed: 1.234, isAccepted: false },
  ])('accepts a weight that is $what: $isAccepted', async ({ typed, isAccepted }) => {
    await open({ value: group({}) });
    modal.form.hasIndividualMeasure = true;
    await settle();
    type(parts()[0].form, 'weight.value', typed);
    expect(modal.valid).toBe(false);
    expect(!!(await modal.close())).toBe(isAccepted);
    type(modal.form.form, 'taxonGroup', null);
    type(parts()[0].form, 'weight.value', 1);
    expect(await modal.close()).toBeUndefined();
    expect(modal.form.error).toBe('COMMON.FORM.HAS_ERROR');
  });

  it('forgets the scientific name of another species', async () => {
    const taxonName = species(33, 'GADUS');
    await open({ value: group({ taxonName }) });
    const { form } = modal.form;
    type(form, 'taxonGroup', null);
    type(form, 'taxonGroup', COD);
    expect(form.value.taxonName).toMatchObject({ id: 33 });
    type(form, 'taxonGroup', HAKE);
    expect(form.value.taxonName).toBeNull();
  });

  it('keeps a name that was typed before its species was found', async () => {
    await open({ value: group({ taxonName: species(33, 'GADUS') }) });
    const { form } = modal.form;
    type(form, 'taxonGroup', 'HK');
    type(form, 'taxonName', 'Merl');
    type(form, 'taxonGroup', HAKE);
    expect(form.get('taxonName')!.value).toBe('Merl');
  });

  it('chooses the only scientific name, also for who confirms the species at once', async () => {
    const name = species(44, 'MERLMER');
    const programs = TestBed.inject(ProgramRefService);
    vi.spyOn(programs, 'suggestTaxonNames').mockResolvedValue({ data: [name as TaxonName] });
    await open({ value: group({ taxonGroup: null }), isNew: true });
    type(modal.form.form, 'taxonGroup', HAKE);
    await modal.close();
    expect(result().taxonName).toMatchObject({ id: 44 });
  });

  it.each([
    { total: 40, ratio: 0.3, text: '12/40' },
    { total: 0, ratio: null, text: undefined },
    { total: 11, ratio: null, text: undefined },
    { total: -3, ratio: null, text: undefined, isWrong: true },
  ])('counts species that nobody weighs: 12 of $total', async ({ total, ratio, text, isWrong }) => {
    const children = [part(LANDING, 1, { children: sampleOf('LAN', { individualCount: 12 }) })];
    const value = group({ observedIndividualCount: 12, children });
    await open({ value, taxonGroupsNoWeight: ['COD'] });
    expect(modal.valid).toBe(false);
    type(parts()[0].form, 'individualCount', total);
    expect(modal.form.hasWrongValue).toBe(!!isWrong);
    const [sample] = modal.form.value.children[0].children;
    expect([sample.samplingRatio, sample.samplingRatioText]).toEqual([ratio, text]);
  });

  it.each(['stored', 'typed'])(
    'forgets a %s count once the species is one that is weighed',
    async (kind) => {
      const children = [part(LANDING, 1, { individualCount: kind === 'stored' ? 40 : undefined })];
      await open({ value: group({ children }), taxonGroupsNoWeight: ['COD'] });
      if (kind === 'typed') type(parts()[0].form, 'individualCount', 40);
      const count = () => modal.form.value.children[0].individualCount;
      expect(count()).toBe(40);
      type(modal.form.form, 'taxonGroup', HAKE);
      await settle();
      expect(count()).toBeNull();
      type(modal.form.form, 'taxonGroup', COD);
      await settle();
      expect(count()).toBe(40);
    },
  );

  it('forgets weights, and the ratio of both, once the species is one that is only counted', async () => {
    const measurementValues = { [MEASURED]: '12' };
    const sample = {
      samplingRatio: 0.25,
      samplingRatioText: '12/3',
      measurementValues: { [MEASURED]: '3' },
    };
    const children = [part(LANDING, 1, { measurementValues, children: sampleOf('LAN', sample) })];
    await open({ value: group({ children }), taxonGroupsNoWeight: ['HKE'] });
    const weighed = stored(modal.form.value).children[0];
    type(modal.form.form, 'taxonGroup', HAKE);
    await settle();
    const counted = stored(modal.form.value).children[0];
    expect(counted.measurementValues).toEqual({ [FATE]: `${LANDING.id}` });
    expect(counted.children[0]).not.toHaveProperty('samplingRatio');
    expect(counted.children[0].measurementValues).toEqual({});
    type(modal.form.form, 'taxonGroup', COD);
    await settle();
    expect(stored(modal.form.value).children[0]).toEqual(weighed);
  });

  it('shows a weight that was stored as another gear asks for it, and puts a new one in its place', async () => {
    const [sorting, ofTrawls] = PMFMS;
    const ofNets = weight(97, MethodIds.MEASURED_BY_OBSERVER);
    const programs = TestBed.inject(ProgramRefService);
    vi.spyOn(programs, 'loadProgramPmfms').mockImplementation(async (_, options) =>
      options?.gearId ? [sorting, ofNets] : [sorting, ofTrawls, ofNets],
    );
    const children = [part(LANDING, 1, { measurementValues: { [MEASURED]: '10' } })];
    await open({ value: group({ children }), gearId: 2 });
    const [{ form }] = parts();
    expect(form.get('weight.value')!.value).toBe(10);
    type(form, 'weight.value', 12);
    const [landings] = modal.form.value.children;
    expect(landings.measurementValues).toEqual({ [FATE]: `${LANDING.id}`, 97: '12' });
  });

  it('asks for what is limited to one species only there, and keeps what is stored of another', async () => {
    const grade = { id: GRADE, type: 'integer', isMandatory: true, taxonGroupIds: [HAKE.id!] };
    const pmfms = [...PMFMS, pmfm(grade)];
    vi.spyOn(TestBed.inject(ProgramRefService), 'loadProgramPmfms').mockResolvedValue(pmfms);
    const children = [part(LANDING, 1, { measurementValues: { [GRADE]: '2' } })];
    await open({ value: group({ children }) });
    const values = () =>
      modal.form.value.children.map(({ measurementValues }) => measurementValues[GRADE]);
    const areValid = () => parts().every(({ valid }) => valid);
    const isAsked = () =>
      parts().map((form) => form.measurementValuesForm.get(`${GRADE}`)!.enabled);
    expect([isAsked(), values(), areValid()]).toEqual([[false, false], ['2', undefined], true]);
    type(modal.form.form, 'taxonGroup', HAKE);
    await settle();
    expect([isAsked(), areValid()]).toEqual([[true, true], false]);
    type(modal.form.form, 'taxonGroup', COD);
    await settle();
    expect([isAsked(), values(), areValid()]).toEqual([
      [false, false],
      [undefined, undefined],
      true,
    ]);
  });

  it('lets a species be confirmed as soon as it asks for nothing more', async () => {
    const grade = { id: GRADE, type: 'integer', isMandatory: true, taxonGroupIds: [HAKE.id!] };
    const pmfms = [...PMFMS, pmfm(grade)];
    vi.spyOn(TestBed.inject(ProgramRefService), 'loadProgramPmfms').mockResolvedValue(pmfms);
    await open({ value: group({}), showTaxonName: false });
    const press = async (text: string) => {
      const buttons = fixture.nativeElement.querySelectorAll('fieldset button');
      [...buttons].find(({ textContent }) => textContent.trim().endsWith(text)).click();
      await settle();
    };
    const canConfirm = () =>
      !fixture.nativeElement.querySelector('app-modal-footer ion-button[color]').disabled;
    expect(canConfirm()).toBe(true);
    await press('.WITH_MEASURE');
    expect(canConfirm()).toBe(false);
    await press('.WITHOUT_MEASURE');
    expect(canConfirm()).toBe(true);
    type(modal.form.form, 'taxonGroup', HAKE);
    await settle();
    expect(canConfirm()).toBe(false);
    type(modal.form.form, 'taxonGroup', COD);
    await settle();
    expect(canConfirm()).toBe(true);
  });

  it('takes the focus from nobody who began to type before the modal had come to rest', async () => {
    await open({ isNew: true });
    const [species, weight]: HTMLElement[] = ['mat-select', 'section input[inputmode]'].map(
      (selector) => fixture.nativeElement.querySelector(selector),
    );
    weight.focus();
    modal.ionViewDidEnter();
    expect(document.activeElement).toBe(weight);
    weight.blur();
    modal.ionViewDidEnter();
    expect(document.activeElement).toBe(species);
  });

  it('removes a new species again that was added for its individuals, when the user gives it up', async () => {
    const onDelete = vi.fn(async () => true);
    const openSubBatchesModal = vi.fn(async (saved: BatchGroup) =>
      Object.assign(saved.clone(), { observedIndividualCount: 5 }),
    );
    await open({ value: group({}), isNew: true, onDelete, openSubBatchesModal });
    await modal.onShowSubBatchesButtonClick();
    await settle();
    expect(modal.form.hasIndividualMeasure).toBe(true);
    expect(fixture.nativeElement.querySelector('fieldset').disabled).toBe(true);
    answer = 'cancel';
    await modal.cancel();
    expect(modalCtrl.dismiss).not.toHaveBeenCalled();
    answer = 'abort';
    onDelete.mockResolvedValueOnce(false);
    await modal.cancel();
    expect(modalCtrl.dismiss).not.toHaveBeenCalled();
    await modal.cancel();
    expect(onDelete).toHaveBeenCalledTimes(2);
    expect(modalCtrl.dismiss.mock.calls).toEqual([[]]);
  });

  it('gives nothing when it is only read', async () => {
    await open({ value: group({}), disabled: true });
    expect(parts().map(({ disabled }) => disabled)).toEqual([true, true]);
    await modal.close();
    expect(modalCtrl.dismiss.mock.calls).toEqual([[]]);
  });

  it('keeps what was typed when the server has a newer program', async () => {
    await open({ value: group({ children: [part(LANDING, 1, {})] }) });
    type(parts()[0].form, 'weight.value', 12);
    TestBed.inject(RenewedPrograms).next('SEA');
    await sleep(0);
    await settle();
    await modal.close();
    expect(result()?.children[0].measurementValues[MEASURED]).toBe('12');
  });

  it('keeps what is stored of a measure that a newer program has given up', async () => {
    const children = [part(LANDING, 1, { measurementValues: { [REASON]: '8' } })];
    await open({ value: group({ children }) });
    const pmfms = PMFMS.filter(({ id }) => id !== REASON);
    vi.spyOn(TestBed.inject(ProgramRefService), 'loadProgramPmfms').mockResolvedValue(pmfms);
    TestBed.inject(RenewedPrograms).next('SEA');
    await sleep(0);
    await settle();
    type(parts()[0].form, 'weight.value', 12);
    await modal.close();
    expect(result().children[0].measurementValues).toMatchObject({
      [REASON]: '8',
      [MEASURED]: '12',
    });
  });

  it('gives nothing when it is confirmed without a change', async () => {
    await open({ value: group({ children: [part(LANDING, 1, {})] }) });
    await modal.close();
    expect(result()).toBeUndefined();
    expect(modalCtrl.dismiss).toHaveBeenCalledOnce();
  });
});
