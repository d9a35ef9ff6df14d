/** Photos stay in memory until they are sent or saved, so a change of mind leaves no file behind. */
import { alertFailure } from "@/api/tellFailure";
import { globalState } from "@/core/globalState";
import { askModal, EAllModals } from "@/core/modals";
import { translateText } from "@/core/texts";
import {
  type CropRect,
  device,
  type PickRequest,
  type ResizeOptions,
  type ScaledPicture,
} from "@/device";
import { UnreadableMediaError } from "@/device/errors";
import { chooseFiles, reading, refuse } from "./choose";

declare module "@/core/modals" {
  interface ModalProps {
    ImageCropModal: {
      picture: ScaledPicture;
      /** Width by height of the frame at the start. Without it the frame holds the whole picture. */
      frame?: number;
      /** Given nothing when the person cancels. */
      callback(cropRect?: CropRect): void;
    };
  }
}

const IMAGES = ["image/*"];

function choosePhotos(request: Omit<PickRequest, "accept">): Promise<File[]> {
  device.pictures.getReady();
  return chooseFiles({ ...request, accept: IMAGES });
}

const within = (side: number) => ({ width: side, height: side, fit: "legible" }) as const;
/** The most that an iPhone's canvas holds. A 12-megapixel photo keeps every pixel. */
const FULL_SIDE = 4096;
const CAMERA_SIDE = 1500;
const PICKED_QUALITY = 70;
/** Beyond it a JPEG only grows. */
const ORIGINAL_QUALITY = 95;

/** A picked or taken photo that is known to be readable. */
export interface Photo {
  /** The photo as it came, with the place where it was taken. This version never leaves the phone. */
  original: Blob;
  /** What is shown, and sent unless the person asks for more. */
  compressed: ScaledPicture;
  compressionMs: number;
}

/** Rejects with an `UnreadableMediaError`. */
export async function readPhoto(original: Blob, signal?: AbortSignal): Promise<Photo> {
  const startedAt = performance.now();
  const options: ResizeOptions = {
    width: globalState.comprassImageWidth,
    height: globalState.comprassImageHeight,
    quality: globalState.compressQuality * 100,
    fit: "legible",
  };
  const compressed = await device.pictures.scale(original, options, signal);
  return { original, compressed, compressionMs: performance.now() - startedAt };
}

/** Tells the person when these are too many photos to send at once. */
export function fitsOneSending(photos: readonly Blob[]): boolean {
  const most = globalState.imagesSelectionLimitFromGallery;
  if (photos.length > most) refuse("MAX_IMAGES_SENT", most);
  return photos.length <= most;
}

/** The photos that can be read, and why others can't. */
async function readReadable(files: readonly Blob[], signal: AbortSignal) {
  const outcomes = await Promise.allSettled(files.map((file) => readPhoto(file, signal)));
  const photos = outcomes.flatMap((it) => (it.status === "fulfilled" ? it.value : []));
  const failure: unknown = outcomes.find((it) => it.status === "rejected")?.reason;
  const isPartial = photos.length > 0 && failure instanceof UnreadableMediaError;
  if (failure && !isPartial) throw failure;
  return { photos, failure };
}

/**
 * For photos from elsewhere than the picker. The person is only told that one can't be read: nobody could say which of
 * ten it was.
 */
export async function readPhotos(files: readonly Blob[]): Promise<Photo[] | undefined> {
  const read = await reading(files.length > 1 ? "photos" : "photo", (signal) =>
    readReadable(files, signal),
  );
  // Not as part of the reading, which would go on to say it after a "Cancel".
  if (read?.failure) {
    alertFailure("Reading a photo", read.failure, translateText("NO_IMAGE_DATA_FOUND"));
  }
  return read?.photos;
}

export function inOriginalQuality({ original }: Photo): Promise<ScaledPicture> {
  return device.pictures.scale(original, { ...within(FULL_SIDE), quality: ORIGINAL_QUALITY });
}

export interface Framing {
  /** Width by height of the cropper's frame at the start. */
  frame?: number;
  /** Pixels of the result's long side, at most. */
  longestSide?: number;
}

const drawn = (file: Blob, options: ResizeOptions) =>
  reading("photo", (signal) => device.pictures.scale(file, options, signal));

/** Opens the cropper. `undefined` when the person cancels, or has been told of a failure. */
export async function cropImageonEdit(
  photo: Photo,
  { frame, longestSide = FULL_SIDE }: Framing = {},
): Promise<ScaledPicture | undefined> {
  const picture = photo.compressed;
  const cropRect = await askModal(EAllModals.ImageCropModal, "callback", { picture, frame });
  if (!cropRect) return undefined;
  return drawn(photo.original, { ...within(longestSide), quality: PICKED_QUALITY, cropRect });
}

type PhotoWish = Framing & { cropping?: boolean };

async function pickOne(fromCamera: boolean, wish: PhotoWish): Promise<ScaledPicture | undefined> {
  const [file] = await choosePhotos({ fromCamera });
  if (!file) return undefined;
  if (!wish.cropping) {
    return drawn(file, { ...within(wish.longestSide ?? FULL_SIDE), quality: PICKED_QUALITY });
  }
  const [photo] = (await readPhotos([file])) ?? [];
  return photo && cropImageonEdit(photo, wish);
}

/** One photo from the phone's own camera app. */
export const openCamera = (wish: PhotoWish = {}) =>
  pickOne(true, { frame: 1, longestSide: CAMERA_SIDE, ...wish });

/** One photo from the gallery. */
export const browseImages = (wish: PhotoWish = {}) => pickOne(false, wish);

export async function browseMultipleImages(): Promise<Photo[] | undefined> {
  const files = await choosePhotos({ multiple: true });
  return files.length > 0 && fitsOneSending(files) ? readPhotos(files) : undefined;
}
