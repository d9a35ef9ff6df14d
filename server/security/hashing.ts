import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { createCache } from "../cache";
import { MINUTE } from "../time";
import { networkOf } from "./address";
import { createFairQueue } from "./fairQueue";
import type { Limiter } from "./limiter";
import type { Asker } from "./lookups";
import type { Waits } from "./waits";

const KEY_BYTES = 32;
/** Past this, whoever has asked longest ago is forgotten. */
const NETWORKS_KEPT = 10_000;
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
 * waiting then loses some of it, and not the one who comes last. Networks that have had about as much of it of late wait
 * together, and each such group has as many turns as the others: somebody who signs in waits for none of the hundreds who
 * never stop.
 */
export function createHasher(cost: number, limiter: Limiter) {
  const queue = createFairQueue(HASHES_AT_ONCE, (waiting) => {
    const isTooLong = waiting > limiter.most("hashesWaiting");
    if (isTooLong) limiter.tell("hashesWaiting");
    return isTooLong;
  });

  /** How many hashes each network has asked for of late. */
  const asked = createCache<number>(NETWORKS_KEPT, { ttl: MINUTE });

  function inTurn<Result>(
    { address, account, waits }: Patient,
    hashes: number,
    work: () => Promise<Result>,
  ): Promise<Result> {
    const network = networkOf(address);
    const inAll = (asked.get(network) ?? 0) + hashes;
    asked.set(network, inAll);
    const group = String(Math.floor(Math.log2(inAll)));
    return queue.run([group, network, address, account], work, waits);
  }

  /**
   * Under the same names. They share a turn: where hundreds sign up at once, most would be refused when some of theirs were
   * done. Each hash names its own cost, so the setting can change without locking anybody out.
   */
  const hashTogether = <Secrets extends Record<string, string>>(asker: Patient, secrets: Secrets) =>
    inTurn(asker, Object.keys(secrets).length, async () => {
      const hashes: Record<string, string> = {};
      for (const [name, secret] of Object.entries(secrets)) {
        const salt = randomBytes(16).toString("hex");
        const key = await derive(secret, salt, cost);
        hashes[name] = ["scrypt", cost, salt, key.toString("hex")].join("$");
      }
      return hashes as Secrets;
    });

  return {
    /** For a server that is about to stop: what is under way may still be finished. */
    dropWaiting: queue.refuseWaiting,

    hashTogether,

    hash: async (asker: Patient, secret: string): Promise<string> =>
      (await hashTogether(asker, { secret })).secret,

    /** A secret that was never set matches nothing. */
    async matches(asker: Patient, secret: string, hash: string | null): Promise<boolean> {
      const [, cost, salt, key] = hash?.split("$") ?? [];
      if (!cost || !salt || !key) return false;
      const derived = await inTurn(asker, 1, () => derive(secret, salt, Number(cost)));
      return timingSafeEqual(derived, Buffer.from(key, "hex"));
    },
  };
}

export type Hasher = ReturnType<typeof createHasher>;
