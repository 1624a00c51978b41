/*
 * Lets templates ask for a PMFM's name, for a value as text, and whether a PMFM is a date or
 * computed. The work is done by the model's helper functions; what is added here is the lookup of
 * translations and the handling of a missing PMFM. The pipes are also provided in root, so that
 * code can inject them, as PmfmTextPipe does with PmfmValuePipe.
 */
import { inject, Injectable, Pipe, PipeTransform } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { isNotNil, isNotNilOrBlank } from '@core/functions';
import { TranslateContextService } from '@core/pipes/translate-context.service';
import { MeasurementValuesUtils } from '@data/model/measurement-values-utils';
import { getPmfmName, PmfmNameOptions } from '@referential/model/pmfm-name';
import { PmfmLike, PmfmUtils } from '@referential/model/pmfm-utils';
import { PmfmValueToStringOptions } from '@referential/model/pmfm-value-utils';

export interface PmfmNamePipeOptions extends PmfmNameOptions {
  /** Translations that begin with it, followed by the PMFM's label, win over its name. */
  i18nPrefix?: string;
  /**
   * Has an effect only together with a prefix that isn't blank.
   */
  i18nContext?: string;
}

/** The name of a quantity, for labels and column headers. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'pmfmName' })
export class PmfmNamePipe implements PipeTransform {
  private readonly translate = inject(TranslateService);
  private readonly contexts = inject(TranslateContextService);

  transform(pmfm: PmfmLike | null | undefined, options?: PmfmNamePipeOptions): string {
    const { i18nPrefix, i18nContext } = options ?? {};
    if (pmfm && isNotNilOrBlank(i18nPrefix)) {
      const key = i18nPrefix + pmfm.label;
      const text = isNotNilOrBlank(i18nContext)
        ? this.contexts.instant(key, i18nContext)
        : this.translate.instant(key);
      // A missing translation comes back as the key itself, so an equal text means that there is
      // none, and the PMFM's own name is used.
      if (text !== key) return text;
    }
    return getPmfmName(pmfm, options) ?? '';
  }
}

/** One measured value as text. Dates stay dates. */
@Injectable({ providedIn: 'root' })
@Pipe({ name: 'pmfmValue' })
export class PmfmValuePipe implements PipeTransform {
  /**
   * The result need not be a string: PmfmTextPipe allows for a number and for nothing at all.
   */
  transform(value: unknown, options?: PmfmValueToStringOptions & { html?: boolean }) {
    return MeasurementValuesUtils.valueToString(value, options);
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'isDatePmfm' })
export class IsDatePmfmPipe implements PipeTransform {
  transform(pmfm: PmfmLike | null | undefined): boolean {
    return !!pmfm && PmfmUtils.isDate(pmfm);
  }
}

@Injectable({ providedIn: 'root' })
@Pipe({ name: 'isComputedPmfm' })
export class IsComputedPmfmPipe implements PipeTransform {
  transform(pmfm: PmfmLike | null | undefined): boolean {
    // A PMFM without a type is answered with false before isComputed is asked.
    return isNotNil(pmfm?.type) && PmfmUtils.isComputed(pmfm);
  }
}
