import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { sendFromOutside, type Written } from "@/messaging/send/text";
import { acceptRequestOf } from "../targets/acceptRequest";
import { refusalOf } from "../targets/refusal";
import { nameOfTarget, type Target } from "../targets/target";

type OnStoring = Written["onStoring"];

/** Seconds that a message lives in this chat. What is shared with a group stays. */
export async function timerOf({ kind, chatId }: Target): Promise<number> {
  if (kind === "group") return 0;
  return (await dbService.getConversationsbyId(chatId))?.bubbleMessageTimer ?? 0;
}

function routeTo(target: Target) {
  if (target.kind === "group") return { groupId: target.chatId };
  return { to: target.kind === "person" ? target.friend.userNumber : requireCurrentUser() };
}

/** Stops at the first text that can't go, and says why. */
async function sendTexts(
  target: Target,
  texts: readonly string[],
  onStoring: OnStoring,
): Promise<string | null> {
  const isSameAccount = watchAccount();
  try {
    for (const text of texts) {
      // Asked anew each time: every text counts against what a stranger may be sent.
      const refusal = await refusalOf(target);
      if (refusal || !isSameAccount()) return refusal;
      const written = { text, disappearsAfter: await timerOf(target), onStoring };
      const { message } = await sendFromOutside({ ...routeTo(target), ...written });
      const { created, type, user } = message;
      acceptRequestOf(target);
      // Noted without the text's words, which would outlive the message.
      await dbService.setMyLastMessageLocal({ created, type, user }, target.chatId);
    }
    return null;
  } catch (error) {
    logFailure("Forwarding a text", error);
    return translateText("SHARE_NOT_STORED", nameOfTarget(target));
  }
}

/**
 * Each text becomes a message of its own in each chat. Resolves once all are stored, with or
 * without a connection, and gives a sentence for every chat that didn't get them all.
 */
export async function sendTextToMultipleUsers(
  targets: readonly Target[],
  texts: readonly string[],
  onStoring?: OnStoring,
): Promise<string[]> {
  const refusals = await Promise.all(targets.map((target) => sendTexts(target, texts, onStoring)));
  return refusals.filter((refusal) => refusal !== null);
}
