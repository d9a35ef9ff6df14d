import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { device } from "@/device";
import { openSticker, stickerFile } from "@/messaging/stickers/files";
import { ExpectedError } from "@/wire/expected";

/**
 * What to draw. A linked or a new phone knows its chats' wallpapers by name only: the app's own are
 * fetched there when first shown, and photos stay on the phone that chose them.
 */
export async function openWallpaper(path: string): Promise<Blob> {
  if (await device.files.exists(path)) return device.files.read(path);
  const onOffer = await Promise.all([dbService.getChatWallpaers(), dbService.getArtWallpapers()]);
  const row = onOffer
    .flat()
    .find((it) => path === `${globalState.stickersDirectory}/${it.stickerName}${it.extenshion}`);
  if (!row) throw new ExpectedError("The wallpaper isn't on this phone");
  return openSticker(stickerFile(row));
}
