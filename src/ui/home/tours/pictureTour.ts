/*
 * Offers the picture tour once its pictures are on hand and the person is still at an undisturbed
 * chat list. Download and pause run side by side, and only after both are the conditions checked,
 * the paths stored and the modal opened.
 */
import { currentUserNumber } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { globalState } from "@/core/globalState";
import { downloadAllTutorialImages } from "@/core/media/tutorialImages";
import { EAllModals, emitModalData } from "@/core/modals";
import { prefService, prefs } from "@/core/prefs";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import { rootStack } from "@/ui/shell/navigation/navigator";

/** The chat list is seen first. */
const PAUSE_MS = 2000;

/** Once on a device. Without its pictures, or when it would interrupt, it waits for the next start. */
export async function offerPictureTour(account: string): Promise<void> {
  if (prefs.WHAT_NEW_22_MODAL.get()) return;
  const language = prefService.getDefaultLanguage() || "en";
  const download = downloadAllTutorialImages(language, globalState.theme);
  const [paths] = await Promise.all([download, delay(PAUSE_MS)]);
  // Looked up after the wait, during which the person may have moved on or changed accounts.
  const isAtHome = rootStack.get().at(-1)?.name === "messages";
  const isBusy = !isAtHome || topLayerElement() !== undefined;
  if (isBusy || !mayShowChats() || account !== currentUserNumber()) return;
  if (!paths.every((path) => path !== null)) return;

  // Must come before the modal opens, which reads the paths only once, as it mounts.
  globalState.imagesPath = paths;
  prefs.WHAT_NEW_22_MODAL.set(true);
  emitModalData(EAllModals.WhatsNew2Modal, true, {});
}
