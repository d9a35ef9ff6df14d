import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import type { SharedItem } from "@/services/links/intents";
import { openTarget } from "../targets/openTarget";
import type { Target } from "../targets/target";
import { previewFiles } from "./files";
import { sendTextToMultipleUsers } from "./texts";

/** The picker's send button. `close` takes the picker away. */
export async function onSendCallBack(
  items: readonly SharedItem[],
  targets: readonly Target[],
  close: () => void,
): Promise<void> {
  const files = items.filter((item) => "filePath" in item);
  if (files[0] && files[0] === items[0]) return previewFiles(files, targets, close);

  const texts = items.flatMap((item) => ("value" in item && item.value.trim()) || []);
  if (texts.length === 0) return;
  const refusals = await sendTextToMultipleUsers(targets, texts);
  close();

  const [only, ...others] = targets;
  if (refusals.length > 0) {
    alertService.show(refusals.join("\n"), { title: translateText("SHARE_NOT_ALL_SENT") });
  } else if (only && others.length === 0 && only.chatId !== globalState.currentChat) {
    inBackground("Opening the chat forwarded to", openTarget(only));
  }
}
