import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { networkOf } from "./address";
import { createFairQueue, type Waiting } from "./fairQueue";
import type { Limiter } from "./limiter";
import type { Asker } from "./lookups";
import { createRanks } from "./ranks";
import { createWaitingLine } from "./waitingLine";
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
 * waiting then loses some of it, and not the one who comes last. Networks that have had least of late come
 * first (`ranks.ts`), and among equals they take turns.
 */
export function createHasher(cost: number, limiter: Limiter) {
  function isTooLong(waiting: number): boolean {
    const mustShrink = waiting > limiter.most("hashesWaiting");
    if (mustShrink) limiter.tell("hashesWaiting");
    return mustShrink;
  }
  /** Of networks. */
  const ranks = createRanks();
  const queue = createFairQueue(HASHES_AT_ONCE, isTooLong, createWaitingLine<Waiting>(ranks.next));

  function inTurn<Result>(
    { address, account, waits }: Patient,
    hashes: number,
    work: () => Promise<Result>,
  ): Promise<Result> {
    const network = networkOf(address);
    ranks.add(network, hashes);
    return queue.run([network, address, account], work, waits);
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
