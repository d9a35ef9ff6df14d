import { UnreadableMediaError } from "../../errors";
import type { Files, Playback, Sound } from "../../types";
import { outputType } from "../calls/routes";

const SHORT_SOUND_VOLUME = 0.3;
/** The lowest rate that every browser decodes to; a length needs no more. */
const MEASURING_RATE = 8000;
const HEADER_DEADLINE_MS = 5000;
/** The page hasn't been touched yet, or the sound was stopped before it began. */
const HELD_BACK = ["NotAllowedError", "AbortError"];

async function start(audio: HTMLAudioElement): Promise<boolean> {
  try {
    await audio.play();
    return true;
  } catch (error) {
    if (error instanceof DOMException && HELD_BACK.includes(error.name)) return false;
    throw error;
  }
}

/** What hangs on USB mostly is one as well, whatever its name. */
function isHeadset({ kind, label }: MediaDeviceInfo): boolean {
  return kind === "audiooutput" && (outputType(label) !== "Speaker" || /usb/i.test(label));
}

function startPlayback(url: string, volume: number): Playback {
  const audio = Object.assign(new Audio(url), { volume });
  const finished = new Promise<boolean>((resolve) => {
    audio.onpause = () => resolve(audio.ended);
    audio.onerror = () => resolve(false);
    audio.play().catch(() => resolve(false));
  });
  return {
    finished,
    stop: () => audio.pause(),
    setVolume(level) {
      audio.volume = level;
    },
  };
}

/** What the file's header says, if it says anything: a browser's own recording may not. */
async function namedLength(file: Blob): Promise<number | undefined> {
  const source = URL.createObjectURL(file);
  const audio = Object.assign(new Audio(), { preload: "metadata" });
  let deadline: ReturnType<typeof setTimeout> | undefined;
  try {
    await new Promise((resolve) => {
      deadline = setTimeout(resolve, HEADER_DEADLINE_MS);
      audio.onloadedmetadata = audio.onerror = resolve;
      audio.src = source;
    });
    return Number.isFinite(audio.duration) ? audio.duration : undefined;
  } finally {
    clearTimeout(deadline);
    audio.removeAttribute("src");
    URL.revokeObjectURL(source);
  }
}

async function decodedLength(file: Blob): Promise<number> {
  const context = new OfflineAudioContext(1, 1, MEASURING_RATE);
  const decoded = await context.decodeAudioData(await file.arrayBuffer()).catch((cause) => {
    throw new UnreadableMediaError("Failed to load the audio file.", { cause });
  });
  return decoded.duration;
}

export function createSound(files: Files): Sound {
  let sample: HTMLAudioElement | undefined;
  // Elements are kept: a new one would fetch its file and set up a decoder for every message.
  const shortSounds = new Map<string, HTMLAudioElement>();
  return {
    start: startPlayback,
    play(url, volume = SHORT_SOUND_VOLUME) {
      const kept = shortSounds.get(url);
      const audio = kept?.ended ? kept : new Audio(url);
      shortSounds.set(url, audio);
      return start(Object.assign(audio, { volume }));
    },
    playSample(url) {
      sample?.pause();
      sample = new Audio(url);
      return start(sample);
    },
    stopSample: () => sample?.pause(),
    async getDuration(sound) {
      const file = typeof sound === "string" ? await files.read(sound) : sound;
      // An hour of music takes over a gigabyte to decode.
      return (await namedLength(file)) ?? decodedLength(file);
    },
    async getConnectedAudioDevice() {
      const devices = await navigator.mediaDevices.enumerateDevices();
      return devices.find(isHeadset)?.label ?? "None";
    },
    onAudioDeviceChanged(listener) {
      navigator.mediaDevices.addEventListener("devicechange", listener);
      return () => navigator.mediaDevices.removeEventListener("devicechange", listener);
    },
  };
}
