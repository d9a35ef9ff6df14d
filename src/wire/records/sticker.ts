import { numberFrom, type RecordOf, readFields, textFrom, timeFrom } from "../fields";
import { isOn, recordFrom } from "../json";

type Input<Record> = { readonly [Name in keyof Record]?: unknown };

const CATEGORY_FIELDS = {
  categoryId: numberFrom,
  categoryCode: textFrom,
  categoryName: textFrom,
  categoryIcon: textFrom,
};

const PACK_FIELDS = {
  packId: numberFrom,
  packCode: textFrom,
  /** Stickers name their pack by this, not by its code. */
  packName: textFrom,
  packIcon: textFrom,
  /** The icon's file ending, with its dot. */
  extension: textFrom,
  categoryCode: textFrom,
  packSequence: numberFrom,
  packIconPath: textFrom,
  packIconData: textFrom,
  isDownloaded: isOn,
  isDownloadFailed: isOn,
};

const STICKER_FIELDS = {
  stickerId: numberFrom,
  stickerCode: textFrom,
  /** The local file's name, without `extenshion`. */
  stickerName: textFrom,
  extenshion: textFrom,
  stickerUrl: textFrom,
  stickerType: textFrom,
  stickerWidth: numberFrom,
  stickerHeight: numberFrom,
  stickerLanguage: textFrom,
  stickerSequence: numberFrom,
  stickerPackName: (value: unknown) => textFrom(value) || "default",
  categoryCode: textFrom,
  categoryName: textFrom,
  categoryIcon: textFrom,
  stickerPath: textFrom,
  /** The text of a downloaded animation. */
  stickerData: textFrom,
  isDownloaded: isOn,
  isDownloadFailed: isOn,
  sentCount: numberFrom,
  lastSent: timeFrom,
};

const WALLPAPER_FIELDS = {
  id: numberFrom,
  /** Identifies the wallpaper. */
  dateAdded: timeFrom,
  fileName: textFrom,
  metaData: recordFrom,
  isGlobal: isOn,
  chatId: textFrom,
  isWallpaperFor: textFrom,
  opacity: numberFrom,
};

export type StickerCategoryRecord = RecordOf<typeof CATEGORY_FIELDS>;
export type StickerPackRecord = RecordOf<typeof PACK_FIELDS>;
/** A sticker, or by its `stickerType` one of the app's wallpapers. */
export type StickerRecord = RecordOf<typeof STICKER_FIELDS>;
/** One of the user's own photos, saved as a wallpaper. */
export type WallpaperRecord = RecordOf<typeof WALLPAPER_FIELDS>;

/** What this phone notes for itself of a sticker. The server says all else, anew with each catalogue. */
export const OWN_OF_STICKER = [
  "stickerId",
  "stickerPath",
  "stickerData",
  "isDownloaded",
  "isDownloadFailed",
  "sentCount",
  "lastSent",
] as const satisfies (keyof StickerRecord)[];
export type ToldSticker = Omit<StickerRecord, (typeof OWN_OF_STICKER)[number]>;

export type StickerCategoryInput = Input<StickerCategoryRecord>;
export type StickerPackInput = Input<StickerPackRecord>;
export type StickerInput = Input<StickerRecord>;
export type WallpaperInput = Input<WallpaperRecord>;

export function toStickerCategory(input: StickerCategoryInput): StickerCategoryRecord {
  return readFields(CATEGORY_FIELDS, input);
}

export function toStickerPack(input: StickerPackInput): StickerPackRecord {
  return readFields(PACK_FIELDS, input);
}

export function toSticker(input: StickerInput): StickerRecord {
  return readFields(STICKER_FIELDS, input);
}

export function toWallpaper(input: WallpaperInput): WallpaperRecord {
  return readFields(WALLPAPER_FIELDS, input);
}
