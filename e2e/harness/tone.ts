/*
 * Computes a sine wave and packs it into memory as mono 16-bit sound behind a hand-written header;
 * the same bytes can go straight to a file.
 */
import { writeFileSync } from "node:fs";

const SAMPLE_RATE = 48_000;
/**
 * The wave's peak. Above 32,767 a sample no longer fits 16 bits, and `writeInt16LE` throws.
 */
const LOUDNESS = 12_000;
const HEADER_BYTES = 44;

/** One pitch as a WAV file. */
export function toneOf(pitch: number, seconds = 1): Buffer {
  const samples = seconds * SAMPLE_RATE;
  const size = 2 * samples;
  const file = Buffer.alloc(HEADER_BYTES + size);
  file.write("RIFF", 0);
  // Counts what follows this field, so without the first 8 bytes: one second gives 36 + 96,000 =
  // 96,036.
  file.writeUInt32LE(HEADER_BYTES - 8 + size, 4);
  file.write("WAVEfmt ", 8);
  // 16 bytes about the format: PCM, one channel, and how the samples are laid out.
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(SAMPLE_RATE, 24);
  file.writeUInt32LE(2 * SAMPLE_RATE, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write("data", 36);
  file.writeUInt32LE(size, 40);
  for (let at = 0; at < samples; at++) {
    const sample = LOUDNESS * Math.sin((2 * Math.PI * pitch * at) / SAMPLE_RATE);
    file.writeInt16LE(Math.round(sample), HEADER_BYTES + 2 * at);
  }
  return file;
}

export const writeTone = (path: string, pitch: number) => writeFileSync(path, toneOf(pitch));
