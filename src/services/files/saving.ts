import { toastFailure } from "@/api/tellFailure";
import { showMessage } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { addresses } from "../links/addresses";
import { openLinkIfNamed } from "../links/openLink";
import { withoutScheme } from "./mediaFolder";

const GALLERY_TYPES = new Map<string, string>([
  [EMsgTypes.image, "image/jpeg"],
  [EMsgTypes.multiImages, "image/jpeg"],
  [EMsgTypes.video, "video/mp4"],
]);

/** A browser has no gallery, so the notice names the downloads for pictures too. */
async function reportSaving(saved: Promise<void>): Promise<boolean> {
  try {
    await saved;
    showMessage(translateText("SAVED_TO", translateText("DOWNLOADS")), "success");
    return true;
  } catch (error) {
    toastFailure("Saving a file", error, translateText("SOMETHING_WENT_WRONG"));
    return false;
  }
}

export function saveDocumentToDevice(path: string, fileName?: string): Promise<boolean> {
  return reportSaving(device.links.saveFileToDownloads(withoutScheme(path), fileName));
}

/** For a picture that the app has drawn. */
export function savePicture(picture: File): Promise<boolean> {
  return reportSaving(device.links.saveImageToGallery(picture, picture.type));
}

/** A page can't hand a file to another app: this leads to the companion's page and gives false. */
export async function saveFileToVemmo(): Promise<boolean> {
  openLinkIfNamed(addresses.companionStorePage);
  return false;
}

export type SaveDestination = "GALLERY" | "VEMMO";

/** Saves a picture, a video or a document outside the app, and says whether that was done. */
export async function saveMediaToGallery(
  message: { type: string; imageMetaData?: { fileName?: string } },
  path: string,
  destination: SaveDestination,
): Promise<boolean> {
  if (destination === "VEMMO") return saveFileToVemmo();
  if (message.type === EMsgTypes.file) {
    return saveDocumentToDevice(path, message.imageMetaData?.fileName);
  }
  const mimeType = GALLERY_TYPES.get(message.type);
  if (!mimeType) return false;
  return reportSaving(device.links.saveImageToGallery(withoutScheme(path), mimeType));
}
