export type ThemeName = "dark" | "light";

/** A colour for each theme, as friends' colours are stored. */
export interface ColorPair {
  dark: string;
  light: string;
}

/** Anything but "dark" counts as the light theme. */
export function forTheme<Value>(theme: string, pair: { dark: Value; light: Value }): Value {
  return theme === "dark" ? pair.dark : pair.light;
}
