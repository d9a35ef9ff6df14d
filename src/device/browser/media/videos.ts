import { UnreachableError } from "@/wire/expected";
import { createKeyedQueue } from "@/wire/keyedQueue";
import { UnreadableMediaError } from "../../errors";
import { keepPicture } from "../../shared/pictures";
import type { CompressionPlan, Files, VideoFacts, VideoJob, Videos } from "../../types";
import { runJob } from "./jobs";
import { describeInPlayer, drawStillFrame } from "./stillFrame";
import type { VideoRequest } from "./videos.worker";

const MP4 = { type: "video/mp4" };

const startWorker = () =>
  new Worker(new URL("./videos.worker.ts", import.meta.url), { type: "module" });

export function createVideos(files: Files): Videos {
  // A phone has few decoders.
  const inTurn = createKeyedQueue();

  const rewrite = (from: string, to: string, plan?: CompressionPlan, job?: VideoJob) =>
    inTurn(plan ? "compress" : "remux", async () => {
      const request: VideoRequest = { job: "rewrite", file: await files.read(from), plan };
      return runJob(startWorker(), request, (result: Blob) => files.write(to, result), job);
    });

  return {
    async getVideoMetaData(video) {
      const file = typeof video === "string" ? await files.read(video) : video;
      const request: VideoRequest = { job: "describe", file };
      try {
        return await runJob(startWorker(), request, (facts: VideoFacts) => facts);
      } catch (error) {
        // A video can be chosen without a line. Only its sending has to wait for the decoder.
        const isChosen = file === video && error instanceof UnreachableError;
        const facts = isChosen && (await describeInPlayer(file));
        if (!facts) throw error;
        return facts;
      }
    },
    async describeClip(clip) {
      const facts = await describeInPlayer(clip);
      if (!facts) throw new UnreadableMediaError("The clip has no picture.");
      return facts;
    },
    async getVideoThumbnail(path) {
      const still = await inTurn("still", async () => {
        const gone = new AbortController();
        const unsubscribe = files.onLeaving(path, () => gone.abort());
        try {
          return await drawStillFrame(await files.read(path), gone.signal);
        } finally {
          unsubscribe();
        }
      });
      return still && keepPicture(files, still);
    },
    cropToSquare: (file, square, job) =>
      // Cropping has a queue of its own: somebody waits for it, and a long video before it would take minutes.
      inTurn("crop", async () => {
        const request: VideoRequest = { job: "rewrite", file, square };
        // Read at once: in some browsers a blob ends with the worker that made it.
        const read = async (result: Blob) => new Blob([await result.arrayBuffer()], MP4);
        return runJob(startWorker(), request, read, job);
      }),
    compressVideo: rewrite,
    remuxVideo: (from, to, job) => rewrite(from, to, undefined, job),
  };
}
