import { z } from "zod";
import { EChatIdInitial } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import type { NamedMessage } from "@/wire/socket/shapes";
import { createCache } from "../cache";
import { SECOND } from "../time";
import { type Database, jsonColumn } from "./database";
import type { DeviceRef } from "./devices";
import { ISNT_NAMED, namesOf } from "./named";
import { fittingOnPage, READ_FOR_PAGE, sizeRow, type Waiting } from "./page";
import { nameOfNetwork } from "./storageUse";

const itemRow = z.object({
  position: z.number(),
  created: z.string(),
  conversationId: z.string(),
  sender: z.string(),
  /** How the item reaches the device; the socket side chooses the words. */
  kind: z.string(),
  body: jsonColumn(z.unknown()),
});

export type InboxItem = z.infer<typeof itemRow>;

/** Under which no second item waits for a device. */
export type ItemName = Pick<InboxItem, "created" | "conversationId" | "sender" | "kind">;

/** The kind of a message starts with this. All else is a notice. */
export const MESSAGE_KIND = "message ";

const IS_OF = "inboxId = (SELECT inboxId FROM devices WHERE account = ? AND udid = ?)";
const IS_MESSAGE = `kind GLOB '${MESSAGE_KIND}*'`;
/** From the account itself, or from somebody to whom it has written. Thousands of others may have taken something back. */
const IS_FROM_KNOWN = `(sender = inbox.account OR EXISTS (
  SELECT 1 FROM members WHERE members.account = inbox.account AND hasWritten AND chatId =
    '${EChatIdInitial.singleChatPrefix}' || min(sender, inbox.account) || '_' || max(sender, inbox.account)))`;
const IS_LISTED = "position IN (SELECT value FROM json_each(?))";
const IN_ORDER = "inbox INDEXED BY inboxInOrder WHERE";
const MESSAGES = `${IN_ORDER} ${IS_MESSAGE}`;
/** These have indexes of their own. Among a hundred thousand notices, each opening of the app would take long to find them. */
const ERASURES = `inbox INDEXED BY inboxErasures WHERE NOT ${IS_MESSAGE} AND body ->> 'isErasure' IS TRUE`;
const TAKING_BACK = `inbox INDEXED BY inboxTakingBack WHERE kind = '${MESSAGE_KIND}${EMsgTypes.deleteMessages}'`;
const PARTS = {
  erasures: ERASURES,
  knownErasures: `${ERASURES} AND ${IS_FROM_KNOWN}`,
  notices: `${IN_ORDER} NOT ${IS_MESSAGE} AND body ->> 'isErasure' IS NOT TRUE`,
};

export type InboxPart = keyof typeof PARTS;

/** Positions: from behind the first, up to and with the second. */
export type Stretch = readonly [after: number, upTo: number];

interface Withdrawal {
  chatIds: readonly string[];
  kinds: readonly string[];
  upTo: number;
  end: number;
  /** Of these kinds, what was written after that moment stays unless it is named. */
  spared?: { kinds: readonly string[]; after: number; named: readonly NamedMessage[] };
}

const NOTHING_SPARED = { kinds: [], after: 0, named: [] };

const LENGTHS_KEPT = 10_000;
/** Everybody waits while that many are deleted. */
const READ_AT_ONCE = 500;

const amount = z.object({ amount: z.number() });

/** What waits for a device, until that device says that it has it. */
export function inboxStore(db: Database) {
  const total = (sql: string, ...values: (string | number | boolean)[]) =>
    db.get(amount, sql, ...values)?.amount ?? 0;
  const lastPosition = () => total("SELECT coalesce(max(position), 0) AS amount FROM inbox");

  const lengths = createCache<number>(LENGTHS_KEPT, { ttl: SECOND });

  /** Where the oldest of these lie. Not even their bodies are read. */
  const sizesOf = ({ account, udid }: DeviceRef, which: string, [after, upTo]: Stretch) =>
    db.all(
      sizeRow,
      `SELECT position, conversationId AS chat, octet_length(body) AS bytes
       FROM ${which} AND ${IS_OF} AND position > ? AND position <= ?
       ORDER BY position LIMIT ${READ_FOR_PAGE}`,
      ...[account, udid, after, upTo],
    );

  /** As many as fit onto a page. */
  function onOnePage(device: DeviceRef, which: string, stretch: Stretch, mostBytes?: number) {
    const [after, upTo] = stretch;
    if (upTo <= after) return { positions: [], hasMore: false };
    const sizes = sizesOf(device, which, stretch);
    const positions = fittingOnPage(sizes, mostBytes).map(({ position }) => position);
    return { positions, hasMore: positions.length < sizes.length };
  }

  const itemsAt = (positions: readonly number[]): InboxItem[] =>
    db.all(
      itemRow,
      `SELECT * FROM inbox WHERE ${IS_LISTED} ORDER BY position`,
      JSON.stringify(positions),
    );

  /** They count as handed over now. */
  function take(positions: readonly number[]): InboxItem[] {
    if (positions.length === 0) return [];
    const listed = JSON.stringify(positions);
    db.run(`UPDATE inbox SET isHandedOver = 1 WHERE ${IS_LISTED} AND NOT isHandedOver`, listed);
    return itemsAt(positions);
  }

  return {
    /** How much waits for the devices that hold the account, or did a second ago. */
    lengthFor(account: string): number {
      const known = lengths.get(account);
      if (known !== undefined) return known;
      const length = total(
        `SELECT count(*) AS amount FROM inbox
         WHERE inboxId IN (SELECT inboxId FROM devices WHERE account = ? AND role IN ('primary', 'linked'))`,
        account,
      );
      lengths.set(account, length);
      return length;
    },

    /**
     * A repeat replaces the stored copy and keeps its place in the line. A device that was given the same words has them.
     * `text` is the body's JSON, for a caller who has it.
     */
    put(
      { account, udid }: DeviceRef,
      item: Omit<InboxItem, "position"> & { isFromStranger?: boolean },
      isHandedOver = false,
      text = JSON.stringify(item.body),
    ): void {
      db.run(
        `INSERT INTO inbox
         (inboxId, account, created, conversationId, sender, kind, body, isHandedOver, isFromStranger)
         VALUES ((SELECT inboxId FROM devices WHERE account = ?1 AND udid = ?2), ?1, ?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET body = excluded.body,
           isHandedOver = excluded.isHandedOver OR (isHandedOver AND body = excluded.body)`,
        ...[account, udid, item.created, item.conversationId, item.sender, item.kind],
        text,
        isHandedOver,
        item.isFromStranger ?? false,
      );
    },

    /** False once the message has been taken back, although word of that waits with it. */
    has: ({ account, udid }: DeviceRef, created: string, conversationId: string) =>
      db.has(
        `SELECT 1 FROM inbox WHERE ${IS_OF} AND created = ?3 AND conversationId = ?4
         AND NOT EXISTS (SELECT 1 FROM takenBack
           WHERE account = ?1 AND chatId = ?4 AND created = ?3 AND takenBackBy = sender)`,
        ...[account, udid, created, conversationId],
      ),

    /** Undefined once the item was deleted or taken back. */
    bodyOf: (
      { account, udid }: DeviceRef,
      { created, conversationId, sender, kind }: ItemName,
    ): unknown =>
      db.get(
        itemRow.pick({ body: true }),
        `SELECT body FROM inbox
         WHERE ${IS_OF} AND created = ? AND conversationId = ? AND sender = ? AND kind = ?`,
        ...[account, udid, created, conversationId, sender, kind],
      )?.body,

    /**
     * The oldest that tell the device of messages that were taken back, a page by those whom the account has answered, and
     * then so many bytes by others. Each still has to be handed over in its turn.
     */
    takenBackFor: (device: DeviceRef, upTo: number, mostOfStrangers: number) => [
      ...itemsAt(onOnePage(device, `${TAKING_BACK} AND ${IS_FROM_KNOWN}`, [0, upTo]).positions),
      ...itemsAt(
        onOnePage(device, `${TAKING_BACK} AND NOT ${IS_FROM_KNOWN}`, [0, upTo], mostOfStrangers)
          .positions,
      ),
    ],

    /** Whether word of what strangers have erased takes more than that. */
    hasStrangersErasuresBeyond: (device: DeviceRef, upTo: number, mostBytes: number) =>
      onOnePage(device, `${ERASURES} AND NOT ${IS_FROM_KNOWN}`, [0, upTo], mostBytes).hasMore,

    /** The oldest messages there, as many as fit onto a page. They don't count as handed over. */
    messagesFor: (device: DeviceRef, stretch: Stretch) =>
      itemsAt(onOnePage(device, MESSAGES, stretch).positions),

    /** Which of a chat's messages don't wait for the device: it has them, or never will. */
    notWaiting(
      { account, udid }: DeviceRef,
      chatId: string,
      createds: readonly string[],
    ): string[] {
      const found = db.all(
        z.object({ created: z.string() }),
        `SELECT value AS created FROM json_each(?) WHERE NOT EXISTS (
           SELECT 1 FROM inbox WHERE ${IS_OF} AND created = value AND conversationId = ?)`,
        ...[JSON.stringify(createds), account, udid, chatId],
      );
      return found.map(({ created }) => created);
    },

    waitingFor: ({ account, udid }: DeviceRef) =>
      db.all(itemRow, `SELECT * FROM inbox WHERE ${IS_OF} ORDER BY position`, account, udid),

    lastPosition,

    /** 0 when nothing waits for the device. */
    lastPositionFor: ({ account, udid }: DeviceRef) =>
      total(
        `SELECT coalesce(max(position), 0) AS amount FROM inbox INDEXED BY inboxInOrder WHERE ${IS_OF}`,
        ...[account, udid],
      ),

    /** The oldest items of one part. No more than these is read. */
    takePage(device: DeviceRef, part: InboxPart, stretch: Stretch, mostBytes?: number) {
      const { positions, hasMore } = onOnePage(device, PARTS[part], stretch, mostBytes);
      return { items: take(positions), hasMore };
    },

    /** Where the oldest messages lie, for whoever chooses which of them to `take` first. */
    placesOf: (device: DeviceRef, stretch: Stretch): Waiting[] =>
      sizesOf(device, MESSAGES, stretch),

    take,

    bytesBetween: (sender: string, account: string, isFromStranger: boolean) =>
      total(
        "SELECT bytes AS amount FROM inboxUse WHERE sender = ? AND account = ? AND isFromStranger = ?",
        ...[sender, account, isFromStranger],
      ),

    bytesFrom: (sender: string) =>
      total("SELECT total(bytes) AS amount FROM inboxUse WHERE sender = ?", sender),

    bytesFromStrangers: (account: string) =>
      total(
        "SELECT total(bytes) AS amount FROM inboxUse WHERE account = ? AND isFromStranger",
        account,
      ),

    bytesFromStrangersAt: (network: string, account: string) =>
      total(
        "SELECT total(bytes) AS amount FROM inboxUse WHERE account = ? AND isFromStranger AND network = ?",
        ...[account, nameOfNetwork(network)],
      ),

    /** All that waits there of this stranger counts for that network from now on. */
    noteNetwork(sender: string, account: string, network: string): void {
      db.run(
        "UPDATE inboxUse SET network = ? WHERE sender = ? AND account = ? AND isFromStranger",
        ...[nameOfNetwork(network), sender, account],
      );
    },

    countFor: ({ account, udid }: DeviceRef) =>
      total(`SELECT count(*) AS amount FROM inbox WHERE ${IS_OF}`, account, udid),

    hasMoreThan: (count: number, { account, udid }: DeviceRef) =>
      db.has(`SELECT 1 FROM inbox WHERE ${IS_OF} LIMIT 1 OFFSET ?`, account, udid, count),

    /** Whether any of these kinds was written after that moment, besides what is named. */
    hasOfChat: (
      { account, udid }: DeviceRef,
      chatId: string,
      kinds: string[],
      after: number,
      named: readonly NamedMessage[] = [],
    ) =>
      db.has(
        `SELECT 1 FROM inbox WHERE ${IS_OF} AND conversationId = ?
         AND kind IN (SELECT value FROM json_each(?)) AND CAST(created AS INTEGER) > ?
         AND ${ISNT_NAMED}`,
        ...[account, udid, chatId, JSON.stringify(kinds), after, namesOf(named)],
      ),

    /** To be called when all that waits has been sent to the device. */
    markHandedOver({ account, udid }: DeviceRef): void {
      db.run(
        `UPDATE inbox INDEXED BY inboxInOrder SET isHandedOver = 1
         WHERE ${IS_OF} AND NOT isHandedOver`,
        ...[account, udid],
      );
    },

    /** The same for some of it. */
    markSomeHandedOver({ account, udid }: DeviceRef, names: readonly ItemName[]): void {
      db.run(
        `UPDATE inbox SET isHandedOver = 1 WHERE position IN (
           SELECT position FROM json_each(?) CROSS JOIN inbox ON ${IS_OF}
           AND created = value ->> 'created' AND conversationId = value ->> 'conversationId'
           AND sender = value ->> 'sender' AND kind = value ->> 'kind')`,
        ...[JSON.stringify(names), account, udid],
      );
    },

    /** A device can only be done with what it was given: a newer item under that name stays. */
    remove({ account, udid }: DeviceRef, created: string, conversationId: string): void {
      db.run(
        `DELETE FROM inbox
         WHERE ${IS_OF} AND created = ? AND conversationId = ? AND isHandedOver`,
        ...[account, udid, created, conversationId],
      );
    },

    removeAt(position: number): void {
      db.run("DELETE FROM inbox WHERE position = ?", position);
    },

    /** Whatever waits under these two names. */
    removeOfChat({ account, udid }: DeviceRef, chatId: string, kind: string): void {
      db.run(
        `DELETE FROM inbox WHERE ${IS_OF} AND conversationId = ? AND kind = ?`,
        ...[account, udid, chatId, kind],
      );
    },

    /** Whether a read mark waits under these two names that reaches further. */
    hasReadMarkBeyond: (
      { account, udid }: DeviceRef,
      chatId: string,
      kind: string,
      readUpTo: number,
    ) =>
      db.has(
        `SELECT 1 FROM inbox WHERE ${IS_OF} AND conversationId = ? AND kind = ?
         AND CAST(body -> 'payload' ->> 'lastCreated' AS INTEGER) > ?`,
        ...[account, udid, chatId, kind, readUpTo],
      ),

    /**
     * What was written in the chats up to then, a page at a time: hundreds of thousands may wait. What has come
     * behind the position `end` stays.
     */
    *withdraw(
      { account, udid }: DeviceRef,
      { chatIds, kinds, upTo, end, spared = NOTHING_SPARED }: Withdrawal,
    ): Generator<void> {
      const [chats, which] = [JSON.stringify(chatIds), JSON.stringify(kinds)];
      let after = 0;
      while (true) {
        const last = total(
          `SELECT coalesce(max(position), 0) AS amount FROM (
             SELECT position FROM inbox INDEXED BY inboxInOrder WHERE ${IS_OF} AND position > ? AND position <= ?
             ORDER BY position LIMIT ${READ_AT_ONCE})`,
          ...[account, udid, after, end],
        );
        if (last === 0) return;
        db.run(
          `DELETE FROM inbox INDEXED BY inboxInOrder WHERE ${IS_OF} AND position > ? AND position <= ?
           AND conversationId IN (SELECT value FROM json_each(?))
           AND kind IN (SELECT value FROM json_each(?))
           AND (CAST(created AS INTEGER) <= ? OR CAST(body ->> 'time' AS INTEGER) BETWEEN 1 AND ?)
           AND NOT (kind IN (SELECT value FROM json_each(?)) AND CAST(created AS INTEGER) > ?
             AND ${ISNT_NAMED})`,
          ...[account, udid, after, last, chats, which, upTo, upTo],
          ...[JSON.stringify(spared.kinds), spared.after, namesOf(spared.named)],
        );
        after = last;
        yield;
      }
    },

    /**
     * For a device that names a message by its time alone. Two senders can share a millisecond, so that may only name what
     * the device was given, and nothing when it was given two.
     */
    removeHandedOver({ account, udid }: DeviceRef, created: string, type: string): void {
      db.run(
        `DELETE FROM inbox WHERE position = (
           SELECT max(position) FROM inbox
           WHERE ${IS_OF} AND created = ? AND kind = ? AND isHandedOver HAVING count(*) = 1)`,
        ...[account, udid, created, MESSAGE_KIND + type],
      );
    },
  };
}
