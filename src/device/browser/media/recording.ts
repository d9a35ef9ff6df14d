import type { Recording } from "../../types";
import { keepAwake } from "../phone/keepAwake";

interface Wish extends MediaRecorderOptions {
  /** The first that the browser can write. It chooses by itself if there is none. */
  formats: readonly string[];
}

interface RecordingEvents {
  /** Called once, however the recording ends. */
  onEnd?(): void;
  /** The recording has ended by itself, since its tracks have. */
  onLost?(): void;
}

export function recordStream(
  stream: MediaStream,
  { formats, ...options }: Wish,
  { onEnd, onLost }: RecordingEvents,
): Recording {
  const mimeType = formats.find((format) => MediaRecorder.isTypeSupported(format)) ?? "";
  const recorder = new MediaRecorder(stream, { mimeType, ...options });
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
    letSleep();
    onEnd?.();
  }

  const file = new Promise<Blob>((resolve) => {
    recorder.onstop = () => {
      resolve(new Blob(pieces, { type: recorder.mimeType }));
      if (ended !== undefined) return;
      end();
      onLost?.();
    };
  });

  return {
    elapsedMs: () => (ended ?? performance.now()) - began,
    stop() {
      if (ended === undefined) end();
      return file;
    },
  };
}

export function switchOff(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
