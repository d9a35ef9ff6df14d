/*
 * Turns mono samples into the bytes of an audio file, held in memory. The codec is settled first,
 * because the source and the container both hang on it; then the sound goes in second by second,
 * and the buffer is read once the output is finalized.
 */
import {
  AudioSample,
  AudioSampleSource,
  BufferTarget,
  getFirstEncodableAudioCodec,
  Mp4OutputFormat,
  Output,
  Quality,
  WavOutputFormat,
} from "mediabunny";
import type { Samples } from "./effects";
import { SAMPLE_RATE } from "./names";

const MONO = { numberOfChannels: 1, sampleRate: SAMPLE_RATE };
const BITRATE = 64_000;

/** An MP4, or a WAV where the browser has no encoder: players go by a file's bytes. */
export async function encodeVoice(sound: Samples): Promise<ArrayBuffer> {
  const quality = new Quality({ bitrate: BITRATE });
  const codec = await getFirstEncodableAudioCodec(["aac", "opus"], { ...MONO, quality });
  const source = new AudioSampleSource(codec ? { codec, quality } : { codec: "pcm-s16" });
  const target = new BufferTarget();
  const format = codec ? new Mp4OutputFormat() : new WavOutputFormat();
  const output = new Output({ format, target });
  output.addAudioTrack(source);
  await output.start();
  // The counter places both slice and timestamp: 91,200 samples go in as 48,000 and 43,200, as
  // `slice` stops at the end.
  for (let second = 0; second * SAMPLE_RATE < sound.length; second++) {
    const data = sound.slice(second * SAMPLE_RATE, (second + 1) * SAMPLE_RATE);
    const sample = new AudioSample({ ...MONO, data, format: "f32", timestamp: second });
    await source.add(sample);
    sample.close();
  }
  await output.finalize();
  if (!target.buffer) throw new Error("Nothing was written.");
  return target.buffer;
}
