/*
 * Works inside the running app: it adds senders as friends, times how the app catches up on their
 * messages, and times plain decrypting and inserting for comparison. Catching up is over only when
 * the store says so and the chat list shows the unread counts, so the list has to be on screen.
 * The caller disconnects before messages are left for the phone, or they would arrive before the
 * clock starts. Stored messages are counted before and after, since earlier runs leave theirs in
 * the table.
 */
import { createChatID } from "@/wire/chatId";
import { withoutChangeLog } from "../../bareEngine";
import type { Sealed, Sender } from "../../sealing";

/** The bare side commits in lots as large as the app's. */
const LOT = 250;
const PATIENCE_MS = 30_000;

/** The app's modules read the device as they load, so not before the app has started. */
async function app() {
  return {
    account: (await import("@/core/account")).currentUserNumber(),
    device: (await import("@/device")).device,
    transport: await import("@/transport"),
    ...(await import("@/core/store")),
    ...(await import("@/db")),
    ...(await import("@/db/engine/connection")),
  };
}

/**
 * Has to come before catchUp with the same senders: it stores the keys that belong to them and
 * creates the chats whose rows are watched. The result names the inbox that the caller fills.
 */
export async function befriend(senders: Sender[]): Promise<{ account: string; udid: string }> {
  const { account, dbService, device } = await app();
  for (const sender of senders) {
    const chatContainIDs = [account, sender.userNumber] as const;
    await dbService.addFriend({ ...sender, isInMyContacts: true }, true);
    await dbService.addConversation({ chatId: createChatID(...chatContainIDs), chatContainIDs });
  }
  return { account, udid: device.info.uniqueId };
}

async function countMessages(): Promise<number> {
  const connection = await (await app()).getDB();
  const { rows } = await connection.execute({ sql: "SELECT count(*) AS count FROM messages" });
  return Number(rows[0]?.count);
}

async function untilUnread(chatIds: string[], count: number): Promise<void> {
  // A chat without a badge counts as 0 below, which is how a read chat passes the wait for zero.
  const shown = (chatId: string) =>
    document.querySelector(`[data-testid="chatRow_${chatId}"] [data-testid="unreadCount"]`);
  const deadline = performance.now() + PATIENCE_MS;
  do {
    if (performance.now() > deadline) throw new Error(`The chat list never showed ${count} unread`);
    // Looks once per frame, and after at least one, so a count that is already right still costs a
    // frame.
    await new Promise(requestAnimationFrame);
  } while (chatIds.some((chatId) => Number(shown(chatId)?.textContent ?? 0) !== count));
}

/** From the wish to connect until "decrypting" has ended and the chat list shows what has come. */
export async function catchUp(expected: number, senders: Sender[]): Promise<number> {
  const { account, appStore, dbService, transport, updateSocketProcessedState } = await app();
  const chatIds = senders.map(({ userNumber }) => createChatID(account, userNumber));
  // Set back to zero, and awaited on screen, so that the counts seen later come from this run
  // alone.
  for (const chatId of chatIds) await dbService.updateConversationCountToZero(chatId);
  await untilUnread(chatIds, 0);
  const before = await countMessages();
  // Cleared before subscribing: a value left from the last run would pass for the end of this one.
  appStore.dispatch(updateSocketProcessedState(false));
  const processed = new Promise<void>((resolve) => {
    const stop = appStore.subscribe(() => {
      if (!appStore.getState().isSocketProcessed.isProcessed) return;
      stop();
      resolve();
    });
  });

  const started = performance.now();
  await Promise.all([transport.InitSocket(), processed]);
  // The messages have to be spread evenly: 5000 from 8 senders is 625 in each chat. With a
  // fraction, no count would match and the wait would run out.
  await untilUnread(chatIds, expected / senders.length);
  const ms = performance.now() - started;
  // Counted after the clock has stopped. A message too many fails the run just as a missing one
  // does.
  const stored = (await countMessages()) - before;
  if (stored !== expected) throw new Error(`${stored} of ${expected} messages were stored`);
  return ms;
}

export async function disconnect(): Promise<void> {
  (await app()).transport.disconnectSocket();
}

/** Into the chats with their senders, or all into one group. */
export async function decryptAndStore(messages: Sealed[], groupId?: string): Promise<number> {
  const { account, device, getDB } = await app();
  const connection = await getDB();
  const sql = `INSERT INTO messages (isMessageFor, conversationId, user, content, created, time, type,
    messageType, isMine, renderTime) VALUES (?, ?, ?, ?, ?, ?, 'text', 'normal', 0, 0)`;
  const insertion = async ({ userNumber, secretKey, content, created }: Sealed) => {
    const { data: text } = await device.ciphers.decryptText(secretKey, content);
    // A given group takes all the messages, whoever sent them. The key used is still the sender's.
    const chatId = groupId ?? createChatID(account, userNumber);
    return { sql, params: [account, chatId, userNumber, text, created, created] };
  };

  return withoutChangeLog(connection, async () => {
    const started = performance.now();
    for (let first = 0; first < messages.length; first += LOT) {
      const lot = messages.slice(first, first + LOT);
      // Decrypting within a lot runs side by side, yet the statements keep the order of the
      // messages. 5000 messages make 20 transactions.
      await connection.transaction(await Promise.all(lot.map(insertion)));
    }
    // Returned from inside, so whatever withoutChangeLog does afterwards isn't timed.
    return performance.now() - started;
  });
}
