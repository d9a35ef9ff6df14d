import { globalState } from "@/core/globalState";
import { device } from "@/device";
import { utf8ToBytes } from "@/wire/bytes";

const MARKER_NAME = "YARVO_GARBAGE.txt";
const MARKER_LENGTH = 5_000_000;
const MARKER_ALPHABET = utf8ToBytes(
  "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789",
);
/** The most that `getRandomValues` fills in one call. */
const RANDOM_BLOCK = 65_536;

export function createDrirectory(): Promise<void> {
  return device.files.mkdir(globalState.directoryUrl);
}

export function checkWallpaperFolderExist(): Promise<void> {
  return device.files.mkdir(globalState.wallpaperDirectory);
}

function randomLetters(length: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(length);
  for (let start = 0; start < length; start += RANDOM_BLOCK) {
    crypto.getRandomValues(bytes.subarray(start, start + RANDOM_BLOCK));
  }
  return bytes.map((byte) => MARKER_ALPHABET[byte % MARKER_ALPHABET.length] ?? 0);
}

/** Makes sure of the media folder and the marker file in it, which is written only once. */
export async function checkDirectory(): Promise<void> {
  const marker = `${globalState.directoryUrl}/${MARKER_NAME}`;
  if (await device.files.exists(marker)) return;
  await device.files.write(marker, randomLetters(MARKER_LENGTH));
}
