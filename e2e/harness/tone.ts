import { writeFileSync } from "node:fs";

const SAMPLE_RATE = 48_000;
const LOUDNESS = 12_000;
const HEADER_BYTES = 44;

/** Writes a second of one pitch as a WAV file. */
export function writeTone(path: string, pitch: number): void {
  const size = 2 * SAMPLE_RATE;
  const file = Buffer.alloc(HEADER_BYTES + size);
  file.write("RIFF", 0);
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
  for (let at = 0; at < SAMPLE_RATE; at++) {
    const sample = LOUDNESS * Math.sin((2 * Math.PI * pitch * at) / SAMPLE_RATE);
    file.writeInt16LE(Math.round(sample), HEADER_BYTES + 2 * at);
  }
  writeFileSync(path, file);
}
