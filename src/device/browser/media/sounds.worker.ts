import {
  BlobSource,
  BufferTarget,
  Conversion,
  Input,
  MP3,
  Mp4OutputFormat,
  Output,
  Quality,
} from "mediabunny";
import type { AudioFacts } from "../../types";
import { serveJob } from "./jobs";

export interface SoundRequest {
  file: Blob;
  /** Without it the sound is only described. */
  bitrate?: number;
}

async function describe(input: Input): Promise<AudioFacts> {
  const track = await input.getPrimaryAudioTrack();
  if (!track) throw new Error("No media information");
  return {
    // The padding of its frames makes 128 kbit/s a little more or less.
    bitrate: 1000 * Math.round((await track.computePacketStats()).averageBitrate / 1000),
    sampleRate: await track.getSampleRate(),
    channels: await track.getNumberOfChannels(),
    duration: await input.computeDuration(),
  };
}

serveJob(async ({ file, bitrate }: SoundRequest, onProgress): Promise<AudioFacts | ArrayBuffer> => {
  const input = new Input({ source: new BlobSource(file), formats: [MP3] });
  if (!bitrate) return describe(input);

  const target = new BufferTarget();
  const conversion = await Conversion.init({
    input,
    output: new Output({ format: new Mp4OutputFormat(), target }),
    audio: { quality: new Quality({ bitrate }) },
    tags: {},
    showWarnings: false,
  });
  conversion.onProgress = onProgress;
  await conversion.execute();
  if (!target.buffer) throw new Error("Nothing was written.");
  return target.buffer;
});
