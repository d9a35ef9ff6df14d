import { createHmac } from "node:crypto";
import { DAY, SECOND } from "../time";

/** One that runs out ends the call it is used in, and phones get the next when they connect. */
const CALL_LIFE = 7 * DAY;

export interface RelayServer {
  urls: string[];
  username: string;
  credential: string;
}

/** Whoever is on the line reads it in each packet, and mustn't learn whose phone sends them. */
const aliasOf = (user: string, secret: string) =>
  createHmac("sha256", secret).update(`alias of ${user}`).digest("hex").slice(0, 20);

/**
 * In the common form for a shared secret: the name holds the date on which it ends. The rest of it stays the same
 * for each user, and a relay counts by that.
 */
export function credentialsFor(
  urls: string[],
  secret: string,
  user: string,
  life = CALL_LIFE,
): RelayServer {
  const endsAt = Math.floor((Date.now() + life) / SECOND);
  const username = `${endsAt}:${aliasOf(user, secret)}`;
  const credential = createHmac("sha1", secret).update(username).digest("base64");
  return { urls, username, credential };
}

export const userIn = (username: string) => username.slice(username.indexOf(":") + 1);
