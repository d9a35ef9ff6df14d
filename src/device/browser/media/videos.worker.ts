import {
  BlobSource,
  Conversion,
  type ConversionVideoOptions,
  EncodedPacketSink,
  Input,
  MATROSKA,
  MP4,
  MPEG_TS,
  Mp4OutputFormat,
  Output,
  QTFF,
  Quality,
  StreamTarget,
  type StreamTargetChunk,
  WEBM,
} from "mediabunny";
import type { CompressionPlan, PixelSize, VideoFacts } from "../../types";
import { serveJob } from "./jobs";

export type VideoRequest =
  | { job: "describe"; file: Blob }
  /** Without a plan or the side of a square, picture and sound are copied. */
  | { job: "rewrite"; file: Blob; plan?: CompressionPlan; square?: number };

// No playlists: they would make the phone call whatever host they name.
const FORMATS = [MP4, QTFF, WEBM, MATROSKA, MPEG_TS];

/** A file that was cut off lacks the last packet, by which its length is known, and plays as far as it goes. */
async function endOfRest(packets: EncodedPacketSink): Promise<number> {
  let end = 0;
  for await (const { timestamp, duration } of packets.packets()) {
    end = Math.max(end, timestamp + duration);
  }
  return end;
}

/** Throws unless its picture and its sound can both be carried over into an MP4. */
async function describe(input: Input, size: number): Promise<VideoFacts> {
  const video = await input.getPrimaryVideoTrack();
  if (!video) throw new Error("The file has no picture.");
  const known = new Mp4OutputFormat().getSupportedCodecs();
  for (const track of [video, await input.getPrimaryAudioTrack()]) {
    const codec = await track?.getCodec();
    if (track && !(codec && known.includes(codec))) throw new Error("A codec is unknown.");
  }
  const packets = new EncodedPacketSink(video);
  if (!(await packets.getFirstPacket())) throw new Error("Nothing is left of the picture.");
  const end = (await input.computeDuration()) || (await endOfRest(packets));
  const seconds = end - Math.max(0, await input.getFirstTimestamp());
  return {
    width: await video.getDisplayWidth(),
    height: await video.getDisplayHeight(),
    duration: Math.round(seconds * 1000),
    size,
    ...((await video.getCodec()) === "hevc" && { isHevc: true }),
  };
}

/** H.264, which every phone plays, and which wants even sides. */
function encoding({ width, height }: PixelSize, plan: CompressionPlan): ConversionVideoOptions {
  const scale = Math.min(1, plan.maxSize / Math.max(width, height));
  const side = (pixels: number) => 2 * Math.max(1, Math.floor(Math.round(pixels * scale) / 2));
  return {
    codec: "avc",
    width: side(width),
    height: side(height),
    fit: "fill",
    quality: new Quality({ bitrate: plan.bitrate }),
  };
}

const SQUARE_BITRATE = 1_500_000;

function squareEncoding(side: number): ConversionVideoOptions {
  const quality = new Quality({ bitrate: SQUARE_BITRATE });
  return { codec: "avc", width: side, height: side, fit: "cover", quality };
}

function encodingFor(request: VideoRequest & { job: "rewrite" }, size: PixelSize) {
  if (request.square) return squareEncoding(request.square);
  return request.plan && encoding(size, request.plan);
}

/** A blob, which the browser may move to disk. The muxer goes back once, to fill in a length. */
function createSink() {
  let file = new Blob();
  const stream = new WritableStream<StreamTargetChunk>({
    write({ data, position }) {
      file = new Blob([file.slice(0, position), data, file.slice(position + data.length)]);
    },
  });
  return { target: new StreamTarget(stream, { chunked: true }), result: () => file };
}

serveJob(async (request: VideoRequest, onProgress): Promise<VideoFacts | Blob> => {
  const input = new Input({ source: new BlobSource(request.file), formats: FORMATS });
  const facts = await describe(input, request.file.size);
  if (request.job === "describe") return facts;

  const sink = createSink();
  const conversion = await Conversion.init({
    input,
    output: new Output({ format: new Mp4OutputFormat({ fastStart: false }), target: sink.target }),
    tracks: "primary",
    video: encodingFor(request, facts),
    // Without this, the tags would be copied, and the place is one of them.
    tags: {},
    showWarnings: false,
  });
  // Without a decoder for the picture, the conversion would "succeed" as sound alone.
  const [lost] = conversion.discardedTracks;
  if (lost) throw new Error(`The ${lost.track.type} would be lost: ${lost.reason}`);
  let percent = -1;
  conversion.onProgress = (share) => {
    if (Math.floor(share * 100) === percent) return;
    percent = Math.floor(share * 100);
    onProgress(share);
  };
  await conversion.execute();
  return sink.result();
});
