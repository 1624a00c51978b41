import { booleanAttribute, Component, inject, Input } from '@angular/core';
import { MatProgressSpinner } from '@angular/material/progress-spinner';
import { FormValue } from '@core/form/app-form-utils';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { captionAmong } from '@data/measurement/pmfm-caption';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SharedModule } from '@shared/shared.module';
import { Batch } from '@trip/model/batch';
import { BatchValidatorService } from '@trip/validators/batch-validator.service';

type PmfmList = DenormalizedPmfmStrategy[];

interface Row {
  title: string;
  pmfms: PmfmList;
}

/** What is measured on the whole catch of a haul: on deck, while it is sorted, and in total. */
@Component({
  selector: 'form-catch-batch',
  templateUrl: './catch-batch.form.html',
  styleUrl: './catch-batch.form.scss',
  imports: [MatProgressSpinner, PmfmFormField, SharedModule],
})
export class CatchBatchForm extends MeasurementValuesForm<Batch> {
  @Input({ transform: booleanAttribute }) showError = true;

  protected readonly captionAmong = captionAmong;
  private rows: Row[] = [];
  private rowsOf?: readonly DenormalizedPmfmStrategy[];

  constructor() {
    // The form itself gives the label, and the catch has no brothers to be numbered among.
    super(
      inject(BatchValidatorService).getFormGroup(null, {
        labelRequired: false,
        rankOrderRequired: false,
      }),
    );
  }

  /** Unknown until the program has been read. */
  get hasPmfms(): boolean | undefined {
    return this.$pmfms.value ? this.shownPmfms.length > 0 : undefined;
  }

  /** They follow the gear, which is often chosen last. */
  protected get shownRows(): Row[] {
    if (this.rowsOf !== this.shownPmfms) {
      this.rowsOf = this.shownPmfms;
      this.rows = toRows([...this.shownPmfms]).filter(({ pmfms }) => pmfms.length);
    }
    return this.rows;
  }

  protected override getFormValue(data: Batch | undefined): FormValue {
    return { ...super.getFormValue(data), label: this.acquisitionLevel };
  }
}

function toRows(pmfms: PmfmList): Row[] {
  return [
    {
      title: 'TRIP.CATCH.FORM.ON_DECK',
      pmfms: pmfms.filter(({ label }) => label?.startsWith('ON_DECK_')),
    },
    {
      title: 'TRIP.CATCH.FORM.SORTING',
      pmfms: pmfms.filter(({ label }) => label?.startsWith('SORTING_')),
    },
    { title: 'TRIP.CATCH.FORM.TOTAL_CATCH', pmfms: pmfms.filter(isOfTotalCatch) },
  ];
}

function isOfTotalCatch({ label = '' }: DenormalizedPmfmStrategy): boolean {
  return label.indexOf('_WEIGHT') > 0 || !/ON_DECK_|SORTING_/.test(label);
}
