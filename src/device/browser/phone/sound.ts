import type { Files, Playback, Sound } from "../../types";

const SHORT_SOUND_VOLUME = 0.3;
/** The lowest rate that every browser decodes to; a length needs no more. */
const MEASURING_RATE = 8000;
/** No touch yet, or stopped before it began. */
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

/** Nothing but its name tells a headset from the phone's own speakers. */
function isHeadset({ kind, label }: MediaDeviceInfo): boolean {
  return kind === "audiooutput" && /head(set|phone)|bluetooth|usb/i.test(label);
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

export function createSound(files: Files): Sound {
  let sample: HTMLAudioElement | undefined;
  // A new element would fetch its file and set up a decoder for every message.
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
    // Decoded, because the header of a browser's own recording names no length.
    async getDuration(path) {
      const bytes = await (await files.read(path)).arrayBuffer();
      return (await new OfflineAudioContext(1, 1, MEASURING_RATE).decodeAudioData(bytes)).duration;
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
