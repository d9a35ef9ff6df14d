import { MOST_PIXELS } from "../../shared/pictures";
import type { PixelSize, ScaledPicture, VideoFacts } from "../../types";
import { drawAsJpeg } from "./drawing";

const STILL = { width: 720, height: 720, quality: 75 };
/** The very first frame is often black. */
const STILL_AT_SECONDS = 0.1;
const DEADLINE_MS = 15_000;
const LOOK_AGAIN_MS = 20;

/** A player may say that it has reached a frame before that can be drawn, and then draws nothing. */
function drawsSomething(video: HTMLVideoElement): boolean {
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  context?.drawImage(video, 0, 0, 1, 1);
  return context?.getImageData(0, 0, 1, 1).data[3] !== 0;
}

function unload(video: HTMLVideoElement): void {
  video.removeAttribute("src");
  video.load();
}

/**
 * Uses the browser's own player, for which no library has to come over the line. Without a picture that it can show,
 * there is nothing to `use`. The browser reports a player whose file has gone, so `gone` ends it before that.
 */
async function withStillFrame<Result>(
  file: Blob,
  use: (video: HTMLVideoElement, size: PixelSize) => Result | Promise<Result>,
  gone?: AbortSignal,
): Promise<Result | undefined> {
  // Such as a recording that ended as it began.
  if (file.size === 0 || gone?.aborted) return undefined;
  const video = document.createElement("video");
  const source = URL.createObjectURL(file);
  let deadline: ReturnType<typeof setTimeout> | undefined;
  try {
    const isShown = await new Promise<boolean>((resolve) => {
      deadline = setTimeout(resolve, DEADLINE_MS, false);
      gone?.addEventListener("abort", () => {
        unload(video);
        resolve(false);
      });
      video.onerror = () => resolve(false);
      video.onseeked = function look() {
        if (drawsSomething(video)) resolve(true);
        else if (video.readyState > 0) setTimeout(look, LOOK_AGAIN_MS);
      };
      // Only the size at first: one frame of a hostile video can be larger than a phone's memory. A
      // picture that the browser can't decode plays as sound, with no size.
      video.onloadedmetadata = () => {
        const pixels = video.videoWidth * video.videoHeight;
        if (pixels === 0 || pixels > MOST_PIXELS) resolve(false);
        else video.currentTime = STILL_AT_SECONDS;
      };
      Object.assign(video, { muted: true, playsInline: true, preload: "metadata", src: source });
    });
    const size = { width: video.videoWidth, height: video.videoHeight };
    return isShown ? await use(video, size) : undefined;
  } finally {
    clearTimeout(deadline);
    unload(video);
    URL.revokeObjectURL(source);
  }
}

export const drawStillFrame = (file: Blob, gone: AbortSignal): Promise<ScaledPicture | undefined> =>
  withStillFrame(file, (video, size) => drawAsJpeg(video, size, STILL), gone);

export const describeInPlayer = (file: Blob): Promise<VideoFacts | undefined> =>
  withStillFrame(file, ({ duration }, { width, height }) => ({
    width,
    height,
    duration: Math.round(duration * 1000),
    size: file.size,
  }));
