/*
 * Loads the app and art wallpapers, opens the selection modal with them and the wallpaper in
 * force, and returns the person's choice without putting it in force.
 */
import { askModal, EAllModals } from "@/core/modals";
import { dbService } from "@/db";
import { looksOf } from "@/services/wallpapers/choice";
import type { WallpaperDescriptor } from "@/services/wallpapers/descriptor";

/** With an empty `chatId`, for all chats. `undefined` when the person cancels. */
export async function chooseWallpaper(
  chatId: string,
  onPhotoRemoved: (fileName: string) => void,
): Promise<WallpaperDescriptor | undefined> {
  const [appWallpapers, artWallpapers] = await Promise.all([
    dbService.getChatWallpaers(),
    dbService.getArtWallpapers(),
  ]);
  // callBack isn't among the props below: it is named here, and what the modal passes to it
  // becomes the result.
  return askModal(EAllModals.WallpaperSelectionModal, "callBack", {
    chatId,
    stored: looksOf(chatId).wallpaper,
    appWallpapers,
    artWallpapers,
    onPhotoRemoved,
  });
}
