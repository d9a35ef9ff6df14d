import { backupState } from "@/backup/backupState";
import { currentUserNumber } from "@/core/account";
import { useStore } from "@/core/createStore";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import type { TextKey } from "@/core/texts";

/** What to say of a file that isn't on this phone: a restore may still bring it. */
export function useMissingText(): TextKey {
  // This state changes whenever the answer may.
  useStore(backupState, (state) => state.mediaRestore.active);
  const isOwed = backupPrefs.restoreState.of(currentUserNumber()).get() === "media";
  return isOwed ? "FILE_NOT_RESTORED_YET" : "FILE_NOT_ON_PHONE";
}
