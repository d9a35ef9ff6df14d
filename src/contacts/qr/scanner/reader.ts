import { UnreachableError } from "@/wire/expected";
import { createSilenceTimer } from "@/wire/silence";
import type { ReadRequest } from "./reader.worker";

/** A photo takes its time, and so does the worker's script, which may never come over a bad line. */
const SILENCE_MS = 15_000;

export interface Reader {
  /** The text of the QR code in the picture, empty if there is none. One picture at a time. */
  read(picture: ImageBitmap, isThorough?: boolean): Promise<string>;
  close(): void;
}

export function openReader(): Reader {
  const worker = new Worker(new URL("./reader.worker.ts", import.meta.url), { type: "module" });
  let fail = () => {};
  const silence = createSilenceTimer(SILENCE_MS, () => fail());
  return {
    read: (picture, isThorough = false) =>
      new Promise((resolve, reject) => {
        fail = () => reject(new UnreachableError("The code reader couldn't be loaded."));
        silence.restart();
        worker.onerror = fail;
        worker.onmessage = ({ data }: MessageEvent<string>) => {
          silence.stop();
          resolve(data);
        };
        worker.postMessage({ picture, isThorough } satisfies ReadRequest, [picture]);
      }),
    close() {
      silence.stop();
      worker.terminate();
    },
  };
}

/** The text of the QR code in a photo, empty if there is none. */
export async function readPhotoCode(photo: Blob): Promise<string> {
  const reader = openReader();
  try {
    return await reader.read(await createImageBitmap(photo), true);
  } finally {
    reader.close();
  }
}
