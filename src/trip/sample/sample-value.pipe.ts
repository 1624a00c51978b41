import { Pipe, PipeTransform } from '@angular/core';
import { TableElement } from '@shared/table/table-element';
import { Sample } from '@trip/model/sample';

/** One field of the sample in a row. `row.currentData` would build the value of the whole form again for each cell. */
@Pipe({ name: 'sampleValue', pure: false })
export class SampleValuePipe implements PipeTransform {
  transform<K extends keyof Sample>(row: TableElement<Sample>, field: K): Sample[K] {
    return row.validator ? row.validator.controls[field]?.value : row.currentData[field];
  }
}
