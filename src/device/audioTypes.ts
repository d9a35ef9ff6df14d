import type { VoiceFilterName } from "./voices/names";

export interface Recording {
  elapsedMs(): number;
  /** The microphone is off when this returns. Calling it again gives the same sound. */
  stop(): Promise<Blob>;
}

export interface Recorder {
  /**
   * Opens the microphone and keeps the screen awake, or rejects with a `MicrophoneError`. `onLost`
   * tells that the microphone was taken away; `stop` still has what was recorded.
   */
  start(onLost: () => void): Promise<Recording>;
}

export interface TrackEvents {
  /** Seconds. The duration is 0 while the file names none. */
  onPosition(position: number, duration: number): void;
  /** The system has paused the track, as a headset's button does. */
  onPause(): void;
  onEnd(): void;
  onFailure(): void;
}

/** A sound file that is being listened to. */
export interface Track {
  play(): void;
  pause(): void;
  seek(seconds: number): void;
  /** No event follows. */
  release(): void;
}

export interface Audio {
  open(url: string, events: TrackEvents): Track;
  /** The whole recording in another voice, made in a worker. May be an `UnreadableMediaError`. */
  voiceFilter(path: string, name: VoiceFilterName, signal: AbortSignal): Promise<ChangedVoice>;
  /** These two take an MP3, and reject all else with an `UnreadableMediaError`. */
  describe(path: string, signal?: AbortSignal): Promise<AudioFacts>;
  /** Into an MP4, since no browser encodes MP3. */
  compress(from: string, to: string, bitrate: number, signal?: AbortSignal): Promise<void>;
  /** A WAV, OGG, FLAC or WebM as it sounds. Rejects all else with an `UnreadableMediaError`. */
  copyWithoutTags(from: string, to: string, signal?: AbortSignal): Promise<void>;
}

export interface AudioFacts {
  bitrate: number;
  sampleRate: number;
  channels: number;
  /** Seconds. */
  duration: number;
}

export interface ChangedVoice {
  file: Blob;
  seconds: number;
}
