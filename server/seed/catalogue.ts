import type { Picture } from "./picture";
import { STICKERS } from "./stickers";
import type { CollectionName } from "./texts";
import { ART, CALM, DOODLES, ENGRAVED } from "./wallpapers";

/** Apps load the catalogue again when this moves: move it with every change below. */
export const CATALOGUE_DATE = Date.UTC(2026, 11, 26);

export interface Item {
  code: string;
  picture: Picture;
}

export interface Pack {
  code: string;
  name: CollectionName;
  icon: Item;
  items: [Item, ...Item[]];
}

export interface Category {
  code: string;
  name: CollectionName;
  type: "STICKER" | "WALLPAPER";
  packs: [Pack, ...Pack[]];
}

/** Unless it brings an icon, a pack shows its first picture. */
function pack(
  code: string,
  name: CollectionName,
  pictures: Record<string, Picture>,
  icon?: Picture,
): Pack {
  const [first, ...others] = Object.entries(pictures).map(([key, picture]) => ({
    code: `${code}-${key}`,
    picture,
  }));
  if (!first) throw new Error(`The pack ${name} is empty`);
  const shown = icon ? { code: `${code}-ICON`, picture: icon } : first;
  return { code, name, icon: shown, items: [first, ...others] };
}

function stickers(code: string, name: CollectionName, set: keyof typeof STICKERS): Pack {
  const { pictures, icon } = STICKERS[set];
  return pack(code, name, pictures, icon);
}

export const CATEGORIES: Category[] = [
  {
    // The app opens its picker on this code.
    code: "CAT-STICKERS-01",
    name: "Friends",
    type: "STICKER",
    packs: [stickers("STK-BUBBLES", "Bubbles", "bubbles"), stickers("STK-CATS", "Cats", "cats")],
  },
  {
    code: "CAT-STICKERS-02",
    name: "Every day",
    type: "STICKER",
    packs: [stickers("STK-DAYS", "Days", "days"), stickers("STK-WORDS", "Words", "words")],
  },
  {
    code: "CAT-WALLPAPERS-01",
    name: "Wallpapers",
    type: "WALLPAPER",
    // The app knows its art collection by "WLP-ART" in the code.
    packs: [
      pack("WLP-ENGRAVED", "Engraved", ENGRAVED),
      pack("WLP-DOODLES", "Doodles", DOODLES),
      pack("WLP-CALM", "Calm", CALM),
      pack("WLP-ART", "Art", ART),
    ],
  },
];
