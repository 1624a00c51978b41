import { Component, OnInit } from '@angular/core';
import { FormGroup, Validators } from '@angular/forms';
import { toBoolean } from '@core/functions';
import { AcquisitionLevelCodes, PmfmIds } from '@core/model/model-constants';
import { DenormalizedPmfmStrategy } from '@referential/model/denormalized-pmfm-strategy';
import { SUB_SAMPLES_IMPORTS, SubSamplesTable } from './sub-samples.table';

/** Follows tagged individuals. How one died is asked once it is dead. */
@Component({
  selector: 'app-individual-monitoring-table',
  templateUrl: './sub-samples.table.html',
  imports: [SUB_SAMPLES_IMPORTS],
})
export class IndividualMonitoringTable extends SubSamplesTable implements OnInit {
  constructor() {
    super();
    this.acquisitionLevel = AcquisitionLevelCodes.INDIVIDUAL_MONITORING;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.onStartEditingRow, ({ validator }) => updateDeathFields(validator!));
    const isDead$ = this.registerCellValueChanges(
      'isDead',
      `measurementValues.${PmfmIds.IS_DEAD}`,
      false,
    );
    this.follow(isDead$, () => {
      const form = this.editedRow?.validator;
      if (form && !updateDeathFields(form))
        deathFieldsOf(form).forEach((field) => field.setValue(null));
    });
  }

  /** With the question whether an individual is dead, it alone decides on the others. */
  protected override mapPmfms(pmfms: DenormalizedPmfmStrategy[]): DenormalizedPmfmStrategy[] {
    if (pmfms.some(({ id }) => id === PmfmIds.IS_DEAD)) {
      const deathIds = deathPmfmIds();
      pmfms.filter(({ id }) => deathIds.includes(id!)).forEach((pmfm) => (pmfm.required = false));
    }
    return super.mapPmfms(pmfms);
  }
}

function deathPmfmIds(): number[] {
  return [PmfmIds.DEATH_TIME, PmfmIds.VERTEBRAL_COLUMN_ANALYSIS];
}

/** Those that the program asks for. */
function deathFieldsOf(form: FormGroup) {
  const values = form.controls['measurementValues'] as FormGroup;
  return deathPmfmIds()
    .map((id) => values.controls[id])
    .filter((control) => !!control);
}

/** Asks for what is known of a dead individual only. False: it isn't dead, or nobody has asked. */
function updateDeathFields(form: FormGroup): boolean {
  const isDeadControl = form.get(['measurementValues', String(PmfmIds.IS_DEAD)]);
  if (!isDeadControl) return true;
  const isDead = toBoolean(isDeadControl.value, false);
  for (const field of deathFieldsOf(form)) {
    field.setValidators(isDead ? Validators.required : null);
    if (isDead) field.enable();
    else field.disable();
  }
  return isDead;
}
