/*
 * Installs the loader of the backup engine, and lets the erasing service purge an account's backup
 * through that same engine.
 */
import { backupEngine } from "@/core/engines/backup";
import { setBackupPurger } from "@/services/erasing/erase";

export function wireBackup(): void {
  backupEngine.install(async () => (await import("@/backup")).engine);
  // Purging goes through `ask`, so erasing needs no import of the backup module itself.
  setBackupPurger((account, reason, options) =>
    backupEngine.ask((backup) => backup.purgeBackupForAccount(account, reason, options)),
  );
}
