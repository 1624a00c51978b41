/*
 * Edits one gear and keeps two streams going: a program label leads to the gears on offer, and the
 * chosen gear leads to gearId, on which the measures depend. Both are set up in the constructor,
 * before Angular sets the first input. A gear comes from the host through hold() or from the user
 * through the control, and both ways end in gearId.
 */
import { booleanAttribute, Component, inject, Input, viewChild } from '@angular/core';
import { defer, distinctUntilChanged, ReplaySubject, Subject, switchMap } from 'rxjs';
import { isNotNil } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { AcquisitionLevelCodes } from '@core/model/model-constants';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { MeasurementValuesForm } from '@data/measurement/measurement-values.form';
import { PmfmFormField } from '@data/measurement/pmfm.field';
import { ProgramRefService } from '@referential/services/program-ref.service';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { SharedModule } from '@shared/shared.module';
import { PhysicalGear } from '@trip/model/physical-gear';
import { PhysicalGearValidatorService } from '@trip/validators/physical-gear-validator.service';

/** One gear of a trip. The gear that is chosen decides what is measured on it. */
@Component({
  selector: 'app-physical-gear-form',
  templateUrl: './physical-gear.form.html',
  imports: [PmfmFormField, SharedModule],
})
export class PhysicalGearForm extends MeasurementValuesForm<PhysicalGear> {
  @Input({ transform: booleanAttribute }) showComment = true;
  /** Else the number is not shown, and stays as the host gives it. */
  @Input({ transform: booleanAttribute }) canEditRankOrder = false;

  private readonly programs = inject(ProgramRefService);
  private readonly programLabels = new Subject<string>();
  /**
   * Replays the last list, as the field may subscribe after the gears have come.
   */
  private readonly offeredGears = new ReplaySubject<ReferentialRef[]>(1);
  private readonly gearField = viewChild.required(MatAutocompleteField);

  constructor() {
    super(inject(PhysicalGearValidatorService).getFormGroup());
    this.acquisitionLevel = AcquisitionLevelCodes.PHYSICAL_GEAR;
    this.requiredGear = true;
    this.enable();
    const connection = inject(ConnectionSequence);
    this.registerAutocompleteField('gear', {
      items: this.offeredGears,
      mobile: this.settings.mobile,
    });
    // The same label twice in a row loads once, and switchMap drops a late answer for the former
    // program. defer() makes each new attempt call loadGears() again.
    this.follow(
      this.programLabels.pipe(
        distinctUntilChanged(),
        switchMap((label) =>
          defer(() => this.programs.loadGears(label)).pipe(
            connection.retryWhenReadable((error) =>
              console.warn('[physical-gear] Cannot load the gears of the program', error),
            ),
          ),
        ),
      ),
      (gears) => (this.gears = gears),
    );
    // An emptied field gives undefined, so the former gear does not stay behind in gearId.
    this.follow(this.form.controls['gear'].valueChanges, (gear) => (this.gearId = gear?.id));
  }

  @Input()
  override set programLabel(programLabel: string | null | undefined) {
    super.programLabel = programLabel;
    // Without a label nothing is loaded, and the list on offer stays.
    if (programLabel) this.programLabels.next(programLabel);
  }
  /**
   * Needed beside the setter: a property overridden with a setter alone would read as undefined.
   */
  override get programLabel(): string | null | undefined {
    return super.programLabel;
  }

  /** Those to choose from: by default, those of the program. */
  @Input()
  set gears(gears: ReferentialRef[] | null | undefined) {
    if (gears) this.offeredGears.next(gears);
  }

  focusFirstInput(): void {
    // viewChild.required throws until the view exists, so this must wait for the first rendering.
    this.gearField().focus();
  }

  protected override hold(gear: PhysicalGear | undefined): void {
    // Set before the base takes the value; a gear without a type leaves the former gearId alone.
    if (isNotNil(gear?.gear?.id)) this.gearId = gear.gear.id;
    super.hold(gear);
  }
}
