import { EScoketEvents } from "@/wire/enums";
import { isOn } from "@/wire/json";
import type { MessageKey } from "@/wire/records/message";
import { currentAccount } from "./engine/account";
import { deleteRows, insertRow, readCount, readRows, write } from "./engine/execute";
import { and, inChat, waitingToBeSent, where } from "./messages/filter";
import type { IfRefused } from "./messages/ifRefused";
import type { Row } from "./schema/catalogue";
import { AMENDS_MESSAGE } from "./schema/tables/queuedEvents";

/** An event that is kept until the server has it. */
export interface PendingSocketEvent {
  id: number;
  eventName: string;
  /** The payload as JSON text. */
  eventData: string;
  eventFor: string;
  hasCallback: boolean;
  /** Milliseconds of the server clock. */
  dateAdded: number;
  /** The event was stored with a change, and so is never too old to be sent. */
  tellsOfChange?: boolean;
  /** Something is undone here if the server refuses the event. */
  isUndoable?: boolean;
}

/** Stands in a `Hold` for every message of the account that is still to leave the chat. */
export const ALL_THAT_LEAVES = "*";

/** The chat that holds an event back, and the message that has to leave first, if there is one. */
export type Hold = Pick<MessageKey, "conversationId"> & Partial<Pick<MessageKey, "created">>;

type StoredEvent = Row<"pendingSocketEvents">;

function eventFrom(row: StoredEvent): PendingSocketEvent {
  return {
    id: row.id,
    eventName: row.eventName ?? "",
    eventData: row.eventData ?? "null",
    eventFor: row.eventFor ?? "",
    hasCallback: isOn(row.hasCallback),
    dateAdded: Number(row.dateAdded),
    tellsOfChange: isOn(row.tellsOfChange),
    isUndoable: row.ifRefused !== null,
  };
}

/** Resolves with the stored event's id. */
export async function addPendingsocketEvents({
  hold,
  ifRefused,
  ...event
}: Omit<PendingSocketEvent, "id"> & {
  hold?: Hold | undefined;
  ifRefused?: IfRefused | undefined;
}): Promise<number> {
  const held = { heldInChat: hold?.conversationId, heldForMessage: hold?.created };
  const values = {
    ...event,
    id: undefined,
    ...held,
    ifRefused: ifRefused && JSON.stringify(ifRefused),
  };
  return (await insertRow("pendingSocketEvents", values)).insertId;
}

/** The events that aren't held, in the order of storing. */
export async function getPendingSocketEvents(
  account = currentAccount(),
): Promise<PendingSocketEvent[]> {
  const rows = await readRows<StoredEvent>(
    "SELECT * FROM pendingSocketEvents WHERE eventFor = ? AND heldInChat IS NULL ORDER BY id",
    [account],
  );
  return rows.map(eventFrom);
}

/** Whether others have yet to hear of something that was changed here. */
export async function hasUntoldChanges(account = currentAccount()): Promise<boolean> {
  const untold =
    "SELECT EXISTS (SELECT 1 FROM pendingSocketEvents WHERE eventFor = ? AND tellsOfChange)";
  return (await readCount(untold, [account])) > 0;
}

export async function getChatsWithHeldEvents(account: string): Promise<string[]> {
  const rows = await readRows<{ heldInChat: string }>(
    "SELECT DISTINCT heldInChat FROM pendingSocketEvents WHERE eventFor = ? AND heldInChat NOT NULL",
    [account],
  );
  return rows.map(({ heldInChat }) => heldInChat);
}

/** Whether a setting of the chat has yet to be sent, even one that waits for a text to leave first. */
export async function hasUntoldSettings(chatId: string, account: string): Promise<boolean> {
  const untold = `SELECT EXISTS (SELECT 1 FROM pendingSocketEvents
    WHERE eventFor = ? AND eventName = ? AND instr(eventData, ?))`;
  return (await readCount(untold, [account, EScoketEvents.convoConfig, chatId])) > 0;
}

/** Which settings of the chat wait for a text to leave first. That may take days. */
export async function getHeldSettings(chatId: string, account: string): Promise<string[]> {
  const rows = await readRows<{ type: string | null }>(
    `SELECT eventData ->> '$.type' AS type FROM pendingSocketEvents
     WHERE eventFor = ? AND heldInChat = ? AND eventName = ?`,
    [account, chatId, EScoketEvents.convoConfig],
  );
  return rows.flatMap(({ type }) => type ?? []);
}

/** Whether the account has left the group, and the server is told once nothing of his is going out any more. */
export async function isLeavingGroup(chatId: string, account: string): Promise<boolean> {
  const held = `SELECT EXISTS (SELECT 1 FROM pendingSocketEvents
    WHERE eventFor = ? AND heldInChat = ? AND heldForMessage = ?)`;
  return (await readCount(held, [account, chatId, ALL_THAT_LEAVES])) > 0;
}

/**
 * Frees a chat's events whose message has been sent, refused or erased, and gives them in their order. An edit of a
 * message that was refused, or a reaction to it, goes on waiting: its author may send that again.
 */
export async function releaseHeldEvents(
  chatId: string,
  account: string,
): Promise<PendingSocketEvent[]> {
  const isAwaited = where("heldForMessage IN (created, ?)", ALL_THAT_LEAVES);
  const mayLeave = `(isMessageDelivered IS NOT 0 OR sentTime IS NULL AND ${AMENDS_MESSAGE})`;
  const waiting = and(inChat(account, chatId), isAwaited, waitingToBeSent(account), mayLeave);
  const { rows } = await write<StoredEvent>(
    `UPDATE pendingSocketEvents SET heldInChat = NULL WHERE eventFor = ? AND heldInChat = ?
       AND NOT EXISTS (SELECT 1 FROM messages WHERE ${waiting.sql}) RETURNING *`,
    [account, chatId, ...waiting.params],
  );
  return rows.map(eventFrom).sort((one, other) => one.id - other.id);
}

/** Resolves with the number of rows deleted. */
export async function deletePendingSocketEvent(
  id: number,
  account = currentAccount(),
): Promise<number> {
  return (await deleteRows("pendingSocketEvents", { id, eventFor: account })).rowsAffected;
}
