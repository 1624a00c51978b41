import { FormControl, FormGroup, Validators } from '@angular/forms';
import { FilterPanel } from './filter-panel';

describe('FilterPanel', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  function open() {
    const form = new FormGroup({ text: new FormControl('', Validators.maxLength(5)) });
    const list = { setFilter: vi.fn() };
    const store = vi.fn();
    const panel = new FilterPanel(list, form, { store });
    panel.start();
    const type = (text: string) => form.setValue({ text });
    return { list, panel, store, type };
  }

  it('searches for what is typed by now, once', () => {
    const { list, panel, type } = open();
    type('COD');
    vi.advanceTimersByTime(250);
    type('HAK');
    panel.search();
    vi.advanceTimersByTime(1000);

    expect(list.setFilter.mock.calls).toEqual([
      [{ text: 'COD' }, { emitEvent: false }],
      [{ text: 'HAK' }, { emitEvent: true }],
    ]);
  });

  it('neither applies nor keeps an invalid value', () => {
    const { list, panel, store, type } = open();
    type('too long');
    panel.search();
    vi.advanceTimersByTime(1000);

    expect(list.setFilter).not.toHaveBeenCalled();
    expect(store).not.toHaveBeenCalled();
  });
});
