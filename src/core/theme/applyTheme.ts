import { forTheme } from "./themeName";

/** The top of the home picture, so that the phone's status bar runs on into it. */
const STATUS_BAR = { dark: "#001c3e", light: "#cee3ff" };

/** Selects the theme's tokens. Call it before the first paint; the theme is fixed for a run. */
export function applyTheme(theme: string): void {
  document.documentElement.dataset.theme = forTheme(theme, { dark: "dark", light: "light" });
  document
    .querySelector('meta[name="theme-color"]')
    ?.setAttribute("content", forTheme(theme, STATUS_BAR));
}
