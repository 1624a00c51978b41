/*
 * Checks how a saved choice of columns is merged with the columns that an answer really has.
 */
import { ExtractionColumn } from '@extraction/model/extraction-column';
import { arrangeColumns } from './column-choice';

it('keeps the chosen order of columns, and shows new ones', () => {
  // The ranks fall from 10 to 7, so by rank the order is year, port, gear, id.
  const columns = ['id', 'gear', 'port', 'year'].map((columnName, index) =>
    ExtractionColumn.fromObject({ columnName, rankOrder: 10 - index }),
  );
  const shown = (choice?: { name: string; visible: boolean }[]) =>
    arrangeColumns(columns, choice)
      .filter(({ visible }) => visible)
      .map(({ name }) => name);
  expect(shown()).toEqual(['year', 'port', 'gear']);
  // "gone" matches no column and is dropped, "id" is shown because it was chosen, and the unknown
  // "gear" follows last.
  const choice = ['port', 'gone', 'year', 'id'].map((name) => ({ name, visible: name !== 'year' }));
  expect(shown(choice)).toEqual(['port', 'id', 'gear']);
});
