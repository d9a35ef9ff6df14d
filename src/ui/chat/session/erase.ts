/*
 * Asks for whom messages should go, has the chat's kind erase them, and reloads the chat. The
 * right to erase for everyone is checked before the sheet opens and again after the choice,
 * because the state can change while the sheet is up.
 */
import { alertFailure } from "@/api/tellFailure";
import { translateText } from "@/core/texts";
import { isDiskFull } from "@/device/errors";
import { deleteChatOptionsActionSheet, ECHATDELETEOPTS } from "@/services/menus/erasing";
import type { MessageRecord } from "@/wire/records/message";
import type { ChatSession } from "./types";

/** Asks for whom, erases, and ends the selection. Never rejects. */
export async function deletemessage(
  session: ChatSession,
  messages: readonly MessageRecord[],
): Promise<void> {
  const { kind } = session;
  const isForMeOnly = !kind.takesChange(session.get(), "erasure", messages);
  const question = translateText(
    messages.length === 1 ? "ASK_ERASE_MESSAGE" : "ASK_ERASE_MESSAGES",
    messages.length,
  );
  const choice = await deleteChatOptionsActionSheet(question, isForMeOnly);
  if (choice === ECHATDELETEOPTS.CANCEL) return;
  const isForMe = choice === ECHATDELETEOPTS.ERASE_FOR_ME;
  if (!isForMe && !kind.takesChange(session.get(), "erasure", messages)) {
    // A person who is an admin no more is asked again, without that choice.
    return deletemessage(session, messages);
  }
  const erase = isForMe ? kind.eraseForMe : kind.eraseForEveryone;
  try {
    await erase(session.get(), messages);
    // Reached on success alone, so after a failure the same messages are still selected.
    session.endSelection();
  } catch (error) {
    const text = isDiskFull(error) ? translateText("ERASE_FAILED") : undefined;
    alertFailure("Erasing messages", error, text);
  }
  // Runs after a failure too, so the chat shows what is really stored.
  await session.reload();
}
