/*
 * Plays sound through an audio element of the page and hands all other work to workers. Those
 * calls read the file by its path, start a fresh worker and let `runJob` pass the answer on and
 * end the worker. Voice filtering decodes on the page first and sends bare samples, while
 * compressing and copying write the worker's bytes to the target path.
 */
import { UnreadableMediaError } from "../../errors";
import type { Audio, AudioFacts, Files, Track, TrackEvents } from "../../types";
import { SAMPLE_RATE } from "../../voices/names";
import { runJob } from "./jobs";
import type { SoundRequest } from "./sounds.worker";
import type { VoiceAnswer, VoiceRequest } from "./voices.worker";

const startWorker = () =>
  new Worker(new URL("./voices.worker.ts", import.meta.url), { type: "module" });
const startConverter = () =>
  new Worker(new URL("./sounds.worker.ts", import.meta.url), { type: "module" });

function open(url: string, events: TrackEvents): Track {
  const element = Object.assign(document.createElement("audio"), { src: url });
  // One signal carries every listener, so that `release` can silence all of them in a single step.
  const released = new AbortController();
  const on = (type: keyof HTMLMediaElementEventMap, listener: () => void) =>
    element.addEventListener(type, listener, { signal: released.signal });

  on("timeupdate", () => {
    // The duration is NaN until the browser knows it and can be infinite for a stream; both are
    // passed on as 0.
    const { currentTime, duration } = element;
    events.onPosition(currentTime, Number.isFinite(duration) ? duration : 0);
  });
  // A browser also raises "pause" when a track reaches its end, which `onEnd` reports, and the
  // event may arrive after playing has resumed.
  on("pause", () => element.paused && !element.ended && events.onPause());
  on("ended", events.onEnd);
  on("error", events.onFailure);

  return {
    play() {
      // Pausing or releasing before playback has begun rejects this promise with an AbortError,
      // which is no failure.
      element.play().catch((error: unknown) => {
        const wasPausedFirst = error instanceof DOMException && error.name === "AbortError";
        if (!wasPausedFirst && !released.signal.aborted) events.onFailure();
      });
    },
    pause: () => element.pause(),
    seek(seconds) {
      element.currentTime = seconds;
    },
    release() {
      // Silenced first, since taking the source away may itself raise events. `load` then makes
      // the element let go of the file.
      released.abort();
      element.removeAttribute("src");
      element.load();
    },
  };
}

/** Only a page can decode. A recording has the voice on its first channel. */
async function decode(file: Blob): Promise<VoiceRequest["sound"]> {
  // Nothing is rendered, so a length of one sample will do. The rate matters: `decodeAudioData`
  // resamples to it.
  const context = new OfflineAudioContext(1, 1, SAMPLE_RATE);
  const decoded = await context.decodeAudioData(await file.arrayBuffer()).catch((cause) => {
    throw new UnreadableMediaError("The recording can't be decoded.", { cause });
  });
  return decoded.getChannelData(0);
}

export function createAudio(files: Files): Audio {
  async function convert(request: SoundRequest, to: string, signal?: AbortSignal): Promise<void> {
    // Runs as the job's `use`: a failed job writes nothing, and an abort after the answer no
    // longer stops the write.
    const store = (bytes: ArrayBuffer) => files.write(to, new Blob([bytes]));
    await runJob(startConverter(), request, store, { signal });
  }

  return {
    open,
    async voiceFilter(path, name, signal) {
      const request: VoiceRequest = { sound: await decode(await files.read(path)), name };
      const use = ({ bytes, seconds }: VoiceAnswer) => ({ file: new Blob([bytes]), seconds });
      return runJob(startWorker(), request, use, { signal });
    },
    async describe(path, signal) {
      const request: SoundRequest = { job: "describe", file: await files.read(path) };
      return runJob(startConverter(), request, (facts: AudioFacts) => facts, { signal });
    },
    async compress(from, to, bitrate, signal) {
      await convert({ job: "compress", file: await files.read(from), bitrate }, to, signal);
    },
    async copyWithoutTags(from, to, signal) {
      await convert({ job: "copy", file: await files.read(from) }, to, signal);
    },
  };
}
