import { secrets } from "@/core/prefs";
import { device } from "@/device";
import { DATABASE_FILE, keyFor } from "./files";

/**
 * For the boot script: the engine opens the file while the app's code still loads. Whether the file is sound, and what
 * to do if it isn't, is `openDatabaseFile`'s to say.
 */
export async function openDatabaseAhead(): Promise<void> {
  const password = secrets.databasePassword.get();
  if (!password || device.appState.current() !== "active") return;
  device.database.openAhead(DATABASE_FILE, await keyFor(password));
}
