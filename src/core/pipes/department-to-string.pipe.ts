/*
 * Turns one department or an array of them into text, with a separate function for each case.
 */
import { Pipe, PipeTransform } from '@angular/core';
import { departmentsToString, departmentToString } from '@core/model';

@Pipe({ name: 'departmentToString' })
export class DepartmentToStringPipe implements PipeTransform {
  transform(value: unknown): string {
    return Array.isArray(value) ? departmentsToString(value) : departmentToString(value);
  }
}
