import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { createFairQueue } from "./fairQueue";
import type { Limiter } from "./limiter";

const KEY_BYTES = 32;
/** Node has four threads for such work, and reads and writes files on the same ones. */
const HASHES_AT_ONCE = 3;

function derive(secret: string, salt: string, cost: number): Promise<Buffer> {
  const N = 2 ** cost;
  return new Promise((resolve, reject) => {
    scrypt(secret, salt, KEY_BYTES, { N, maxmem: 2048 * N + 2 ** 20 }, (error, key) =>
      error ? reject(error) : resolve(key),
    );
  });
}

/** Hashing is slow on purpose, so addresses take turns at it, and only so much may wait. */
export function createHasher(cost: number, limiter: Limiter) {
  const queue = createFairQueue(HASHES_AT_ONCE);

  function deriveFor(address: string, secret: string, salt: string, cost: number) {
    const own = queue.waitingFor(address) + 1;
    limiter.hold("hashesWaitingByAddress", own);
    // Shared out evenly, or a few addresses could fill the queue and keep all others out.
    limiter.hold("hashesWaiting", own * queue.keysWith(address));
    return queue.run(address, () => derive(secret, salt, cost));
  }

  return {
    /** The hash names its own cost, so the setting can change without locking anybody out. */
    async hash(address: string, secret: string): Promise<string> {
      const salt = randomBytes(16).toString("hex");
      const key = await deriveFor(address, secret, salt, cost);
      return ["scrypt", cost, salt, key.toString("hex")].join("$");
    },

    /** A secret that was never set matches nothing. */
    async matches(address: string, secret: string, hash: string | null): Promise<boolean> {
      const [, cost, salt, key] = hash?.split("$") ?? [];
      if (!cost || !salt || !key) return false;
      const derived = await deriveFor(address, secret, salt, Number(cost));
      return timingSafeEqual(derived, Buffer.from(key, "hex"));
    },
  };
}

export type Hasher = ReturnType<typeof createHasher>;
