import type { FastifyReply } from "fastify";
import { z } from "zod";
import { asInertFile } from "../http/downloads";
import * as field from "../http/fields";
import { optional } from "../http/fields";
import { CATALOGUE_DATE, CATEGORIES, type Category, type Item, type Pack } from "../seed/catalogue";
import { type Drawing, renderPng } from "../seed/drawing";
import { TUTORIAL_PICTURES } from "../seed/tutorial";
import type { Workplace } from "./family";

const page = z.object({
  index: field.count,
  pageSize: field.count.min(1),
  lastDate: optional(z.coerce.number()),
});

const PACKS = CATEGORIES.flatMap((category) => category.packs.map((pack) => ({ category, pack })));
const ITEMS = PACKS.flatMap((place) => place.pack.items.map((item) => ({ ...place, item })));

/** Stickers, wallpapers and the tutorial's pictures. */
export function catalogueRoutes({ app, stickers, publicUrl }: Workplace): void {
  const urlOf = (item: Item) => `${publicUrl()}/art/${item.code}.png`;
  const iconOf = (pack: Pack) => urlOf(pack.items[0]);

  const categoryRecord = (category: Category) => ({
    categoryCode: category.code,
    categoryName: category.name,
    categoryIcon: iconOf(category.packs[0]),
  });

  stickers.device("GET stickers/all", page, ({ index, pageSize, lastDate = 0 }) => {
    const first = index * pageSize;
    const news = lastDate < CATALOGUE_DATE ? ITEMS : [];
    return news.slice(first, first + pageSize).map(({ category, pack, item }, position) => ({
      ...categoryRecord(category),
      stickerCode: item.code,
      stickerName: item.code.toLowerCase(),
      stickerUrl: urlOf(item),
      extenshion: ".png",
      stickerWidth: item.drawing.width,
      stickerHeight: item.drawing.height,
      stickerType: category.type,
      stickerLanguage: "",
      stickerSequence: first + position + 1,
      stickerPackName: pack.name,
    }));
  });

  // Wallpapers travel as stickers, but have no place in the sticker picker.
  const isForPicker = ({ type }: Category) => type === "STICKER";

  stickers.device("GET stickers/cat", field.nothing, () =>
    CATEGORIES.filter(isForPicker).map(categoryRecord),
  );

  stickers.device("GET stickers/pck", field.nothing, () =>
    PACKS.filter(({ category }) => isForPicker(category)).map(({ category, pack }, position) => ({
      packCode: pack.code,
      packName: pack.name,
      packIcon: iconOf(pack),
      extension: ".png",
      categoryCode: category.code,
      packSequence: position + 1,
    })),
  );

  // None has been withdrawn so far.
  stickers.device("GET stickers/deleted", page, () => []);

  type ByName = { Params: { name: string } };

  app.get<ByName>("/art/:name.png", ({ params }, reply) =>
    sendDrawing(reply, ITEMS.find(({ item }) => item.code === params.name)?.item.drawing),
  );

  app.get<ByName>("/tutorial/:language/:theme/:name.png", ({ params }, reply) =>
    sendDrawing(reply, TUTORIAL_PICTURES.get(params.name)),
  );
}

const rendered = new Map<Drawing, Promise<Buffer>>();

async function sendDrawing(reply: FastifyReply, drawing: Drawing | undefined) {
  if (!drawing) return reply.code(404).send();
  const png = rendered.get(drawing) ?? renderPng(drawing);
  rendered.set(drawing, png);
  return asInertFile(reply, "image/png")
    .header("Cache-Control", "max-age=86400")
    .send(await png);
}
