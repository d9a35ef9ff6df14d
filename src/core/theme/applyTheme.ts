import { buildPalette } from "./palette";
import { forTheme } from "./themeName";

/** The top of the home picture, so that the phone's status bar runs on into it. */
const STATUS_BAR = { dark: "#001c3e", light: "#cee3ff" };

/**
 * Selects the theme's tokens, and offers the palette as `--palette-<entry>` (a gradient as its list
 * of stops). Call it before the first paint; the theme is fixed for a run.
 */
export function applyTheme(theme: string): void {
  const root = document.documentElement;
  root.dataset.theme = forTheme(theme, { dark: "dark", light: "light" });
  for (const [entry, value] of Object.entries(buildPalette(theme))) {
    root.style.setProperty(`--palette-${entry}`, String(value));
  }
  document
    .querySelector('meta[name="theme-color"]')
    ?.setAttribute("content", forTheme(theme, STATUS_BAR));
}
