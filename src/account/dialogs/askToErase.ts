import { alertService, plainAlerts } from "@/core/alerts";
import { type TextKey, translateText } from "@/core/texts";

interface Circumstances {
  /** The PIN doesn't open the backup. */
  needsWords: boolean;
  /** The other device was to be erased by now, and wasn't. Asked in the open account, so the question goes with that. */
  isOverdue?: boolean;
}

/** Asked before messages go that may not come back. */
export function askToErase({ needsWords, isOverdue }: Circumstances): Promise<boolean> {
  const words: TextKey[] = ["ERASE_UNSTORED"];
  if (needsWords) words.unshift("ERASE_NEEDS_WORDS");
  if (isOverdue) words.unshift("NOT_ERASED_THERE");
  const { ask } = isOverdue ? alertService : plainAlerts;
  return ask({
    title: translateText("DELETE_ALL_MY_MESSAGES"),
    message: words.map((word) => translateText(word)).join("\n\n"),
    confirmText: translateText("ERASE"),
    style: "destructive",
  });
}
