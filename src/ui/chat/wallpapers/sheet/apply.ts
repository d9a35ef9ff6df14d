/*
 * Makes sure that a chosen picture is stored on the phone before a descriptor of it goes out. Both
 * exported functions pass their work to keeping, which runs it under the main spinner and turns a
 * failure into a message and undefined, so callers test the result and need no catch for that
 * work.
 */
import { toastFailure } from "@/api/tellFailure";
import { translateText } from "@/core/texts";
import { isTransferError } from "@/device/transfer/types";
import { openSticker, saveSticker, stickerFile } from "@/messaging/stickers/files";
import { withMainSpinner } from "@/services/device/spinner";
import {
  appWallpaper,
  photoWallpaper,
  type WallpaperDescriptor,
} from "@/services/wallpapers/descriptor";
import { keepPhoto } from "@/services/wallpapers/photos";
import { UnreachableError } from "@/wire/expected";
import type { StickerRecord } from "@/wire/records/sticker";
import type { PhotoEntry } from "./Photos";

/** What is chosen must be on the phone. A person hears why it can't be, and may choose again. */
async function keeping(
  keep: () => Promise<WallpaperDescriptor>,
): Promise<WallpaperDescriptor | undefined> {
  try {
    return await withMainSpinner(keep);
  } catch (error) {
    // These errors mean that the picture couldn't be fetched; any other is told as settings that
    // weren't saved.
    const isOutOfReach = error instanceof UnreachableError || isTransferError(error);
    const text = translateText(isOutOfReach ? "WALLPAPER_NOT_FETCHED" : "SETTINGS_NOT_SAVED");
    toastFailure("Keeping a wallpaper", error, text);
    return undefined;
  }
}

export function keepAppWallpaper(row: StickerRecord): Promise<WallpaperDescriptor | undefined> {
  return keeping(async () => {
    // The file is saved before the descriptor is made: a failure here throws, so no descriptor
    // goes out that names a file the phone doesn't have.
    await saveSticker(row.stickerName, await openSticker(stickerFile(row)), row.extenshion);
    return appWallpaper(row);
  });
}

/**
 * A newly picked photo is stored now, and its descriptor is built from what keepPhoto returns, not
 * from the entry's provisional name. A kept photo already has its file, so its name and date are
 * enough.
 */
export function keepOwnPhoto(
  { picked, fileName, dateAdded }: PhotoEntry,
  chatId: string,
): Promise<WallpaperDescriptor | undefined> {
  return keeping(async () =>
    photoWallpaper(picked ? await keepPhoto(picked, chatId) : { fileName, dateAdded }),
  );
}
