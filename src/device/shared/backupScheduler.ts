/*
 * Calls the `onWake` listeners once an hour for each started user, from one timer that all users
 * share; `wake` does the same at once.
 */
import type { BackupScheduler } from "../backupTypes";
import { createListeners } from "./listeners";

const HOUR_MS = 60 * 60_000;

/** Works while the app is open. */
export function createBackupScheduler(): BackupScheduler & { wake(): void } {
  const users = new Set<string>();
  const wakes = createListeners<string>();
  let timer: ReturnType<typeof setInterval> | undefined;

  function wake(): void {
    // Goes through a copy, so listeners may start or stop users without changing this round.
    for (const user of [...users]) wakes.tell(user);
  }

  return {
    startBackupScheduler(user) {
      users.add(user);
      // A later user joins the running timer, so their first wake may come well within the hour.
      timer ??= setInterval(wake, HOUR_MS);
    },
    stopBackupScheduler(user) {
      users.delete(user);
      if (users.size > 0) return;
      clearInterval(timer);
      // Without this, `??=` would see the old handle and never start a timer again.
      timer = undefined;
    },
    onWake: wakes.add,
    wake,
  };
}
