import { createKeyedQueue, createSharedRuns } from "@/core/async/serial";
import { stillPathOf } from "@/core/media/mediaPaths";
import { device } from "@/device";

const inTurn = createKeyedQueue();
const once = createSharedRuns<void>();

async function make(video: string): Promise<void> {
  const { files, videos } = device;
  const still = stillPathOf(video);
  if (!(await files.exists(video)) || (await files.exists(still))) return;
  const frame = await videos.getVideoThumbnail(video);
  if (!frame) return;
  await files.move(frame.path, still);
  // It was erased meanwhile.
  if (!(await files.exists(video))) await files.remove(still);
}

/** One at a time, since each needs a decoder. A video that can't be played here gets none. */
export function makeStill(video: string): Promise<void> {
  return once(video, () => inTurn("stills", () => make(video)));
}
