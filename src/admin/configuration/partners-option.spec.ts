/*
 * Removes partner 7 from each form of the option and checks what is left.
 */
import { withoutPartner } from './partners-option';

const record = '{"id":7,"label":"OBS"}';

// "department:70" begins like "department:7", so a comparison by prefix would remove too much. A
// null in the list must not break the search.
it.each<[string, string, unknown[] | null | undefined]>([
  ['its identifier', '["department:7","department:70"]', ['department:70']],
  ['its record', `[${record},"department:1"]`, ['department:1']],
  ['the text of its record', JSON.stringify([record, 'Other']), ['Other']],
  ['nothing else', '["department:7"]', null],
  ['others only', '["department:1",null]', undefined],
  ['no list', 'department:7', undefined],
])('removes a partner from an option that holds %s', (_, option, others) => {
  const result = withoutPartner(option, 7);
  expect(typeof result === 'string' ? JSON.parse(result) : result).toEqual(others);
});
