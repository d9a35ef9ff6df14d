import { randomBytes } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const SECRET_BYTES = 32;

function isMissing(error: unknown): boolean {
  return error instanceof Error && "code" in error && error.code === "ENOENT";
}

/**
 * Reads the secret, which the first start makes, in 64 hex digits. An operator who moves the
 * database moves this file too.
 */
export function secretIn(
  folder: string,
  name: string,
  make: () => Buffer = () => randomBytes(SECRET_BYTES),
): string {
  const file = join(folder, name);
  try {
    return readFileSync(file, "utf8").trim();
  } catch (error) {
    if (!isMissing(error)) throw error;
    const secret = make().toString("hex");
    writeFileSync(file, secret, { mode: 0o600, flag: "wx", flush: true });
    return secret;
  }
}
