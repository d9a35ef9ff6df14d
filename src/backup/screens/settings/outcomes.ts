/*
 * Turns the result of a backup run into an alert, or into silence. The outcome picks a text, which
 * depends on whether a restore is running and whether a backup ever succeeded; it is shown only if
 * the run failed and the app isn't concealing its content.
 */
import { isMediaRestoreRunning } from "@/backup/media/restore";
import { getLastBackupAt } from "@/backup/settings";
import { isDbRestoreInFlight } from "@/backup/state/restore";
import type { BackupOutcome, BackupRunResult } from "@/backup/state/runs";
import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { type TextKey, translateText } from "@/core/texts";

/** Null: another run, another account, or a purge meanwhile has the last word. */
const TEXTS: Partial<Record<BackupOutcome, TextKey | null>> = {
  busy: null,
  "account-changed": null,
  "not-enabled": null,
  "vemmo-missing": "BACKUP_VEMMO_NOT_INSTALLED_LOCAL",
  "vemmo-account": "BACKUP_VEMMO_WRONG_ACCOUNT",
  "nothing-yet": "BACKUP_NOTHING_YET",
  held: "BACKUP_HELD_EMPTY",
  "no-space": "BACKUP_NO_SPACE",
  "server-full": "BACKUP_SERVER_FULL",
};

function textOf(outcome: BackupOutcome): TextKey | null {
  const isRestoring = isDbRestoreInFlight() || isMediaRestoreRunning();
  if (outcome === "held" && isRestoring) return "BACKUP_SWITCH_BUSY";
  const failure = getLastBackupAt() === 0 ? "BACKUP_FIRST_FAILED" : "BACKUP_FAILED_TRY_AGAIN";
  // The default stands in for undefined alone: `busy` keeps its null and stays silent, while an
  // outcome that the table lacks gets the failure text.
  const { [outcome]: text = failure } = TEXTS;
  return text;
}

export function tellOutcome({ ok, outcome }: BackupRunResult): void {
  const text = textOf(outcome);
  // The run outlasts the page on which it was begun.
  if (!ok && text && !isConcealing())
    alertService.show(translateText(text), { title: translateText("BACKUP_NOW") });
}
