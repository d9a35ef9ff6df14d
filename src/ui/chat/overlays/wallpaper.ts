/*
 * Turns a chat's wallpaper descriptor into what the background draws: a picture's path or a
 * colour, and the shade over it. Fields of the wrong type fall back to defaults instead of
 * throwing.
 */
import * as z from "zod/mini";
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { resolveInside } from "@/core/media/mediaPaths";
import type { Wallpaper } from "@/services/chat/looks";
import { enumeration } from "@/wire/enumeration";
import { partnerOf } from "../session/peer";
import type { ChatState } from "../session/state";

export const EWallPaperTypes = enumeration("Solid", "AppWallpaper", "Image");

const text = z.catch(z.string(), "");
const descriptorShape = z.object({
  type: text,
  fileName: text,
  extension: text,
  solidColor: text,
  opacity: z.catch(z.number(), 0),
});

export interface WallpaperLook {
  picture?: string;
  color?: string;
  /** The opacity of the black that lies over it. */
  shade: number;
}

/** Chats with official accounts keep the app's own background. */
export function hasWallpaper(state: ChatState): boolean {
  return state.chatBackground !== "default" && !isSpecialNumber(partnerOf(state)?.userNumber);
}

export function lookOf(wallpaper: Exclude<Wallpaper, "default">): WallpaperLook {
  const {
    type,
    fileName,
    extension,
    solidColor,
    opacity: shade,
  } = descriptorShape.parse(wallpaper);
  if (type === EWallPaperTypes.Image) {
    // A name that leads out of the folder, like ../../a.jpg, yields no picture.
    return { picture: resolveInside(globalState.wallpaperDirectory, fileName), shade };
  }
  // A type that is neither of the two pictures, even an unreadable one, is treated as a colour.
  if (type !== EWallPaperTypes.AppWallpaper) return { color: solidColor, shade };
  // Keeps the extension from being doubled: "b" becomes "b.png", and "b.png" stays.
  const name = fileName.includes(".png") ? fileName : fileName + extension;
  return { picture: resolveInside(globalState.stickersDirectory, name), shade };
}
