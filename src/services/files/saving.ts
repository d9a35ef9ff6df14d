import { showMessage } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { addresses } from "../links/addresses";
import { openLinkIfNamed } from "../links/openLink";
import { withoutScheme } from "./mediaFolder";

const GALLERY_TYPES = new Map<string, string>([
  [EMsgTypes.image, "image/jpeg"],
  [EMsgTypes.video, "video/mp4"],
]);

/** A browser has no gallery, so the notice names the downloads for pictures too. */
async function reportSaving(saved: Promise<void>): Promise<void> {
  try {
    await saved;
    showMessage(translateText("SAVED_TO", translateText("DOWNLOADS")), "success");
  } catch (error) {
    logFailure("Saving a file", error);
    showMessage(translateText("SOMETHING_WENT_WRONG"), "error");
  }
}

export function saveDocumentToDevice(path: string, fileName?: string): Promise<void> {
  return reportSaving(device.links.saveFileToDownloads(withoutScheme(path), fileName));
}

/** A page can't hand a file to another app: this leads to the companion's page and gives false. */
export async function saveFileToVemmo(): Promise<boolean> {
  openLinkIfNamed(addresses.companionStorePage);
  return false;
}

export async function saveMediaToVemmo(): Promise<void> {
  await saveFileToVemmo();
}

/** Saves a picture, a video or a document outside the app; other messages have nothing to save. */
export async function saveMediaToGallery(
  message: { type: string; imageMetaData?: { fileName?: string } },
  path: string,
  destination: "GALLERY" | "VEMMO",
): Promise<void> {
  const mimeType = GALLERY_TYPES.get(message.type);
  if (destination === "VEMMO") {
    await saveMediaToVemmo();
  } else if (message.type === EMsgTypes.file) {
    await saveDocumentToDevice(path, message.imageMetaData?.fileName);
  } else if (mimeType) {
    await reportSaving(device.links.saveImageToGallery(withoutScheme(path), mimeType));
  }
}
