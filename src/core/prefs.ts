import { device } from "@/device";
import { corePorts } from "./corePorts";
import type { ThemeName } from "./theme/themeName";

/** Stored as text whatever it is, so that a value reads the same before and after a restart. */
type SettingValue = string | number | boolean;

function getColorScheme(): ThemeName {
  const { settings, info } = device;
  const stored = settings.getSetting("colorScheme");
  if (stored === "dark" || stored === "light") return stored;
  // An installation from before the theme was remembered has only ever been dark.
  const scheme = settings.getSetting("first_install") ? "dark" : info.getSystemColorScheme();
  settings.setSetting("colorScheme", scheme);
  return scheme;
}

/** Leaves nothing of any account on the device. Restarting is up to the caller. */
async function deleteEverythingAndRestart(): Promise<void> {
  // The file goes before its key: a database whose key is gone could never be opened again.
  await corePorts.db.deleteDatabase();
  await device.credentials.deleteAllInternetCredentials();
  device.settings.removeAllSettings();
  await device.settings.flush();
}

/**
 * Small values and secrets. The device holds both stores in memory, so every write is readable at
 * once; a promise says when it is safe on disk, and rejects when it isn't.
 */
export const prefService = {
  /** The empty text for a key that was never written. */
  getSetting: (key: string): string => device.settings.getSetting(key),
  setSetting: (key: string, value: SettingValue): void =>
    device.settings.setSetting(key, String(value)),
  setSettingAsync: (key: string, value: SettingValue): Promise<void> =>
    device.settings.setSettingAsync(key, String(value)),
  removeSetting: (key: string): void => device.settings.removeSetting(key),
  removeSettings: (keys: readonly string[]): void => device.settings.removeSettings(keys),

  getColorScheme,
  getDefaultLanguage: (): string =>
    device.settings.getSetting("defaultLanguage") || device.info.getDefaultLanguage(),

  setInternetCredentialsForServer: (name: string, value: string): Promise<void> =>
    device.credentials.setInternetCredentialsForServer(name, value),
  getInternetCredentialsForServer: (name: string): Promise<string | undefined> =>
    device.credentials.getInternetCredentialsForServer(name),
  getEncryptedTokenSync: (name: string): string | undefined =>
    device.credentials.getEncryptedTokenSync(name),

  deleteEverythingAndRestart,
};

export function setItemsInSharedKeyChain(name: string, value: string): Promise<void> {
  return device.credentials.setItemsInSharedKeyChain(name, value);
}

/** Stores a token, and mirrors it into the shared keychain once it is safe. */
export async function setEncryptedToken(name: string, value: string): Promise<void> {
  await prefService.setInternetCredentialsForServer(name, value);
  await setItemsInSharedKeyChain(name, value);
}
