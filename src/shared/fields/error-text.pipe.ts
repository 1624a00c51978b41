import { inject, Pipe, PipeTransform } from '@angular/core';
import { ValidationErrors } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import { firstErrorText } from './error-texts';

/** For plain inputs: `<mat-error>{{ form.controls['name'].errors | errorText }}</mat-error>`. */
@Pipe({ name: 'errorText' })
export class ErrorTextPipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(errors: ValidationErrors | null | undefined): string {
    return firstErrorText(errors, this.translate);
  }
}
