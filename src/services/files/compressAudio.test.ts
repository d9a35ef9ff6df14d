/*
 * Writes a song of the given size to an in-memory device, which describes it with the row's facts,
 * and checks whether `compressAudioSmart` makes a new file or hands back the old path.
 */
import { expect, test } from "vitest";
import { MEGABYTE } from "@/core/helpers/files";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { compressAudioSmart } from "./compressAudio";

// Each refused row but the unreadable one misses a single threshold. 128,000 lies on the limit
// itself, which still counts as lean enough.
test.each([
  ["a rich one", 5, { bitrate: 320_000, duration: 120 }, true],
  ["a tiny one", 0.04, { bitrate: 320_000, duration: 120 }, false],
  ["a lean one", 5, { bitrate: 128_000, duration: 120 }, false],
  ["a short one", 5, { bitrate: 320_000, duration: 1.5 }, false],
  ["an unreadable one", 5, undefined, false],
])("an MP3 is re-encoded only where that pays: %s", async (_, megabytes, facts, isReencoded) => {
  const phone = createMemoryDevice();
  installDevice(phone);
  if (facts) phone.answers.sound = { sampleRate: 44_100, channels: 2, ...facts };
  const path = `${phone.files.folders.cache}/song.mp3`;
  await phone.files.write(path, new Uint8Array(Math.round(megabytes * MEGABYTE)));

  const result = await compressAudioSmart(path);
  expect(result?.uri).toMatch(isReencoded ? /\.m4a$/ : path);
  expect(await phone.files.exists(result?.uri ?? "")).toBe(true);
});
