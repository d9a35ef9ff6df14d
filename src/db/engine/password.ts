import { prefService } from "@/core/prefs";
import { device } from "@/device";
import { DatabaseOpenError } from "@/device/errors";
import { ALL_COPIES, anyHoldsDatabase, DATABASE_FILE } from "./files";

/** Credentials whose names begin with this open the database: no clean-up may remove them. */
export const DB_SECRET_PREFIX = "Yarvo_privacy_";
export const DB_PASSWORD_NAME = `${DB_SECRET_PREFIX}access_key`;
export const FIRST_INSTALL = "first_install";

export async function getAndUpdateDBPassword(): Promise<string> {
  const { credentials } = device;
  const isInUse = await anyHoldsDatabase([DATABASE_FILE, ...ALL_COPIES]);
  const current = credentials.getEncryptedTokenSync(DB_PASSWORD_NAME);
  if (current && isInUse) return current;

  const earlierName = DB_SECRET_PREFIX + prefService.getSetting(FIRST_INSTALL);
  const known = current || credentials.getEncryptedTokenSync(earlierName);
  if (!known && isInUse) {
    throw new DatabaseOpenError("unreadable", "The key of the stored database is missing");
  }
  // Written even when known: after a failed write it is readable, yet wouldn't survive a restart.
  const password = known || crypto.randomUUID();
  await credentials.setInternetCredentialsForServer(DB_PASSWORD_NAME, password);
  return password;
}
