/*
 * Fits a message to `AudioPlayer`, giving it the first media path and the length from the
 * metadata. Until the media is ready there is no path, which leaves the play button disabled.
 */
import type { ComponentProps } from "react";
import { inBackground } from "@/core/debugLog";
import { mediaStateOf } from "@/messaging/media";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import { startClock } from "../../bubbles/disappearing/clock";
import { secondsOf } from "../../message/voiceTimes";
import { AudioPlayer } from "./AudioPlayer";

/**
 * Only `wrapButton` can be passed on; the rest comes from the message.
 */
type VoicePlayerProps = Pick<ComponentProps<typeof AudioPlayer>, "wrapButton"> & {
  message: MessageRecord;
};

/** A message's note. Wherever it is heard, that starts its clock. */
export function VoicePlayer({ message, ...player }: VoicePlayerProps) {
  return (
    <AudioPlayer
      {...player}
      path={mediaStateOf(message) === "ready" ? mediaPathsOf(message)[0] : undefined}
      seconds={secondsOf(message.metaData.voiceDuration)}
      onPlay={() => inBackground("Starting a voice note's clock", startClock(message))}
    />
  );
}
