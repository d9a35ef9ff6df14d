import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { networkOf } from "./address";
import { createFairQueue } from "./fairQueue";
import type { Limiter } from "./limiter";
import type { Asker } from "./lookups";
import type { Waits } from "./waits";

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

/** Whoever asks for a hash, and what his request waits for. */
export interface Patient extends Asker {
  waits: Waits;
}

/**
 * Hashing is slow on purpose, so those who need it take turns, and only so much may wait. Whoever has most
 * waiting then loses some of it, and not the one who comes last.
 */
export function createHasher(cost: number, limiter: Limiter) {
  const queue = createFairQueue(HASHES_AT_ONCE, (waiting) => {
    const isTooLong = waiting > limiter.most("hashesWaiting");
    if (isTooLong) limiter.tell("hashesWaiting");
    return isTooLong;
  });

  const deriveFor = (
    { address, account, waits }: Patient,
    ...task: [secret: string, salt: string, cost: number]
  ) => queue.run([networkOf(address), address, account], () => derive(...task), waits);

  return {
    /** For a server that is about to stop: what is under way may still be finished. */
    dropWaiting: queue.refuseWaiting,

    /** The hash names its own cost, so the setting can change without locking anybody out. */
    async hash(asker: Patient, secret: string): Promise<string> {
      const salt = randomBytes(16).toString("hex");
      const key = await deriveFor(asker, secret, salt, cost);
      return ["scrypt", cost, salt, key.toString("hex")].join("$");
    },

    /** A secret that was never set matches nothing. */
    async matches(asker: Patient, secret: string, hash: string | null): Promise<boolean> {
      const [, cost, salt, key] = hash?.split("$") ?? [];
      if (!cost || !salt || !key) return false;
      const derived = await deriveFor(asker, secret, salt, Number(cost));
      return timingSafeEqual(derived, Buffer.from(key, "hex"));
    },
  };
}

export type Hasher = ReturnType<typeof createHasher>;
