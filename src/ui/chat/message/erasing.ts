/** Erases messages between two people. */
import { hideCalls } from "@/messaging/chats/callHistory";
import { clearUpAfter } from "@/messaging/chats/clearUp";
import { assertSignedIn } from "@/messaging/friends/store";
import { eraseForEveryone, eraseForMe } from "@/messaging/send/erase";
import { reachesPartner } from "@/services/menus/erasing";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";

interface Chat {
  chatId: string;
  me: string;
}
type Messages = readonly MessageRecord[];

function isCallBanner({ type }: MessageRecord): boolean {
  return hasTrait(type, "call");
}

/**
 * `created` serves as the id. The set drops repeats and keeps the order: 5, 7, 5 becomes 5, 7.
 */
const idsOf = (messages: Messages) => [...new Set(messages.map(({ created }) => created))];

/**
 * One call banner among the messages rules it out for the whole selection.
 */
export function mayEraseForEveryone({ chatId }: Pick<Chat, "chatId">, messages: Messages): boolean {
  return reachesPartner(chatId) && !messages.some(isCallBanner);
}

/** Calls are only hidden: they stay in the call list. */
export async function deleteMessageForMe({ chatId, me }: Chat, messages: Messages): Promise<void> {
  assertSignedIn(me);
  const calls = idsOf(messages.filter(isCallBanner));
  const ids = idsOf(messages.filter((message) => !isCallBanner(message)));
  // A selection of calls alone skips the erasing and goes straight to hiding them.
  if (ids.length > 0) {
    const deleted = await eraseForMe({ account: me, chatId }, ids);
    // Works from what the erasing returned, so it has to come second.
    await clearUpAfter(deleted, { chatId, account: me });
  }
  // Not reached when the erasing fails, so the calls then stay visible too.
  await hideCalls(chatId, calls);
}

/** Leaves a marker on both phones, whoever wrote the messages. */
export async function deleteMessagesForEveryone(
  { chatId, me }: Chat,
  messages: Messages,
): Promise<void> {
  // Takes the messages as they are: call banners are ruled out by `mayEraseForEveryone`, which has
  // to be asked beforehand.
  const erased = await eraseForEveryone({ account: me, chatId }, idsOf(messages));
  await clearUpAfter(erased, { chatId, account: me });
}
