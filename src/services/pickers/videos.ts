import { showMessage } from "@/core/alerts";
import { globalState } from "@/core/globalState";
import { MEGABYTE } from "@/core/helpers/files";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { device, type VideoFacts } from "@/device";
import { checkIfSpecificYarvoUser } from "../checks/access";
import { chooseFiles, reading, refuse } from "./choose";

const LONG_TOAST_MS = 5000;

/** A picked or recorded video that is known to be sendable. */
export interface Video extends VideoFacts {
  file: Blob;
}

export const largestVideoMB = () =>
  checkIfSpecificYarvoUser(globalState.specificNumbersAccess) ? 300 : 100;

/** For a video from anywhere. Tells the person when it is too large or can't be read. */
export async function readVideo(file: Blob): Promise<Video | undefined> {
  if (file.size > largestVideoMB() * MEGABYTE) {
    const words = translateText("FILE_SHOULD_BE_LESS_THAN_50_MB", largestVideoMB());
    showMessage(words, "error", { durationMs: LONG_TOAST_MS });
    return undefined;
  }
  return reading("video", async () => ({
    ...(await device.videos.getVideoMetaData(file)),
    file,
  }));
}

export async function browseVideosFromGallery(): Promise<Video | undefined> {
  if (isInCall()) return refuse("CANT_SEND_VIDEO_DURING_CALL");
  const [file] = await chooseFiles({ accept: ["video/*"] });
  return file && readVideo(file);
}
