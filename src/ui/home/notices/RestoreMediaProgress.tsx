/*
 * Shows how many media files of a backup have been restored, as a count and a bar. The backup
 * state drives it, and the same progress decides with the account number whether the strip is open
 * to use or inert.
 */
import { backupState, shouldShowMediaRestore } from "@/backup/backupState";
import { currentUserNumber } from "@/core/account";
import { useStore } from "@/core/createStore";
import { translateText } from "@/core/texts";
import { Icon } from "@/ui/kit/icons/Icon";
import { ProgressBar } from "@/ui/kit/marks/Progress";
import styles from "./notices.module.css";

/** Stays mounted, so that it can fold away when the restore ends. */
export function RestoreMediaProgress() {
  const progress = useStore(backupState, (state) => state.mediaRestore);
  const { total } = progress;
  // The count may run past the total: 12 of 10 is shown as 10/10, and the bar gets the same 10.
  const done = Math.min(progress.current, total);
  const title = translateText("RESTORING_MEDIA_FROM_BACKUP");
  // While inert, the strip stays in the page but can't be focused or clicked.
  return (
    <div className={styles.fold} inert={!shouldShowMediaRestore(progress, currentUserNumber())}>
      <div>
        <div className={styles.restore}>
          <Icon name="Download" size={17} />
          <span className="one-line">{title}</span>
          <span className="quon secondary">
            {done}/{total}
          </span>
          <ProgressBar label={title} completed={done} total={total} className={styles.bar} />
        </div>
      </div>
    </div>
  );
}
