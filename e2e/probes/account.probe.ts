/*
 * Lets a test look at what a phone has stored: the record of one friend, or whatever is left after
 * something should have been erased. The search for leftovers goes through database tables,
 * settings, secrets and files, and gives a readable label for each find, so an empty list means
 * nothing was found.
 */
import { dbService } from "@/db";
import { readRows } from "@/db/engine/execute";
import { device, type FileEntry } from "@/device";

/** What this phone knows of a friend's name and picture. */
export async function friend(number: string) {
  // An unknown number doesn't throw: the name and key come back undefined and hasPicture is false.
  const { userAlias, imageUrl, publicKey } = (await dbService.getFriendByNumber(number)) ?? {};
  return { userAlias, hasPicture: Boolean(imageUrl), publicKey };
}

/** It only marks the folder. */
const isMarker = ({ name }: FileEntry) => name === "YARVO_GARBAGE.txt";

/**
 * Folders are listed along with their contents, at any depth; the caller drops them.
 */
async function filesUnder(folder: string): Promise<FileEntry[]> {
  const entries = await device.files.list(folder);
  const below = entries.filter((entry) => entry.isDirectory).map(({ path }) => filesUnder(path));
  return [...entries, ...(await Promise.all(below)).flat()];
}

/** Every place on this phone that still names one of the words. */
export async function tracesOf(words: string[]): Promise<string[]> {
  // Compares the value's JSON text, so a word also counts inside a longer one, and for settings
  // and secrets in the key as well. JSON.stringify gives undefined for undefined, hence the
  // optional call.
  const names = (value: unknown) => words.some((word) => JSON.stringify(value)?.includes(word));
  const tables = await readRows<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table'",
  );
  const found: string[] = [];
  for (const { name } of tables) {
    if (names(await readRows(`SELECT * FROM "${name}"`))) found.push(`table ${name}`);
  }
  const settings = Object.entries(device.settings.getMultipleSettings([]));
  const secrets = Object.entries(device.credentials.getMultipleInternetCredentials());
  // Files aren't searched for the words: each one left here is reported, except the marker.
  const files = await filesUnder(device.files.folders.documents);
  return [
    ...found,
    ...settings.filter(names).map(([key]) => `setting ${key}`),
    ...secrets.filter(names).map(([key]) => `secret ${key}`),
    ...files
      .filter((file) => !file.isDirectory && !isMarker(file))
      .map(({ path }) => `file ${path}`),
  ];
}
