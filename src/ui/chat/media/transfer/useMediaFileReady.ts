import { useMediaUrl } from "@/core/media/objectUrls";
import { mediaStateOf } from "@/messaging/media";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";

/** False while the file isn't downloaded, and when it is missing, as after a restore without media. */
export function useMediaFileReady(message: MessageRecord): boolean {
  const isHere = mediaStateOf(message) === "ready";
  return useMediaUrl(isHere ? mediaPathsOf(message)[0] : undefined).status !== "missing";
}
