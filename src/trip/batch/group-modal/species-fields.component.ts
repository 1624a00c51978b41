import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  Input,
  OnInit,
  viewChildren,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import { isNil, isNotNil } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { TaxonGroup } from '@referential/model/taxon';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { SampledTaxaContext, sampledTaxaFields } from '../../sample/sampled-taxa-fields';

/** The commercial species of a batch, and its scientific name, which has to be one of that species. */
@Component({
  selector: 'app-species-fields',
  template: `
    @if (showTaxonGroup) {
      <mat-autocomplete-field
        required
        [formControl]="controlOf('taxonGroup')"
        [config]="configs.fields['taxonGroup']"
        [placeholder]="'TRIP.BATCH.EDIT.TAXON_GROUP' | translate"
      />
    }
    @if (showTaxonName) {
      <mat-autocomplete-field
        required
        [formControl]="controlOf('taxonName')"
        [config]="configs.fields['taxonName']"
        [placeholder]="'TRIP.BATCH.EDIT.TAXON_NAME' | translate"
      />
    }
  `,
  styles: ':host { display: contents; }',
  imports: [MatAutocompleteField, ReactiveFormsModule, TranslatePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SpeciesFieldsComponent implements OnInit, SampledTaxaContext {
  private readonly settings = inject(LocalSettingsService);
  private readonly destroyRef = inject(DestroyRef);

  @Input({ required: true }) form!: FormGroup;
  @Input() programLabel: string | null | undefined;
  @Input({ transform: booleanAttribute }) showTaxonGroup = true;
  @Input({ transform: booleanAttribute }) showTaxonName = true;
  /** Those to choose from: by default, those of the program. */
  @Input() availableTaxonGroups?: TaxonGroup[];

  protected readonly configs = new MatAutocompleteFieldConfigHolder({
    getUserAttributes: (field, attributes) =>
      this.settings.getFieldDisplayAttributes(field, attributes),
  });
  private readonly taxaFields = sampledTaxaFields(this);
  private readonly fields = viewChildren(MatAutocompleteField);
  private chosenGroupId?: number;

  get showsTaxonGroup(): boolean {
    return this.showTaxonGroup;
  }
  get taxonGroup(): ReferentialRef | null | undefined {
    return this.controlOf('taxonGroup').value;
  }

  ngOnInit(): void {
    const { mobile } = this.settings;
    const { availableTaxonGroups: items } = this;
    this.configs.add('taxonGroup', { ...(items ? { items } : this.taxaFields.taxonGroup), mobile });
    this.configs.add('taxonName', { ...this.taxaFields.taxonName, mobile });
    this.chosenGroupId = this.taxonGroup?.id;
    this.controlOf('taxonGroup')
      .valueChanges.pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((group) => this.onTaxonGroupChange(group));
  }

  focus(): void {
    this.fields()[0]?.focus();
  }

  protected controlOf(name: 'taxonGroup' | 'taxonName'): FormControl {
    return this.form.controls[name] as FormControl;
  }

  private onTaxonGroupChange(group: ReferentialRef | null): void {
    // Half typed, or erased to choose another one.
    if (isNil(group?.id)) return;
    const isOther = isNotNil(this.chosenGroupId) && group.id !== this.chosenGroupId;
    this.chosenGroupId = group.id;
    // A form that shows another batch writes the name after the species.
    if (isOther) this.controlOf('taxonName').reset();
    // A phone lists all names of the species.
    if (this.showTaxonName) this.fields().at(-1)?.reloadItems();
  }
}
