import { KeptFocus } from './kept-focus';

describe('KeptFocus', () => {
  const fields = ['comments', 'search'].map((id) =>
    Object.assign(document.createElement('input'), { id }),
  );
  const [comments, search] = fields;
  const press = (key: string, target: Element = document.body) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));

  beforeEach(() => {
    document.body.append(...fields);
    comments.focus();
  });
  afterEach(() => fields.forEach((field) => field.remove()));

  it.each([
    ['tells of text that no field has taken', 'a', true],
    ['leaves other keys out', 'Shift', false],
  ])('gives the focus back, and %s', (_, key, isTypedOn) => {
    const focus = new KeptFocus(document);
    comments.blur();
    press(key);
    expect([focus.giveBack(), document.activeElement]).toEqual([isTypedOn, comments]);
  });

  it('leaves the focus to the field that has it by now', () => {
    const focus = new KeptFocus(document);
    search.focus();
    press('a', search);
    expect([focus.giveBack(), document.activeElement]).toEqual([false, search]);
  });

  it('gives the focus to the row of a field that the save has closed', () => {
    const table = document.createElement('table');
    const draw = () =>
      (table.innerHTML = '<tr tabindex="0"></tr><tr tabindex="0"><td><input /></td></tr>');
    draw();
    document.body.append(table);
    table.querySelector('input')!.focus();
    const focus = new KeptFocus(document);
    draw();
    focus.giveBack();
    expect(document.activeElement).toBe(table.rows[1]);
    table.remove();
  });
});
