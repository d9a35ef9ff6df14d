import { withDeadline } from "@/core/async/deadline";
import { fillChat } from "../chat/probe";

export { timeBareOpening, timeOpening } from "../chat/probe";
export { decryptAndStore, disconnect } from "../messages/probe";

const PATIENCE_MS = 60_000;
const POLL_MS = 10;

/** The app's modules read the device as they load, so not before the app has started. */
async function app() {
  return {
    account: (await import("@/core/account")).currentUserNumber(),
    device: (await import("@/device")).device,
    ...(await import("@/transport")),
    ...(await import("@/db")),
    ...(await import("@/db/engine/connection")),
    ...(await import("@/groups/actions")),
    ...(await import("@/groups/keys/groupKeys")),
  };
}

async function until(what: string, isSo: () => Promise<boolean>): Promise<void> {
  const waiting = async () => {
    while (!(await isSo())) await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  };
  await withDeadline(waiting(), PATIENCE_MS, what);
}

export async function createGroup(name: string) {
  const { account, device, groupActions, getGroupKey } = await app();
  const { groupId } = await groupActions.create({ name, members: [] });
  const groupKey = await getGroupKey(groupId, account);
  return { receiver: { account, udid: device.info.uniqueId }, groupId, groupKey };
}

/**
 * A group's names come when the chat is first opened, so this stores them, as for somebody who has
 * been in the group for a while.
 */
export async function meetMembers(groupId: string, members: readonly string[]): Promise<void> {
  const { InitSocket, disconnectSocket, dbService } = await app();
  for (const userNumber of members) {
    await dbService.addFriend(
      { userNumber, secretKey: "ab".repeat(32), isInMyContacts: true },
      true,
    );
  }
  disconnectSocket();
  await InitSocket();
  await until("The members", async () => {
    const group = await dbService.getConversationsbyId(groupId);
    return group?.chatContainIDs.length === members.length + 1;
  });
}

/** Measures from the wish to connect until all waiting messages are stored, the last of them with the id `last`. */
export async function catchUp(groupId: string, last: string, expected: number): Promise<number> {
  const { account, InitSocket, getDB } = await app();
  const connection = await getDB();
  const which = "FROM messages WHERE isMessageFor = ? AND conversationId = ?";
  async function countMessages(): Promise<number> {
    const sql = `SELECT count(*) AS count ${which}`;
    const { rows } = await connection.execute({ sql, params: [account, groupId] });
    return Number(rows[0]?.count);
  }
  async function isComplete(): Promise<boolean> {
    const sql = `SELECT 1 ${which} AND created = ?`;
    return (await connection.execute({ sql, params: [account, groupId, last] })).rows.length > 0;
  }
  const before = await countMessages();
  const started = performance.now();
  await InitSocket();
  await until("What waited", isComplete);
  const ms = performance.now() - started;
  const stored = (await countMessages()) - before;
  if (stored !== expected) throw new Error(`${stored} of ${expected} messages were stored`);
  return ms;
}

/** Messages are stored as read: a chat with unread ones would open at the first of them. */
export async function fillGroup(
  groupId: string,
  members: readonly string[],
  amount: { count: number; until: number },
): Promise<void> {
  await (await app()).dbService.updateConversationCountToZero(groupId);
  await fillChat(groupId, members, amount);
}
