/*
 * Keeps a form in step with the legend's options and its computed scale, and hands the user's
 * choice back through the options model. Range values come from the scale and colours from the
 * options. Effects refill the form when either changes, and applying writes new options only once
 * the form is valid.
 */
import { Component, effect, inject, input, model, untracked } from '@angular/core';
import { AbstractControl, FormBuilder, ValidationErrors, Validators } from '@angular/forms';
import { hexToRgbArray, rgbToHex } from '@core/functions/colors';
import { fadeInAnimation } from '@shared/animations';
import { SharedModule } from '@shared/shared.module';
import { Color } from './color';
import { ColorScale } from './color-scale';
import { LegendOptions } from './legend-options';

/** Says which values the colours of the map stand for, and lets the user choose both. */
@Component({
  selector: 'app-map-legend',
  templateUrl: './map-legend.component.html',
  styleUrl: './map-legend.component.scss',
  host: { '[class.editing]': 'editing()' },
  imports: [SharedModule],
})
export class MapLegendComponent {
  readonly scale = input.required<ColorScale>();
  readonly options = model.required<LegendOptions>();
  /** The page keeps it: the legend goes while another layer is read. */
  readonly editing = model(false);

  protected readonly fadeInAnimation = fadeInAnimation;
  protected readonly bounds = [
    {
      value: 'min',
      color: 'startColor',
      label: 'EXTRACTION.MAP.LEGEND_FORM.MIN',
      placeholder: 'Min',
    },
    {
      value: 'max',
      color: 'endColor',
      label: 'EXTRACTION.MAP.LEGEND_FORM.MAX',
      placeholder: 'Max',
    },
  ] as const;
  protected readonly legendForm = inject(FormBuilder).nonNullable.group({
    min: [0, [Validators.required, Validators.min(0)]],
    max: [1000, [Validators.required, isAboveMin]],
    startColor: ['', Validators.required],
    endColor: ['', Validators.required],
    opacity: [1],
  });

  constructor() {
    // Another layer has its own range. While that is the same, what is being typed stays.
    effect(() => {
      // Read here just to be tracked. Filling the form also reads the scale, and without untracked
      // a new scale would run this effect too and overwrite what is being typed.
      this.options();
      untracked(() => this.fillLegendForm());
    });
    effect(() => {
      this.scale();
      if (this.legendForm.pristine) untracked(() => this.fillLegendForm());
    });
  }

  protected openLegendForm(): void {
    this.fillLegendForm();
    this.editing.set(true);
  }

  /**
   * The range is that of the scale, since the options may have no maximum. The reset also makes
   * the form pristine, so a scale that arrives later can fill it again.
   */
  private fillLegendForm(): void {
    const { startColor, endColor } = this.options();
    const { min, max } = this.scale();
    this.legendForm.reset({
      min,
      max,
      startColor: toHex(startColor),
      endColor: toHex(endColor),
      opacity: Color.parseRgba(endColor)?.opacity,
    });
  }

  /**
   * Typed values stay in the form, and opening it again replaces them.
   */
  protected cancelLegendForm(): void {
    this.editing.set(false);
  }

  protected applyLegendForm(): void {
    this.legendForm.markAllAsTouched();
    // A change of the minimum doesn't run the validator of the maximum. With 0 and 100 in the
    // form, raising the minimum to 100 would leave the maximum valid without this call.
    this.legendForm.controls.max.updateValueAndValidity();
    if (this.legendForm.invalid) return;
    const { min, max, startColor, endColor, opacity } = this.legendForm.getRawValue();
    const toText = (hex: string) => new Color(hexToRgbArray(hex), opacity).rgba();
    this.options.set({ min, max, startColor: toText(startColor), endColor: toText(endColor) });
    this.editing.set(false);
  }
}

/**
 * Drops the opacity, which has its own control, and falls back to black for text that can't be
 * read.
 */
function toHex(color: string): string {
  return rgbToHex(Color.parseRgba(color)?.rgb ?? [0, 0, 0]);
}

/**
 * The maximum must be at least 1 above the minimum. The control is first validated before it has a
 * parent, hence the fallback to 0.
 */
function isAboveMin(max: AbstractControl): ValidationErrors | null {
  return Validators.min((max.parent?.value.min ?? 0) + 1)(max);
}
