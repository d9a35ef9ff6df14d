import { DATABASE_FILE } from "@/db/engine/files";
import { device } from "@/device";
import { twoDigits } from "../texts/formats";

/** Bytes. */
export async function getDBSize(): Promise<number> {
  return (await device.database.size(DATABASE_FILE)) ?? 0;
}

/** As "mm:ss". */
export async function getAudioDurationInSeconds(path: string): Promise<string> {
  try {
    const seconds = await device.sound.getDuration(path);
    return `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;
  } catch (cause) {
    throw new Error("Failed to load the audio file.", { cause });
  }
}
