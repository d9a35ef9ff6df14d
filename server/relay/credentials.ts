import { createHmac } from "node:crypto";
import { DAY, SECOND, startOfDay } from "../time";

/**
 * Credentials that run out end the call they are used in. Phones get new ones when they first connect on a day,
 * and the same ones until the next.
 */
const CALL_LIFE = 8 * DAY;

export interface RelayServer {
  urls: string[];
  username: string;
  credential: string;
}

/** Each packet carries the user name in the clear: it mustn't tell an eavesdropper whose phone this is. */
const aliasOf = (user: string, secret: string) =>
  createHmac("sha256", secret).update(`alias of ${user}`).digest("hex").slice(0, 20);

/**
 * Credentials in the common form for a shared secret: the user name begins with the date on which
 * they end. The rest of the name stays the same for each user, and a relay counts by that.
 */
export function credentialsFor(
  urls: string[],
  secret: string,
  user: string,
  life?: number,
): RelayServer {
  const endsAt = Math.floor((life ? Date.now() + life : startOfDay() + CALL_LIFE) / SECOND);
  const username = `${endsAt}:${aliasOf(user, secret)}`;
  const credential = createHmac("sha1", secret).update(username).digest("base64");
  return { urls, username, credential };
}

export const userIn = (username: string) => username.slice(username.indexOf(":") + 1);
