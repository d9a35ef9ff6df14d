import * as z from "zod/mini";
import { prefService } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { toSticker, toStickerCategory, toStickerPack } from "@/wire/records/sticker";
import { stickersGet } from "../requests/deviceForms";
import { path } from "../requests/path";
import { filledText, reply } from "../requests/reply";

// What identifies a record must be there; the records' own readers fill in the rest.
const category = z.pipe(
  z.looseObject({ categoryCode: filledText }),
  z.transform((fields) => toStickerCategory(fields)),
);
const pack = z.pipe(
  z.looseObject({ packCode: filledText }),
  z.transform((fields) => toStickerPack(fields)),
);
const sticker = z.pipe(
  z.looseObject({ stickerCode: filledText, stickerName: filledText, stickerUrl: filledText }),
  z.transform((fields) => toSticker(fields)),
);
const withdrawn = z.object({ stickerCode: z.string() });

function millisecondsOf(seconds: string): number {
  return Number.parseInt(seconds, 10) * 1000;
}

function requestLanguage(): string {
  const language = prefService.getDefaultLanguage();
  return language === "en" ? "" : language;
}

/** Pages count from 0, and an empty one is the last. `lastDate` is in seconds. */
export function getStickers(index: number, pageSize: number, lastDate = "") {
  const since = lastDate && millisecondsOf(lastDate);
  return reply(
    stickersGet(
      path`stickers/all?lastDate=${since}&lang=${requestLanguage()}&index=${index}&pageSize=${pageSize}`,
    ),
    z.array(sticker),
  );
}

/** Without a `lastDate` nothing has been fetched yet, so only what goes from now on matters. */
export function getDeletedStickers(index: number, pageSize: number, lastDate = "") {
  const since = lastDate ? millisecondsOf(lastDate) : getAccurateTime();
  return reply(
    stickersGet(path`stickers/deleted?index=${index}&pageSize=${pageSize}&lastDate=${since}`),
    z.array(withdrawn),
  );
}

export const getStickersCategories = () =>
  reply(stickersGet(path`stickers/cat?lang=${requestLanguage()}`), z.array(category));

export const getStickerPacks = () =>
  reply(stickersGet(path`stickers/pck?lang=${requestLanguage()}`), z.array(pack));
