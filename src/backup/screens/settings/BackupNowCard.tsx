import { backupState } from "@/backup/backupState";
import { currentUserNumber } from "@/core/account";
import { useStore } from "@/core/createStore";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { ProgressBar } from "@/ui/kit/marks/Progress";
import { Block } from "@/ui/kit/rows/SettingListItem";
import styles from "./settings.module.css";
import type { useBackupProgress } from "./useBackupProgress";

interface BackupNowCardProps {
  progress: ReturnType<typeof useBackupProgress>;
  /** 0 for never. */
  lastBackupAt: number;
  isPreparing: boolean;
  disabled: boolean;
  onRun(): void;
}

const WHEN = { dateStyle: "medium", timeStyle: "short" } as const;

export function BackupNowCard(card: BackupNowCardProps) {
  const { isBusy, percent, label } = card.progress;
  const serverFullFor = useStore(backupState, (state) => state.serverFullFor);
  const isServerFull = serverFullFor !== "" && serverFullFor === currentUserNumber();

  function status(): string {
    if (card.isPreparing) return translateText("BACKUP_PREPARING");
    if (isBusy) return translateText("BACKUP_IN_PROGRESS");
    if (card.lastBackupAt === 0) return translateText("BACKUP_NEVER_RUN");
    const when = new Date(card.lastBackupAt).toLocaleString(undefined, WHEN);
    return `${translateText("BACKUP_LAST_RUN")}: ${when}`;
  }

  return (
    <Block className={styles.now}>
      {isBusy ? (
        <div className={styles.progress} role="status">
          <span>{label}</span>
          <ProgressBar
            variant="track"
            label={label}
            total={100}
            completed={percent ?? 0}
            indeterminate={percent === null}
          />
          {percent !== null && <span className="quon secondary">{percent} %</span>}
        </div>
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
