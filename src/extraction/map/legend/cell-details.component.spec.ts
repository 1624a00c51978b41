/*
 * Renders the details of one cell for several columns and compares the visible text as a single
 * line. The rows cover a unit in the name, a unit told by the column, brackets that don't end the
 * name, and a missing value.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { Cell } from '@extraction/model/cell';
import { CellDetailsComponent } from './cell-details.component';

it.each([
  ['landings', 'Landings (kg)', 1234.567, 'Landings 1,234.57 kg (1.23 t) Square 48.0 -6.5'],
  ['landed_weight', 'Landed', '1500', 'Landed 1,500 kg (1.5 t) Square 48.0 -6.5'],
  ['effort', 'Effort (h) at sea', 2, 'Effort (h) at sea 2 Square 48.0 -6.5'],
  ['landings', 'Landings (kg)', null, 'Landings Square 48.0 -6.5'],
])('tells the value of "%s", called "%s": %s', (aggColumnName, name, value, text) => {
  TestBed.configureTestingModule({
    providers: [provideTranslateService()],
  });
  const fixture = TestBed.createComponent(CellDetailsComponent);
  const properties = { square: '48.0 -6.5', [aggColumnName]: value };
  fixture.componentRef.setInput('cell', { properties } as Partial<Cell>);
  fixture.componentRef.setInput('aggColumnName', aggColumnName);
  const names = { square: 'Square', [aggColumnName]: name };
  fixture.componentRef.setInput('columnNames', new Map(Object.entries(names)));
  fixture.detectChanges();
  // Subtitle, title and properties come in the order of the document. The colon after a name is
  // drawn by the styles, so the expected text has none.
  const lines = [
    ...fixture.nativeElement.querySelectorAll('ion-card-subtitle, ion-card-title, div'),
  ];
  // Collapses the line breaks and indents of the template, which differ from what a reader sees.
  const shown = lines.map((line: Element) => line.textContent!.replace(/\s+/g, ' ').trim());
  expect(shown.filter(Boolean).join(' ')).toBe(text);
});
