/**
 * What is assured holds at the next start, also where the settings can't be stored: the site may have used up its room, or
 * other apps have filled the disk. The database has room of its own, so it keeps the value until the settings take it again.
 */
import { device } from "@/device";
import { ExpectedError } from "@/wire/expected";

type Settings = Readonly<Record<string, string>>;

interface SpareStore {
  /** Hands over what it keeps, all in one turn, unless the settings have been stored since. */
  read(take: (key: string, value: string) => void): Promise<void>;
  /** In place of all that it has kept. */
  write(settings: Settings): Promise<void>;
}

/** There once the database is open. */
let spare: SpareStore | undefined;
/** The keys of what lies there, or is about to. Of what was removed, the value is empty. */
const kept = new Set<string>();

let writing: Promise<void> | undefined;

/** What was changed together is stored together, as in the settings. */
function writeKept(store: SpareStore): Promise<void> {
  writing ??= Promise.resolve().then(() => {
    writing = undefined;
    return store.write(
      Object.fromEntries([...kept].map((key) => [key, device.settings.getSetting(key)])),
    );
  });
  return writing;
}

async function keep(key: string): Promise<void> {
  if (!spare) throw new ExpectedError("The database isn't open yet");
  kept.add(key);
  await writeKept(spare);
}

async function letGo(keys: readonly string[]): Promise<void> {
  const held = keys.filter((key) => kept.delete(key));
  if (spare && held.length > 0) await writeKept(spare);
}

/** In force at once. Resolves when it would survive a kill, and rejects if nothing could store it. */
export async function assure(key: string, value: string): Promise<void> {
  const { settings } = device;
  try {
    await settings.setSettingAsync(key, value);
  } catch {
    // The settings' own reserve comes last: nothing else can store what an erasure removes from them.
    await keep(key).catch(() => settings.assureSetting(key, value));
  }
}

/** The same for a value that goes. On a full disk, the reserve takes along whatever else an erasure has removed. */
export async function removeAssured(key: string): Promise<void> {
  try {
    await device.settings.assureSetting(key, undefined);
  } catch {
    return keep(key);
  }
  await letGo([key]);
}

/** Removes settings for good, wherever they lie. */
export function eraseSettings(keys: readonly string[]): void {
  device.settings.removeSettings(keys);
  letGo(keys).catch(() => {});
}

async function recall(store: SpareStore): Promise<void> {
  await store.read((key, value) => {
    kept.add(key);
    if (value) device.settings.setSetting(key, value);
    else device.settings.removeSetting(key);
  });
  spare = store;
}

let recalling: Promise<void> | undefined;

/**
 * To be awaited at a start, before anything goes by these settings. The app opens the database anew whenever somebody comes
 * back to it, also amid a start: read twice, what the settings have yet to store would seem outdated.
 */
export function recallAssured(store: SpareStore): Promise<void> {
  recalling ??= recall(store).catch((error: unknown) => {
    recalling = undefined;
    throw error;
  });
  return recalling;
}
