import { z } from "zod";
import { DAY } from "../time";
import { IS_AWAITED } from "./boxes";
import { type Database, flagColumn, jsonColumn } from "./database";
import type { DeviceRef } from "./devices";
import type { PostedFile } from "./fileClaims";
import { forgetOldest } from "./forgetting";
import { READ_FOR_PAGE, sizeRow, type Waiting } from "./page";

const postRow = z.object({
  id: z.number(),
  groupId: z.string(),
  sender: z.string(),
  created: z.string(),
  type: z.string(),
  file: z.string().nullable(),
});

const selectedRow = postRow
  .pick({ id: true, sender: true, created: true, file: true })
  .extend({ isAwaited: flagColumn });
type SelectedPost = z.infer<typeof selectedRow>;

const waitingRow = postRow.extend({ body: jsonColumn(z.record(z.string(), z.unknown())) });

/** What a post is known by: one sender writes one in a millisecond. */
export type GroupPost = z.infer<typeof postRow>;
export type WaitingPost = z.infer<typeof waitingRow>;

export interface NewPost extends Omit<GroupPost, "id"> {
  /** The name by which its receivers say that they have fetched it. */
  addedTime: string;
  body: object;
}

/** What the device names when it is done with a post; some say no more than the time. */
export interface PostName {
  messageId: string;
  chatId?: string | undefined;
  sender?: string | undefined;
}

/** Some of a group's posts. What isn't given is no condition. */
interface Selection {
  types?: readonly string[] | undefined;
  sender?: string | undefined;
  createds?: readonly string[] | undefined;
  upTo?: number | undefined;
  lastId?: number | undefined;
}

const MEMORY = 30 * DAY;

/**
 * An erasure names what is gone, and keeps its body for as long as it is remembered. One that the
 * server wrote itself doesn't.
 */
const ERASURE = "type = 'GROUP_DELETE_FOR_EVERY_ONE' AND instr(created, '.') = 0";

/** One that names single messages. */
const ERASURE_OF_SOME = `${ERASURE} AND body ->> 'content' LIKE '[%'`;

/** Of these, the last says all. */
const REPLACED = ["REQUEST_ADD_USER", "KEY_CHANGED", "messageSeen"] as const;
const IS_REPLACED = `type IN (${REPLACED.map((type) => `'${type}'`).join(", ")})`;

/** The type that a message has once it was erased by its id. */
const ERASED = "erasedForEveryone";

const READ_AT_ONCE = 500;
const LOOKED_THROUGH_AT_ONCE = 2000;

/** For the device of that account and id. */
const IS_IN_BOX =
  "groupCopies.inboxId = (SELECT inboxId FROM devices WHERE account = ? AND udid = ?)";

const amount = z.object({ amount: z.number() });
const accountRow = z.object({ account: z.string() });
const placeRow = z.object({ at: z.number(), id: z.number() });

/** An own post names who is still to get it, which may be many times its body. */
const BYTES_PER_AWAITED = '"123456789",'.length;

/** Only those that are given, so that an index finds a member's few among a group's thousands. */
function conditionsOf(groupId: string, { types, sender, createds, upTo, lastId }: Selection) {
  const conditions: [sql: string, value: string | number | undefined][] = [
    ["groupId = ?", groupId],
    ["type IN (SELECT value FROM json_each(?))", types && JSON.stringify(types)],
    ["sender = ?", sender],
    ["created IN (SELECT value FROM json_each(?))", createds && JSON.stringify(createds)],
    ["CAST(created AS INTEGER) <= ?", upTo],
    ["id <= ?", lastId],
  ];
  const given = conditions.flatMap(([sql, value]) => (value === undefined ? [] : { sql, value }));
  return {
    which: given.map(({ sql }) => sql).join(" AND "),
    values: given.map(({ value }) => value),
  };
}

/** What is written in groups: one post, and a copy for each device until that device has it. */
export function groupPostStore(db: Database) {
  /** Read as they are asked for: a group may have hundreds of thousands. */
  function* selected(groupId: string, selection: Selection): Generator<SelectedPost> {
    const { which, values } = conditionsOf(groupId, { ...selection, lastId: lastId() });
    const isOnes = selection.sender !== undefined;
    const behind = isOnes ? "created > ?" : "(sender, created) > (?, ?)";
    const index = selection.createds && !isOnes ? "INDEXED BY groupPostsByName" : "";
    let last = { sender: "", created: "" };
    while (true) {
      const posts = db.all(
        selectedRow,
        `SELECT id, sender, created, file, body <> '' AS isAwaited FROM groupPosts ${index}
         WHERE ${which} AND ${behind} ORDER BY sender, created LIMIT ${READ_AT_ONCE}`,
        ...[...values, ...(isOnes ? [last.created] : [last.sender, last.created])],
      );
      yield* posts;
      last = posts.at(-1) ?? last;
      if (posts.length < READ_AT_ONCE) return;
    }
  }

  /** The erasure up to which they have been looked through. After the last it begins anew. */
  let lookedUpTo = { at: 0, id: 0 };

  /** Most still wait for somebody who never comes back, so only some are looked at each time. */
  function forgetErasures(since: number): void {
    const next = db.all(
      placeRow,
      `SELECT at, id FROM groupPosts INDEXED BY groupErasuresByAge
       WHERE ${ERASURE} AND (at, id) > (?, ?) AND at < ? ORDER BY at, id
       LIMIT ${LOOKED_THROUGH_AT_ONCE}`,
      ...[lookedUpTo.at, lookedUpTo.id, since],
    );
    db.run(
      `DELETE FROM groupPosts WHERE id IN (SELECT value FROM json_each(?))
       AND NOT EXISTS (SELECT 1 FROM groupCopies WHERE post = groupPosts.id)`,
      JSON.stringify(next.map(({ id }) => id)),
    );
    lookedUpTo = (next.length === LOOKED_THROUGH_AT_ONCE && next.at(-1)) || { at: 0, id: 0 };
  }

  const lastId = () => total("SELECT coalesce(max(id), 0) AS amount FROM groupPosts");
  const total = (sql: string, ...values: (string | number)[]) =>
    db.get(amount, sql, ...values)?.amount ?? 0;

  return {
    find: (groupId: string, sender: string, created: string) =>
      db.get(
        postRow,
        "SELECT * FROM groupPosts WHERE groupId = ? AND sender = ? AND created = ?",
        ...[groupId, sender, created],
      ),

    /** Undefined once the post waits for the device no more. */
    bodyOf: ({ account, udid }: DeviceRef, groupId: string, sender: string, created: string) =>
      db.get(
        waitingRow.pick({ body: true }),
        `SELECT body FROM groupPosts JOIN groupCopies ON id = post
         WHERE ${IS_IN_BOX} AND groupId = ? AND sender = ? AND created = ?`,
        ...[account, udid, groupId, sender, created],
      )?.body,

    /** Gives the post's id. One that has the same name is replaced, and keeps its place. */
    put({ groupId, sender, created, type, addedTime, file, body }: NewPost): number {
      const post = db.get(
        z.object({ id: z.number() }),
        `INSERT INTO groupPosts (groupId, sender, created, type, addedTime, file, at, body)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET type = excluded.type, body = excluded.body,
           file = coalesce(excluded.file, file) RETURNING id`,
        ...[groupId, sender, created, type, addedTime, file, Date.now(), JSON.stringify(body)],
      );
      if (!post) throw new Error("A post has no id");
      return post.id;
    },

    /** For every device of these accounts, except the one from which it comes. */
    address(post: number, accounts: readonly string[], from: DeviceRef): void {
      const added = db.run(
        `INSERT OR IGNORE INTO groupCopies (inboxId, post, account)
         SELECT inboxId, ?, account FROM devices WHERE account IN (SELECT value FROM json_each(?))
         AND ${IS_AWAITED} AND NOT (account = ? AND udid = ?)`,
        ...[post, JSON.stringify(accounts), from.account, from.udid],
      );
      if (added > 0) return;
      db.run(
        `UPDATE groupPosts SET body = '' WHERE id = ?1 AND NOT (${ERASURE})
         AND NOT EXISTS (SELECT 1 FROM groupCopies WHERE post = ?1)`,
        post,
      );
    },

    /** Word of each message that was erased for everyone since then. One may name thousands. */
    *erasuresSince(groupId: string, since: number): Generator<WaitingPost> {
      let last = { at: since, id: Number.MAX_SAFE_INTEGER };
      while (true) {
        const next = db.get(
          waitingRow.extend({ at: z.number() }),
          `SELECT * FROM groupPosts WHERE groupId = ? AND (at, id) > (?, ?) AND ${ERASURE_OF_SOME}
           ORDER BY at, id LIMIT 1`,
          ...[groupId, last.at, last.id],
        );
        if (!next) return;
        yield next;
        last = next;
      }
    },

    /** The same for a phone that may have these messages from before, some at a time, and no erasure after `upTo`. */
    *repeatErasures(
      { account, udid }: DeviceRef,
      groupId: string,
      { since, upTo }: { since: number; upTo: number },
    ): Generator<void> {
      let last = { at: since, id: Number.MAX_SAFE_INTEGER };
      while (true) {
        const next = db.all(
          placeRow,
          `SELECT at, id FROM groupPosts WHERE groupId = ? AND (at, id) > (?, ?) AND at <= ?
           AND ${ERASURE_OF_SOME} ORDER BY at, id LIMIT ${READ_AT_ONCE}`,
          ...[groupId, last.at, last.id, upTo],
        );
        db.run(
          `INSERT OR IGNORE INTO groupCopies (inboxId, post, account)
           SELECT inboxId, value, account FROM devices CROSS JOIN json_each(?)
           WHERE account = ? AND udid = ?`,
          ...[JSON.stringify(next.map(({ id }) => id)), account, udid],
        );
        last = next.at(-1) ?? last;
        if (next.length < READ_AT_ONCE) return;
        yield;
      }
    },

    /** Whether this one message has been erased for everyone. */
    isErased: (groupId: string, sender: string, created: string) =>
      db.has(
        "SELECT 1 FROM groupPosts WHERE groupId = ? AND sender = ? AND created = ? AND type = ?",
        ...[groupId, sender, created, ERASED],
      ),

    /** A device that is to have the post's file keeps it from being removed. */
    claimFile(post: number): void {
      db.run(
        `INSERT OR IGNORE INTO fileClaims (file, inboxId, account, conversationId, sender, created)
         SELECT files.id, inboxId, devices.account, groupId, sender, created FROM groupPosts
         JOIN files ON files.id = file AND files.owner = sender AND files.kind = 'media'
         JOIN groupCopies ON post = groupPosts.id JOIN devices USING (inboxId)
         WHERE groupPosts.id = ? AND ${IS_AWAITED}`,
        post,
      );
    },

    /** Who has yet to get the post, or to fetch its file, on one device at least. */
    awaited: ({ id, file, created }: GroupPost): string[] =>
      db
        .all(
          accountRow,
          `SELECT groupCopies.account FROM groupCopies JOIN devices USING (inboxId)
           WHERE post = ? AND ${IS_AWAITED}
           UNION SELECT fileClaims.account FROM fileClaims JOIN devices USING (inboxId)
           WHERE file = ? AND created = ? AND ${IS_AWAITED}`,
          ...[id, file, created],
        )
        .map(({ account }) => account),

    lastId,

    /** Where the oldest posts lie that wait for the device, from behind the first id up to and with the second. */
    placesOf: ({ account, udid }: DeviceRef, after: number, upTo: number): Waiting[] =>
      db.all(
        sizeRow,
        `SELECT id AS position, groupId AS chat, sender AS author, octet_length(body) + iif(sender = ?, ${BYTES_PER_AWAITED} *
           (SELECT count(*) FROM groupCopies AS copies WHERE copies.post = id), 0) AS bytes
         FROM groupCopies JOIN groupPosts ON id = post
         WHERE ${IS_IN_BOX} AND post > ? AND post <= ? ORDER BY post LIMIT ${READ_FOR_PAGE}`,
        ...[account, account, udid, after, upTo],
      ),

    /** Those of them that the device is still to get: since it was told where they lie, some may have been taken back. */
    waitingAmong: ({ account, udid }: DeviceRef, ids: readonly number[]): WaitingPost[] =>
      db.all(
        waitingRow,
        `SELECT groupPosts.* FROM groupCopies JOIN groupPosts ON id = post
         WHERE ${IS_IN_BOX} AND post IN (SELECT value FROM json_each(?)) ORDER BY post`,
        ...[account, udid, JSON.stringify(ids)],
      ),

    /** Those of the named posts that wait for the device, some at a time. */
    *waitingAs({ account, udid }: DeviceRef, names: readonly PostName[]): Generator<GroupPost[]> {
      const isWhole = ({ chatId, sender }: PostName) => Boolean(chatId && sender);
      const vague = names.filter((name) => !isWhole(name));
      yield db.all(
        postRow,
        `SELECT groupPosts.* FROM json_each(?) CROSS JOIN groupPosts
         ON groupId = value ->> 'chatId' AND sender = value ->> 'sender'
         AND created = value ->> 'messageId'
         JOIN groupCopies ON post = groupPosts.id AND ${IS_IN_BOX}`,
        ...[JSON.stringify(names.filter(isWhole)), account, udid],
      );
      if (vague.length === 0) return;
      // Names without a chat or sender need all that waits, so it is read once for all of them.
      const isMeant = ({ created, groupId, sender: author }: GroupPost) =>
        vague.some(
          ({ messageId, chatId = groupId, sender = author }) =>
            messageId === created && chatId === groupId && sender === author,
        );
      const createds = JSON.stringify(vague.map(({ messageId }) => messageId));
      const end = lastId();
      for (let after = 0; after < end; ) {
        const upTo = total(
          `SELECT coalesce(max(post), ${end}) AS amount FROM (SELECT post FROM groupCopies
           WHERE ${IS_IN_BOX} AND post > ? ORDER BY post LIMIT ${READ_AT_ONCE})`,
          ...[account, udid, after],
        );
        const candidates = db.all(
          postRow,
          `SELECT groupPosts.* FROM groupCopies CROSS JOIN groupPosts ON groupPosts.id = post
           WHERE ${IS_IN_BOX} AND post > ? AND post <= ?
           AND created IN (SELECT value FROM json_each(?))`,
          ...[account, udid, after, upTo, createds],
        );
        yield candidates.filter(isMeant);
        after = upTo;
      }
    },

    /** The device is done with these. */
    acknowledge({ account, udid }: DeviceRef, posts: readonly GroupPost[]): void {
      db.run(
        `DELETE FROM groupCopies WHERE ${IS_IN_BOX} AND post IN (SELECT value FROM json_each(?))`,
        ...[account, udid, JSON.stringify(posts.map(({ id }) => id))],
      );
    },

    has: ({ account, udid }: DeviceRef, groupId: string, sender: string, created: string) =>
      db.has(
        `SELECT 1 FROM groupCopies JOIN groupPosts ON id = post
         WHERE ${IS_IN_BOX} AND groupId = ? AND sender = ? AND created = ?`,
        ...[account, udid, groupId, sender, created],
      ),

    hasWaiting: (account: string, groupId: string) =>
      db.has(
        `SELECT 1 FROM devices CROSS JOIN groupCopies USING (inboxId) JOIN groupPosts ON id = post
         WHERE devices.account = ? AND groupId = ? AND ${IS_AWAITED}`,
        account,
        groupId,
      ),

    /** The post that a member means, who may know it by either of its times. */
    named: (groupId: string, sender: string, name: string) =>
      db.get(
        postRow,
        `SELECT * FROM groupPosts WHERE groupId = ?1 AND sender = ?2 AND created = ?3
         UNION ALL SELECT * FROM groupPosts INDEXED BY groupPostsByAddedTime
         WHERE groupId = ?1 AND sender = ?2 AND addedTime = ?3 AND addedTime <> '' LIMIT 1`,
        ...[groupId, sender, name],
      ),

    /** Whether one of these is known to be by somebody else, and none by `sender`. */
    isByOthers: (groupId: string, sender: string, createds: readonly string[]) =>
      db.has(
        `SELECT 1 FROM groupPosts AS theirs INDEXED BY groupPostsByName WHERE groupId = ?1 AND sender <> ?2
         AND created IN (SELECT value FROM json_each(?3)) AND NOT EXISTS (SELECT 1 FROM groupPosts
           WHERE groupId = ?1 AND sender = ?2 AND created = theirs.created)`,
        ...[groupId, sender, JSON.stringify(createds)],
      ),

    /** Takes back what nobody is to read any more, one post at a time. Gives the file of each, if it has one. */
    *withdraw(groupId: string, selection: Selection): Generator<PostedFile | null> {
      for (const { id, sender, file, isAwaited } of selected(groupId, selection)) {
        if (isAwaited) db.run("DELETE FROM groupCopies WHERE post = ?", id);
        // The author may send an erased message once more, until he has heard of the erasure.
        if (selection.createds) {
          db.run("UPDATE groupPosts SET type = ?, at = ? WHERE id = ?", ERASED, Date.now(), id);
        }
        yield file === null ? null : { sender, file };
      }
    },

    /** All that waits for these accounts in one group, one post at a time. */
    *dropAllFor(accounts: readonly string[], groupId: string): Generator<void> {
      const names = JSON.stringify(accounts);
      for (const { id, isAwaited } of selected(groupId, {})) {
        if (isAwaited) {
          db.run(
            "DELETE FROM groupCopies WHERE post = ? AND account IN (SELECT value FROM json_each(?))",
            ...[id, names],
          );
        }
        yield;
      }
    },

    /** Drops posts of these types that wait for the accounts in one group. */
    dropFor(
      accounts: readonly string[],
      groupId: string,
      selection: Selection & { types: readonly (typeof REPLACED)[number][] },
    ): void {
      const { which, values } = conditionsOf(groupId, selection);
      db.run(
        `DELETE FROM groupCopies WHERE account IN (SELECT value FROM json_each(?))
         AND post IN (SELECT id FROM groupPosts INDEXED BY groupPostsReplaced
           WHERE body <> '' AND ${IS_REPLACED} AND ${which})`,
        ...[JSON.stringify(accounts), ...values],
      );
    },

    /**
     * Of the account's own read marks in the group, only the newest waits for each device, and reaches as far as any. In
     * the place of an earlier one, it would come ahead of a reaction that has been read since.
     */
    keepFurthestMark(account: string, groupId: string): void {
      const marks = `groupPosts INDEXED BY groupPostsReplaced
        WHERE groupId = ?1 AND ${IS_REPLACED} AND type = 'messageSeen' AND sender = ?2 AND body <> ''`;
      db.run(
        `UPDATE groupPosts SET body = json_set(body, '$.content', (SELECT body ->> 'content' FROM ${marks}
           ORDER BY CAST(nullif(body ->> 'content', '') AS INTEGER) DESC NULLS FIRST LIMIT 1))
         WHERE id = (SELECT max(id) FROM ${marks})`,
        ...[groupId, account],
      );
      db.run(
        `DELETE FROM groupCopies WHERE (inboxId, post) IN (
           SELECT inboxId, post FROM (
             SELECT inboxId, post, row_number() OVER (PARTITION BY inboxId ORDER BY post DESC) AS place
             FROM groupCopies WHERE account = ?2 AND post IN (SELECT id FROM ${marks}))
           WHERE place > 1)`,
        ...[groupId, account],
      );
    },

    /** Drops the post for devices for which more than this many wait. */
    dropWhereMoreThan: (
      count: number,
      { groupId, sender, created }: Omit<GroupPost, "id" | "type" | "file">,
    ) =>
      db.run(
        `DELETE FROM groupCopies WHERE post IN (
           SELECT id FROM groupPosts WHERE groupId = ? AND sender = ? AND created = ?)
         AND EXISTS (SELECT 1 FROM groupCopies AS waiting WHERE waiting.inboxId = groupCopies.inboxId
           LIMIT 1 OFFSET ?)`,
        ...[groupId, sender, created, count],
      ),

    bytesFrom: (sender: string) =>
      total("SELECT bytes AS amount FROM groupUse WHERE sender = ?", sender),

    /** Posts that everybody has are remembered for a while, and then forgotten. */
    forgetOld(): void {
      const since = Date.now() - MEMORY;
      forgetOldest(db, "groupPosts", "at", since, "body = ''");
      forgetErasures(since);
    },
  };
}
