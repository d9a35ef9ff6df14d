/** Sends again what the server never acknowledged. Runs may overlap: each row has one sender. */

import { currentUserNumber } from "@/core/account";
import { createLanes } from "@/core/async/serial";
import { isHeldForPin, oncePinHolds } from "@/core/changedPin";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { isImageOrVideo } from "@/core/helpers/content";
import { noteFailedHere } from "@/core/media/failedHere";
import { startBackgroundTask, stopBackgroundTask } from "@/core/media/transfers";
import { dbService } from "@/db";
import { partnerInChat } from "@/wire/chatId";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { getFriendFromServer } from "../friends/lookup";
import { resumeKeyChange } from "../keys/rotation";
import { flushChat, needsUpload, releaseHeld, sendInOrder } from "./queue";
import type { Route } from "./sealer";
import { wasJustRefused } from "./uploads";

/**
 * Hundreds of chats may wait, and their look-ups would all be ahead of one for a text that is just being
 * sent. Among those of `unhurried`, texts would wait for every stranger in a large group.
 */
const fewAtOnce = createLanes(2);

/** False while messages wait for the friend to lift a block. During a block of the account's own, none waits. */
async function refreshFriend(to: string, account: string): Promise<boolean> {
  // While these waited, the friend may have changed their key or lifted a block.
  const refreshing = fewAtOnce(() => getFriendFromServer(to, account));
  await tolerate("Refreshing a friend", refreshing);
  const friend = await dbService.getFriendByNumber(to, account);
  return !friend?.isBlockedByFriend || friend.isBlockedByMe;
}

async function sendToChat(route: Route, rows: readonly MessageRecord[], isPendingMessage: boolean) {
  const { account, chatId } = route;
  const to = partnerInChat(chatId, account);
  const uploads = rows.filter(needsUpload);
  const isNote = to === account;
  if (uploads.length === 0 && (isNote || rows.every(needsUpload))) return;
  if (to && !isNote && !(await refreshFriend(to, account))) {
    for (const row of rows) noteFailedHere(row);
    return;
  }

  // Rows that fail here are tried again by themselves, but that starts no upload.
  await tolerate("Sending what waits", flushChat(route));
  const refused = uploads.filter(wasJustRefused);
  for (const row of refused) noteFailedHere(row);
  await Promise.all(
    uploads
      .filter((row) => row.isMessageDelivered && !refused.includes(row))
      .map((row) => tolerate("Sending a file", sendInOrder(route, row, { isPendingMessage }))),
  );
}

/** The chats side by side: one that can't be served holds up no other. */
export async function sendRows(
  rows: readonly MessageRecord[],
  isPendingMessage: boolean,
): Promise<void> {
  const account = currentUserNumber();
  if (rows.length === 0) return;
  // The queue would hold them back as well, but only once their files are up.
  if (isHeldForPin()) {
    return oncePinHolds("messages", () => void checkPendingInSentStateMessageAndStartSendingThem());
  }
  const sendChat = async (chatId: string) => {
    const ofChat = rows.filter((row) => row.conversationId === chatId && row.user === account);
    await sendToChat({ account, chatId }, ofChat, isPendingMessage);
  };

  const chatIds = [...new Set(rows.map((row) => row.conversationId))];
  startBackgroundTask();
  await Promise.all(chatIds.map((chatId) => tolerate("Sending what waits", sendChat(chatId))));
  stopBackgroundTask();
}

function isOnServer(row: MessageRecord): boolean {
  return isImageOrVideo(row.type) && visualContentOf(row.content).path.startsWith("https:");
}

/** Sends the events about messages that a stopped app had stored and not yet released. */
async function releaseAllHeld(account: string): Promise<void> {
  const chatIds = await dbService.getChatsWithHeldEvents(account);
  await Promise.all(chatIds.map((chatId) => releaseHeld({ account, chatId })));
}

async function run(chatIds?: readonly string[]): Promise<void> {
  await tolerate("Finishing a key change", resumeKeyChange());
  const selection = await dbService.getPendingMessages();
  // Called after the read: an event that is still held belongs to a row of the selection, and
  // follows when that is sent.
  inBackground("Telling of changes", releaseAllHeld(currentUserNumber()));
  // A group whose key is changing sends its rows itself, under the new key.
  const rows = (selection ?? []).filter(
    ({ conversationId }) =>
      (!chatIds || chatIds.includes(conversationId)) &&
      !globalState.processingGroupsChats.includes(conversationId),
  );
  await Promise.all(rows.filter(isOnServer).map(dbService.updateMessageSentStatusByMessageId));
  await sendRows(
    rows.filter((row) => !isOnServer(row)),
    true,
  );
}

/** One run over some chats, or over the whole account. Never rejects: what fails stays unsent. */
export function checkPendingInSentStateMessageAndStartSendingThem(
  chatIds?: readonly string[],
): Promise<void> {
  return tolerate("Sending what waits", run(chatIds));
}

/** For the group engine, once it has worked through a group's waiting messages. */
export async function checkGroupPendingMessages(chatId: string): Promise<void> {
  await sendRows((await dbService.getPendingMessagesByGroupId(chatId)) ?? [], false);
}
