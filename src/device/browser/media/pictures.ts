import { createKeyedQueue } from "@/wire/keyedQueue";
import { keepPicture } from "../../shared/pictures";
import type { Files, Pictures, PixelSize, ResizeOptions, ScaledPicture } from "../../types";
import { runJob } from "./jobs";
import type { DrawnPicture, PictureRequest } from "./pictures.worker";

const startWorker = () =>
  new Worker(new URL("./pictures.worker.ts", import.meta.url), { type: "module" });

export function createPictures(files: Files): Pictures {
  // One decoded photo can take hundreds of megabytes.
  const queue = createKeyedQueue();
  const inTurn = <Answer, Result>(request: PictureRequest, use: (answer: Answer) => Result) =>
    queue("pictures", () => runJob(startWorker(), request, use));

  const scale = (file: Blob, options: ResizeOptions): Promise<ScaledPicture> =>
    inTurn({ file, options }, ({ bytes, ...size }: DrawnPicture) => ({
      ...size,
      file: new Blob([bytes], { type: "image/jpeg" }),
    }));

  return {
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
