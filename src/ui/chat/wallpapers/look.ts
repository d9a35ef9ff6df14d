/*
 * Turns a wallpaper descriptor into what a chat can paint, a picture path or a plain colour
 * together with a shade, and decides from the chat's state whether a wallpaper is shown at all.
 */
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { resolveInside } from "@/core/media/mediaPaths";
import { EWallPaperTypes, type WallpaperDescriptor } from "@/services/wallpapers/descriptor";
import { partnerOf } from "../session/peer";
import type { ChatState } from "../session/state";

export interface WallpaperLook {
  picture?: string;
  color?: string;
  /** The opacity of the black that lies over the picture. */
  shade: number;
}

/** Chats with official accounts keep the app's own background. */
export function hasWallpaper(state: ChatState): boolean {
  return state.chatBackground !== "default" && !isSpecialNumber(partnerOf(state)?.userNumber);
}

export function lookOf(wallpaper: WallpaperDescriptor): WallpaperLook {
  const { type, fileName, extension, solidColor, opacity: shade } = wallpaper;
  if (type === EWallPaperTypes.Image) {
    return { picture: resolveInside(globalState.wallpaperDirectory, fileName), shade };
  }
  // What is neither an own photo nor an app wallpaper is painted as a colour and needs no file.
  if (type !== EWallPaperTypes.AppWallpaper) return { color: solidColor, shade };
  // A name that already contains ".png" is used as it is; otherwise the extension is appended, so
  // "dune" with ".png" becomes "dune.png".
  const name = fileName.includes(".png") ? fileName : fileName + extension;
  return { picture: resolveInside(globalState.stickersDirectory, name), shade };
}
