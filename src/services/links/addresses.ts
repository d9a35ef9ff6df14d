const named = (value: unknown) => String(value ?? "");

/** Services outside the app. Each is empty unless the build names it. */
export const addresses = {
  /** Takes the text in its parameter `q`. */
  translator: named(import.meta.env.VITE_YARVO_URL_TRANSLATOR),
  companionStorePage: named(import.meta.env.VITE_YARVO_URL_COMPANION_STORE),
  /** Where the companion app hears how a sign-in request was answered. */
  companionReturn: named(import.meta.env.VITE_YARVO_URL_COMPANION_RETURN),
  supportEmail: named(import.meta.env.VITE_YARVO_SUPPORT_EMAIL),
  /** The storage in which accounts have older backups, each under a password of its own. */
  olderBackups: named(import.meta.env.VITE_YARVO_URL_OLDER_BACKUPS),
  storeLookup: named(import.meta.env.VITE_YARVO_URL_STORE_LOOKUP),
};

export const supportAddress = (): string =>
  addresses.supportEmail || `support@${location.hostname}`;
