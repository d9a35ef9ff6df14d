import { randomUUID } from "node:crypto";
import { z } from "zod";
import { WHOCANPOSTINGROUP } from "@/wire/enums";
import { DAY } from "../time";
import { type Database, flagColumn, jsonColumn } from "./database";
import { FORGOTTEN_AT_ONCE, forgetOldest } from "./forgetting";
import { type Patch, patched } from "./patch";

const MEMORY = 30 * DAY;

const detailsSchema = z.object({
  groupName: z.string(),
  groupDescription: z.string().default(""),
  /** The id of its picture's file. */
  picture: z.string().nullable().default(null),
  whoCanPost: z.enum(WHOCANPOSTINGROUP).default(WHOCANPOSTINGROUP.EVERYONE),
  pushId: z.string().default(""),
  isPublicGroup: z.boolean().default(false),
  categoryId: z.string().default(""),
  /** When its name, description and picture were chosen, and who may post. */
  chosenAt: z.record(z.string(), z.number()).default({}),
});

const groupRow = z.object({
  id: z.string(),
  creator: z.string(),
  createdAt: z.number(),
  updatedAt: z.number(),
  details: jsonColumn(detailsSchema),
  publicKey: z.string(),
  /** The private key, under the server's secret. */
  sealedKey: z.string(),
  /** Of the link that invites to it. */
  linkKey: z.string().nullable(),
  /** The stamp of the latest erasure of all its messages. */
  erasedUpTo: z.number(),
  /** Kept as long as somebody has yet to hear of it, and so that its id stays taken. */
  isDeleted: flagColumn,
});

const memberRow = z.object({
  account: z.string(),
  /** `declined` an invitation, was `uninvited`, or `left` and has the group `deleted` too. */
  standing: z.enum(["none", "invited", "joined", "left", "deleted", "declined", "uninvited"]),
  /** When the member last joined, and 0 when he never has. */
  joinedAt: z.number(),
  /** When the member was last invited, and 0 when he never was. */
  invitedAt: z.number(),
  /** The member's request to join. */
  request: z.enum(["none", "pending", "refused"]),
  /** Counts only for a member who has joined. */
  isAdmin: flagColumn,
  isInvitedAdmin: flagColumn,
  /** When these two were last settled, by an admin or by himself. */
  rightsChosenAt: z.number(),
  /** Of the link that he has opened. */
  linkKey: z.string().nullable(),
  /** The stamp of the latest erasure of all his messages. */
  erasedUpTo: z.number(),
  /** When he last deleted the group, and 0 when he never has. He may have come back since. */
  forgottenAt: z.number(),
  mutedAt: z.number().nullable(),
  mutedMinutes: z.number().nullable(),
  muteChosenAt: z.number(),
});

const MEMBER_COLUMNS = Object.keys(memberRow.shape).join(", ");

/** The view stays out of the list of members: it is long, and thousands may have left a group. */
const fullRow = memberRow.extend({
  /** Since when he has had the group's chat: he keeps it as he leaves, until he deletes it. 0 when he has none. */
  chatSince: z.number(),
  /** Until when he was told what happens in that chat. 0 for whoever is in the group, or has no such chat. */
  leftAt: z.number(),
  /** The stamp of the latest erasure of the whole group that he was told of, as of the last change here. */
  emptiedUpTo: z.number(),
  /** When an admin last invited him, let him in or forgave him. 0 for whoever has only come by a public group's link. */
  allowedAt: z.number(),
  /** The group as it was when he had to go, which is all that he may see of it. */
  lastView: jsonColumn(z.record(z.string(), z.unknown())).nullable(),
});

export type Group = z.infer<typeof groupRow>;
export type GroupDetails = Group["details"];
export type GroupMember = z.infer<typeof memberRow>;

/** For whoever asks about one group after the other: of hundreds of members, each further column costs its time. */
const presenceRow = memberRow.pick({ account: true, joinedAt: true });

export type Presence = z.infer<typeof presenceRow>;
type FullMember = z.infer<typeof fullRow>;

/** An index leaves out the others. The engine uses it only for a statement that repeats this, whatever else that asks. */
const INSIDE = "standing IN ('joined', 'invited')";

/** Of those who aren't inside and have been, or who ask to be. No view shows more, and most events read them. */
const OUTSIDERS_LISTED = 1500;

const idRow = z.object({ groupId: z.string() });
const accountRow = memberRow.pick({ account: true });

const NEW_MEMBER: Omit<FullMember, "account"> = {
  standing: "none",
  joinedAt: 0,
  invitedAt: 0,
  request: "none",
  isAdmin: false,
  isInvitedAdmin: false,
  rightsChosenAt: 0,
  linkKey: null,
  erasedUpTo: 0,
  forgottenAt: 0,
  mutedAt: null,
  mutedMinutes: null,
  muteChosenAt: 0,
  chatSince: 0,
  leftAt: 0,
  emptiedUpTo: 0,
  allowedAt: 0,
  lastView: null,
};

/** Whoever was in a group before has its chat from then. */
function chatSinceOf({ standing, joinedAt, chatSince }: typeof NEW_MEMBER): number {
  if (standing === "joined") return chatSince || joinedAt;
  return standing === "deleted" ? 0 : chatSince;
}

function leftAtOf(before: typeof NEW_MEMBER, { standing, leftAt }: typeof NEW_MEMBER): number {
  if (standing === "joined" || standing === "deleted") return 0;
  return before.standing === "joined" ? Date.now() : leftAt;
}

/** Whoever is out of a group keeps what an admin erases there meanwhile, also once he is back. */
export const emptiedUpToOf = (
  group: Pick<Group, "erasedUpTo"> | null,
  { standing, joinedAt, emptiedUpTo }: typeof NEW_MEMBER,
): number =>
  group && standing === "joined" && group.erasedUpTo > joinedAt ? group.erasedUpTo : emptiedUpTo;

export function groupStore(db: Database) {
  const find = db.remember(["chatGroups"], (id: string) =>
    db.get(groupRow, "SELECT * FROM chatGroups WHERE id = ?", id),
  );

  // Only a deletion cascades, and by then nobody asks for the group any more.
  const membersOf = db.remember(["groupMembers"], (id: string): readonly GroupMember[] =>
    db.all(
      memberRow,
      `SELECT ${MEMBER_COLUMNS} FROM groupMembers WHERE rowid IN (
         SELECT rowid FROM groupMembers WHERE groupId = ?1 AND ${INSIDE}
         UNION SELECT rowid FROM (SELECT rowid FROM groupMembers WHERE groupId = ?1
           AND (standing NOT IN ('joined', 'invited', 'none') OR request <> 'none')
           ORDER BY rowid DESC LIMIT ${OUTSIDERS_LISTED}))
       ORDER BY rowid`,
      id,
    ),
  );

  /** Reads the one row, and not the whole list, which would be read anew after each change. */
  const member = (id: string, account: string) =>
    db.get(
      fullRow,
      "SELECT * FROM groupMembers WHERE groupId = ? AND account = ?",
      ...[id, account],
    );

  /**
   * Deletes some of those who had left a group before it was closed: tens of thousands may have, and each may have a long
   * view. Whoever has deleted it stays named like all who were told of the end.
   */
  function forgetLeavers(): void {
    const ended = db.get(
      groupRow.pick({ id: true, updatedAt: true }),
      "SELECT id, updatedAt FROM chatGroups WHERE namesLeavers = 1 LIMIT 1",
    );
    if (!ended) return;
    const { id, updatedAt: closedAt } = ended;
    const some = (which: string) =>
      `rowid IN (SELECT rowid FROM groupMembers WHERE groupId = ? AND ${which} LIMIT ${FORGOTTEN_AT_ONCE})`;
    const counts = [
      db.run(`DELETE FROM groupMembers WHERE ${some("standing <> 'deleted'")}`, id),
      db.run(
        `UPDATE groupMembers SET forgottenAt = ?, joinedAt = 0
         WHERE ${some("standing = 'deleted' AND (forgottenAt < ? OR joinedAt > 0)")}`,
        ...[closedAt, id, closedAt],
      ),
    ];
    if (counts.every((count) => count < FORGOTTEN_AT_ONCE)) {
      db.run("UPDATE chatGroups SET namesLeavers = 0 WHERE id = ?", id);
    }
  }

  return {
    find,
    member,
    forgetLeavers,
    /** Those who are inside, and the newest of the others: tens of thousands may have left. */
    membersOf,

    /** The same, and in any case `account`, if the group knows him. */
    membersWith(id: string, account: string): readonly GroupMember[] {
      const members = membersOf(id);
      if (members.some((listed) => listed.account === account)) return members;
      const own = member(id, account);
      return own ? [own, ...members] : members;
    },

    /** Those of `accounts` whom the group knows, however long ago they left. */
    membersAmong: (id: string, accounts: readonly string[]): GroupMember[] =>
      db.all(
        memberRow,
        `SELECT ${MEMBER_COLUMNS} FROM groupMembers
         WHERE groupId = ? AND account IN (SELECT value FROM json_each(?)) ORDER BY rowid`,
        ...[id, JSON.stringify(accounts)],
      ),

    /** Who has erased all of his messages between these times, and up to when. */
    erasersIn: (id: string, since: number, until = Number.MAX_SAFE_INTEGER) =>
      db.all(
        memberRow.pick({ account: true, erasedUpTo: true }),
        `SELECT account, max(upTo) AS erasedUpTo FROM groupErasers
         WHERE groupId = ? AND upTo > ? AND upTo <= ? GROUP BY account`,
        ...[id, since, until],
      ),

    /** Who is in the group. Kept in memory, these lists would drive out the ones that are needed again. */
    presencesIn: (id: string): Presence[] =>
      db.all(
        presenceRow,
        `SELECT account, joinedAt FROM groupMembers
         WHERE groupId = ? AND ${INSIDE} AND standing = 'joined' ORDER BY rowid`,
        id,
      ),

    idsOf: (account: string) =>
      db
        .all(idRow, "SELECT groupId FROM groupMembers WHERE account = ? ORDER BY rowid", account)
        .map(({ groupId }) => groupId),

    /** How many his list shows, and how many of these he has never joined. */
    listLengthOf: (account: string) =>
      db.get(
        z.object({ all: z.number(), unanswered: z.number() }),
        `SELECT count(*) AS "all", coalesce(sum(joinedAt = 0), 0) AS unanswered FROM groupMembers
         WHERE account = ? AND (standing NOT IN ('none', 'deleted') OR request = 'pending')`,
        account,
      ) ?? { all: 0, unanswered: 0 },

    newest: () =>
      db.get(groupRow, "SELECT * FROM chatGroups WHERE NOT isDeleted ORDER BY rowid DESC LIMIT 1"),

    findByLink: (linkKey: string) =>
      db.get(groupRow, "SELECT * FROM chatGroups WHERE linkKey = ? AND NOT isDeleted", linkKey),

    /** Whoever has uploaded a picture can give it to several groups. */
    idsByPicture: (file: string) =>
      db
        .all(
          groupRow.pick({ id: true }),
          "SELECT id FROM chatGroups WHERE details ->> 'picture' = ?",
          file,
        )
        .map(({ id }) => id),

    findByPushId(account: string, pushId: string): Group | null {
      return db.get(
        groupRow,
        `SELECT chatGroups.* FROM chatGroups JOIN groupMembers ON groupId = id
         WHERE account = ? AND ${INSIDE} AND details ->> 'pushId' = ?`,
        ...[account, pushId],
      );
    },

    create(
      {
        id,
        creator,
        publicKey,
        sealedKey,
      }: Pick<Group, "id" | "creator" | "publicKey" | "sealedKey">,
      details: z.input<typeof detailsSchema>,
    ): void {
      const now = Date.now();
      db.run(
        `INSERT INTO chatGroups (id, creator, createdAt, updatedAt, details, publicKey, sealedKey)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
        ...[id, creator, now, now, JSON.stringify(detailsSchema.parse(details))],
        ...[publicKey, sealedKey],
      );
    },

    setDetails({ id, details }: Group, patch: Patch<GroupDetails>): void {
      const next = JSON.stringify(patched(details, patch));
      db.run("UPDATE chatGroups SET details = ?, updatedAt = ? WHERE id = ?", next, Date.now(), id);
    },

    /** Something was written, which orders the chat list. */
    touch(id: string): void {
      db.run("UPDATE chatGroups SET updatedAt = ? WHERE id = ?", Date.now(), id);
    },

    /** Gives the new link's key. The one before is forgotten. */
    renewLink(id: string): string {
      const key = randomUUID();
      db.run("UPDATE chatGroups SET linkKey = ? WHERE id = ?", key, id);
      return key;
    },

    noteErasure(id: string, upTo: number): void {
      db.run("UPDATE chatGroups SET erasedUpTo = max(erasedUpTo, ?) WHERE id = ?", upTo, id);
    },

    /** The same for what one member wrote. Of the earlier stamps, those are kept after which somebody has left. */
    noteEraser(id: string, account: string, upTo: number): void {
      db.run(
        `UPDATE groupMembers SET erasedUpTo = max(erasedUpTo, ?) WHERE groupId = ? AND account = ?`,
        ...[upTo, id, account],
      );
      db.run(
        `DELETE FROM groupErasers WHERE groupId = ?1 AND account = ?2 AND upTo < ?3 AND NOT EXISTS (
           SELECT 1 FROM groupMembers WHERE groupId = ?1 AND leftAt > 0 AND leftAt >= upTo)`,
        ...[id, account, upTo],
      );
      db.put("groupErasers", { groupId: id, account, upTo });
    },

    /** Whoever had left, and was only asked back or asks to be, has left like all others. Gives these accounts. */
    dismissReturners: (id: string): string[] =>
      db
        .all(
          accountRow,
          `UPDATE groupMembers SET standing = 'left', request = 'none'
           WHERE groupId = ? AND (${INSIDE} OR request = 'pending') AND standing <> 'joined' AND chatSince > 0
           RETURNING account`,
          id,
        )
        .map(({ account }) => account),

    /** Its key goes at once. Whoever is told of the end stays named for a while: an earlier phone may have it. */
    close(id: string): void {
      const now = Date.now();
      db.run(
        `UPDATE chatGroups SET isDeleted = 1, namesLeavers = 1, updatedAt = ?, sealedKey = '', linkKey = NULL,
           details = ? WHERE id = ?`,
        ...[now, JSON.stringify({ groupName: "" }), id],
      );
      db.run(
        `UPDATE groupMembers
         SET standing = 'deleted', request = 'none', forgottenAt = ?, joinedAt = 0, chatSince = 0, linkKey = NULL,
           lastView = NULL
         WHERE groupId = ? AND (${INSIDE} OR request = 'pending')`,
        ...[now, id],
      );
      db.run("DELETE FROM groupErasers WHERE groupId = ?", id);
      forgetLeavers();
    },

    /** Forgets who was in groups that ended long ago. */
    forgetOld(): void {
      const hasEnded = "(SELECT isDeleted AND NOT namesLeavers FROM chatGroups WHERE id = groupId)";
      const which = `joinedAt = 0 AND forgottenAt > 0 AND ${hasEnded}`;
      forgetOldest(db, "groupMembers", "forgottenAt", Date.now() - MEMORY, which);
    },

    /** Those among these whom an admin has refused may ask again. Gives their number. */
    forgive: (id: string, accounts: readonly string[]): number =>
      db.run(
        `UPDATE groupMembers SET request = 'none', allowedAt = ? WHERE groupId = ? AND request = 'refused'
         AND account IN (SELECT value FROM json_each(?))`,
        ...[Date.now(), id, JSON.stringify(accounts)],
      ),

    refusedIn: (id: string): string[] =>
      db
        .all(
          accountRow,
          "SELECT account FROM groupMembers WHERE groupId = ? AND request = 'refused'",
          id,
        )
        .map(({ account }) => account),

    /** Whoever is new in the group's list, or has come, gone or asked to join just now, stands at its end. */
    setMember(id: string, account: string, patch: Patch<Omit<FullMember, "account">>): void {
      const before = member(id, account) ?? NEW_MEMBER;
      const next = patched<Omit<FullMember, "account">>(before, patch);
      if (next.standing !== before.standing || next.request !== before.request) {
        db.run("DELETE FROM groupMembers WHERE groupId = ? AND account = ?", id, account);
      }
      const times = {
        chatSince: chatSinceOf(next),
        leftAt: leftAtOf(before, next),
        emptiedUpTo: emptiedUpToOf(find(id), before),
      };
      db.put("groupMembers", { groupId: id, account, ...next, ...times });
    },
  };
}
