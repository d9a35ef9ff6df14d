/** Small pictures for the list: a frame of a video, and a copy of a large photo. */
import { createKeyedQueue, createSharedRuns } from "@/core/async/serial";
import { stillPathOf } from "@/core/media/mediaPaths";
import { device } from "@/device";

/** A bubble on a screen of three points to the pixel. */
export const STILL_SIDE = 900;
const PHOTO_STILL = {
  width: STILL_SIDE,
  height: STILL_SIDE,
  quality: 80,
  fit: "legible",
} as const;

const DRAW = {
  video: (file: string) => device.videos.getVideoThumbnail(file),
  photo: (file: string) => device.pictures.createResizedImage(file, PHOTO_STILL),
};

const inTurn = createKeyedQueue();
const once = createSharedRuns<void>();

async function make(kind: keyof typeof DRAW, file: string): Promise<void> {
  const { files } = device;
  const still = stillPathOf(file);
  if (!(await files.exists(file)) || (await files.exists(still))) return;
  try {
    const drawn = await DRAW[kind](file);
    if (drawn) await files.move(drawn.path, still);
  } catch (error) {
    if (await files.exists(file)) throw error;
  }
  // The file was erased meanwhile.
  if (!(await files.exists(file))) await files.remove(still);
}

/** One at a time, since each needs a decoder. A video that can't be played here gets none. */
export function makeStill(kind: keyof typeof DRAW, file: string): Promise<void> {
  return once(file, () => inTurn(kind, () => make(kind, file)));
}
