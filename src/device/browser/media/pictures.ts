/*
 * Scales pictures to JPEG in workers, one at a time. The page measures a file first and refuses
 * one with too many pixels, then a worker decodes and draws it. `runJob` ends the worker after
 * each picture, so the next one needs another, which the spare can have started beforehand.
 */
import { createKeyedQueue } from "@/wire/keyedQueue";
import { UnreadableMediaError } from "../../errors";
import { keepPicture, MOST_PIXELS } from "../../shared/pictures";
import type { Files, Pictures, PixelSize, ResizeOptions, ScaledPicture } from "../../types";
import { createSpare } from "../spareWorker";
import { runJob } from "./jobs";
import type { DrawnPicture, PictureRequest } from "./pictures.worker";

/** As long as somebody may look through his photos. */
const SPARE_LIFE_MS = 60_000;

function startWorker() {
  const worker = new Worker(new URL("./pictures.worker.ts", import.meta.url), { type: "module" });
  let hasFailed = false;
  // A listener of its own, because `runJob` assigns `onerror` and would replace a handler set
  // there.
  worker.addEventListener("error", () => {
    hasFailed = true;
  });
  return { worker, hasFailed: () => hasFailed, end: () => worker.terminate() };
}

/** An element that is never drawn reads no further than the size. */
async function measure(file: Blob): Promise<PixelSize> {
  const source = URL.createObjectURL(file);
  try {
    const { naturalWidth, naturalHeight } = await new Promise<HTMLImageElement>(
      (resolve, reject) => {
        const image = new Image();
        image.onload = () => resolve(image);
        image.onerror = () => reject(new UnreadableMediaError("This is no picture."));
        image.src = source;
      },
    );
    return { width: naturalWidth, height: naturalHeight };
  } finally {
    // Until it is revoked, the address keeps the file's content alive.
    URL.revokeObjectURL(source);
  }
}

export function createPictures(files: Files): Pictures {
  // One decoded photo can take hundreds of megabytes.
  const inTurn = createKeyedQueue();
  const workers = createSpare(startWorker, SPARE_LIFE_MS);

  /** The file may be erased before it is drawn, and the browser reports an address that leads to no file. */
  const contentOf = async (path: string) =>
    new Blob([await (await files.read(path)).arrayBuffer()]);

  async function scale(
    file: Blob,
    options: ResizeOptions,
    signal?: AbortSignal,
  ): Promise<ScaledPicture> {
    const size = await measure(file);
    // Checked before any worker is taken, since the size alone tells how much memory the decoded
    // pixels need.
    if (size.width * size.height > MOST_PIXELS) {
      throw new UnreadableMediaError("The picture is too large.");
    }
    const request: PictureRequest = { file, size, options };
    // This `size` is that of the drawn picture, not the measured one outside.
    const use = ({ bytes, ...size }: DrawnPicture) => ({
      ...size,
      file: new Blob([bytes], { type: "image/jpeg" }),
    });
    // All share one key and thus one queue. The worker is taken inside the function, so a picture
    // that still waits holds none.
    return inTurn("pictures", () => runJob(workers.take().worker, request, use, { signal }));
  }

  return {
    getReady: workers.getReady,
    scale,
    measure: async (picture) =>
      measure(typeof picture === "string" ? await files.read(picture) : picture),
    async createResizedImage(path, options) {
      return keepPicture(files, await scale(await contentOf(path), options));
    },
  };
}
