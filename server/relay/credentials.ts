import { createHmac } from "node:crypto";
import { DAY, SECOND } from "../time";

/** One that runs out ends the call it is used in, and phones get the next when they connect. */
const CALL_LIFE = 7 * DAY;

export interface RelayServer {
  urls: string[];
  username: string;
  credential: string;
}

/** In the common form for a shared secret: the name holds the date on which it ends. */
export function credentialsFor(
  urls: string[],
  secret: string,
  user: string,
  life = CALL_LIFE,
): RelayServer {
  const username = `${Math.floor((Date.now() + life) / SECOND)}:${user}`;
  const credential = createHmac("sha1", secret).update(username).digest("base64");
  return { urls, username, credential };
}

export const accountIn = (username: string) => username.slice(username.indexOf(":") + 1);
