import { UnreadableMediaError } from "../errors";
import { keepPicture } from "../shared/pictures";
import type { Device, Files, VideoFacts } from "../types";

/** What the person picks, and what the decoders make of it. */
export interface MediaAnswers {
  pickedFiles?: File[];
  /** Of every video; a size left out is the file's own. */
  video?: Partial<VideoFacts>;
  /** The operations that fail, as for a kind of file that the browser lacks. */
  undecodable?: ("scale" | "getVideoMetaData" | "cropToSquare" | "compressVideo" | "remuxVideo")[];
}

const VIDEO = { width: 1280, height: 720, duration: 1000 };

/** Node draws and decodes nothing: the bytes stay as they are. */
export function createMemoryMedia(
  files: Files,
  answers: MediaAnswers,
  acts: [operation: string, ...args: unknown[]][],
): Pick<Device, "pickers" | "pictures" | "videos"> {
  function decode(operation: NonNullable<MediaAnswers["undecodable"]>[number]): void {
    if (answers.undecodable?.includes(operation)) throw new UnreadableMediaError(operation);
  }

  async function describe(video: string | Blob): Promise<VideoFacts> {
    decode("getVideoMetaData");
    const { size } = typeof video === "string" ? await files.read(video) : video;
    return { ...VIDEO, size, ...answers.video };
  }

  return {
    pickers: {
      async choose(request) {
        acts.push(["choose", request]);
        return answers.pickedFiles ?? [];
      },
    },
    pictures: {
      getReady() {},
      async measure() {
        throw new UnreadableMediaError("measure");
      },
      async scale(file, { width, height }) {
        decode("scale");
        return { file, width, height };
      },
      async createResizedImage(path, { width, height }) {
        return keepPicture(files, { file: await files.read(path), width, height });
      },
    },
    videos: {
      getVideoMetaData: describe,
      describeClip: describe,
      async getVideoThumbnail(path) {
        return keepPicture(files, { ...VIDEO, file: await files.read(path) });
      },
      async cropToSquare(video, side) {
        acts.push(["cropToSquare", side]);
        decode("cropToSquare");
        return video;
      },
      async compressVideo(from, to, plan) {
        acts.push(["compressVideo", plan]);
        decode("compressVideo");
        await files.copy(from, to);
      },
      async remuxVideo(from, to) {
        acts.push(["remuxVideo"]);
        decode("remuxVideo");
        await files.copy(from, to);
      },
    },
  };
}
