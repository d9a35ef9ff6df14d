import { currentUserNumber } from "@/core/account";
import { admitOwner } from "@/core/ownerHere";
import { typed } from "@/core/typed";

export { sendFiles, sendPictures } from "./pictures.probe";

/** As once a run has found another phone's backup. */
export async function offerRestore(): Promise<void> {
  const { RestoreOfferStore } = await import("@/backup/state/offerStore");
  RestoreOfferStore.remember({ routeName: "messages" });
}

/** As once the server has refused a snapshot. */
export async function findServerFull(): Promise<void> {
  const { noteServerFull } = await import("@/backup/bucket/space");
  noteServerFull(currentUserNumber(), "snapshot");
}

/** Switches backup on, files included, and makes a backup. Resolves once nothing is left to upload. */
export async function backUpWithMedia(): Promise<string> {
  const { generateRecoveryPhrase } = await import("@/backup/keys/phrase");
  const { completePhraseSetup } = await import("@/backup/keys/service");
  const { saveBackupSettings } = await import("@/backup/keys/serverSettings");
  const { switchBackupDestination } = await import("@/backup/destination");
  const { countPendingMediaUpload } = await import("@/backup/media/reports");
  const { runBackupNow } = await import("@/backup/runs/triggers");
  const account = currentUserNumber();
  admitOwner(account, typed("the PIN"));
  await completePhraseSetup(account, await generateRecoveryPhrase(), { includeMedia: true });
  await saveBackupSettings({ isEnabled: true });
  await switchBackupDestination(account, "cloud");
  const { outcome } = await runBackupNow();
  while ((await countPendingMediaUpload()).remaining > 0) {
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  return outcome;
}
