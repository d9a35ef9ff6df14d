/*
 * Offers two sorts of wallpaper from two tables. The app's own are rows of the sticker catalogue,
 * told apart by type and code, and are the same for all accounts. The user's photos are rows of
 * `wallpapers`, stored, read and deleted by owner. The global wallpaper is picked from those
 * photos.
 */
import { globalState } from "@/core/globalState";
import { resolveInside } from "@/core/media/mediaPaths";
import { EStickerType } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import {
  type StickerRecord,
  toWallpaper,
  type WallpaperInput,
  type WallpaperRecord,
} from "@/wire/records/sticker";
import { currentAccount, requireAccount } from "../engine/account";
import { deleteRows, insertRow, readRows } from "../engine/execute";
import { selectStickers } from "./stickers";

/** The app's own wallpapers come with the sticker catalogue. */
function appWallpapers(isArt: boolean): Promise<StickerRecord[]> {
  return selectStickers(
    "WHERE stickerType = ? AND (stickerCode LIKE '%WLP-ART%') = ? ORDER BY stickerSequence",
    [EStickerType.WALLPAPER, isArt],
  );
}

export function getChatWallpaers(): Promise<StickerRecord[]> {
  return appWallpapers(false);
}

export function getArtWallpapers(): Promise<StickerRecord[]> {
  return appWallpapers(true);
}

export async function addWallpaper(wallpaper: WallpaperInput): Promise<void> {
  const { id, isWallpaperFor, ...row } = toWallpaper(wallpaper);
  // An owner that comes with the wallpaper wins; only without one is a signed-in account required.
  await insertRow("wallpapers", { ...row, isWallpaperFor: isWallpaperFor || requireAccount() });
}

/** Newest first. */
export async function getMyPhotosFromWallpapers(): Promise<WallpaperRecord[]> {
  const sql = "SELECT * FROM wallpapers WHERE isWallpaperFor = ? ORDER BY id DESC";
  return (await readRows(sql, [currentAccount()])).map(toWallpaper);
}

export async function deleteWallpaperbyDate({ dateAdded }: { dateAdded: string }): Promise<void> {
  await deleteRows("wallpapers", { isWallpaperFor: currentAccount(), dateAdded });
}

export interface GlobalWallpaper {
  path: string;
  /** The colours of one's own bubbles and of the other side's, when the wallpaper brings any. */
  chatBubbleColors?: { right: string; left: string };
}

/** The photo that was last saved for all chats. */
export async function getGlobalWallpaper(): Promise<GlobalWallpaper | undefined> {
  // The list is newest first, so the first hit is the latest one.
  const wallpaper = (await getMyPhotosFromWallpapers()).find(({ isGlobal }) => isGlobal);
  if (!wallpaper) return undefined;
  // When the file name doesn't resolve, the wallpaper is still returned, with an empty path.
  const path = resolveInside(globalState.wallpaperDirectory, wallpaper.fileName) ?? "";
  const { right, left } = recordFrom(wallpaper.metaData.chatBubbleColors);
  // One colour alone isn't used: both have to be strings.
  const hasColours = typeof right === "string" && typeof left === "string";
  return hasColours ? { path, chatBubbleColors: { right, left } } : { path };
}
