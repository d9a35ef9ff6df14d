/** The record of what was erased as a whole: a chat, or all of them, up to a stamp. */
import { ALL_CHATS } from "@/core/erasedSince";
import { getAccurateTime, keepStampsAfter } from "@/core/time/clock";
import type { SqlStatement } from "@/device";
import { chatOfGroups } from "@/wire/chatId";
import type { NamedMessage } from "@/wire/socket/shapes";
import { boundedTime } from "@/wire/time";
import { findRow, readCount, writeAll } from "../../engine/execute";
import { insertStatement } from "../../engine/statements";
import { and, type Filter, where } from "../filter";
import { removal } from "../rows";

export interface Erasure {
  /** Messages written up to this moment go, and are not taken in again. */
  upTo: number;
  /**
   * On an erasure for oneself: how far the erasing device had received messages. Those still on
   * their way were never seen, so they weren't meant. Without this, nothing that was written up to
   * `upTo` is taken in any more.
   */
  seenUpTo?: number | undefined;
  /**
   * Also on one for oneself: the newest messages that the erasing device had. Times alone don't tell,
   * since each device has heard of them in an order of its own.
   */
  had?: readonly NamedMessage[] | undefined;
  /**
   * The erasure was made on another device, which had neither the messages that wait here to be
   * sent nor later ones.
   */
  madeElsewhere?: boolean;
  /** The other one has erased the chat. What this account has chosen for its own voice isn't his to take. */
  isOthers?: boolean;
  /** The chat stays listed although nothing is left in it. */
  keepsChat?: boolean;
}

/** Stands in `erasures` for every chat of the account. */
export { ALL_CHATS };

/** No limit of an erasure ever moves back. */
export const LATEST_LIMITS = ["upTo", "keptOutUpTo", "seenUpTo", "purgedUpTo"]
  .map((limit) => `${limit} = max(${limit}, excluded.${limit})`)
  .join(", ");
export const NEVER_BACK = `ON CONFLICT DO UPDATE SET ${LATEST_LIMITS}`;

/** A stamp in the future counts as now, or it would silence the chat until then. */
export function limitsOf(erasure: Erasure) {
  const upTo = boundedTime(erasure.upTo, getAccurateTime());
  const seenUpTo = Math.min(erasure.seenUpTo ?? upTo, upTo);
  return { upTo, keptOutUpTo: erasure.seenUpTo === undefined ? upTo : 0, seenUpTo };
}

/** Holds unless an equally late erasure has been carried out, and has let nothing in that this one means. */
export function isNew(chatId: string, erasure: Erasure, account: string): Filter {
  const { upTo, keptOutUpTo, seenUpTo } = limitsOf(erasure);
  return where(
    `NOT EXISTS (SELECT 1 FROM erasures WHERE erasedFor = ? AND chatId IN (?, ?)
       AND upTo >= ? AND keptOutUpTo >= ? AND max(keptOutUpTo, seenUpTo) >= ?)`,
    ...[account, chatId, ALL_CHATS, upTo, keptOutUpTo, seenUpTo],
  );
}

// An `upTo` as late as a `purgedUpTo` takes more, since no message comes before it is written.
const COVERED = "max(upTo, purgedUpTo) <= ? AND keptOutUpTo <= ? AND seenUpTo <= ?";

export function record(chatId: string, erasure: Erasure, account: string): SqlStatement[] {
  const { upTo, keptOutUpTo, seenUpTo } = limitsOf(erasure);
  keepStampsAfter(upTo);
  const marks = and(
    where("erasedFor = ?", account),
    // The choice for all groups names nobody.
    chatId === ALL_CHATS
      ? where("chatId <> ?", chatOfGroups(account))
      : where("chatId = ?", chatId),
  );
  // Markers of when a setting of the chat was chosen are kept: an earlier choice may be on its way.
  const ofMessages = chatId !== ALL_CHATS && "CAST(messageId AS INTEGER) > 0";
  const covered = and(marks, ofMessages, where("CAST(messageId AS INTEGER) < ?", keptOutUpTo));
  const { sql, params } = insertStatement("erasures", {
    erasedFor: account,
    chatId,
    upTo,
    keptOutUpTo,
    seenUpTo,
    purgedUpTo: 0,
  });
  return [
    // An erasure of all chats says all that these markers said, and leaves no list of whom the
    // account wrote to. That of one chat goes with a self-destruct, which still needs the ids.
    chatId === ALL_CHATS
      ? removal(covered, "erasedMessages")
      : {
          sql: `UPDATE OR REPLACE erasedMessages SET author = '' WHERE ${covered.sql} AND author <> ''`,
          params: covered.params,
        },
    removal(and(marks, where(COVERED, upTo, keptOutUpTo, seenUpTo)), "erasures"),
    { sql: `${sql} ${NEVER_BACK}`, params },
  ];
}

export async function isErasedUpTo(upTo: number, account: string): Promise<boolean> {
  const { sql, params } = isNew(ALL_CHATS, { upTo }, account);
  return !(await readCount(`SELECT ${sql}`, params));
}

/** Whether this phone has closed every chat up to then, be it that they were opened again since. */
export async function isClosedUpTo(upTo: number, account: string): Promise<boolean> {
  const ofAll = await findRow("erasures", { erasedFor: account, chatId: ALL_CHATS });
  return (ofAll?.keptOutUpTo ?? 0) >= limitsOf({ upTo }).keptOutUpTo;
}

/** Closes every chat of the account, also those that aren't here, once they have been erased. */
export async function recordErasureOfAll(erasure: Erasure, account: string): Promise<void> {
  await writeAll(record(ALL_CHATS, erasure, account));
}

/**
 * Undoes `recordErasureOfAll` for chats that went from this phone alone after all. Messages that
 * are delivered again stay out, and a backup that another phone has made since may bring the chats
 * back.
 */
export async function reopenAll(account: string): Promise<void> {
  const sql = "UPDATE erasures SET upTo = 0 WHERE erasedFor = ? AND chatId = ?";
  await writeAll([{ sql, params: [account, ALL_CHATS] }]);
}

/** Holds once the chat has been erased up to a later moment than that. */
export const isErasedBeyond = (moment: number, chatId: string, account: string): Filter =>
  where(
    "EXISTS (SELECT 1 FROM erasures WHERE erasedFor = ? AND chatId IN (?, ?) AND upTo > ?)",
    ...[account, chatId, ALL_CHATS, moment],
  );

/** The chat's own erasure, and the one of all chats, which names none. */
export async function getErasuresOf(chatId: string, account: string) {
  const erasures = [chatId, ALL_CHATS].map((of) =>
    findRow("erasures", { erasedFor: account, chatId: of }),
  );
  return (await Promise.all(erasures)).flatMap((erasure) => erasure ?? []);
}
