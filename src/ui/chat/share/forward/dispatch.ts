import { showMessage } from "@/core/alerts";
import { watchAccount } from "@/core/async/lateReplies";
import { inBackground } from "@/core/debugLog";
import { trim } from "@/core/helpers/text";
import { countText, translateText } from "@/core/texts";
import type { SharedItem } from "@/services/links/handedIn";
import { MAX_TEXT_LENGTH } from "../../composer/composition";
import { openTarget, targetToOpen, tellOfForwarding } from "../targets/openTarget";
import { tellOfRefusals } from "../targets/refusal";
import type { Target } from "../targets/target";
import { previewFiles } from "./files";
import { sendTextToMultipleUsers } from "./texts";

/** Another app's text may be of any length. */
function fitting(text: string): string {
  if (text.length <= MAX_TEXT_LENGTH) return text;
  showMessage(translateText("PASTE_WAS_CUT", countText(MAX_TEXT_LENGTH)), "neutral");
  // Never through an emoji: half of one can't be sent.
  return text.slice(0, MAX_TEXT_LENGTH).replace(/[\uD800-\uDBFF]$/, "");
}

/**
 * The picker's send button. `close` takes the picker away: as a document's preview opens, or else once something is stored.
 * Tells whether anything was sent.
 */
export async function onSendCallBack(
  items: readonly SharedItem[],
  targets: readonly Target[],
  close: () => void,
  fromChat?: string,
): Promise<boolean> {
  const files = items.filter((item) => "filePath" in item);
  const texts = items.flatMap((item) => ("value" in item && fitting(trim(item.value))) || []);
  if (files.length > 0) {
    const canHaveCaption = files.some(({ fileType }) => fileType !== "document");
    const caption = canHaveCaption ? texts.join("\n") : "";
    const isSent = await previewFiles(files, targets, { caption, closePicker: close, fromChat });
    if (!isSent || canHaveCaption) return isSent;
  }
  if (texts.length === 0) return files.length > 0;
  const isSameAccount = watchAccount();
  const refusals = await sendTextToMultipleUsers(targets, texts);
  // Another app's words may exist nowhere else.
  const isSent = files.length > 0 || refusals.length < targets.length;
  if (isSent) close();

  const next = targetToOpen(targets);
  if (refusals.length > 0) tellOfRefusals(refusals);
  else if (next) inBackground("Opening the chat forwarded to", openTarget(next));
  else tellOfForwarding(targets, isSameAccount);
  return isSent;
}
