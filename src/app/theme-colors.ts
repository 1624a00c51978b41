import { contrastColor, hexToRgbArray, mixHexColors, shadeColor, tintColor } from '@core/functions';

/** Names of the theme's colours, with a value such as "#144391" or nothing. */
export type ThemeColors = Record<string, string | undefined>;

const NONE = {
  '': '',
  '-rgb': '',
  '-contrast': '',
  '-contrast-rgb': '',
  '-shade': '',
  '-tint': '',
};

/** Overlays the stylesheet's colours; where a colour is not given, the stylesheet's own comes back. */
export function applyThemeColors(colors: ThemeColors, style: CSSStyleDeclaration): void {
  for (const [name, color] of Object.entries(withVariants(colors))) {
    for (const [suffix, value] of Object.entries(isColor(color) ? variablesOf(color) : NONE)) {
      const variable = `--ion-color-${name}${suffix}`;
      if (value) style.setProperty(variable, value);
      else style.removeProperty(variable);
    }
  }
}

/** The two main colours also have a light and a dark variant. */
function withVariants(colors: ThemeColors): ThemeColors {
  const result = { ...colors };
  for (const name of ['primary', 'secondary']) {
    const color = colors[name];
    result[`${name}100`] = isColor(color) ? mixHexColors('#ffffff', color, 10) : undefined;
    result[`${name}900`] = isColor(color) ? mixHexColors('#000000', color, 12) : undefined;
  }
  return result;
}

function variablesOf(color: string): typeof NONE {
  const contrast = contrastColor(color, true);
  return {
    '': color,
    '-rgb': hexToRgbArray(color).join(', '),
    '-contrast': contrast,
    '-contrast-rgb': hexToRgbArray(contrast).join(', '),
    '-shade': shadeColor(color),
    '-tint': tintColor(color),
  };
}

/** Whatever else a server may hold would make the texts on it unreadable. */
function isColor(color: string | undefined): color is string {
  return !!color && /^#[0-9a-f]{6}$/i.test(color);
}
