import * as z from "zod/mini";
import { getAccurateTime } from "@/core/time/clock";
import { enumeration, type ValueOf } from "@/wire/enumeration";
import { isRecord, unwrapJson } from "@/wire/json";
import type { StickerRecord } from "@/wire/records/sticker";

export const EWallPaperTypes = enumeration("Solid", "AppWallpaper", "Image");
export type EWallPaperTypes = ValueOf<typeof EWallPaperTypes>;

const text = z.catch(z.string(), "");
const number = z.catch(z.number(), 0);

/** The fields stand in the order in which the stored text has them. */
const shape = z.object({
  type: z.catch(z.enum(EWallPaperTypes), EWallPaperTypes.Solid),
  /** The file lies in the folder of own photos or, without its `extension`, in that of the stickers. */
  fileName: text,
  solidColor: text,
  dateAdded: text,
  /** How opaque the black over the wallpaper is, from 0 to 1. */
  opacity: number,
  path: z.catch(z.optional(z.string()), undefined),
  /** Where the dimmer's thumb stood, in pixels. */
  thumbPosition: number,
  extension: text,
});

/** One chosen background. */
export type WallpaperDescriptor = z.infer<typeof shape>;

/** Reads a wallpaper in any form in which it is stored or held. `null` for none, and for one that can't be read. */
export function wallpaperFrom(stored: unknown): WallpaperDescriptor | null {
  const record = unwrapJson(stored);
  return isRecord(record) && Object.keys(record).length > 0 ? shape.parse(record) : null;
}

/** A new choice. The chat theme screen adds the dimmer's values. */
function chosen(fields: Partial<WallpaperDescriptor> & Pick<WallpaperDescriptor, "type">) {
  return shape.parse({ dateAdded: String(getAccurateTime()), opacity: 1, ...fields });
}

export function solidWallpaper(solidColor: string): WallpaperDescriptor {
  return chosen({ type: EWallPaperTypes.Solid, solidColor });
}

export function appWallpaper(row: StickerRecord): WallpaperDescriptor {
  const { stickerName: fileName, stickerPath: path, extenshion: extension } = row;
  return chosen({ type: EWallPaperTypes.AppWallpaper, fileName, path, extension });
}

export function photoWallpaper(photo: { fileName: string; dateAdded: string }) {
  return chosen({ type: EWallPaperTypes.Image, ...photo });
}
