/*
 * Plays a phone's microphone and sound tools for tests. `answers` decides what fails and what
 * comes back, and is read at each call, so a test may change it in between. Starting and stopping
 * a recording and using a track are noted in `acts`, in the order they happen, while the file
 * operations work on the given `files`.
 */
import { MicrophoneError, UnreadableMediaError } from "../errors";
import type { AudioFacts, Device, Files } from "../types";

export interface AudioAnswers {
  microphone?: MicrophoneError["reason"];
  /** How long every recording has run. */
  recordedMs?: number;
  voiceFilterFails?: boolean;
  /** Of every MP3; without it none can be read. */
  sound?: AudioFacts;
}

/** A recording is the text "voice", and a filter puts its name in front. */
export function createMemoryAudio(
  files: Files,
  answers: AudioAnswers,
  acts: [operation: string, ...args: unknown[]][],
): Pick<Device, "recorder" | "audio"> {
  return {
    recorder: {
      async start() {
        if (answers.microphone) throw new MicrophoneError(answers.microphone);
        acts.push(["microphone", "on"]);
        return {
          // Doesn't grow while the recording runs: it is whatever the answers say at that moment.
          elapsedMs: () => answers.recordedMs ?? 0,
          async stop() {
            acts.push(["microphone", "off"]);
            return new Blob(["voice"]);
          },
        };
      },
    },
    audio: {
      open(url) {
        // Makes a method that only notes its name: `play` on "a.mp3" adds ["track", "a.mp3",
        // "play"].
        const act = (what: string) => () => void acts.push(["track", url, what]);
        return {
          play: act("play"),
          pause: act("pause"),
          seek: act("seek"),
          release: act("release"),
        };
      },
      async voiceFilter(path, name) {
        if (answers.voiceFilterFails) throw new UnreadableMediaError(name);
        // With the filter "robot", a file "voice" becomes "robot: voice", and 1500 recorded
        // milliseconds become 1.5 seconds.
        const file = new Blob([`${name}: `, await files.readText(path)]);
        return { file, seconds: (answers.recordedMs ?? 0) / 1000 };
      },
      async describe() {
        if (!answers.sound) throw new UnreadableMediaError("describe");
        return answers.sound;
      },
      compress: (from, to) => files.copy(from, to),
      async copyWithoutTags(from, to) {
        // Takes out the first "tags:" only, and leaves the source as it was.
        await files.write(to, (await files.readText(from)).replace("tags:", ""));
      },
    },
  };
}
