import { prefs, secrets } from "@/core/prefs";

/** No database has been made here yet, so nothing in it can change what the start page shows. */
export function isFirstVisit(): boolean {
  const earlierPassword = secrets.earlierDatabasePassword.of(prefs.first_install.get());
  return !secrets.databasePassword.get() && !earlierPassword.get() && !prefs.currentUser.get();
}
