/*
 * Serves the seeded catalogue as JSON lists for devices and as picture files. The nested
 * categories are flattened once, when the module loads, into lists of packs and items, and the
 * routes only filter, slice and translate these. Picture addresses in the lists lead back to the
 * art route, which looks the file name up in a map. Pictures are rendered on first request and
 * then kept in memory.
 */
import type { FastifyReply } from "fastify";
import { z } from "zod";
import { EStickerCategories } from "@/wire/enums";
import type { ToldSticker } from "@/wire/records/sticker";
import { asInertFile } from "../http/downloads";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import { CATALOGUE_DATE, CATEGORIES, type Category, type Item, type Pack } from "../seed/catalogue";
import { type Picture, storedPng } from "../seed/picture";
import { textsIn } from "../seed/texts";
import type { Workplace } from "./family";

const reader = z.object({ lang: optional(field.text(10)) });
/**
 * Pages count from 0 here, unlike those of the call list.
 */
const page = reader.extend({
  index: field.count,
  pageSize: field.count.min(1),
  lastDate: optional(z.coerce.number()),
});

const PACKS = CATEGORIES.flatMap((category) => category.packs.map((pack) => ({ category, pack })));
const ITEMS = PACKS.flatMap((place) => place.pack.items.map((item) => ({ ...place, item })));
const FILES = [...ITEMS.map(({ item }) => item), ...PACKS.map(({ pack }) => pack.icon)];
/**
 * The key must be built just as `urlOf` ends its addresses, code then extension, or the listed
 * pictures would answer 404.
 */
const ART = new Map(FILES.map(({ code, picture }) => [code + picture.extension, picture]));
const TUTORIAL_SIDE = 840;
/** Three for the light theme and three for the dark one. `scripts/make/tutorial.ts` draws them. */
const TUTORIAL = new Map(
  ["l1", "l2", "l3", "d1", "d2", "d3"].map((name) => {
    const file = new URL(`../seed/tutorial/${name}.png`, import.meta.url);
    return [`${name}.png`, storedPng(file, TUTORIAL_SIDE)];
  }),
);

const CONTENT_TYPES = {
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".json": "application/json",
} as const;

/** Stickers, wallpapers and the tutorial's pictures. */
export function catalogueRoutes({ app, stickers, publicUrl }: Workplace): void {
  const urlOf = (item: Item) => `${publicUrl()}/art/${item.code}${item.picture.extension}`;
  const iconOf = (pack: Pack) => urlOf(pack.icon);

  // Each category needs at least one pack, since the first pack's icon stands for the category.
  const categoryRecord = (category: Category, lang?: string) => ({
    categoryCode: category.code,
    categoryName: textsIn(lang).names[category.name],
    categoryIcon: iconOf(category.packs[0]),
  });

  stickers.device("GET stickers/all", page, ({ index, pageSize, lastDate = 0, lang }) => {
    const first = index * pageSize;
    // An app whose last date has reached the catalogue's gets an empty list; one that sends no
    // date counts as 0. The items aren't filtered by type, so wallpapers are included.
    const news = lastDate < CATALOGUE_DATE ? ITEMS : [];
    // The sequence runs on across pages: index 2 with a page size of 50 starts at item 100, whose
    // sequence is 101.
    return news.slice(first, first + pageSize).map(
      ({ category, pack, item }, position): ToldSticker => ({
        ...categoryRecord(category, lang),
        stickerCode: item.code,
        stickerName: item.code.toLowerCase(),
        stickerUrl: urlOf(item),
        extenshion: item.picture.extension,
        stickerWidth: item.picture.width,
        stickerHeight: item.picture.height,
        stickerType: category.type,
        stickerLanguage: "",
        stickerSequence: first + position + 1,
        stickerPackName: textsIn(lang).names[pack.name],
      }),
    );
  });

  // Wallpapers travel as stickers, but have no place in the sticker picker.
  const isForPicker = ({ type }: Category) => type === "STICKER";

  stickers.device("GET stickers/cat", reader, ({ lang }) => [
    ...CATEGORIES.filter(isForPicker).map((category) => categoryRecord(category, lang)),
    {
      categoryCode: EStickerCategories.RECENT,
      categoryName: textsIn(lang).names.Recent,
      categoryIcon: "",
    },
  ]);

  // Positions are counted after the filter, so wallpaper packs leave no gaps in the sequence.
  stickers.device("GET stickers/pck", reader, ({ lang }) =>
    PACKS.filter(({ category }) => isForPicker(category)).map(({ category, pack }, position) => ({
      packCode: pack.code,
      packName: textsIn(lang).names[pack.name],
      packIcon: iconOf(pack),
      extension: pack.icon.picture.extension,
      categoryCode: category.code,
      packSequence: position + 1,
    })),
  );

  // None has been withdrawn so far.
  stickers.device("GET stickers/deleted", page, () => []);

  type ByFile = { Params: { file: string } };

  app.get<ByFile>("/art/:file", ({ params }, reply) => sendPicture(reply, ART.get(params.file)));

  app.get<ByFile>("/tutorial/:language/:theme/:file", ({ params }, reply) =>
    sendPicture(reply, TUTORIAL.get(params.file)),
  );
}

/**
 * Keyed by the picture object itself, and never emptied while the process runs.
 */
const rendered = new Map<Picture, Buffer>();

async function sendPicture(reply: FastifyReply, picture: Picture | undefined) {
  if (!picture) return reply.code(404).send();
  // Two first requests at once may both render. If rendering fails nothing is stored, so the next
  // request tries again.
  const bytes = rendered.get(picture) ?? (await picture.render());
  rendered.set(picture, bytes);
  return asInertFile(reply, CONTENT_TYPES[picture.extension])
    .header("Cache-Control", "max-age=86400")
    .send(bytes);
}
