/*
 * Presents backup to the person and looks for the account's keys when the button is pressed. The
 * press runs through useBusy, so the button can show its loader while findKeys works. Keys that
 * are ready lead to onReady; otherwise findKeys itself opens a phrase screen or tells the failure,
 * and this view stays as it is.
 */
import { currentUserNumber } from "@/core/account";
import { requireSocketConnection } from "@/core/server/connection";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useBusy } from "@/ui/kit/useBusy";
import { findKeys } from "../setUp";
import styles from "./settings.module.css";

const PARAGRAPHS = [
  "BACKUP_GETSTARTED_DESC1",
  "BACKUP_GETSTARTED_DESC2",
  "BACKUP_GETSTARTED_DESC3",
] as const;

/** `onReady` is called when the account's keys can be used at once. */
export function BackupGetStarted({ onReady }: { onReady(): void }) {
  const [isBusy, whileBusy] = useBusy();

  async function start(): Promise<void> {
    // Without a connection the press ends here, before the spinner and before a phrase screen
    // could open.
    if (!requireSocketConnection()) return;
    // The account is read at the press, so it is the one signed in at that moment.
    if (await findKeys(currentUserNumber())) onReady();
  }

  return (
    <ScrollArea className={styles.introduction} data-testid="getStartedBackup_ScrollView_1">
      <Engraving icon="Upload" />
      <h2>{translateText("BACKUP_GETSTARTED_TITLE")}</h2>
      <p>{translateText("BACKUP_GETSTARTED_SUBTITLE")}</p>
      {PARAGRAPHS.map((paragraph) => (
        <p key={paragraph} className="secondary">
          {translateText(paragraph)}
        </p>
      ))}
      <AppButton
        data-testid="getStartedBackup_Pressable_start"
        showLoader={isBusy}
        onClick={() => void whileBusy(start)}
      >
        {translateText("BACKUP_GETSTARTED_BUTTON")}
      </AppButton>
    </ScrollArea>
  );
}
