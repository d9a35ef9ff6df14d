import { device } from "@/device";
import { recordPorts } from "../corePorts";
import type { ThemeName } from "../theme/themeName";
import { accountPrefs } from "./accountPrefs";
import { devicePrefs } from "./devicePrefs";
import { secrets } from "./secrets";

export { onChoiceLost, type PerAccount, type Pref, type Secret } from "./declare";
export { secrets };

/** Every preference. */
export const prefs = { ...devicePrefs, ...accountPrefs };

/** Stored as text whatever it is, so that a value reads the same before and after a restart. */
type SettingValue = string | number | boolean;

function getColorScheme(): ThemeName {
  const stored = prefs.colorScheme.get();
  if (stored === "dark" || stored === "light") return stored;
  // An installation from before the theme was remembered has only ever been dark.
  const scheme = prefs.first_install.isStored() ? "dark" : device.info.getSystemColorScheme();
  prefs.colorScheme.set(scheme);
  return scheme;
}

/** Leaves nothing of any account on the device. Restarting is up to the caller. */
async function deleteEverythingAndRestart(): Promise<void> {
  // The file goes before its key: a database whose key is gone could never be opened again.
  await recordPorts.records.deleteDatabase();
  await device.credentials.deleteAllInternetCredentials();
  await device.settings.whenComplete();
  device.settings.removeAllSettings();
  await device.settings.flush();
}

/** The two stores as a whole. Access by raw key is for tests of what is stored. */
export const prefService = {
  /** The empty text for a key that was never written. */
  getSetting: (key: string): string => device.settings.getSetting(key),
  setSetting: (key: string, value: SettingValue): void =>
    device.settings.setSetting(key, String(value)),

  getColorScheme,
  getDefaultLanguage: (): string => prefs.defaultLanguage.get() || device.info.getDefaultLanguage(),

  getEncryptedTokenSync: (name: string): string | undefined =>
    device.credentials.getEncryptedTokenSync(name),

  deleteEverythingAndRestart,
};

export const TOKEN_NAMES = ["x_access_token", "authToken"] as const;
export type TokenName = (typeof TOKEN_NAMES)[number];

/** What the device services read while the app is closed. */
type SharedItem = TokenName | "currentUser" | "pushURL" | "sDeviceUdid";

export function setItemsInSharedKeyChain(name: SharedItem, value: string): Promise<void> {
  return device.credentials.setItemsInSharedKeyChain(name, value);
}

/** Stores a token, and mirrors it into the shared keychain once it is safe. */
export async function setEncryptedToken(name: TokenName, value: string): Promise<void> {
  await secrets[name].save(value);
  await setItemsInSharedKeyChain(name, value);
}
