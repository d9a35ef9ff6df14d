import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";

const KEY_BYTES = 32;

function derive(secret: string, salt: string, cost: number): Promise<Buffer> {
  const N = 2 ** cost;
  return new Promise((resolve, reject) => {
    scrypt(secret, salt, KEY_BYTES, { N, maxmem: 2048 * N + 2 ** 20 }, (error, key) =>
      error ? reject(error) : resolve(key),
    );
  });
}

/** The hash names its own cost, so the setting can change without locking anybody out. */
export async function hashSecret(secret: string, cost: number): Promise<string> {
  const salt = randomBytes(16).toString("hex");
  const key = await derive(secret, salt, cost);
  return ["scrypt", cost, salt, key.toString("hex")].join("$");
}

/** A secret that was never set matches nothing. */
export async function matchesHash(secret: string, hash: string | null): Promise<boolean> {
  const [, cost, salt, key] = hash?.split("$") ?? [];
  if (!cost || !salt || !key) return false;
  return timingSafeEqual(await derive(secret, salt, Number(cost)), Buffer.from(key, "hex"));
}
