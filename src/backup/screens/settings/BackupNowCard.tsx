/*
 * Draws the button that starts a backup, or the progress in its place while one runs, with a line
 * of status below. What it shows comes in through props, except the note on a full server, which
 * it follows in backupState by itself.
 */
import { backupState } from "@/backup/backupState";
import { currentUserNumber } from "@/core/account";
import { useStore } from "@/core/createStore";
import { translateText } from "@/core/texts";
import { fullTimeLabel } from "@/services/texts/timeLabels";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { BackupProgress } from "../BackupProgress";
import styles from "./settings.module.css";
import type { useBackupProgress } from "./useBackupProgress";

interface BackupNowCardProps {
  progress: ReturnType<typeof useBackupProgress>;
  /** 0 for never. */
  lastBackupAt: number;
  /**
   * True while backup is being switched on or off. The status names this before a running backup.
   */
  isPreparing: boolean;
  disabled: boolean;
  onRun(): void;
}

export function BackupNowCard(card: BackupNowCardProps) {
  const { isBusy, percent, label } = card.progress;
  const serverFullFor = useStore(backupState, (state) => state.serverFullFor);
  // The note belongs to one account. After a change of account the stored number no longer
  // matches, and the note stays away.
  const isServerFull = serverFullFor !== "" && serverFullFor === currentUserNumber();

  // The first match wins, so 0 is caught before it could be handed to fullTimeLabel as a time.
  function status(): string {
    if (card.isPreparing) return translateText("BACKUP_PREPARING");
    if (isBusy) return translateText("BACKUP_IN_PROGRESS");
    if (card.lastBackupAt === 0) return translateText("BACKUP_NEVER_RUN");
    return `${translateText("BACKUP_LAST_RUN")}: ${fullTimeLabel(card.lastBackupAt)}`;
  }

  return (
    <Block className={styles.now}>
      {isBusy ? (
        <BackupProgress label={label} percent={percent} />
      ) : (
        <AppButton
          data-testid="backupSettings_TouchableOpacity_runNow"
          disabled={card.disabled}
          onClick={card.onRun}
        >
          {translateText("BACKUP_NOW")}
        </AppButton>
      )}
      <p data-testid="backupStatus">{status()}</p>
      {isServerFull && !isBusy && <p>{translateText("BACKUP_SERVER_FULL")}</p>}
    </Block>
  );
}
