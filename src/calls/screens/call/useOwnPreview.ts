import { useEffect, useState } from "react";
import type { Call } from "@/calls/currentCall";
import { writeLogToFile } from "@/core/debugLog";
import { checkPermissions } from "@/core/permissions";
import { type CallStream, device, type OwnMedia } from "@/device";

const SIZE = { width: 640, height: 480, frameRate: 15 };

/** Never asks for permission: a phone that rings is no time for that. */
async function openPreview(): Promise<OwnMedia | undefined> {
  const { camera, microphone } = await checkPermissions(["camera", "microphone"]);
  if (camera !== "granted" || microphone !== "granted") return undefined;
  const media = await device.callMedia.open(SIZE);
  media.setMicrophone(false);
  return media;
}

/** How the own person would be seen, from the first ring of a video call until the call has its own picture. */
export function useOwnPreview({ isAudio, isOutgoing, phase, ownStream }: Call): CallStream | null {
  const isDue =
    !isAudio && !isOutgoing && !ownStream && (phase === "incoming" || phase === "connecting");
  const [preview, setPreview] = useState<CallStream | null>(null);
  useEffect(() => {
    if (!isDue) return;
    let isLeft = false;
    const opening = openPreview().catch((error: unknown) => {
      writeLogToFile(`No preview of a video call: ${error}`);
      return undefined;
    });
    opening.then((media) => !isLeft && setPreview(media ?? null));
    return () => {
      isLeft = true;
      setPreview(null);
      // Also a camera that opens late goes off.
      opening.then((media) => media?.stop());
    };
  }, [isDue]);
  return preview;
}
