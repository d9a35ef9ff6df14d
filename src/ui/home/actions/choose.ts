import { actionSheetshow } from "@/core/commands";
import { type TextKey, translateText } from "@/core/texts";

interface Setting<Key> {
  title: string;
  /** What is in force gets a tick. */
  current?: Key;
}

/** An action sheet of these texts and "Cancel". Without a choice the answer is `undefined`. */
export function choose<Key extends TextKey>(
  keys: readonly Key[],
  setting?: Setting<Key>,
): Promise<Key | undefined> {
  return new Promise((resolve) =>
    actionSheetshow({
      isOpen: true,
      options: [...keys, "CANCEL" as const].map((key) => ({ text: translateText(key) })),
      destructiveButtonIndex: -1,
      cancelButtonIndex: keys.length,
      titleText: setting?.title,
      icons: keys.map((key) => (key === setting?.current ? "check" : "")),
      buttonIndex: (index) => resolve(keys[index]),
      onActionSheetClose: () => resolve(undefined),
    }),
  );
}
