/*
 * Asks the user through an action sheet and turns the outcome into one promised choice. Buttons
 * are matched to choices by position, so both arrays must keep the same order.
 */
import { actionSheetshow } from "@/core/commands";
import { translateText } from "@/core/texts";

export type KeyChangeChoice = "TRY_AGAIN" | "DISCARD" | "CANCEL";

const OPTIONS = ["TRY_AGAIN", "DISCARD", "CLOSE"] as const;
const CHOICES: readonly KeyChangeChoice[] = ["TRY_AGAIN", "DISCARD"];

/** Asks what is to become of a message that the friend's phone could not read. */
export function showKeyChangeAlert(): Promise<KeyChangeChoice> {
  return new Promise((resolve) => {
    actionSheetshow({
      isOpen: true,
      titleText: translateText("ENCRYPTION_KEY_UPDATED"),
      options: OPTIONS.map((key) => ({ text: translateText(key) })),
      cancelButtonIndex: OPTIONS.indexOf("CLOSE"),
      destructiveButtonIndex: -1,
      // Index 2, CLOSE, has no entry in CHOICES and so becomes CANCEL.
      buttonIndex: (index) => resolve(CHOICES[index] ?? "CANCEL"),
      // Does nothing after a button was pressed, as a promise settles only once.
      onActionSheetClose: () => resolve("CANCEL"),
    });
  });
}
