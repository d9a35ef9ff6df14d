import { actionSheetshow } from "@/core/commands";
import { type TextKey, translateText } from "@/core/texts";

/** An action sheet of these texts and "Cancel". Without a choice the answer is `undefined`. */
export function choose<Key extends TextKey>(keys: readonly Key[]): Promise<Key | undefined> {
  return new Promise((resolve) =>
    actionSheetshow({
      isOpen: true,
      options: [...keys, "CANCEL" as const].map((key) => ({ text: translateText(key) })),
      destructiveButtonIndex: -1,
      cancelButtonIndex: keys.length,
      buttonIndex: (index) => resolve(keys[index]),
    }),
  );
}
