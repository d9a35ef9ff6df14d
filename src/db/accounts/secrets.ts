import type { Corvel } from "@/core/corvel/record";
import { device } from "@/device";
import { listFrom, recordFrom } from "@/wire/json";

const TEXT_SECRETS = [
  "pin",
  "decoyPin",
  "password",
  "privateKey",
  "authToken",
  "x_access_token",
  "unAuthToken",
] as const;

/** Their columns stay empty, since rows end up in every file copy and backup. */
export const SECRET_FIELDS = [...TEXT_SECRETS, "digitPin"] as const;

type Secrets = Pick<Corvel, (typeof SECRET_FIELDS)[number]>;

// One entry for all of them, so that a new PIN and the digests made from it change together.
const secretsName = (account: string) => `account_${account}_secrets`;
const rememberedName = (account: string) => `account_${account}_rememberedPassword`;

/** The entries of the credential store that belong to an account. */
export function accountSecretNames(account: string): string[] {
  return [secretsName(account), rememberedName(account)];
}

export function readSecrets(account: string): Secrets {
  const stored = recordFrom(device.credentials.getEncryptedTokenSync(secretsName(account)));
  const secrets: Secrets = {
    digitPin: stored.digitPin ? listFrom(stored.digitPin).map(String) : null,
  };
  for (const field of TEXT_SECRETS) {
    const value = stored[field];
    secrets[field] = typeof value === "string" ? value : null;
  }
  return secrets;
}

/** Takes over the secrets that `record` speaks of, and keeps the others. */
export async function saveSecrets(account: string, record: Secrets): Promise<void> {
  const given = SECRET_FIELDS.filter((field) => field in record);
  if (given.length === 0) return;
  const changes = Object.fromEntries(given.map((field) => [field, record[field] ?? null]));
  const secrets = JSON.stringify({ ...readSecrets(account), ...changes });
  await device.credentials.setInternetCredentialsForServer(secretsName(account), secrets);
}

export function deleteSecrets(account: string): Promise<void> {
  return device.credentials.deleteInternetCredentialsForServer(secretsName(account));
}

/** The digest with which the account switcher signs in. It is blanked apart from the account's own. */
export function readRememberedPassword(account: string): string {
  return device.credentials.getEncryptedTokenSync(rememberedName(account)) ?? "";
}

export function saveRememberedPassword(account: string, digest: string): Promise<void> {
  return digest
    ? device.credentials.setInternetCredentialsForServer(rememberedName(account), digest)
    : device.credentials.deleteInternetCredentialsForServer(rememberedName(account));
}
