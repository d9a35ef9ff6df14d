/*
 * Turns the photos of a preview and their captions into the image part of its result. The chosen
 * quality decides which file of each photo goes, and whether figures on the compression go with
 * it.
 */
import { inMegabytes } from "@/core/helpers/files";
import { trim } from "@/core/helpers/text";
import { inOriginalQuality, type Photo } from "@/services/pickers/photos";
import type { ImageCompression, ImagePreviewResult } from "./open";
import type { SendChoices } from "./sendChoices";

export interface CaptionedPhoto {
  photo: Photo;
  text: string;
}

function compressionOf(photos: readonly Photo[]): ImageCompression {
  const total = (of: (photo: Photo) => number) => photos.reduce((sum, one) => sum + of(one), 0);
  const before = total(({ original }) => original.size);
  // With 4,000,000 bytes before and 1,000,000 after, the ratio below is "75.00%": the part saved,
  // not the part left. It turns negative if the compressed files are larger.
  const after = total(({ compressed }) => compressed.file.size);
  return {
    compressionTime: (total(({ compressionMs }) => compressionMs) / 1000).toFixed(2),
    originalSize: inMegabytes(before),
    compressedSize: inMegabytes(after),
    compressionRatio: `${((1 - after / before) * 100).toFixed(2)}%`,
    imageCount: photos.length,
  };
}

/** In either quality a photo is drawn anew, so none goes with the camera's notes. */
export async function finishPhotos(
  entries: readonly CaptionedPhoto[],
  { compressionQuality, viewOnce }: SendChoices,
): Promise<Pick<ImagePreviewResult, "image" | "metaCompression">> {
  const isOriginal = compressionQuality === "ORIGINAL";
  // The results keep the order of the entries, however long each takes. One photo that fails
  // rejects the whole call.
  const image = await Promise.all(
    entries.map(async ({ photo, text }) => ({
      ...(isOriginal ? await inOriginalQuality(photo) : photo.compressed),
      text: viewOnce ? "" : trim(text),
    })),
  );
  const photos = entries.map(({ photo }) => photo);
  return { image, metaCompression: isOriginal ? null : compressionOf(photos) };
}
