/*
 * Turns a ringtone's file name into the address of its bundled sound, and throws if the folder
 * holds no such file.
 */
import type { RINGTONES } from "@/core/helpers/ringtones";

const FOLDER = "../assets/sounds/ringtones/";
/**
 * Vite needs the pattern written out here, so it has to change together with `FOLDER`, which
 * builds the keys for the lookup.
 */
const ADDRESSES = import.meta.glob<string>("../assets/sounds/ringtones/*", {
  eager: true,
  import: "default",
  query: "?no-inline",
});

export function ringtoneUrl({ file }: (typeof RINGTONES)[number]): string {
  const url = ADDRESSES[FOLDER + file];
  if (!url) throw new Error(`There is no ringtone ${file}`);
  return url;
}
