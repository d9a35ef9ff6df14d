/*
 * Keeps the measured size of chat bubbles on their message rows, for the current account.
 * `updateForceHeightFlagByMessageId` raises a flag that `addMessageHeight` lowers as it stores a
 * new measurement; `updateMessageHeight` leaves the flag, the width and the font as they are.
 */
import type { MessageKey } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { readRow } from "../engine/execute";
import { byKey, inChat } from "./filter";
import { setColumns, setColumnsQuietly } from "./rows";

export interface BubbleLayout {
  height: number;
  width: number;
  /** The font scale at which the bubble was measured. */
  font: number;
}

export function addMessageHeight(
  key: MessageKey,
  { height, width, font }: BubbleLayout,
): Promise<void> {
  const layout = { messageHeight: height, messageWidth: width, messageFont: font };
  // Size and flag go into the same call, so that the request for a measurement ends with the one
  // that meets it.
  return setColumns(
    { ...layout, forceCalculateMessageHeightFlag: false },
    byKey(currentAccount(), key),
  );
}

export function updateMessageHeight(key: MessageKey, height: number | null): Promise<void> {
  return setColumnsQuietly({ messageHeight: height }, byKey(currentAccount(), key));
}

export function updateForceHeightFlagByMessageId(key: MessageKey): Promise<void> {
  return setColumns({ forceCalculateMessageHeightFlag: true }, byKey(currentAccount(), key));
}

/** The height of all of a chat's bubbles together; null when it has none. */
export async function getMessagesHeightOffset(chatId: string): Promise<number | null> {
  const { sql, params } = inChat(currentAccount(), chatId);
  // A negative height counts by its size and a null one is passed over: 40, -60 and null give 100.
  const total = `SELECT sum(abs(messageHeight)) AS height FROM messages WHERE ${sql}`;
  return (await readRow<{ height: number | null }>(total, params))?.height ?? null;
}
