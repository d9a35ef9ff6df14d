import { z } from "zod";
import { createChatID } from "@/wire/chatId";
import { DAY, SECOND } from "../time";
import { type Database, flagColumn, jsonColumn } from "./database";
import { forgetOldest } from "./forgetting";
import { type Patch, patched } from "./patch";

const memberRow = z.object({
  account: z.string(),
  /** The chat is a message request for this member. */
  isSpam: flagColumn,
  /** A stranger began it while this member took messages from everyone. */
  isUnasked: flagColumn,
  /** His list leaves the chat out: he has deleted it, or nothing has come in it yet. */
  isDeleted: flagColumn,
  isFriend: flagColumn,
  /** The stamp of the latest erasure of the chat for this member. */
  erasedUpTo: z.number(),
  /** What was written up to this time no longer reaches the member. */
  keptOutUpTo: z.number(),
  /** How far the device that erased the chat had received its messages. */
  seenUpTo: z.number(),
  mutedAt: z.number().nullable(),
  mutedMinutes: z.number().nullable(),
  /** When the mute was last chosen, or its end. */
  muteChosenAt: z.number(),
  /** With his own words: what his app sends by itself is no answer. */
  hasWritten: flagColumn,
  /** Names the first few messages and notices of this member, by which strangers are limited. */
  firstMessages: jsonColumn(z.array(z.string())),
});

const chatRow = z.object({
  chatId: z.string(),
  creator: z.string(),
  pushId: z.string(),
  createdAt: z.number(),
  /** What both members share (timer, locks), under the names it travels by. */
  details: jsonColumn(z.record(z.string(), z.unknown())),
});

const timesRow = z.object({
  /** When the last message came; it orders the chat list. */
  updatedAt: z.number(),
  /** When the newest message was written, which may be long before it came. */
  lastWritten: z.number(),
});

/** A chat in its member's list. Each value that is read costs as much as finding its row. */
const listedRow = chatRow.extend({
  updatedAt: z.number(),
  isSpam: flagColumn,
  isFriend: flagColumn,
  mutedAt: z.number().nullable(),
  mutedMinutes: z.number().nullable(),
  hasWritten: flagColumn,
  /** The other member, unless the chat is a note to self. */
  partner: z.string().nullable(),
  isPartnersSpam: flagColumn,
  isPartnersFriend: flagColumn,
});

const placeRow = z.object({ place: z.number() });

const entriesRow = z.object({ entries: z.number() });

const erasedRow = z.object({ chatId: z.string(), keptOutUpTo: z.number() });

const takenBackRow = z.object({
  chatId: z.string(),
  created: z.string(),
  takenBackBy: z.string(),
});

/** What one member of a chat has taken back, or some of it. */
export interface TakenBack {
  chatId: string;
  takenBackBy: string;
  ids: string[];
}

/**
 * By each member of a chat. Past this, his oldest are forgotten: whoever names made-up messages mustn't
 * push out what the other has taken back.
 */
const MOST_TAKEN_BACK = 1000;
/**
 * For the other member, no more are remembered than the chat may have had entries: hundreds of accounts may name made-up
 * messages to one person. Some never came here, such as those that were erased before they could leave their phone.
 */
const MOST_UNCOUNTED = 50;
/** A server that was put back to an earlier copy has forgotten a whole absence. Two people hardly write more often. */
const ONE_FORGOTTEN_IN = 5 * SECOND;
const TAKEN_BACK_MEMORY = 30 * DAY;
const TAKEN_BACK_AT_ONCE = 2000;

/** Everybody waits while that many are read. */
const READ_AT_ONCE = 200;

/** Of the chats that strangers have opened and the account hasn't answered, only the newest are listed, and as many requests. */
const MOST_UNANSWERED = 1000;
/** A phone of an earlier release deletes a request that isn't listed, so it is given more of those. */
const MOST_REQUESTS_FOR_EARLIER = 5000;
const IS_UNANSWERED = "(isSpam OR isUnasked) AND NOT hasWritten AND NOT isDeleted";

const conversationRow = chatRow.extend(timesRow.shape);
const CONVERSATION_COLUMNS = Object.keys(conversationRow.shape).join(", ");

export type Member = z.infer<typeof memberRow>;
type Erased = Pick<Member, "erasedUpTo" | "keptOutUpTo" | "seenUpTo">;
/** All that doesn't change with each message. */
export type Chat = z.infer<typeof chatRow> & { members: Member[] };
export type Conversation = Chat & z.infer<typeof timesRow>;
export type ListedMember = Pick<
  Member,
  "account" | "isSpam" | "isDeleted" | "isFriend" | "mutedAt" | "mutedMinutes"
>;
/** As much of a chat as a list shows. */
export type ListedChat = z.infer<typeof chatRow> & { updatedAt: number; members: ListedMember[] };

/** In somebody's own list. */
export interface OwnListedChat extends ListedChat {
  /** The other member, unless the chat is a note to self. */
  partner: string | null;
  /** Whether the list's owner has ever written there. */
  hasWritten: boolean;
}

function listedChat(account: string, row: z.infer<typeof listedRow>): OwnListedChat {
  const { partner, isPartnersSpam, isPartnersFriend, hasWritten, ...own } = row;
  const { isSpam, isFriend, mutedAt, mutedMinutes, ...chat } = own;
  const members = [{ account, isSpam, isDeleted: false, isFriend, mutedAt, mutedMinutes }];
  if (partner) {
    const flags = { isSpam: isPartnersSpam, isDeleted: false, isFriend: isPartnersFriend };
    const other = { account: partner, ...flags, mutedAt: null, mutedMinutes: null };
    if (partner < account) members.unshift(other);
    else members.push(other);
  }
  return { ...chat, members, partner, hasWritten };
}

export function conversationStore(db: Database) {
  // Only a deletion cascades, and no conversation is ever deleted.
  const membersOf = db.remember(["members"], (chatId: string) =>
    db.all(memberRow, "SELECT * FROM members WHERE chatId = ? ORDER BY account", chatId),
  );

  const chatOf = db.remember(["conversations", "members"], (chatId: string): Chat | null => {
    const row = db.get(chatRow, "SELECT * FROM conversations WHERE chatId = ?", chatId);
    return row && { ...row, members: membersOf(chatId) };
  });

  function chat(account: string, chatId: string): Chat | null {
    const found = chatOf(chatId);
    return found?.members.some((member) => member.account === account) ? found : null;
  }

  /** Every read goes through a member, so nobody is shown a chat that isn't theirs. */
  const seenBy = (account: string, condition: string, ...values: string[]) =>
    db.all(
      conversationRow,
      `SELECT ${CONVERSATION_COLUMNS} FROM conversations
       JOIN chatTimes USING (chatId) JOIN members USING (chatId)
       WHERE account = ? AND ${condition}`,
      account,
      ...values,
    );

  const idsWhere = (condition: string) => (account: string) =>
    db
      .all(
        z.object({ chatId: z.string() }),
        `SELECT chatId FROM members WHERE ${condition}`,
        account,
      )
      .map(({ chatId }) => chatId);

  /** How many messages and lines the two may ever have had there. */
  const mostEntriesOf = (chatId: string): number =>
    MOST_UNCOUNTED +
    (db.get(
      entriesRow,
      `SELECT entries + (SELECT coalesce(sum(max(0, until - since)), 0) FROM absences) / ${ONE_FORGOTTEN_IN} AS entries
       FROM chatTimes WHERE chatId = ?`,
      chatId,
    )?.entries ?? 0);

  /** The place from which on unanswered chats are listed. */
  const listedFrom = (account: string, isSpam: boolean, most: number) =>
    db.get(
      placeRow,
      `SELECT rowid AS place FROM members INDEXED BY membersUnanswered
       WHERE account = ? AND isSpam = ? AND ${IS_UNANSWERED} ORDER BY rowid DESC LIMIT 1 OFFSET ?`,
      ...[account, isSpam, most - 1],
    )?.place ?? 0;

  return {
    /**
     * The account's chats, without those that it has erased, those with closed accounts that it hadn't blocked, and a flood
     * of strangers'. Read as they are asked for, some at a time, of which perhaps none is listed.
     */
    *listOf(account: string, isForEarlier = false): Generator<OwnListedChat[]> {
      const mostRequests = isForEarlier ? MOST_REQUESTS_FOR_EARLIER : MOST_UNANSWERED;
      const chatsFrom = listedFrom(account, false, MOST_UNANSWERED);
      const requestsFrom = listedFrom(account, true, mostRequests);
      let after = 0;
      while (true) {
        const last = db.get(
          placeRow,
          `SELECT rowid AS place FROM members WHERE account = ? AND rowid > ?
           ORDER BY rowid LIMIT 1 OFFSET ${READ_AT_ONCE - 1}`,
          ...[account, after],
        )?.place;
        const rows = db.all(
          listedRow,
          `SELECT own.chatId, creator, pushId, createdAt, details, updatedAt,
             own.isSpam, own.isFriend, own.mutedAt, own.mutedMinutes, own.hasWritten, other.account AS partner,
             coalesce(other.isSpam, 0) AS isPartnersSpam, coalesce(other.isFriend, 0) AS isPartnersFriend
           FROM members AS own JOIN conversations USING (chatId) JOIN chatTimes USING (chatId)
           LEFT JOIN members AS other ON other.chatId = own.chatId AND other.account <> own.account
           JOIN accounts ON number = coalesce(other.account, own.account) AND (state <> 'closed' OR EXISTS (
             SELECT 1 FROM contacts WHERE owner = own.account AND contacts.other = number AND isBlocked))
           WHERE own.account = ? AND own.rowid > ? AND own.rowid <= ? AND NOT own.isDeleted
             AND (own.rowid >= iif(own.isSpam, ?, ?) OR own.hasWritten OR NOT (own.isSpam OR own.isUnasked) OR EXISTS (
               SELECT 1 FROM contacts WHERE owner = own.account AND contacts.other = other.account AND contacts.isFriend))
           ORDER BY own.rowid`,
          ...[account, after, last ?? Number.MAX_SAFE_INTEGER, requestsFrom, chatsFrom],
        );
        yield rows.map((row) => listedChat(account, row));
        if (!last) return;
        after = last;
      }
    },

    /** Where something that was written no longer reaches the account, and up to when. */
    erasedFor: (account: string) =>
      db.all(
        erasedRow,
        "SELECT chatId, keptOutUpTo FROM members WHERE account = ? AND keptOutUpTo > 0",
        account,
      ),

    idsOf: idsWhere("account = ?"),

    /** The account's chats, without those that it has erased. */
    listedFor: idsWhere("account = ? AND NOT isDeleted"),

    chat,

    find(account: string, chatId: string): Conversation | null {
      const found = chat(account, chatId);
      const times = db.get(timesRow, "SELECT * FROM chatTimes WHERE chatId = ?", chatId);
      return found && times && { ...found, ...times };
    },

    findByPushId(account: string, pushId: string): Conversation | null {
      const [row] = seenBy(account, "pushId = ?", pushId);
      return row ? { ...row, members: membersOf(row.chatId) } : null;
    },

    member: (chatId: string, account: string) =>
      membersOf(chatId).find((member) => member.account === account) ?? null,

    /** Makes the chat of the two unless it exists, and gives its id. */
    open(creator: string, other: string): string {
      const chatId = createChatID(creator, other);
      const now = Date.now();
      db.transaction(() => {
        db.run(
          "INSERT OR IGNORE INTO conversations (chatId, creator, createdAt) VALUES (?, ?, ?)",
          ...[chatId, creator, now],
        );
        db.run("INSERT OR IGNORE INTO chatTimes (chatId, updatedAt) VALUES (?, ?)", chatId, now);
        for (const account of [creator, other]) {
          db.run("INSERT OR IGNORE INTO members (chatId, account) VALUES (?, ?)", chatId, account);
        }
      });
      return chatId;
    },

    touch(chatId: string, written: number): void {
      const now = Date.now();
      // By a clock that runs ahead, an erasure would be older than what it takes.
      db.run(
        `UPDATE chatTimes SET updatedAt = ?, lastWritten = max(lastWritten, ?), entries = entries + 1
         WHERE chatId = ?`,
        ...[now, Math.min(written, now), chatId],
      );
    },

    /** For a line that leaves the chat in its place. */
    countEntry(chatId: string): void {
      db.run("UPDATE chatTimes SET entries = entries + 1 WHERE chatId = ?", chatId);
    },

    /** No stamp ever moves back. */
    noteErasure(chatId: string, account: string, stamps: Erased): void {
      const { erasedUpTo, keptOutUpTo, seenUpTo } = stamps;
      db.run(
        `UPDATE members SET erasedUpTo = max(erasedUpTo, ?), keptOutUpTo = max(keptOutUpTo, ?),
           seenUpTo = max(seenUpTo, ?) WHERE chatId = ? AND account = ?`,
        ...[erasedUpTo, keptOutUpTo, seenUpTo, chatId, account],
      );
      db.run(
        "DELETE FROM takenBack WHERE account = ? AND chatId = ? AND CAST(created AS INTEGER) <= ?",
        ...[account, chatId, keptOutUpTo],
      );
    },

    /** These messages have been deleted for `account`, and not just by himself for himself. */
    noteTakenBack(
      chatId: string,
      account: string,
      { by, ids }: { by: string; ids: readonly string[] },
    ): void {
      const possible = by === account ? MOST_TAKEN_BACK : mostEntriesOf(chatId);
      const most = Math.min(MOST_TAKEN_BACK, possible);
      db.run(
        `INSERT OR IGNORE INTO takenBack (account, chatId, created, takenBackBy, at)
         SELECT ?, ?, value, ?, ? FROM json_each(?)`,
        ...[account, chatId, by, Date.now(), JSON.stringify(ids)],
      );
      db.run(
        `DELETE FROM takenBack WHERE account = ?1 AND chatId = ?2 AND takenBackBy = ?3 AND created < (
           SELECT created FROM takenBack WHERE account = ?1 AND chatId = ?2 AND takenBackBy = ?3
           ORDER BY created DESC LIMIT 1 OFFSET ?4)`,
        ...[account, chatId, by, most - 1],
      );
    },

    /** Forgets which messages were taken back long ago. */
    forgetOld(): void {
      forgetOldest(db, "takenBack", "at", Date.now() - TAKEN_BACK_MEMORY);
    },

    /** Read as they are asked for: each of thousands may have taken back as much as is remembered. */
    *takenBackFor(account: string): Generator<TakenBack> {
      let last = { chatId: "", created: "", takenBackBy: "" };
      while (true) {
        const rows = db.all(
          takenBackRow,
          `SELECT chatId, created, takenBackBy FROM takenBack
           WHERE account = ? AND (chatId, created, takenBackBy) > (?, ?, ?)
           ORDER BY chatId, created, takenBackBy LIMIT ${TAKEN_BACK_AT_ONCE}`,
          ...[account, last.chatId, last.created, last.takenBackBy],
        );
        const found = new Map<string, TakenBack>();
        for (const { chatId, created, takenBackBy } of rows) {
          const name = `${chatId} ${takenBackBy}`;
          const taken = found.get(name) ?? { chatId, takenBackBy, ids: [] };
          taken.ids.push(created);
          found.set(name, taken);
        }
        yield* found.values();
        last = rows.at(-1) ?? last;
        if (rows.length < TAKEN_BACK_AT_ONCE) return;
      }
    },

    setPushId(chatId: string, pushId: string): void {
      db.run("UPDATE conversations SET pushId = ? WHERE chatId = ?", pushId, chatId);
    },

    setDetails(chatId: string, details: Conversation["details"]): void {
      db.run(
        "UPDATE conversations SET details = ? WHERE chatId = ?",
        JSON.stringify(details),
        chatId,
      );
    },

    /** Does nothing when `account` is no member. */
    updateMember(
      chatId: string,
      account: string,
      patch: Patch<Omit<Member, "account" | keyof Erased>>,
    ): void {
      const member = membersOf(chatId).find((candidate) => candidate.account === account);
      if (member) db.put("members", { chatId, ...patched(member, patch) });
    },
  };
}
