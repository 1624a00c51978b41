/*
 * Drives the general and the qualitative field through a host form, acting on the DOM as a user
 * would and then reading the control. A test calls open() first: it configures the test bed and
 * sets the fixture and host that the helpers read. Changes made to the host's signals afterwards
 * show only once whenStable() has resolved.
 */
import { Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { AccountService } from '@core/account/account.service';
import { PmfmIds } from '@core/model/model-constants';
import { PlatformService } from '@core/platform/platform.service';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { PmfmQvFieldStyle, PmfmQvFormField } from './pmfm-qv.field';
import { PmfmFormField } from './pmfm.field';

const SEX = [
  { id: 1, label: 'M', name: 'Male' },
  { id: 2, label: 'F', name: 'Female' },
  { id: 3, label: 'N', name: 'Not observed' },
];

/**
 * The given properties come last, so a case can replace the name or the id. The id 900 is also the
 * name of the host's control, which stays 900 when a case brings another id.
 */
const pmfmOf = (source: object) =>
  DenormalizedPmfmStrategy.fromObject({ id: 900, name: 'Measure', ...source });

/**
 * A style selects the qualitative field, limited to two buttons, and null selects the general one.
 * Both are bound to the same control and count Enter in the same way.
 */
@Component({
  imports: [PmfmFormField, PmfmQvFormField, ReactiveFormsModule],
  template: `
    <form [formGroup]="form">
      @if (style()) {
        <app-pmfm-qv-field
          formControlName="900"
          [pmfm]="pmfm()"
          [style]="style()"
          [maxVisibleButtons]="2"
          (keyup.enter)="enters = enters + 1"
        />
      } @else {
        <app-pmfm-field
          formControlName="900"
          [pmfm]="pmfm()"
          [hidden]="hidden()"
          (keyup.enter)="enters = enters + 1"
        />
      }
    </form>
  `,
})
class Host {
  readonly pmfm = signal(pmfmOf({ type: 'integer' }));
  readonly style = signal<PmfmQvFieldStyle | null>(null);
  readonly hidden = signal(false);
  readonly form = new FormGroup({ 900: new FormControl<unknown>(null) });
  readonly control = this.form.controls[900];
  /**
   * Raised by one for each keyup.enter that reaches the host, so a press that is told twice shows
   * as 2.
   */
  enters = 0;
}

let fixture: ComponentFixture<Host>;
let host: Host;

/**
 * The quantity, style and value are set before the wait, so the field stands for them when it
 * ends. Setting the control from code leaves it pristine: a dirty control later in a test comes
 * from the simulated user.
 */
async function open(pmfm: object, value: unknown = null, style: PmfmQvFieldStyle | null = null) {
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: PlatformService, useValue: {} },
      { provide: AccountService, useValue: { latLongFormat: 'DD' } },
      {
        provide: LocalSettingsService,
        useValue: {
          // Gives back the attributes that the field asks for, as if the user had no settings of
          // their own.
          getFieldDisplayAttributes: (_name: string, attributes: string[]) => attributes,
        },
      },
    ],
  });
  fixture = TestBed.createComponent(Host);
  host = fixture.componentInstance;
  host.pmfm.set(pmfmOf(pmfm));
  host.style.set(style);
  host.control.setValue(value);
  await fixture.whenStable();
}

const page = (): HTMLElement => fixture.nativeElement;
const input = () => page().querySelector('input')!;
/**
 * Toggle buttons are told from other buttons by their aria-pressed attribute, and come in the
 * order of the page.
 */
const buttons = () => [...page().querySelectorAll<HTMLElement>('[aria-pressed]')];
const textOf = (element: Element | null) => element?.textContent?.replace(/\s+/g, ' ').trim();

/**
 * Assigning a value from code fires no event, so the one that a keystroke would cause is sent by
 * hand.
 */
function type(text: string): void {
  input().value = text;
  input().dispatchEvent(new Event('input'));
}

/**
 * The event has to bubble, or listeners on the elements around the editor would not hear it.
 */
function releaseEnter(element: Element): void {
  element.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', bubbles: true }));
}

// Each row holds a name, the PMFM, the typed text, the expected value and the expected errors. The
// decimals limit does not cut what is converted: the longitude keeps seven decimals in spite of a
// limit of 2, and 20 minutes, 20 / 60 of an hour, become 0.33 in spite of a limit of 1. A count of
// 51 above the maximum of 50 is recorded along with its error.
it.each<[string, object, string, unknown, object | null]>([
  ['a temperature', { type: 'double', minValue: -2, maximumNumberDecimals: 1 }, '-1.5', -1.5, null],
  ['a count', { type: 'integer', maxValue: 50 }, '51', 51, { max: { max: 50, actual: 51 } }],
  ['a tag', { type: 'string' }, 'A-12', 'A-12', null],
  [
    'a western longitude',
    { type: 'double', label: 'LONGITUDE_START', maximumNumberDecimals: 2 },
    '-004.1234567°',
    -4.1234567,
    null,
  ],
  [
    'twenty minutes',
    { type: 'double', unitLabel: 'decimal hours', maximumNumberDecimals: 1 },
    '000:20',
    0.33,
    null,
  ],
  ['a day', { type: 'date' }, '12/31/2025', '2025-12-31T00:00:00.000Z', null],
])('records %s as it is typed', async (_name, pmfm, text, value, errors) => {
  await open(pmfm);
  type(text);
  expect([host.control.value, host.control.errors]).toEqual([value, errors]);
  expect(host.control.dirty).toBe(true);
});

it('answers a question with one tap', async () => {
  await open({ type: 'boolean' });
  // The second radio button is the one that stands for false.
  page().querySelectorAll<HTMLElement>('input[type=radio]')[1].click();
  expect(host.control.value).toBe(false);
});

// The value 7 breaks the first maximum of 5. The second PMFM has no maximum, so the same 7 becomes
// valid without being typed again, and only clearing it breaks the new mandatory rule.
it('follows another PMFM: its editor, its name and its rules', async () => {
  await open({ type: 'integer', name: 'Crew', maxValue: 5 }, 7);
  expect([textOf(page().querySelector('mat-label')), host.control.valid]).toEqual(['Crew', false]);
  host.pmfm.set(pmfmOf({ type: 'double', name: 'Depth', unitLabel: 'm', isMandatory: true }));
  await fixture.whenStable();
  expect([textOf(page().querySelector('mat-label')), host.control.valid]).toEqual([
    'Depth (m)',
    true,
  ]);
  host.control.setValue(null);
  expect(host.control.errors).toEqual({ required: true });
});

it('is marked as required where only its form asks for a value', async () => {
  await open({ type: 'string' });
  // Adding a validator neither runs it nor emits an event; the new PMFM on the next line gives the
  // field a change to render. That PMFM isn't mandatory, so the mark can only come from the
  // control.
  host.control.addValidators(Validators.required);
  host.pmfm.set(pmfmOf({ type: 'string', name: 'Tag' }));
  await fixture.whenStable();
  expect(input().required).toBe(true);
});

it('hidden, keeps the value and its rules', async () => {
  await open({ type: 'integer', isMandatory: true }, 4);
  host.hidden.set(true);
  await fixture.whenStable();
  // No editor is drawn, so the query finds null even though the helper's type says otherwise.
  expect([input(), host.form.value]).toEqual([null, { 900: 4 }]);
  host.control.setValue(null);
  expect(host.form.valid).toBe(false);
});

// A release of Enter can reach the host as a bubbling DOM event and through the field's output of
// the same name. The two must not add up, whichever editor is drawn.
it.each([{ type: 'integer' }, { type: 'double' }, { type: 'qualitative_value' }])(
  'tells once of each press of Enter in %o',
  async (pmfm) => {
    await open({ ...pmfm, qualitativeValues: SEX });
    releaseEnter(input());
    expect(host.enters).toBe(1);
  },
);

describe('of a qualitative value', () => {
  const sex = { type: 'qualitative_value', qualitativeValues: SEX };

  // While 'Fem' is only typed, the control has an entity error. Leaving the field resolves it to
  // the one match, Female with id 2.
  it('takes a typed text only once it stands for one value', async () => {
    await open(sex);
    type('Fem');
    expect(host.control.errors).toEqual({ entity: true });
    input().dispatchEvent(new Event('blur'));
    await fixture.whenStable();
    expect(host.control.value).toMatchObject({ id: 2 });
  });

  // The buttons come sorted, although the list has Male first. With a limit of 2, the recorded
  // 'Not observed' is added as a third button, and it goes once Male has been tapped in its place.
  it('offers buttons, and the recorded one among them though it is beyond the limit', async () => {
    await open(sex, SEX[2], 'button');
    expect(buttons().map(textOf)).toEqual(['Female', 'Male', 'Not observed']);
    buttons()[1].click();
    releaseEnter(buttons()[1]);
    await fixture.whenStable();
    expect([host.control.value, host.control.dirty, host.enters]).toEqual([
      expect.objectContaining({ id: 1 }),
      true,
      1,
    ]);
    expect(buttons().map(textOf)).toEqual(['Female', 'Male']);
  });

  // Id 77 is not among the three values, yet it keeps a button. Once the form is disabled the
  // buttons give way to a disabled form field, which reads as the name followed by the value.
  it('shows a recorded value that the list has lost, also when it can only be read', async () => {
    await open(sex, { id: 77, label: '77', name: '77' }, 'button');
    expect(buttons().map(textOf)).toContain('77');
    host.form.disable();
    await fixture.whenStable();
    expect([buttons(), textOf(page())]).toEqual([[], 'Measure 77']);
    expect(page().querySelector('mat-form-field.mat-form-field-disabled')).not.toBeNull();
  });

  // Sorted by label or by name, Discard would come first; this PMFM's id is what keeps Landing
  // ahead of it.
  it('lists landed before discarded, whatever their codes', async () => {
    const fate = [
      { id: 5, label: 'LAN', name: 'Landing' },
      { id: 6, label: 'DIS', name: 'Discard' },
    ];
    await open({ ...sex, id: PmfmIds.DISCARD_OR_LANDING, qualitativeValues: fate }, null, 'button');
    expect(buttons().map(textOf)).toEqual(['Landing', 'Discard']);
  });
});
