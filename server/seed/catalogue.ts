import type { Drawing } from "./drawing";
import { FACES, SIGNS } from "./stickers";
import { LANDSCAPES, PATTERNS } from "./wallpapers";

/** Apps load the catalogue again when this moves: move it with every change below. */
export const CATALOGUE_DATE = Date.UTC(2026, 11, 1);

export interface Item {
  code: string;
  drawing: Drawing;
}

export interface Pack {
  code: string;
  name: string;
  /** The first is the pack's icon. */
  items: [Item, ...Item[]];
}

export interface Category {
  code: string;
  name: string;
  type: "STICKER" | "WALLPAPER";
  packs: [Pack, ...Pack[]];
}

function pack(code: string, name: string, drawings: Record<string, Drawing>): Pack {
  const [first, ...others] = Object.entries(drawings).map(([key, drawing]) => ({
    code: `${code}-${key}`,
    drawing,
  }));
  if (!first) throw new Error(`The pack ${name} is empty`);
  return { code, name, items: [first, ...others] };
}

export const CATEGORIES: Category[] = [
  {
    // The app opens its picker on this code.
    code: "CAT-STICKERS-01",
    name: "Stickers",
    type: "STICKER",
    packs: [pack("STK-FACES", "Faces", FACES), pack("STK-SIGNS", "Signs", SIGNS)],
  },
  {
    code: "CAT-WALLPAPERS-01",
    name: "Wallpapers",
    type: "WALLPAPER",
    // The app knows its art collection by "WLP-ART" in the code.
    packs: [pack("WLP-PLAIN", "Patterns", PATTERNS), pack("WLP-ART", "Landscapes", LANDSCAPES)],
  },
];
