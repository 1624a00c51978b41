import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Measurement } from '@data/model/measurement';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { TypedExpenseForm } from './typed-expense.form';

const quantity = (id: number, label: string, more: object = {}) =>
  DenormalizedPmfmStrategy.fromObject({ id, label, type: 'double', ...more } as never);

const TYPE = quantity(1, 'BAIT_TYPE', {
  type: 'qualitative_value',
  qualitativeValues: [{ id: 5, label: 'PIL' }],
});
const WEIGHT = quantity(2, 'BAIT_WEIGHT');
const COUNT = quantity(3, 'BAIT_COUNT', { type: 'integer', maxValue: 100 });
const COST = quantity(4, 'BAIT_COST');

describe('The form of one expense that is bought by weight or by count', () => {
  async function open(pmfms: DenormalizedPmfmStrategy[], values: Record<number, number> = {}) {
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: PlatformService, useValue: {} },
        { provide: AccountService, useValue: {} },
        { provide: ProgramRefService, useValue: {} },
        { provide: LocalSettingsService, useValue: { getFieldDisplayAttributes: () => ['label'] } },
      ],
    });
    const fixture = TestBed.createComponent(TypedExpenseForm);
    const form = fixture.componentInstance;
    form.pmfms = pmfms;
    fixture.detectChanges();
    form.value = Object.entries(values).map(([pmfmId, numericalValue]) =>
      Measurement.fromObject({ pmfmId: Number(pmfmId), numericalValue }),
    );
    form.enable();
    await fixture.whenStable();
    return form;
  }

  const enter = (form: TypedExpenseForm, name: string | number, value: unknown) => {
    const control = form.form.controls[name];
    control.markAsDirty();
    control.setValue(value);
  };
  const errors = (form: TypedExpenseForm) =>
    Object.fromEntries(
      Object.entries(form.form.controls)
        .filter(([, control]) => control.errors)
        .map(([name, control]) => [name, Object.keys(control.errors!)[0]]),
    );
  const stored = (form: TypedExpenseForm) =>
    Object.fromEntries(form.value.map(({ pmfmId, numericalValue }) => [pmfmId, numericalValue]));

  it('keeps the amount in the quantity of its packaging', async () => {
    const form = await open([WEIGHT, COUNT, COST], { 3: 0 });
    expect(form.form.value).toMatchObject({ amount: 0, packaging: { id: 3 } });
    enter(form, 'amount', 5);
    expect(stored(form)).toEqual({ 3: 5 });
    enter(form, 'packaging', WEIGHT);
    expect(stored(form)).toEqual({ 2: 5 });
    enter(form, 'amount', 2.5);
    enter(form, 'packaging', COUNT);
    expect(errors(form)).toEqual({ amount: 'integer' });
    enter(form, 'amount', null);
    enter(form, 'packaging', null);
    expect([stored(form), form.valid]).toEqual([{}, true]);
  });

  it('says in the field itself what is missing', async () => {
    const form = await open([TYPE, WEIGHT, COUNT, COST]);
    expect([errors(form), form.valid]).toEqual([{}, true]);
    enter(form, COST.id!, 20);
    expect(errors(form)).toEqual({ 1: 'required' });
    enter(form, 'amount', 5);
    expect(errors(form)).toEqual({ 1: 'required', packaging: 'required' });
    enter(form, 'packaging', COUNT);
    enter(form, 'amount', null);
    expect(errors(form)).toEqual({ 1: 'required', amount: 'required' });
    enter(form, TYPE.id!, { id: 5 });
    enter(form, 'packaging', null);
    expect([errors(form), form.valid]).toEqual([{}, true]);
  });

  it('asks for an amount in any packaging where one of them is mandatory', async () => {
    const form = await open([quantity(2, 'ICE_WEIGHT', { isMandatory: true }), COUNT]);
    expect(errors(form)).toEqual({ amount: 'required' });
    enter(form, 'amount', 3);
    enter(form, 'packaging', COUNT);
    expect([stored(form), form.valid]).toEqual([{ 3: 3 }, true]);
  });
});
