import { inject, Pipe, PipeTransform } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import { ERROR_KEYS, firstErrorText } from './error-texts';

/** Of amounts, which is what plain inputs take: their errors don't name it. */
const MAX_DECIMALS = 2;

/** For plain inputs: `<mat-error>{{ form.controls['name'].errors | errorText }}</mat-error>`. */
@Pipe({ name: 'errorText' })
export class ErrorTextPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(errors: ValidationErrors | null | undefined): string {
    return firstErrorText(errors, this.translate, ERROR_KEYS, { max: MAX_DECIMALS });
  }
}
