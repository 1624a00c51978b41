import {
  booleanAttribute,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  Input,
  OnInit,
  output,
  viewChildren,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup } from '@angular/forms';
import { Subject, switchMap } from 'rxjs';
import { isNil, isNotNil, isString, LoadResult } from '@core/functions';
import { ReferentialRef } from '@core/model';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { TaxonGroup, TaxonName } from '@referential/model/taxon';
import { MatAutocompleteFieldConfigHolder } from '@shared/fields/autocomplete-config-holder';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { EVERYTHING } from '@shared/fields/reference-field.base';
import { SharedModule } from '@shared/shared.module';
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
  imports: [SharedModule],
})
export class SpeciesFieldsComponent implements OnInit, SampledTaxaContext {
  private readonly settings = inject(LocalSettingsService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  @Input({ required: true }) form!: FormGroup;
  @Input() programLabel: string | null | undefined;
  @Input({ transform: booleanAttribute }) showTaxonGroup = true;
  @Input({ transform: booleanAttribute }) showTaxonName = true;
  /** Those to choose from: by default, those of the program. */
  @Input() availableTaxonGroups?: TaxonGroup[];
  /** The user of a phone has chosen a species, with its name, and can go on. */
  readonly chosen = output();

  protected readonly configs = new MatAutocompleteFieldConfigHolder({
    getUserAttributes: (field, attributes) =>
      this.settings.getFieldDisplayAttributes(field, attributes),
  });
  private readonly taxaFields = sampledTaxaFields(this);
  private readonly fields = viewChildren(MatAutocompleteField);
  private readonly groupChanged = new Subject<void>();
  private chosenGroupId?: number;
  /** The name that the former species had when the user began to type another one. */
  private formerName?: unknown;
  private isNaming = false;

  get showsTaxonGroup(): boolean {
    return this.showTaxonGroup;
  }
  /** The name of the species is being looked up. */
  get pending(): boolean {
    return this.isNaming;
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
    this.controlOf('taxonName')
      .valueChanges.pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe((name) => isNotNil(name?.id) && this.goOn());
    this.groupChanged
      .pipe(
        switchMap(() => this.findNames()),
        takeUntilDestroyed(this.destroyRef),
      )
      .subscribe((names) => this.offerNames(names));
  }

  /** Where a phone has a list, it opens. */
  focus(): void {
    this.fields()[0]?.openList();
  }

  protected controlOf(name: 'taxonGroup' | 'taxonName'): FormControl {
    return this.form.controls[name] as FormControl;
  }

  private onTaxonGroupChange(group: ReferentialRef | null): void {
    const name = this.controlOf('taxonName');
    // Half typed, or erased to choose another one.
    if (isNil(group?.id)) {
      this.formerName ??= name.value;
      return;
    }
    const isOther = isNotNil(this.chosenGroupId) && group.id !== this.chosenGroupId;
    this.chosenGroupId = group.id;
    // A form that shows another batch writes the name after the species. So may a user, whose species is found late.
    if (isOther && name.value === (this.formerName ?? name.value)) name.reset();
    this.formerName = undefined;
    // A phone lists all names of the species; a text that is typed already is searched among them.
    const typed = isString(name.value) ? name.value : undefined;
    if (this.showTaxonName) this.fields().at(-1)?.reloadItems(typed);
    if (!this.controlOf('taxonGroup').dirty) return;
    this.isNaming = true;
    this.groupChanged.next();
  }

  private async findNames(): Promise<TaxonName[]> {
    if (!this.showTaxonName) return [];
    try {
      const found = await this.taxaFields.taxonName.suggestFn!(EVERYTHING);
      return (found as LoadResult<TaxonName>).data;
    } catch {
      // The field itself says why it has none to offer.
      return [];
    }
  }

  /** The only possible name needs no choice. */
  private offerNames(names: TaxonName[]): void {
    this.isNaming = false;
    const control = this.controlOf('taxonName');
    if (isNotNil(control.value)) return;
    const onlyName = TaxonName.onlyOneOf(names);
    if (onlyName) control.setValue(onlyName);
    else if (!names.length) this.goOn();
    else if (this.isLeading) this.fields().at(-1)?.openList();
  }

  private goOn(): void {
    if (this.isLeading) this.chosen.emit();
  }

  /** Who has gone elsewhere meanwhile stays there. */
  private get isLeading(): boolean {
    return this.settings.mobile && this.element.contains(document.activeElement);
  }
}
