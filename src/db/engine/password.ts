import { prefs, secrets } from "@/core/prefs";
import { DatabaseOpenError } from "@/device/errors";
import { ALL_COPIES, anyHoldsDatabase, DATABASE_FILE } from "./files";

export async function getAndUpdateDBPassword(): Promise<string> {
  const isInUse = await anyHoldsDatabase([DATABASE_FILE, ...ALL_COPIES]);
  const current = secrets.databasePassword.get();
  if (current && isInUse) return current;

  const earlier = secrets.earlierDatabasePassword.of(prefs.first_install.get());
  const known = current || earlier.get();
  if (!known && isInUse) {
    throw new DatabaseOpenError("unreadable", "The key of the stored database is missing");
  }
  // Written even when known: after a failed write it is readable, yet wouldn't survive a restart.
  const password = known || crypto.randomUUID();
  await secrets.databasePassword.save(password);
  return password;
}
