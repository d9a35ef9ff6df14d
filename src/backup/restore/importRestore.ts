/** Takes in the backup that the companion app was asked for. */
import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { BACKUP_DB_OBJECT } from "@/wire/objects";
import { backupAccount } from "../account";
import { askCompanion, markAwaitingVemmoRestore } from "../companion/request";
import { vemmoIncomingDir } from "../companionFolders";
import { qlog } from "../log";
import { RestoreOfferStore } from "../state/offerStore";
import type { OnRestoreStep } from "../state/steps";
import { restoreFromVemmoFolder } from "./folderRestore";

type Imported = "nothing yet" | "failed" | "restored";

export async function takeIn(onStep?: OnRestoreStep): Promise<Imported> {
  const account = backupAccount();
  if (!account) return "nothing yet";
  const folder = vemmoIncomingDir(account);
  await device.files.remove(folder);
  await device.files.mkdir(folder);
  onStep?.({ phase: "database", current: 0, total: 1 });
  const importing = device.companion.importRestoreFromIntent(folder);
  if ((await askCompanion("Taking in a backup", importing)) !== "ok") return "nothing yet";
  if (!(await device.files.exists(`${folder}/${BACKUP_DB_OBJECT}`))) {
    qlog("vemmo restore: ABORT — no database in what Vemmo sent");
    await device.files.remove(folder);
    return "failed";
  }
  // The folder stays: the files are restored from it.
  if (!(await restoreFromVemmoFolder(folder, onStep))) return "failed";
  markAwaitingVemmoRestore(account, false);
  return "restored";
}

export function tellRestored(isRestored: boolean): void {
  const text = isRestored ? "RESTORE_COMPLETE" : "RESTORE_FAILED";
  alertService.show(translateText(text), { title: translateText("RESTORE_BACKUP") });
}

/** For each return to the app while a restore is awaited. A restore screen tells of the outcome itself. */
export async function takeAwaitedRestore(): Promise<void> {
  let imported: Imported = "failed";
  try {
    imported = await takeIn();
  } finally {
    emitLocalEvent(EListners.backupVemmoRestoreDone, imported === "restored");
    // That the backup hasn't come yet is no news to somebody who is doing something else.
    const isNews = imported !== "nothing yet" && !RestoreOfferStore.uiIsMounted();
    if (isNews) tellRestored(imported === "restored");
  }
}
