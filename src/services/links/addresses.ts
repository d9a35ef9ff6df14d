import { prefs } from "@/core/prefs";

const named = (value: unknown) => String(value ?? "");

/** Services outside the app. Each is empty unless the build names it. */
export const addresses = {
  /** Takes the text in its parameter `q`. */
  translator: named(import.meta.env.VITE_YARVO_URL_TRANSLATOR),
  companionStorePage: named(import.meta.env.VITE_YARVO_URL_COMPANION_STORE),
  /** Where the companion app hears how a sign-in request was answered. */
  companionReturn: named(import.meta.env.VITE_YARVO_URL_COMPANION_RETURN),
  /** The storage in which accounts have older backups, each under a password of its own. */
  olderBackups: named(import.meta.env.VITE_YARVO_URL_OLDER_BACKUPS),
  storeLookup: named(import.meta.env.VITE_YARVO_URL_STORE_LOOKUP),
};

/** Either the build names a web page that translates, or the server passes the text on to a service. */
export const canTranslate = (): boolean =>
  addresses.translator !== "" || prefs.HAS_TRANSLATOR.get();

/** Where people write for help: what the server's operator has named, once the server has said so. */
export const supportAddress = (): string =>
  prefs.SUPPORT_EMAIL.get() || `support@${location.hostname}`;
