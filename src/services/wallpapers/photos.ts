/** The photos that a person has made wallpapers of. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { deleteWallpaperFromDirectorybyName } from "@/core/media/mediaFiles";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { checkWallpaperFolderExist } from "../files/folders";
import { newFileIn } from "../files/mediaFolder";
import { storeLooks } from "./choice";
import { wallpaperFrom } from "./descriptor";

export interface OwnPhoto {
  fileName: string;
  /** Identifies the photo. */
  dateAdded: string;
}

/** Newest first. */
export async function ownPhotos(): Promise<OwnPhoto[]> {
  const rows = await dbService.getMyPhotosFromWallpapers();
  // Filtering keeps the order of the rows, so newest first has to come from the database; rows
  // without a file name are left out.
  return rows.filter(({ fileName }) => fileName);
}

/** Keeps the photo as a file. When there is no space it rejects, and leaves nothing behind. */
export async function keepPhoto(photo: Blob, chatId: string): Promise<OwnPhoto> {
  // Read before the first await, so the row belongs to the account that chose the photo, even if
  // another signs in during the writing.
  const isWallpaperFor = requireCurrentUser();
  const dateAdded = String(getAccurateTime());
  await checkWallpaperFolderExist();
  const path = newFileIn(globalState.wallpaperDirectory, ".jpg");
  // The extra 1 skips the separator after the directory.
  const fileName = path.slice(globalState.wallpaperDirectory.length + 1);
  try {
    // The file is written before its row, so no row names a file that failed to write. Either
    // failure leads to the catch, which deletes the file and passes the error on.
    await device.files.write(path, photo);
    await dbService.addWallpaper({
      fileName,
      metaData: { width: 0, height: 0 },
      isGlobal: chatId === "",
      chatId,
      dateAdded,
      isWallpaperFor,
      opacity: 1,
    });
  } catch (error) {
    await deleteWallpaperFromDirectorybyName(fileName);
    throw error;
  }
  return { fileName, dateAdded };
}

export interface PhotoUse {
  forAll: boolean;
  chatIds: string[];
}

/** Where the photo is the wallpaper now. */
export async function usesOf({ fileName }: OwnPhoto): Promise<PhotoUse> {
  // A missing or unreadable wallpaper gives undefined, which equals no file name.
  const shows = (stored: string) => wallpaperFrom(stored)?.fileName === fileName;
  const chats = await dbService.getAllConversations();
  return {
    forAll: shows(prefs.globalWallpaper.of(currentUserNumber()).get()),
    chatIds: chats.filter(({ background }) => shows(background)).map(({ chatId }) => chatId),
  };
}

/** Removes the photo wherever it is the wallpaper: those chats then have none. */
export async function removePhoto(photo: OwnPhoto, { forAll, chatIds }: PhotoUse): Promise<void> {
  const account = requireCurrentUser();
  const inForce = wallpaperFrom(globalState.currentWallpaper);
  if (inForce?.fileName === photo.fileName) globalState.currentWallpaper = "default";
  if (forAll) prefs.globalWallpaper.of(account).remove();
  // One chat after another, each failure tolerated, so a chat that can't be stored doesn't keep
  // the photo from being removed.
  for (const chatId of chatIds) {
    await tolerate("Taking a photo out of a chat", storeLooks(chatId, { background: "" }, account));
  }
  // The row goes first: if deleting the file then fails, the photo is at least no longer listed.
  await dbService.deleteWallpaperbyDate(photo);
  await deleteWallpaperFromDirectorybyName(photo.fileName);
}
