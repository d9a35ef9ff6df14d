import { withDeadline } from "@/core/async/deadline";
import { UnreachableError } from "@/wire/expected";
import type { ReadRequest } from "./reader.worker";

const PHOTO_MS = 15_000;

export interface Reader {
  /** The text of the QR code in the picture, empty if there is none. One picture at a time. */
  read(picture: ImageBitmap, isThorough?: boolean): Promise<string>;
  close(): void;
}

export function openReader(): Reader {
  const worker = new Worker(new URL("./reader.worker.ts", import.meta.url), { type: "module" });
  return {
    read: (picture, isThorough = false) =>
      new Promise((resolve, reject) => {
        worker.onmessage = ({ data }: MessageEvent<string>) => resolve(data);
        worker.onerror = () => reject(new UnreachableError("The code reader couldn't be loaded."));
        worker.postMessage({ picture, isThorough } satisfies ReadRequest, [picture]);
      }),
    close: () => worker.terminate(),
  };
}

/** The text of the QR code in a photo, empty if there is none. */
export async function readPhotoCode(photo: Blob): Promise<string> {
  const reader = openReader();
  try {
    const picture = await createImageBitmap(photo);
    return await withDeadline(reader.read(picture, true), PHOTO_MS, "Reading a code");
  } finally {
    reader.close();
  }
}
