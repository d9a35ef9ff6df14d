import type { BackupOutcome, BackupRunResult } from "@/backup/runs/state";
import { alertService } from "@/core/alerts";
import { type TextKey, translateText } from "@/core/texts";

/** Null: another run, or another account, has the last word. */
const TEXTS: Partial<Record<BackupOutcome, TextKey | null>> = {
  busy: null,
  "account-changed": null,
  "vemmo-missing": "BACKUP_VEMMO_NOT_INSTALLED_LOCAL",
  "vemmo-account": "BACKUP_VEMMO_WRONG_ACCOUNT",
  "nothing-yet": "BACKUP_NOTHING_YET",
  held: "BACKUP_HELD_EMPTY",
  "no-space": "BACKUP_NO_SPACE",
  "server-full": "BACKUP_SERVER_FULL",
};

export function tellOutcome({ ok, outcome }: BackupRunResult): void {
  const { [outcome]: text = "BACKUP_FAILED_TRY_AGAIN" } = TEXTS;
  if (!ok && text) alertService.show(translateText(text), { title: translateText("BACKUP_NOW") });
}
