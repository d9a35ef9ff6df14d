import { DATABASE_FILE } from "@/db/engine/files";
import { device } from "@/device";
import { minutesAndSeconds } from "../texts/formats";

/** Bytes. */
export async function getDBSize(): Promise<number> {
  return (await device.database.size(DATABASE_FILE)) ?? 0;
}

/** The length as "mm:ss". Rejects with an `UnreadableMediaError` when the file is no sound. */
export async function getAudioDurationInSeconds(sound: string | Blob): Promise<string> {
  return minutesAndSeconds(await device.sound.getDuration(sound));
}
