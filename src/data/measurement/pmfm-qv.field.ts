import {
  booleanAttribute,
  Component,
  computed,
  forwardRef,
  inject,
  input,
  numberAttribute,
  output,
  signal,
} from '@angular/core';
import { FormControl } from '@angular/forms';
import { Platform } from '@ionic/angular';
import { DisplayFn } from '@core/form/autocomplete-field-config';
import { isNil, joinPropertiesPath, sortByProperty } from '@core/functions';
import { PmfmIds } from '@core/model/model-constants';
import { LocalSettingsService } from '@core/settings/local-settings.service';
import { Pmfm } from '@referential/model/pmfm';
import { PmfmUtils, QualitativeValue } from '@referential/model/pmfm-utils';
import { fieldAccessor, fieldValidator } from '@shared/fields/field.base';
import { SharedModule } from '@shared/shared.module';
import { PmfmFieldBase } from './pmfm-field.base';

export type PmfmQvFieldStyle = 'autocomplete' | 'select' | 'button';

const DEFAULT_MAX_VISIBLE_BUTTONS = 10;
const MAX_COLUMNS = 10;

/** Picks one of the values that a qualitative PMFM allows: typed, chosen in a list, or pressed as a button. */
@Component({
  selector: 'app-pmfm-qv-field',
  imports: [SharedModule],
  providers: [
    fieldAccessor(forwardRef(() => PmfmQvFormField)),
    fieldValidator(forwardRef(() => PmfmQvFormField)),
  ],
  templateUrl: './pmfm-qv.field.html',
  styleUrls: [
    '../../shared/fields/fields.scss',
    '../../shared/fields/choice-buttons.scss',
    './pmfm-qv.field.scss',
  ],
})
export class PmfmQvFormField extends PmfmFieldBase {
  /** To be bound: `[style]="'button'"`. As a mere attribute it is CSS. Not given: the device decides. */
  readonly style = input<PmfmQvFieldStyle | null>();
  readonly displayWith = input<DisplayFn>();
  /** What a typed text is compared with, and the columns of the list. */
  readonly searchAttributes = input<string[]>();
  readonly sortAttribute = input<string>();
  readonly clearable = input(false, { transform: booleanAttribute });
  /** The other buttons wait behind a toggle. */
  readonly maxVisibleButtons = input(DEFAULT_MAX_VISIBLE_BUTTONS, {
    transform: (value: unknown) => numberAttribute(value, DEFAULT_MAX_VISIBLE_BUTTONS),
  });
  /** Emitted for a press of a button. The key itself leaves the other styles. */
  readonly onPressEnter = output<Event>({ alias: 'keyup.enter' });
  readonly onBlur = output<FocusEvent>();

  protected readonly kind = computed(
    () => this.style() ?? (this.onMobile ? 'select' : 'autocomplete'),
  );
  protected readonly values = computed(() => this.listValues());
  protected readonly columns = computed(() => this.searchAttributes() ?? this.attributes);
  protected readonly display = computed<DisplayFn>(
    () => this.displayWith() ?? ((value) => this.toText(value as QualitativeValue | null)),
  );
  protected readonly columnCount = computed(() =>
    Math.min(this.maxVisibleButtons(), this.values().length, MAX_COLUMNS),
  );
  protected readonly showsAll = signal(false);
  /** Makes a form field of the buttons; always empty. */
  protected override readonly editor = new FormControl('');
  private readonly onMobile = inject(Platform).is('mobile');
  private readonly attributes = inject(LocalSettingsService).getFieldDisplayAttributes(
    'qualitativeValue',
    ['label', 'name'],
  );

  /** A recorded value that the list has lost since is offered too, else nothing would seem recorded. */
  protected get buttons(): QualitativeValue[] {
    const { chosen } = this;
    const isListed = !chosen || this.values().some((value) => this.isChosen(value));
    return isListed ? this.values() : [...this.values(), chosen];
  }

  protected get chosen(): QualitativeValue | undefined {
    const value = this.formControl.value as QualitativeValue | null;
    return isNil(value?.id) ? undefined : value;
  }

  protected isChosen(value: QualitativeValue): boolean {
    return value.id === this.chosen?.id;
  }

  protected isVisible(value: QualitativeValue, index: number): boolean {
    return this.showsAll() || index < this.maxVisibleButtons() || this.isChosen(value);
  }

  protected colorOf(value: QualitativeValue): string {
    if (!this.chosen) return 'tertiary';
    return this.isChosen(value) ? 'accent' : 'light';
  }

  protected press(event: Event, value: QualitativeValue): void {
    if (!this.isChosen(value)) this.emitChange(value);
    this.onPressEnter.emit(event);
  }

  /** In a table, as in the rows that are not open. */
  private toText(value: QualitativeValue | null): string {
    if (isNil(value?.id)) return '';
    return this.compact()
      ? value.name || value.label || ''
      : joinPropertiesPath(value, this.attributes);
  }

  /** The program gives its values in any order, but landed comes before discarded. */
  private listValues(): QualitativeValue[] {
    const pmfm = this.pmfm();
    const values = PmfmUtils.getQualitativeValues(pmfm);
    if (pmfm instanceof Pmfm || pmfm.pmfmId === PmfmIds.DISCARD_OR_LANDING) return values;
    const attribute = this.sortAttribute() ?? this.attributes[0];
    return sortByProperty<QualitativeValue>(values, attribute as keyof QualitativeValue);
  }
}
