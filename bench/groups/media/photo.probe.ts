/*
 * Makes a large JPEG in the page, notes when events and pictures arrive, and repeats the scaling,
 * upload and decoding without the app's screens. The picture stays in a variable of this module,
 * so makePhoto has to run before sendPlainly, and in the same page. Moments are given as
 * wall-clock times, which lets a caller subtract one page's from another's.
 */
import { toBase64 } from "@/wire/bytes";

const PHOTO = { width: 4000, height: 3000 };
const SENT = { resizeWidth: 1920, resizeHeight: 1440, resizeQuality: "high" } as const;
const GRAIN = { width: 1000, height: 750 };
const unwatched = { signal: new AbortController().signal, onProgress() {} };

let photo = new Blob();

function jpegOf(picture: ImageBitmap, size: typeof PHOTO, quality: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(size.width, size.height);
  canvas.getContext("2d")?.drawImage(picture, 0, 0, size.width, size.height);
  return canvas.convertToBlob({ type: "image/jpeg", quality });
}

/** Twelve megapixels with grain, so that it weighs what a camera's does. In Base64. */
export async function makePhoto(): Promise<string> {
  const grain = new ImageData(GRAIN.width, GRAIN.height);
  // Every fourth byte is alpha and stays opaque. The others get noise from 100 to just under 150.
  grain.data.set(grain.data.map((_, at) => (at % 4 === 3 ? 255 : 100 + Math.random() * 50)));
  // Drawing enlarges the grain fourfold each way, from 1000 by 750 to 4000 by 3000.
  photo = await jpegOf(await createImageBitmap(grain), PHOTO, 0.95);
  return toBase64(new Uint8Array(await photo.arrayBuffer()));
}

/** Resolves with the moment at which a picture that isn't there yet has been decoded. */
export function whenDrawn(selector: string): Promise<number> {
  // Elements are remembered, not their addresses: an image that is already there doesn't count,
  // even if it loads something new.
  const known = new Set(document.querySelectorAll(selector));
  return new Promise((resolve) => {
    function onLoad({ target }: Event): void {
      if (!(target instanceof HTMLImageElement) || known.has(target)) return;
      if (!target.matches(selector)) return;
      document.removeEventListener("load", onLoad, true);
      resolve(target.decode().then(Date.now));
    }
    // Load events don't bubble, so the document hears those of its images only while capturing.
    document.addEventListener("load", onLoad, true);
  });
}

export function whenNext(event: "change" | "click"): Promise<number> {
  return new Promise((resolve) => {
    // Capturing at the window takes the time before handlers further down the page run.
    addEventListener(event, () => resolve(Date.now()), { capture: true, once: true });
  });
}

export async function sendPlainly() {
  const { apiService } = await import("@/api");
  const startedAt = Date.now();
  const scaled = await createImageBitmap(photo, SENT);
  // The bitmap has a width and a height, so it serves as its own target size.
  const drawn = await jpegOf(scaled, scaled, 0.8);
  const attempt = { message: "0".repeat(64), attempt: 1 };
  const { data } = await apiService.uploadMediaFile(drawn, attempt, unwatched);
  // Without its origin, the address can be fetched by the other phone from the origin of its own
  // page.
  return { ms: Date.now() - startedAt, address: new URL(data).pathname };
}

export async function drawPlainly(address: string): Promise<number> {
  const startedAt = Date.now();
  await createImageBitmap(await (await fetch(address)).blob());
  return Date.now() - startedAt;
}
