/*
 * Checks which CSS variables are left on one detached element's style; the second call has to undo
 * what the first one wrote.
 */
import { applyThemeColors } from './theme-colors';

describe('applyThemeColors', () => {
  const { style } = document.createElement('div');
  const variables = () => Array.from(style).map((name) => name.replace('--ion-color-', ''));

  it('writes the colours that are given, and gives back the others', () => {
    applyThemeColors({ primary: '#144391', danger: '#ff0000' }, style);
    expect(style.getPropertyValue('--ion-color-primary')).toBe('#144391');
    expect(style.getPropertyValue('--ion-color-primary-rgb')).toBe('20, 67, 145');
    expect(style.getPropertyValue('--ion-color-primary-contrast')).toBe('#ffffff');
    // Six variables each for primary, danger and the two variants; secondary is not given and adds
    // nothing.
    expect(variables()).toHaveLength(4 * 6); // primary100 and primary900 too

    applyThemeColors({ primary: undefined, danger: 'red; nonsense' }, style);
    expect(variables()).toEqual([]);
  });
});
