import { createSecretKey } from "node:crypto";
import { z } from "zod";
import { open, seal } from "../sealing";
import { secretIn } from "../secretFile";
import { DAY } from "../time";

const SECRET_FILE = "device-tokens.secret";
const SECRET_BYTES = 32;
const LIFE = 7 * DAY;

const content = z.object({ udid: z.string(), expiresAt: z.number() });

/**
 * For devices that aren't signed in. Anybody can make up millions of those, so nothing is kept of their tokens: each says whose
 * it is, and until when. It is sealed, since whoever has stolen one mustn't learn the device's id.
 */
export function deviceTokenStore(folder: string) {
  const key = createSecretKey(secretIn(folder, SECRET_FILE), "hex");
  if (key.symmetricKeySize !== SECRET_BYTES) {
    throw new Error(`${SECRET_FILE} is damaged. Delete it: phones then get new tokens`);
  }

  return {
    issue: (udid: string): string =>
      seal(key, JSON.stringify({ udid, expiresAt: Date.now() + LIFE })),

    /** The id of the device that it was given to. */
    find(token: string): string | null {
      const text = open(key, Buffer.from(token, "base64"));
      if (text === null) return null;
      const { udid, expiresAt } = content.parse(JSON.parse(text));
      return expiresAt > Date.now() ? udid : null;
    },
  };
}
