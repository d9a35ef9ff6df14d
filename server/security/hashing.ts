import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { Refusal } from "../refusal";
import { networkOf } from "./address";
import type { Limiter } from "./limiter";
import type { Asker } from "./lookups";
import { createWaitingLine } from "./waitingLine";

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

interface Waiting {
  start(): void;
  refuse(busy: Refusal): void;
}

/**
 * Hashing is slow on purpose, so those who need it take turns, and only so much may wait. Whoever has most
 * waiting then loses some of it, and not the one who comes last.
 */
export function createHasher(cost: number, limiter: Limiter) {
  const line = createWaitingLine<Waiting>();
  let running = 0;

  function startNext(): void {
    if (running >= HASHES_AT_ONCE) return;
    const next = line.takeFirst();
    if (!next) return;
    running += 1;
    next.start();
  }

  function awaitTurn({ address, account }: Asker): Promise<void> {
    return new Promise((start, refuse) => {
      line.add([networkOf(address), address, account], { start, refuse });
      if (line.size() > limiter.most("hashesWaiting")) {
        limiter.tell("hashesWaiting");
        line.takeFromLargest()?.refuse(new Refusal("server_busy"));
      }
      startNext();
    });
  }

  async function deriveFor(asker: Asker, secret: string, salt: string, cost: number) {
    await awaitTurn(asker);
    try {
      return await derive(secret, salt, cost);
    } finally {
      running -= 1;
      startNext();
    }
  }

  return {
    /** For a server that is about to stop: what is under way may still be finished. */
    dropWaiting(): void {
      for (let next = line.takeFirst(); next; next = line.takeFirst()) {
        next.refuse(new Refusal("server_busy"));
      }
    },

    /** The hash names its own cost, so the setting can change without locking anybody out. */
    async hash(asker: Asker, secret: string): Promise<string> {
      const salt = randomBytes(16).toString("hex");
      const key = await deriveFor(asker, secret, salt, cost);
      return ["scrypt", cost, salt, key.toString("hex")].join("$");
    },

    /** A secret that was never set matches nothing. */
    async matches(asker: Asker, secret: string, hash: string | null): Promise<boolean> {
      const [, cost, salt, key] = hash?.split("$") ?? [];
      if (!cost || !salt || !key) return false;
      const derived = await deriveFor(asker, secret, salt, Number(cost));
      return timingSafeEqual(derived, Buffer.from(key, "hex"));
    },
  };
}

export type Hasher = ReturnType<typeof createHasher>;
