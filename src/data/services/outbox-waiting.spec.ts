import { newestOf, Waiting } from './outbox-waiting';

describe('newestOf', () => {
  const EARLIER = '2027-01-03T11:48:47.000Z';
  const LATER = '2027-01-03T11:49:09.000Z';
  const vesselSnapshot = { id: 2, name: 'Bag Ruz' };
  // Lines may have no number.
  const packets = [{ id: 2, composition: [{ id: null, rankOrder: 1 }] }];
  const sent = { id: 16, updateDate: EARLIER, comments: 'typed here', vesselSnapshot, packets };

  it.each([
    ['corrected by others since', { ...sent, updateDate: LATER, comments: 'corrected' }, 'read'],
    [
      'with a part that others have emptied',
      { ...sent, updateDate: LATER, sale: { id: 3 } },
      'read',
    ],
    ['from before the save', { ...sent, updateDate: '2027-01-01T00:00:00.000Z' }, 'sent'],
    ['as it was sent', { ...sent, vesselSnapshot: { id: 2 } }, 'sent'],
    ['without any content', { id: 16, updateDate: LATER, comments: null, packets: [] }, 'sent'],
  ])('takes what was read %s for what it is', (_case, read, newest) => {
    const entry = { type: 'TripVO', owner: '', record: sent, sent } as Waiting<object>;
    expect(newestOf(entry, read)).toBe(newest === 'read' ? read : sent);
  });

  it('knows the later of two dates of which the server has written one without decimals', () => {
    const whole = { ...sent, updateDate: '2027-01-03T11:48:47Z' };
    const read = { ...sent, updateDate: '2027-01-03T11:48:47.500Z', comments: 'corrected' };
    const entry = { type: 'TripVO', owner: '', record: whole, sent: whole } as Waiting<object>;
    expect(newestOf(entry, read)).toBe(read);
  });
});
