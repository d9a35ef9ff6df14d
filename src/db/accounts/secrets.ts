import type { Corvel } from "@/core/corvel/record";
import { secrets } from "@/core/prefs";
import { listFrom } from "@/wire/json";

const TEXT_SECRETS = [
  "pin",
  "decoyPin",
  "password",
  "privateKey",
  "authToken",
  "x_access_token",
  "unAuthToken",
] as const;

/** The columns of these secrets stay empty, since rows end up in every file copy and backup. */
export const SECRET_FIELDS = [...TEXT_SECRETS, "digitPin"] as const;

type Secrets = Pick<Corvel, (typeof SECRET_FIELDS)[number]>;

export function readSecrets(account: string): Secrets {
  const stored = secrets.recordSecrets.of(account).get();
  const read: Secrets = {
    digitPin: stored.digitPin ? listFrom(stored.digitPin).map(String) : null,
  };
  for (const field of TEXT_SECRETS) {
    const value = stored[field];
    read[field] = typeof value === "string" ? value : null;
  }
  return read;
}

/** Takes over the secrets that `record` speaks of, and keeps the others. */
export async function saveSecrets(account: string, record: Secrets): Promise<void> {
  const given = SECRET_FIELDS.filter((field) => field in record);
  if (given.length === 0) return;
  const changes = Object.fromEntries(given.map((field) => [field, record[field] ?? null]));
  await secrets.recordSecrets.of(account).save({ ...readSecrets(account), ...changes });
}

export function deleteSecrets(account: string): Promise<void> {
  return secrets.recordSecrets.of(account).erase();
}

/** The digest with which the account switcher signs in. A lockout blanks it, but not the account's own. */
export function readRememberedPassword(account: string): string {
  return secrets.rememberedPassword.of(account).get();
}

export function saveRememberedPassword(account: string, digest: string): Promise<void> {
  const stored = secrets.rememberedPassword.of(account);
  return digest ? stored.save(digest) : stored.erase();
}
