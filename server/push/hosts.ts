/** A phone names the address of its push service, so it could name any machine that we can reach. */

/** The services behind the browsers that the app runs in. */
export const KNOWN_HOSTS = [
  "fcm.googleapis.com",
  "updates.push.services.mozilla.com",
  "*.push.apple.com",
  "*.notify.windows.com",
];

const NAME = /^(\*\.)?[\w-]+(\.[\w-]+)+$/;

/** A name, which stands for HTTPS on its usual port, `*.` before one for all below it, or an origin. */
export function isHostEntry(entry: string): boolean {
  return NAME.test(entry) || (URL.canParse(entry) && new URL(entry).origin === entry);
}

export function isAmong(entries: readonly string[], address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { origin, hostname, username, password } = new URL(address);
  if (username || password) return false;
  const isNamed = (entry: string) =>
    entry.startsWith("*.") ? hostname.endsWith(entry.slice(1)) : hostname === entry;
  const isUsual = origin === `https://${hostname}`;
  return entries.some((entry) => entry === origin || (isUsual && isNamed(entry)));
}
