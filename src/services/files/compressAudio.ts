import { logFailure } from "@/core/debugLog";
import { MEGABYTE } from "@/core/helpers/files";
import { uuidv4 } from "@/core/helpers/random";
import { type AudioFacts, device } from "@/device";
import { withoutScheme } from "./mediaFolder";

const BITRATE = 128_000;
const LEAST_MB = 0.05;
const LEAST_SECONDS = 2;
const UNREADABLE = { bitrate: 0, sampleRate: 0, channels: 0, duration: 0, sizeMB: 0 };

const rounded = (value: number, digits: number) => Number(value.toFixed(digits));
const megabytesOf = async (path: string) => (await device.files.read(path)).size / MEGABYTE;

/** Of an MP3; all zero for one that can't be read. */
export async function getAudioMeta(
  uri: string,
  signal?: AbortSignal,
): Promise<AudioFacts & { sizeMB: number }> {
  const path = withoutScheme(uri);
  try {
    return {
      ...(await device.audio.describe(path, signal)),
      sizeMB: rounded(await megabytesOf(path), 2),
    };
  } catch (error) {
    signal?.throwIfAborted();
    logFailure("Describing a sound", error);
    return UNREADABLE;
  }
}

/**
 * Makes a rich MP3 smaller. A new `uri` lies in the cache, and is the caller's to remove. Undefined
 * when that fails: the file can still be sent as it is.
 */
export async function compressAudioSmart(uri: string, signal?: AbortSignal) {
  const began = performance.now();
  const { bitrate, duration, sizeMB } = await getAudioMeta(uri, signal);
  const originalSize = sizeMB.toFixed(3);
  if (sizeMB < LEAST_MB || bitrate <= BITRATE || duration < LEAST_SECONDS) {
    return {
      uri,
      metaCompression: { compressionTime: 0, originalSize, compressedSize: originalSize },
    };
  }
  const smaller = `${device.files.folders.cache}/${uuidv4()}.m4a`;
  try {
    await device.audio.compress(withoutScheme(uri), smaller, BITRATE, signal);
    signal?.throwIfAborted();
    const compressedSize = (await megabytesOf(smaller)).toFixed(3);
    const compressionTime = rounded((performance.now() - began) / 1000, 3);
    return { uri: smaller, metaCompression: { compressionTime, originalSize, compressedSize } };
  } catch (error) {
    await Promise.allSettled([device.files.remove(smaller)]);
    signal?.throwIfAborted();
    logFailure("Compressing a sound", error);
    return undefined;
  }
}
