import {
  BlobSource,
  BufferTarget,
  Conversion,
  FLAC,
  FlacOutputFormat,
  Input,
  type InputFormat,
  MATROSKA,
  MkvOutputFormat,
  MP3,
  Mp4OutputFormat,
  OGG,
  OggOutputFormat,
  Output,
  type OutputFormat,
  Quality,
  WAVE,
  WavOutputFormat,
  WEBM,
  WebMOutputFormat,
} from "mediabunny";
import type { AudioFacts } from "../../types";
import { serveJob } from "./jobs";

export type SoundRequest =
  { job: "describe" | "copy"; file: Blob } | { job: "compress"; file: Blob; bitrate: number };

/** A copy is of the same kind, since who can play the one can play the other. */
const COPIED = new Map<InputFormat, () => OutputFormat>([
  [WAVE, () => new WavOutputFormat()],
  [OGG, () => new OggOutputFormat()],
  [FLAC, () => new FlacOutputFormat()],
  [WEBM, () => new WebMOutputFormat()],
  [MATROSKA, () => new MkvOutputFormat()],
]);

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

serveJob(async (request: SoundRequest, onProgress): Promise<AudioFacts | ArrayBuffer> => {
  const formats = request.job === "copy" ? [...COPIED.keys()] : [MP3];
  const input = new Input({ source: new BlobSource(request.file), formats });
  if (request.job === "describe") return describe(input);

  const target = new BufferTarget();
  const format = COPIED.get(await input.getFormat())?.() ?? new Mp4OutputFormat();
  const conversion = await Conversion.init({
    input,
    output: new Output({ format, target }),
    tracks: "primary",
    video: { discard: true },
    // Opus begins a little ahead of its start, and would be encoded anew for that.
    copy: { shiftTolerance: Number.POSITIVE_INFINITY },
    audio: request.job === "compress" ? { quality: new Quality({ bitrate: request.bitrate }) } : {},
    // Without this, the tags would be copied, and with them who has recorded it.
    tags: {},
    showWarnings: false,
  });
  conversion.onProgress = onProgress;
  await conversion.execute();
  if (!target.buffer) throw new Error("Nothing was written.");
  return target.buffer;
});
