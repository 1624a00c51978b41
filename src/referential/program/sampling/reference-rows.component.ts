import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  EventEmitter,
  Input,
  Output,
} from '@angular/core';
import { AbstractControl, FormControl } from '@angular/forms';
import { MatAutocompleteFieldConfig } from '@core/form/autocomplete-field-config';
import { FormArrayHelper } from '@core/form/form-array-helper';
import { MatAutocompleteField } from '@shared/fields/autocomplete.field';
import { SharedModule } from '@shared/shared.module';

/** Fields for references below each other, each with a button that offers only what the program uses already. */
@Component({
  selector: 'app-reference-rows',
  templateUrl: './reference-rows.component.html',
  styles: `
    button[aria-pressed='true'] {
      color: var(--ion-color-primary);
    }
    /* Three buttons would leave no room for a name. */
    @media (width < 600px) {
      .with-buttons:has(app-row-buttons) {
        flex-wrap: wrap;
        justify-content: flex-end;

        > mat-autocomplete-field {
          flex-basis: 100%;
          /* The buttons stand at the end of the line for its errors. */
          margin-block-end: -1.25rem;
        }
      }
    }
  `,
  imports: [SharedModule],
  // Shows the controls of its form, and so is checked with it.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
})
export class ReferenceRowsComponent {
  @Input() label = '';
  /** Ends with the number of the row, where rows can be added. */
  @Input({ required: true }) placeholder!: string;
  @Input({ required: true }) config!: MatAutocompleteFieldConfig;
  /** The one control, or the controls of each row. */
  @Input({ required: true }) controls!: AbstractControl[];
  /** Where a row is a group of controls: which of them holds the reference. */
  @Input() name?: string;
  /** Rows can be added and removed. */
  @Input() helper?: Pick<FormArrayHelper<never>, 'add' | 'removeAt'>;
  /** Only what the program uses already is offered. */
  @Input({ transform: booleanAttribute }) isNarrowed = false;
  @Output() readonly isNarrowedChange = new EventEmitter<boolean>();

  protected referenceOf(control: AbstractControl): FormControl {
    return (this.name ? control.get(this.name) : control) as FormControl;
  }

  protected toggleFilter(field: MatAutocompleteField): void {
    this.isNarrowedChange.emit(!this.isNarrowed);
    field.reloadItems();
  }
}
