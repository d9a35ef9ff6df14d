/*
 * Shows what one account holds and lets its older backup be given a password or restored. Both
 * buttons go through ask, which notes the step and opens one shared prompt; its OK button runs
 * submit, and submit branches on that step. The prompt's visibility and both typed passwords are
 * kept in the screen, so the prompt itself holds nothing. The account comes from the route, and
 * the figures, the search for a backup, the saving and the restore are all given that same
 * account.
 */
import { useEffect, useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { saveOlderBackupPassword } from "@/backup/olderBackup/password";
import { hasOlderBackup, type OlderRestore, restoreBackup } from "@/backup/olderBackup/restore";
import { alertService, showMessage } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Block } from "@/ui/kit/rows/SettingListItem";
import { useBusy } from "@/ui/kit/useBusy";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { CustomPromptForBackupAccount } from "./CustomPromptForBackupAccount";
import { useFigures } from "./figures";
import styles from "./olderBackup.module.css";

declare module "@/core/navigation" {
  interface RouteParams {
    /** The account, which needn't be the signed-in one. */
    BackupDB: { backUpQuon: string };
  }
}

/**
 * The Record type asks for a text for every outcome but "done", so an outcome added to
 * OlderRestore won't compile until it has a line here.
 */
const FAILURES: Record<Exclude<OlderRestore["outcome"], "done">, TextKey> = {
  busy: "BACKUP_SWITCH_BUSY",
  "wrong-password": "INVALID_PASSWORD",
  "no-space": "TRANSFER_DISK_FULL",
  failed: "RESTORE_FAILED",
};

/**
 * A finished restore can still lack files: a missing of 3 puts 3 into the text about missing
 * files, while 0 or nothing reads as complete.
 */
function endOf(restore: OlderRestore): string {
  if (restore.outcome !== "done") return translateText(FAILURES[restore.outcome]);
  return restore.missing
    ? translateText("BACKUP_DB_FILES_MISSING", restore.missing)
    : translateText("RESTORE_COMPLETE");
}

function useRestoreAvailable(quon: string): boolean {
  // False until the search answers, so the restore button appears only once a backup has been
  // found.
  const [isAvailable, setAvailable] = useState(false);
  useEffect(() => {
    inBackground("Looking for an older backup", hasOlderBackup(quon).then(setAvailable));
  }, [quon]);
  return isAvailable;
}

export function BackupDB({ params: { backUpQuon } }: ScreenProps<"BackupDB">) {
  const leave = useLeave();
  const figures = useFigures(backUpQuon);
  const restoreAvailable = useRestoreAvailable(backUpQuon);
  // Decides the prompt's wording, whether it has a second field, and what submit does. The
  // starting value is never seen, as only ask opens the prompt and it sets the step first.
  const [step, setStep] = useState<"backup" | "restore">("restore");
  const [isAsking, setIsAsking] = useState(false);
  const [password, setPassword] = useState("");
  const [confirmPassword, setConfirmPassword] = useState("");
  const [isBusy, whileBusy] = useBusy();

  function ask(next: typeof step): void {
    setStep(next);
    setIsAsking(true);
  }

  // Saves a new password. Each refusal returns before anything is stored and leaves the prompt
  // open with what was typed: "abc" against "abd" gives BACKUP_DB_DIFFERENT, and an empty field is
  // refused before the two are compared.
  async function handleSubmit(): Promise<void> {
    const refuse = (text: TextKey) =>
      alertService.show(translateText(text), { title: translateText("BACKUP_DB_ERROR") });
    if (!password || !confirmPassword) return refuse("BACKUP_DB_EMPTY");
    if (password !== confirmPassword) return refuse("BACKUP_DB_DIFFERENT");
    // Awaited before the prompt closes: if saving throws, the prompt stays open, no success is
    // shown, and the catch in submit tells of it.
    await saveOlderBackupPassword(backUpQuon, password);
    setIsAsking(false);
    showMessage(translateText("BACKUP_DB_PASSWORD_SAVED"), "success");
  }

  async function submit(): Promise<void> {
    try {
      // The await matters: a bare return would hand the promise on, and a rejection would slip
      // past the catch below.
      if (step === "backup") return await handleSubmit();
      // A restore reports its expected failures as an outcome, which endOf puts into words; only
      // what it throws reaches the catch.
      const end = await restoreBackup(backUpQuon, password);
      alertService.show(endOf(end), { title: translateText("BACKUP_DB_RESTORE") });
    } catch (error) {
      alertFailure("Saving a backup's password", error, translateText("SOMETHING_WENT_WRONG"));
    }
  }

  // Each text key also serves as the React key of its row, so none may appear twice.
  const rows: [TextKey, string | number][] = [
    ["BACKUP_DB_CONVERSATIONS", figures.totalConversations],
    ["BACKUP_DB_MESSAGES", figures.totalMessages],
    ["BACKUP_DB_MEDIA", figures.totalMedia],
    ["BACKUP_DB_FRIENDS", figures.totalContacts],
    ["BACKUP_DB_MEDIA_SIZE", figures.totalMediaSize],
    ["BACKUP_DB_SIZE", figures.dbSize],
  ];
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("BACKUP_DB")} onBack={leave} />
      <ScrollArea className={styles.page}>
        <Block title={translateText("BACKUP_DB_FIGURES")}>
          <dl className={styles.figures}>
            {rows.map(([label, figure]) => (
              <div key={label}>
                <dt>{translateText(label)}</dt>
                <dd>{figure}</dd>
              </div>
            ))}
          </dl>
        </Block>
        <div className={styles.actions}>
          {restoreAvailable && (
            <AppButton onClick={() => ask("restore")}>
              {translateText("BACKUP_DB_RESTORE")}
            </AppButton>
          )}
          <AppButton variant="soft" onClick={() => ask("backup")}>
            {translateText("BACKUP_DB_SET_PASSWORD")}
          </AppButton>
          <p>{translateText("BACKUP_DB_PASSWORD_NOTE")}</p>
        </div>
      </ScrollArea>
      <CustomPromptForBackupAccount
        visible={isAsking}
        title={translateText("BACKUP_DB_PROMPT")}
        message={translateText(
          step === "backup" ? "BACKUP_DB_PROMPT_BACKUP" : "BACKUP_DB_PROMPT_RESTORE",
        )}
        password={password}
        confirmPassword={confirmPassword}
        setPassword={setPassword}
        setConfirmPassword={setConfirmPassword}
        showConfirmPassword={step === "backup"}
        isBusy={isBusy}
        onCancel={() => setIsAsking(false)}
        onSubmit={() => inBackground("Answering the password prompt", whileBusy(submit))}
      />
    </Screen>
  );
}
