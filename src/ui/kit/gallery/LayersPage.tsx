/*
 * Opens the kit's layers from a grid of buttons. The sheet, the lock cover and the spinner are
 * drawn here and follow local flags, while alerts, prompts, toasts and action sheets are asked for
 * through services and drawn elsewhere. Answers come back to one helper that shows them as a
 * toast, so that a tester can see what a caller would receive.
 */
import { useState } from "react";
import { alertService, showMessage } from "@/core/alerts";
import { actionSheetshow } from "@/core/commands";
import { AppButton } from "../buttons/AppButton";
import { Screen, ScrollArea } from "../frame/Screen";
import { Cover } from "../layers/Cover";
import { Sheet } from "../layers/Sheet";
import { Spinner } from "../layers/Spinner";
import { Logo } from "../marks/Brand";
import { GroupOptionItem, OptionGroup } from "../rows/GroupOptionItem";
import styles from "./Gallery.module.css";

/**
 * Takes any type, since a question, a prompt and an action sheet may each answer with something
 * different.
 */
const say = (answer: unknown) => showMessage(`Answer: ${answer}`, "neutral");

/**
 * Erases nothing: whatever the question resolves with is only shown. It is shared by the Question
 * button, the lock cover's Ask and the sheet's Leave group, which tries the question above
 * different layers.
 */
function askToErase(): Promise<void> {
  const message = "Erase this chat for everyone? It can’t be brought back.";
  return alertService
    .ask({ title: "Yarvo", message, confirmText: "Erase", style: "destructive" })
    .then(say);
}

/**
 * Choosing "For a week" shows "Answer: 1", its place in the options. Cancel shows "Answer: -1" and
 * not 2, because ActionSheetHost reports a cancel by that number. A sheet that is closed without a
 * choice shows no answer. The destructive index of -1 matches no option, so no row is marked as
 * destructive.
 */
function offerDurations(): void {
  actionSheetshow({
    isOpen: true,
    titleText: "Mute this chat",
    options: [{ text: "For 8 hours" }, { text: "For a week" }, { text: "Cancel" }],
    cancelButtonIndex: 2,
    destructiveButtonIndex: -1,
    buttonIndex: say,
  });
}

export function LayersPage() {
  const [hasSheet, setSheet] = useState(false);
  // Has no button in the grid: the sheet's Lock row sets it and Unlock clears it. Neither touches
  // hasSheet, so the sheet is still open after unlocking.
  const [isLocked, setLocked] = useState(false);
  // No timer ends the wait. The spinner stays until its onCancel is called.
  const [isWaiting, setWaiting] = useState(false);
  // Each key is both the button's text and its React key, so the names must differ. The buttons
  // appear in the order written here.
  const openers = {
    Sheet: () => setSheet(true),
    "Action sheet": offerDurations,
    Question: askToErase,
    Notice: () => alertService.show("Quon copied"),
    Prompt: () => alertService.inputAlert({ title: "Name", message: "Only you see it." }).then(say),
    Spinner: () => setWaiting(true),
    Success: () => showMessage("Saved to your gallery", "success"),
    Failure: () => showMessage("Couldn’t save. Free some space and try again.", "error"),
  };

  return (
    <ScrollArea>
      <div className={styles.pairs}>
        {Object.entries(openers).map(([label, open]) => (
          <AppButton key={label} variant="soft" onClick={open}>
            {label}
          </AppButton>
        ))}
      </div>
      <Cover open={isLocked} rank="lock" animation="none" label="Locked">
        <Screen background="lock" className={styles.lock}>
          <Logo size={54} className={styles.seal} />
          <AppButton variant="soft" onClick={askToErase}>
            Ask
          </AppButton>
          <AppButton onClick={() => setLocked(false)}>Unlock</AppButton>
        </Screen>
      </Cover>
      <Sheet
        open={hasSheet}
        priority={99999999999999}
        label="Group options"
        onClose={() => setSheet(false)}
      >
        <OptionGroup>
          <GroupOptionItem buttonText="Mute" iconName="Mute" onClick={offerDurations} />
          <GroupOptionItem
            buttonText="Lock"
            iconName="OfflineLock"
            onClick={() => setLocked(true)}
          />
          <GroupOptionItem
            buttonText="Leave group"
            iconName="Signout"
            destructive
            onClick={askToErase}
          />
        </OptionGroup>
      </Sheet>
      <Spinner
        visible={isWaiting}
        textContent="Preparing your photos"
        onCancel={() => setWaiting(false)}
      />
    </ScrollArea>
  );
}
