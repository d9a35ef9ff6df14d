import { plainAlerts } from "@/core/alerts";
import { type TextKey, translateText } from "@/core/texts";

/** Asked before messages go that may not come back. `needsWords`: the PIN doesn't open the backup. */
export function askToErase({ needsWords }: { needsWords: boolean }): Promise<boolean> {
  const words: TextKey[] = needsWords
    ? ["ERASE_NEEDS_WORDS", "ERASE_UNSTORED"]
    : ["ERASE_UNSTORED"];
  return plainAlerts.ask({
    title: translateText("DELETE_ALL_MY_MESSAGES"),
    message: words.map((word) => translateText(word)).join("\n\n"),
    confirmText: translateText("ERASE"),
    style: "destructive",
  });
}
