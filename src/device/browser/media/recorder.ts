import { MicrophoneError } from "../../errors";
import type { Recorder } from "../../types";
import { recordStream, switchOff } from "./recording";

/** AAC plays on every phone. Firefox writes no MP4, and of its own formats iPhones know WebM longest. */
const FORMATS = ["audio/mp4;codecs=mp4a.40.2", "audio/mp4", "audio/webm;codecs=opus"];
const BITRATE = 64_000;

export const recorder: Recorder = {
  async start(onLost) {
    let stream: MediaStream | undefined;
    try {
      const opened = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } });
      stream = opened;
      const wish = { formats: FORMATS, audioBitsPerSecond: BITRATE };
      return recordStream(opened, wish, { onEnd: () => switchOff(opened), onLost });
    } catch (error) {
      if (stream) switchOff(stream);
      const isRefused = error instanceof DOMException && error.name === "NotAllowedError";
      throw new MicrophoneError(isRefused ? "refused" : "unavailable");
    }
  },
};
