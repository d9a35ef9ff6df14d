import { MicrophoneError } from "../../errors";
import type { Recorder, Recording } from "../../types";
import { keepAwake } from "../phone/keepAwake";

/** AAC plays on every phone. A browser that writes no MP4 chooses its own format. */
const FORMATS = ["audio/mp4;codecs=mp4a.40.2", "audio/mp4"];
const BITRATE = 64_000;

function switchOff(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

function record(stream: MediaStream, onLost: () => void): Recording {
  const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format)) ?? "";
  const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: BITRATE });
  const pieces: Blob[] = [];
  recorder.ondataavailable = ({ data }) => pieces.push(data);
  // In one piece: a file that is written in slices names no duration.
  recorder.start();
  const began = performance.now();
  const letSleep = keepAwake();
  let ended: number | undefined;

  function end(): void {
    ended = performance.now();
    recorder.stop();
    switchOff(stream);
    letSleep();
  }

  const sound = new Promise<Blob>((resolve) => {
    recorder.onstop = () => {
      resolve(new Blob(pieces));
      if (ended !== undefined) return;
      end();
      onLost();
    };
  });

  return {
    elapsedMs: () => (ended ?? performance.now()) - began,
    stop() {
      if (ended === undefined) end();
      return sound;
    },
  };
}

export const recorder: Recorder = {
  async start(onLost) {
    let stream: MediaStream | undefined;
    try {
      stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } });
      return record(stream, onLost);
    } catch (error) {
      if (stream) switchOff(stream);
      const isRefused = error instanceof DOMException && error.name === "NotAllowedError";
      throw new MicrophoneError(isRefused ? "refused" : "unavailable");
    }
  },
};
