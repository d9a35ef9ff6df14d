/** What another device of the account has done to its calls. */
import { dbService } from "@/db";
import { callIdOf } from "@/db/messages/callMessages";
import { groupByChat } from "@/db/messages/groupByChat";
import { numberFrom, textFrom } from "@/wire/fields";
import { listFrom } from "@/wire/json";
import type { MessageRecord } from "@/wire/records/message";
import { idOfNote } from "@/wire/time";
import { earlierTurnsEnded } from "../../arrivals/order";
import { refreshCallLogs } from "../../chats/callHistory";
import type { OwnChange } from "./ownChange";

/**
 * Finds calls by their ids. A time names only a call that has no id, since somebody else's call may
 * have the same time. A chat that was cleared `upTo` a moment names all that it had by then.
 */
async function callsIn(
  { createds, ids, chatId, upTo }: Record<string, unknown>,
  account: string,
): Promise<MessageRecord[]> {
  // A call that had waited on the server along with this event is still being taken in.
  await earlierTurnsEnded();
  const times = new Set(listFrom(createds).map((time) => idOfNote(textFrom(time))));
  // Earlier releases send times alone.
  const names = ids === undefined ? undefined : new Set(listFrom(ids).map(textFrom));
  const calls = await dbService.getAllCallMessages(account);
  return calls.filter((call) => {
    if (call.conversationId === chatId && Number(call.created) <= numberFrom(upTo)) return true;
    const id = names && callIdOf(call);
    return id ? names.has(id) : times.has(idOfNote(call.created));
  });
}

async function refreshChatsOf(calls: readonly MessageRecord[]): Promise<void> {
  if (calls.length === 0) return;
  for (const chatId of new Set(calls.map(({ conversationId }) => conversationId))) {
    await dbService.setLastMessageOnMessageDelete(chatId);
  }
  await refreshCallLogs();
}

export const hideCalls: OwnChange = async (change, account) => {
  const calls = await callsIn(change, account);
  const byChat = groupByChat(calls, ({ conversationId }) => conversationId);
  for (const [chatId, hidden] of Object.entries(byChat)) {
    const createds = hidden.map(({ created }) => created);
    await dbService.hideCallLogsInChat(chatId, createds);
  }
  await refreshChatsOf(calls);
};

/** Takes the calls out of their chats and out of the call log: those that are named, or all of a kind up to a moment. */
export const deleteCalls: OwnChange = async (change, account) => {
  const calls = await callsIn(change, account);
  const upTo = numberFrom(change.upTo);
  if (upTo) {
    await dbService.deleteAllCallLogs(textFrom(change.kind), account, upTo);
    return refreshCallLogs();
  }
  for (const call of calls) await dbService.deleteCallLogMsgFromChat(call);
  // All at once, since each deletion reads all the account's calls. The notice of a call may still be on its way.
  const named = listFrom(change.ids).map(textFrom);
  await dbService.deleteCallLog(...new Set([...calls.map(callIdOf), ...named]));
  await refreshChatsOf(calls);
};
