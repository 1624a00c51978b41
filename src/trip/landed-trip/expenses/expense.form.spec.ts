import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Measurement } from '@data/model/measurement';
import { MeasurementUtils } from '@data/model/measurement-utils';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { ExpenseForm } from './expense.form';

const LABELS = {
  EXPENSE: ['TOTAL_COST', 'FUEL_VOLUME', 'FUEL_UNIT_PRICE', 'FUEL_COST', 'FOOD_COST'],
  ICE_EXPENSE: ['ICE_WEIGHT', 'ICE_COUNT', 'ICE_COST'],
  BAIT_EXPENSE: ['BAIT_TYPE', 'BAIT_WEIGHT', 'BAIT_COUNT', 'BAIT_COST'],
};
type Level = keyof typeof LABELS;
const ALL = Object.values(LABELS).flat();
const idOf = (label: string) => ALL.indexOf(label) + 1;
const SARDINE = { id: 5, label: 'PIL' };

const quantity = (label: string, isMandatory = false) =>
  DenormalizedPmfmStrategy.fromObject({
    id: idOf(label),
    label,
    isMandatory,
    unitLabel: label.split('_')[1],
    ...(label.endsWith('TYPE')
      ? { type: 'qualitative_value', qualitativeValues: [SARDINE] }
      : { type: 'double', maximumNumberDecimals: /VOLUME|COUNT/.test(label) ? 0 : 2 }),
  } as never);

const cost = (label: string, numericalValue: number, rankOrder = 1) =>
  Measurement.fromObject({ pmfmId: idOf(label), numericalValue, rankOrder });

describe('The form of the expenses of a trip', () => {
  let fixture: ComponentFixture<ExpenseForm>;
  let form: ExpenseForm;
  let mandatory: string[];
  let unknownLevel: Level | undefined;

  beforeEach(() => {
    mandatory = [];
    unknownLevel = undefined;
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: PlatformService, useValue: {} },
        { provide: AccountService, useValue: {} },
        {
          provide: LocalSettingsService,
          useValue: {
            getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
          },
        },
        {
          provide: ProgramRefService,
          useValue: {
            loadProgramPmfms: async (_program: string, options: { acquisitionLevel: Level }) => {
              const { acquisitionLevel } = options;
              if (acquisitionLevel === unknownLevel) throw new Error('No network');
              return LABELS[acquisitionLevel].map((label) =>
                quantity(label, mandatory.includes(label)),
              );
            },
          },
        },
      ],
    });
    fixture = TestBed.createComponent(ExpenseForm);
    form = fixture.componentInstance;
  });

  async function open(...measurements: Measurement[]): Promise<void> {
    fixture.componentRef.setInput('programLabel', 'LANDED');
    fixture.detectChanges();
    form.value = measurements;
    form.enable();
    await fixture.whenStable();
  }

  const fields = (selector: string) => [
    ...(fixture.nativeElement as HTMLElement).querySelectorAll<HTMLInputElement>(selector),
  ];
  const input = (label: string) =>
    fields('app-pmfm-field input')[
      ALL.filter((name) => !/TYPE|COUNT|WEIGHT/.test(name)).indexOf(label)
    ];
  const type = (field: HTMLInputElement, text: string) => {
    field.value = text;
    field.dispatchEvent(new Event('input'));
  };
  /** Without what is empty. A rank is shown behind the first. */
  const stored = () =>
    Object.fromEntries(
      form.value
        .filter((item) => !MeasurementUtils.isEmpty(item))
        .map(({ pmfmId, rankOrder, numericalValue, qualitativeValue }) => [
          ALL[pmfmId! - 1] + (rankOrder! > 1 ? rankOrder : ''),
          numericalValue ?? qualitativeValue?.label,
        ]),
    );
  const total = () => form.form.controls['calculatedTotal'].value;

  it('stores what was typed last, and nothing that follows from it', async () => {
    const discount = [
      cost('FUEL_VOLUME', 333),
      cost('FUEL_UNIT_PRICE', 1.45),
      cost('FUEL_COST', 480),
    ];
    await open(...discount);
    const all = { FUEL_VOLUME: 333, FUEL_UNIT_PRICE: 1.45, FUEL_COST: 480 };
    expect([stored(), total()]).toEqual([all, 480]);
    type(input('FUEL_UNIT_PRICE'), '2');
    expect(input('FUEL_COST').value).toBe('666');
    expect([stored(), total()]).toEqual([{ FUEL_VOLUME: 333, FUEL_UNIT_PRICE: 2 }, 666]);
    form.value = [...discount];
    expect(stored()).toEqual(all);

    type(input('FUEL_VOLUME'), '');
    type(input('FUEL_COST'), '');
    type(input('FUEL_UNIT_PRICE'), '');
    type(input('FUEL_COST'), '200');
    expect(stored()).toEqual({ FUEL_COST: 200 });
    type(input('FUEL_UNIT_PRICE'), '1.5');
    // Only whole litres can be typed.
    expect([input('FUEL_VOLUME').value, form.valid]).toEqual(['133', true]);
    type(input('FUEL_VOLUME'), '');
    expect([input('FUEL_VOLUME').value, stored()]).toEqual([
      '',
      { FUEL_UNIT_PRICE: 1.5, FUEL_COST: 200 },
    ]);
    input('FUEL_VOLUME').dispatchEvent(new Event('focusout', { bubbles: true }));
    expect(input('FUEL_VOLUME').value).toBe('133');
  });

  it('keeps what was typed when the fields of another moment are asked for', async () => {
    await open(cost('FUEL_VOLUME', 100));
    type(input('FUEL_UNIT_PRICE'), '1.5');
    fixture.componentRef.setInput('forceOptional', true);
    await fixture.whenStable();
    expect([stored(), total()]).toEqual([{ FUEL_VOLUME: 100, FUEL_UNIT_PRICE: 1.5 }, 150]);
    type(input('FUEL_VOLUME'), '120');
    expect(input('FUEL_COST').value).toBe('180');
  });

  it('moves the baits behind a removed one up, each with its own values', async () => {
    const baits = [cost('BAIT_COST', 1), cost('BAIT_COST', 2, 2), cost('BAIT_COUNT', 4, 3)];
    await open(...baits, cost('ICE_COST', 10), cost('FOOD_COST', 5), cost('TOTAL_COST', 99));
    const others = { ICE_COST: 10, FOOD_COST: 5, TOTAL_COST: 99 };
    expect(stored()).toEqual({ ...others, BAIT_COST: 1, BAIT_COST2: 2, BAIT_COUNT3: 4 });
    await vi.waitFor(() => expect(total()).toBe(18));
    form.removeBait(1);
    expect(stored()).toEqual({ ...others, BAIT_COST: 1, BAIT_COUNT2: 4 });
    expect([total(), form.dirty]).toEqual([16, true]);
    form.addBait();
    await fixture.whenStable();
    expect(stored()).toEqual({ ...others, BAIT_COST: 1, BAIT_COUNT2: 4 });
    [0, 0, 0].forEach((index) => form.removeBait(index));
    expect([stored(), form.baits.length]).toEqual([others, 1]);
    form.value = [cost('BAIT_COST', 7, 2)];
    await fixture.whenStable();
    expect([stored(), form.baits.length, form.dirty]).toEqual([{ BAIT_COST2: 7 }, 2, false]);
  });

  it('leaves alone what it can not show', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    unknownLevel = 'BAIT_EXPENSE';
    const given = [cost('BAIT_COST', 2, 2), cost('ICE_COST', 10), cost('CREW_COUNT', 3)];
    await open(...given);
    expect([stored(), form.pending]).toEqual([{ ICE_COST: 10 }, false]);
    await vi.waitFor(() => expect(total()).toBe(10));
    expect(form.pmfmIds).not.toContain(idOf('BAIT_COST'));
  });
});
