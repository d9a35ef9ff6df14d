/*
 * Applies the named filter to a recorded voice in a worker, then encodes it; progress is passed
 * only to the filtering.
 */
import type { Samples } from "../../voices/effects";
import { encodeVoice } from "../../voices/encode";
import { SAMPLE_RATE, type VoiceFilterName } from "../../voices/names";
import { changeVoice } from "../../voices/voices";
import { serveJob } from "./jobs";

export interface VoiceRequest {
  sound: Samples;
  name: VoiceFilterName;
}

export interface VoiceAnswer {
  bytes: ArrayBuffer;
  seconds: number;
}

serveJob(async ({ sound, name }: VoiceRequest, onProgress): Promise<VoiceAnswer> => {
  const changed = changeVoice(sound, name, onProgress);
  // Counted from the changed sound, whose length may differ from the recording's.
  return { bytes: await encodeVoice(changed), seconds: changed.length / SAMPLE_RATE };
});
