import { booleanAttribute, Component, inject, Input, OnInit } from '@angular/core';
import { addIcons } from 'ionicons';
import { location } from 'ionicons/icons';
import { LoadResult } from '@core/functions/load-result';
import { ReferentialRef, ReferentialUtils } from '@core/model';
import { LocationLevelIds } from '@core/model/model-constants';
import {
  ReferentialRefFilter,
  ReferentialRefService,
} from '@referential/services/referential-ref.service';
import { AppForm } from '@shared/forms/app-form';
import { SharedModule } from '@shared/shared.module';
import { FishingArea } from '@trip/model/fishing-area';
import { FishingAreaValidatorService } from './fishing-area-validator.service';

/** Where something was fished: a place, and what else is known of it. */
@Component({
  selector: 'app-fishing-area-form',
  templateUrl: './fishing-area.form.html',
  imports: [SharedModule],
})
export class FishingAreaForm extends AppForm<FishingArea> implements OnInit {
  private readonly validator = inject(FishingAreaValidatorService);
  private readonly references = inject(ReferentialRefService);

  /** Else an area may be left out, but not without its location. */
  @Input({ transform: booleanAttribute }) required = true;
  @Input({ transform: booleanAttribute }) showError = true;
  @Input({ transform: booleanAttribute }) showDistanceToCoastGradient = true;
  @Input({ transform: booleanAttribute }) showDepthGradient = true;
  @Input({ transform: booleanAttribute }) showNearbySpecificArea = true;
  /** Of the locations that are offered. */
  @Input() locationLevelIds: number[] = [LocationLevelIds.ICES_RECTANGLE];

  constructor() {
    super(inject(FishingAreaValidatorService).getFormGroup());
    addIcons({ location });
  }

  override get empty(): boolean {
    const { location, distanceToCoastGradient, depthGradient, nearbySpecificArea } =
      this.form.getRawValue();
    return [location, distanceToCoastGradient, depthGradient, nearbySpecificArea].every(
      (reference) => !ReferentialUtils.isNotEmpty(reference),
    );
  }

  /** A text that names nothing is no area, but the user has meant one. */
  override get valid(): boolean {
    return super.valid || (!this.required && this.empty && !this.invalid);
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.validator.updateFormGroup(this.form, { required: this.required });
    this.registerAutocompleteField('location', {
      suggestFn: (value) =>
        this.references.suggest(value, {
          entityName: 'Location',
          levelIds: this.locationLevelIds,
        }),
    });
    this.registerGradient('distanceToCoastGradient', 'DistanceToCoastGradient');
    this.registerGradient('depthGradient', 'DepthToCoastGradient');
    this.registerGradient('nearbySpecificArea', 'NearbySpecificArea');
  }

  /** In the order of the reference table: a gradient by its letters would begin anywhere. */
  suggest(
    value: unknown,
    filter: ReferentialRefFilter | null | undefined,
    entityName: string,
  ): Promise<LoadResult<ReferentialRef>> {
    const { searchAttribute } = filter ?? {};
    return this.references.suggest(value, { entityName, searchAttribute }, 'rankOrder', 'asc');
  }

  private registerGradient(fieldName: string, entityName: string): void {
    this.registerAutocompleteField<ReferentialRef, ReferentialRefFilter>(fieldName, {
      suggestFn: (value, filter) => this.suggest(value, filter, entityName),
    });
  }
}
