/** Sends again what the server never acknowledged. Runs may overlap: each row has one sender. */
import { currentUserNumber } from "@/core/account";
import { createSharedRuns } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { isImageOrVideo } from "@/core/helpers/content";
import { startBackgroundTask, stopBackgroundTask } from "@/core/media/transfers";
import { dbService } from "@/db";
import { membersOfChat, partnerInChat } from "@/wire/chatId";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { getFriendFromServer } from "../friends/lookup";
import { assertSignedIn } from "../friends/store";
import { resumeKeyChange } from "../keys/rotation";
import { messagingPorts } from "../ports";
import { envelopeKind } from "../send/envelope";
import { ensureConversation } from "../send/establish";
import { flushChat, needsUpload, type Route } from "../send/outbox";
import { resendUpload, withLocalMedia } from "./media";

const handedOn = createSharedRuns<unknown>();

async function logged(what: string, work: Promise<unknown>): Promise<void> {
  await work.catch((error: unknown) => logFailure(what, error));
}

/** For rows that another engine sends: a run that finds one under way joins it. */
function handOn(row: MessageRecord, send: () => Promise<unknown>): Promise<void> {
  const key = `${row.user}:${row.conversationId}:${row.created}`;
  return logged("Sending a waiting message", handedOn(key, send));
}

async function sendToFriend(route: Route, rows: readonly MessageRecord[]): Promise<void> {
  const { account, to } = route;
  const uploads = messagingPorts.media ? rows.filter(needsUpload) : [];
  if (uploads.length === 0 && rows.every(needsUpload)) return;

  // While these waited, the friend may have changed their key or lifted a block.
  await logged("Refreshing a friend", getFriendFromServer(to, account));
  const friend = await dbService.getFriendByNumber(to, account);
  if (friend?.isBlockedByMe || friend?.isBlockedByFriend) return;

  await flushChat(route);
  if (uploads.length === 0 || !friend?.secretKey) return;
  const conversation = await ensureConversation(to, account);
  const target = { friend, conversation, type: envelopeKind(friend, conversation) };
  assertSignedIn(account);
  await Promise.all(uploads.map((row) => handOn(row, () => resendUpload(row, target))));
}

async function sendToGroup(rows: readonly MessageRecord[], isPendingMessage: boolean) {
  const { groups } = messagingPorts;
  if (!groups) return;
  for (const row of rows) {
    await handOn(row, () =>
      groups.processSendingMessage(withLocalMedia(row), { isPendingMessage }),
    );
  }
}

/** The chats side by side: one that can't be served holds up no other. */
async function sendRows(rows: readonly MessageRecord[], isPendingMessage: boolean): Promise<void> {
  if (rows.length === 0) return;
  const account = currentUserNumber();
  const sendChat = async (chatId: string) => {
    const ofChat = rows.filter((row) => row.conversationId === chatId && row.user === account);
    if (!membersOfChat(chatId)) return sendToGroup(ofChat, isPendingMessage);
    const to = partnerInChat(chatId, account);
    if (to && to !== account) await sendToFriend({ account, chatId, to }, ofChat);
  };

  const chatIds = [...new Set(rows.map((row) => row.conversationId))];
  startBackgroundTask();
  await Promise.all(chatIds.map((chatId) => logged("Sending what waits", sendChat(chatId))));
  stopBackgroundTask();
}

function isOnServer(row: MessageRecord): boolean {
  return isImageOrVideo(row.type) && visualContentOf(row.content).path.startsWith("https:");
}

async function run(chatId?: string): Promise<void> {
  await logged("Finishing a key change", resumeKeyChange());
  const selection = await (chatId
    ? dbService.getPendingMessagesByGroupId(chatId)
    : dbService.getPendingMessages());
  // A group whose key is changing sends its rows itself, under the new key.
  const rows = (selection ?? []).filter(
    (row) => !globalState.processingGroupsChats.includes(row.conversationId),
  );
  await Promise.all(rows.filter(isOnServer).map(dbService.updateMessageSentStatusByMessageId));
  await sendRows(
    rows.filter((row) => !isOnServer(row)),
    true,
  );
}

/** One run over a chat, or over the whole account. Never rejects: what fails stays unsent. */
export function checkPendingInSentStateMessageAndStartSendingThem(chatId?: string): Promise<void> {
  return logged("Sending what waits", run(chatId));
}

/** Sends one unsent row, and with it whatever else waits in its one-to-one chat. */
export function sendPendingMessages(message: MessageRecord): Promise<void> {
  return sendRows([message], true);
}

/** For the group engine, once it has worked through a group's waiting messages. */
export async function checkGroupPendingMessages(chatId: string): Promise<void> {
  await sendRows((await dbService.getPendingMessagesByGroupId(chatId)) ?? [], false);
}
