import { createKeyedQueue } from "@/wire/keyedQueue";
import { keepPicture } from "../../shared/pictures";
import type { Files, Pictures, PixelSize, ResizeOptions, ScaledPicture } from "../../types";
import { createSpare } from "../spareWorker";
import { runJob } from "./jobs";
import type { DrawnPicture, PictureRequest } from "./pictures.worker";

/** As long as somebody may look through his photos. */
const SPARE_LIFE_MS = 60_000;

function startWorker() {
  const worker = new Worker(new URL("./pictures.worker.ts", import.meta.url), { type: "module" });
  let hasFailed = false;
  worker.addEventListener("error", () => {
    hasFailed = true;
  });
  return { worker, hasFailed: () => hasFailed, end: () => worker.terminate() };
}

export function createPictures(files: Files): Pictures {
  // One decoded photo can take hundreds of megabytes.
  const queue = createKeyedQueue();
  const workers = createSpare(startWorker, SPARE_LIFE_MS);
  const inTurn = <Answer, Result>(request: PictureRequest, use: (answer: Answer) => Result) =>
    queue("pictures", () => runJob(workers.take().worker, request, use));

  const scale = (file: Blob, options: ResizeOptions): Promise<ScaledPicture> =>
    inTurn({ file, options }, ({ bytes, ...size }: DrawnPicture) => ({
      ...size,
      file: new Blob([bytes], { type: "image/jpeg" }),
    }));

  return {
    getReady: workers.getReady,
    scale,
    async measure(path) {
      const file = await files.read(path);
      return inTurn({ file }, (size: PixelSize) => size).catch(() => undefined);
    },
    async createResizedImage(path, options) {
      return keepPicture(files, await scale(await files.read(path), options));
    },
  };
}
