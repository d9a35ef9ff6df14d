import { useState } from "react";
import { backupState, isProgressOf } from "@/backup/backupState";
import { currentUserNumber } from "@/core/account";
import { useStore } from "@/core/createStore";
import { translateText } from "@/core/texts";

/** A run of this account, its files that still go up, or what was pressed here a moment ago. */
export function useBackupProgress() {
  const run = useStore(backupState, (state) => state.runProgress);
  const media = useStore(backupState, (state) => state.mediaUpload);
  const [isPressed, setIsPressed] = useState(false);
  const account = currentUserNumber();

  const isUploadingFiles = isProgressOf(media, account) && media.total > 0;
  const isBusy = isUploadingFiles || isProgressOf(run, account) || isPressed;
  const done = Math.min(media.current, media.total);

  function labelOfRun(): string {
    if (run.phase === "database") return translateText("BACKUP_STEP_DATABASE");
    const isUploading = run.phase === "uploading" || run.phase === "media";
    return translateText(isUploading ? "BACKUP_STEP_UPLOADING" : "BACKUP_RUNNING");
  }

  return {
    isBusy,
    /** Null while how much is left isn't known. */
    percent: isUploadingFiles ? Math.round((100 * done) / media.total) : null,
    label: isUploadingFiles
      ? translateText("BACKUP_UPLOADING_MEDIA", done, media.total)
      : labelOfRun(),
    /** Shows a run at once, before it has said anything itself. */
    async whileRunning<Result>(work: () => Promise<Result>): Promise<Result> {
      setIsPressed(true);
      try {
        return await work();
      } finally {
        setIsPressed(false);
      }
    },
  };
}
