import { APP_ICONS } from "./appIcons";
import { GLYPHS } from "./glyphs";

/** After a change to either table, run `npx tsx scripts/make/icons.ts`. */
export const DRAWINGS = { ...APP_ICONS, ...GLYPHS };

export type IconName = keyof typeof DRAWINGS;

/** The same drawing in the weight of settings plates. */
export function duotoneOf(drawing: string): string {
  return `${drawing.replace(/-(bold|fill|duotone)$/, "")}-duotone`;
}
