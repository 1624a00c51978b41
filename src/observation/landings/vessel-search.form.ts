/*
 * Offers one autocomplete field and emits the vessel that the user picks from it. The control
 * holds plain text while the user types and a `VesselSnapshot` after a choice, and the type of the
 * value is what tells the two apart. The constructor builds the form before it registers the field
 * on it; listening starts on init.
 */
import { Component, EventEmitter, inject, OnInit, Output } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { registerVesselField } from '@referential/form/vessel-field';
import { VesselSnapshot } from '@referential/model/vessel-snapshot';
import { VesselSnapshotService } from '@referential/services/vessel-snapshot.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';

/** Finds a vessel by its marking or name, without network among those that were imported. */
@Component({
  selector: 'app-vessel-search-form',
  template: `
    <form class="form-grid" [formGroup]="form">
      <mat-autocomplete-field
        class="full-width"
        formControlName="vesselSnapshot"
        [config]="autocompleteFields['vesselSnapshot']"
        [placeholder]="'TRIP.VESSEL' | translate"
      />
    </form>
  `,
  imports: [SharedModule],
})
export class VesselSearchForm
  extends AppForm<{ vesselSnapshot: VesselSnapshot }>
  implements OnInit
{
  @Output() readonly onChoose = new EventEmitter<VesselSnapshot>();

  constructor() {
    super(new FormGroup({ vesselSnapshot: new FormControl<VesselSnapshot | string | null>(null) }));
    registerVesselField(
      this,
      inject(VesselSnapshotService),
      this.settings.getFieldDisplayAttributes('location'),
    );
  }

  override ngOnInit(): void {
    // Enabling is silent and comes before the subscription, so that opening the form causes no
    // value change to react to.
    this.enable({ emitEvent: false });
    this.follow(this.form.controls['vesselSnapshot'].valueChanges, (value) => {
      // Until one is chosen, it is what the user types.
      if (value instanceof VesselSnapshot) this.onChoose.emit(value);
    });
  }
}
