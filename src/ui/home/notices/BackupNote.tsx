/*
 * Shows a note that leads to the backup settings while the backup state names the current account
 * as the one that forgot its restore. Closing it puts the offer off once more.
 */
import { backupState } from "@/backup/backupState";
import { currentUserNumber } from "@/core/account";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import styles from "./notices.module.css";

async function putOffAgain(): Promise<void> {
  // Loaded on the click, not with the note. The note keeps no state of its own, so it goes only
  // once `restoreForgottenBy` changes; a failed import leaves it standing.
  const { RestoreOfferStore } = await import("@/backup/state/offerStore");
  RestoreOfferStore.putOff();
}

/** For whoever has put the restore of his old chats off, and may have forgotten that nothing is backed up meanwhile. */
export function BackupNote() {
  const forgottenBy = useStore(backupState, (state) => state.restoreForgottenBy);
  // Another account on the same device doesn't get to see it.
  if (forgottenBy === "" || forgottenBy !== currentUserNumber()) return null;
  return (
    <div role="note" className={styles.storage} data-testid="backupNote">
      <button
        type="button"
        className="grow"
        onClick={() => navigationEmit({ type: "navigate", routeName: "BackupSettingsScreen" })}
      >
        {translateText("BACKUP_WAITS")} <b>{translateText("RESTORE_BACKUP")}</b>
      </button>
      <IconButton
        name="close"
        size={12}
        label={translateText("HIDE_THIS_NOTE")}
        onClick={() => inBackground("Hiding a note", putOffAgain())}
      />
    </div>
  );
}
