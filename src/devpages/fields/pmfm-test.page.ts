/*
 * Derives fields and forms for measured values from a single table that pairs each definition with
 * a sample value. The position in the table, counted from 1, becomes both the id of a strategy and
 * the key of its control, which is how the two match. Every card has a form of its own, so an edit
 * in one does not show in another.
 */
import { JsonPipe } from '@angular/common';
import { Component } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { UnitLabel } from '@core/model/model-constants';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { PmfmQvFormField } from '@data/measurement/pmfm-qv.field';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SharedModule } from '@shared/shared.module';

const SEA_STATES = ['Calm', 'Rippled', 'Smooth', 'Slight', 'Moderate', 'Rough', 'Very rough'];
/**
 * Ids count from 1 but labels from 0: 'Smooth', third in the list, becomes id 3 with label '2',
 * just as the sample value of the sea state has it.
 */
const valuesOf = (names: string[]) =>
  names.map((name, index) => ({ id: index + 1, label: String(index), name }));

/** One of each kind, with a value. */
const MEASURES = [
  [{ name: 'Crew', type: 'integer', unitLabel: 'nb', minValue: 1, isMandatory: true }, 5],
  [
    {
      name: 'Temperature',
      type: 'double',
      unitLabel: '°C',
      minValue: -2,
      maxValue: 30,
      maximumNumberDecimals: 1,
    },
    -1.5,
  ],
  [{ name: 'Tag', type: 'string' }, 'A-120'],
  [{ name: 'Sampled', type: 'boolean' }, false],
  [{ name: 'Day of calibration', type: 'date' }, '2025-12-31T00:00:00.000Z'],
  [
    { name: 'Time of death', type: 'date', unitLabel: UnitLabel.DATE_TIME },
    '2025-12-31T08:20:00.000Z',
  ],
  [{ name: 'Steaming time', type: 'double', unitLabel: UnitLabel.DECIMAL_HOURS }, 0.33],
  [{ name: 'Latitude', type: 'double', label: 'LATITUDE' }, 47.5],
  [{ name: 'Longitude', type: 'double', label: 'LONGITUDE' }, -4.50205],
  [
    { name: 'Sea state', type: 'qualitative_value', qualitativeValues: valuesOf(SEA_STATES) },
    { id: 3, label: '2', name: 'Smooth' },
  ],
] as const;

/**
 * The id must be computed as in newForm(). Entries can be moved freely except the sea state, which
 * is read elsewhere as the last one.
 */
const PMFMS = MEASURES.map(([pmfm], index) =>
  DenormalizedPmfmStrategy.fromObject({ id: index + 1, ...pmfm } as never),
);

/**
 * Tests the flag and not the value, so that a sample of false is kept as false and does not turn
 * into null.
 */
const newForm = (isEmpty = false) =>
  new FormGroup(
    Object.fromEntries(
      MEASURES.map(([, value], index) => [
        index + 1,
        new FormControl<unknown>(isEmpty ? null : value),
      ]),
    ),
  );

/** Tries out the fields of measured values: every kind, as a form, a table and a mere reader see it. */
@Component({
  selector: 'app-pmfm-test',
  imports: [JsonPipe, PmfmFormField, PmfmQvFormField, SharedModule],
  host: { class: 'ion-page' },
  templateUrl: './pmfm-test.page.html',
  styleUrl: './field-test.scss',
})
export class PmfmTestPage {
  protected readonly pmfms = PMFMS;
  protected readonly seaState = PMFMS.at(-1)!;
  protected readonly cards = [
    { title: 'Empty', form: newForm(true) },
    { title: 'With values', form: newForm() },
    { title: 'Compact', form: newForm(), compact: true },
    { title: 'Disabled', form: newForm() },
    { title: 'Read-only', form: newForm(), readonly: true },
  ];
  protected readonly styles = ['autocomplete', 'select', 'button'] as const;
  protected readonly choice = new FormControl<unknown>(null);
  /**
   * The second half of the last pair, here the record with id 3.
   */
  protected readonly fixedChoice = new FormControl<unknown>(MEASURES.at(-1)![1]);

  constructor() {
    // Counts on the card titled 'Disabled' being the fourth; a card inserted before it would shift
    // the index to another form.
    this.cards[3].form.disable();
    this.fixedChoice.disable();
  }
}
