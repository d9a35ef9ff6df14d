import { z } from "zod";
import { firstNamed, type NamedMessage } from "@/wire/socket/shapes";
import { DAY } from "../time";
import { IS_AWAITED } from "./boxes";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";
import { ISNT_NAMED, namesOf } from "./named";

export interface NamingMessage {
  conversationId: string;
  sender: string;
  created: string;
}

/** A file as a post in a group names it. */
export interface PostedFile {
  sender: string;
  file: string;
}

/** A message whose file a device has yet to fetch. */
export type AwaitedFile = NamingMessage & DeviceRef;

const claimRow = z.object({ file: z.string() });
const fullRow = claimRow.extend({ sender: z.string(), createdAt: z.number() });

/** Everybody waits while that many are deleted. */
const RELEASED_AT_ONCE = 200;
/** Of one message, which has a single file, but can be repeated with another one. */
const MOST_OF_MESSAGE = 1000;

const placeRow = claimRow.extend({ created: z.string(), inboxId: z.number() });

/** An author can tell no closer than this when somebody who hides deliveries has fetched his file. */
const HELD_IN_STEPS_OF = DAY;

/** Whether the device's owner hides from them what has reached him. */
type HidesFrom = (author: string) => boolean;

type NamedLoosely = Pick<NamingMessage, "created"> & {
  [Name in "conversationId" | "sender"]?: string | undefined;
};

interface Claims {
  which: string;
  values: (string | null)[];
}
const awaitedRow = z.object({
  account: z.string(),
  udid: z.string(),
  conversationId: z.string(),
  sender: z.string(),
  created: z.string(),
});

export const awaitedFiles = (db: Database, files: readonly string[]): AwaitedFile[] =>
  db.all(
    awaitedRow,
    `SELECT fileClaims.account, udid, conversationId, sender, created
     FROM fileClaims JOIN devices USING (inboxId)
     WHERE file IN (SELECT value FROM json_each(?)) AND heldUntil IS NULL AND ${IS_AWAITED}`,
    JSON.stringify(files),
  );

/** Which devices have yet to fetch a message's file. Each release gives the files it concerned. */
export function fileClaimStore(db: Database) {
  const release = (which: string, ...values: (string | number | null)[]) =>
    db
      .all(claimRow, `DELETE FROM fileClaims WHERE ${which} RETURNING file`, ...values)
      .map(({ file }) => file);

  /**
   * The device has these files, or needs them no more. An author who asks for a file's address sees
   * when it has gone. So for a reader who hides deliveries, the file stays for whole days, counted
   * from when it came.
   */
  function giveUp({ account, udid }: DeviceRef, hidesFrom: HidesFrom, claims: Claims): string[] {
    const own = "inboxId = (SELECT inboxId FROM devices WHERE account = ? AND udid = ?)";
    const { which, values } = claims;
    const given = db.all(
      fullRow,
      `SELECT file, sender, files.createdAt FROM fileClaims JOIN files ON id = file
       WHERE ${own} AND ${which} LIMIT ${MOST_OF_MESSAGE}`,
      ...[account, udid, ...values],
    );
    for (const { file, sender, createdAt } of given) {
      if (hidesFrom(sender)) {
        const days = Math.floor((Date.now() - createdAt) / HELD_IN_STEPS_OF) + 1;
        db.run(
          `UPDATE fileClaims SET heldUntil = coalesce(heldUntil, ?) WHERE ${own} AND file = ?`,
          ...[createdAt + days * HELD_IN_STEPS_OF, account, udid, file],
        );
      } else release(`${own} AND file = ?`, account, udid, file);
    }
    return given.map(({ file }) => file);
  }

  /** All that the account awaits in the chat, some at a time. */
  function* releaseIn(
    account: string,
    conversationId: string,
    which = "true",
    ...values: (string | number)[]
  ): Generator<string[]> {
    let last = { created: "", file: "", inboxId: 0 };
    while (true) {
      const next = db.all(
        placeRow,
        `SELECT created, file, inboxId FROM fileClaims
         WHERE account = ? AND conversationId = ? AND (created, file, inboxId) > (?, ?, ?)
         ORDER BY created, file, inboxId LIMIT ${RELEASED_AT_ONCE}`,
        ...[account, conversationId, last.created, last.file, last.inboxId],
      );
      yield release(
        `(file, inboxId) IN (SELECT value ->> 'file', value ->> 'inboxId' FROM json_each(?)) AND ${which}`,
        ...[JSON.stringify(next), ...values],
      );
      last = next.at(-1) ?? last;
      if (next.length < RELEASED_AT_ONCE) return;
    }
  }

  return {
    /** Only a file's uploader can have it kept for somebody. */
    add({ account, udid }: DeviceRef, file: string, message: NamingMessage): void {
      db.run(
        `INSERT OR IGNORE INTO fileClaims (file, inboxId, account, conversationId, sender, created)
         SELECT id, inboxId, account, ?, owner, ? FROM files CROSS JOIN devices
         WHERE id = ? AND owner = ? AND kind = 'media' AND account = ? AND udid = ?`,
        ...[message.conversationId, message.created, file, message.sender, account, udid],
      );
    },

    releaseFile: (device: DeviceRef, hidesFrom: HidesFrom, file: string) =>
      giveUp(device, hidesFrom, { which: "file = ?", values: [file] }),

    /** Without chat and sender, this takes whichever of the device's messages has that time. */
    releaseMessage: (
      device: DeviceRef,
      hidesFrom: HidesFrom,
      { created, conversationId, sender }: NamedLoosely,
    ) =>
      giveUp(device, hidesFrom, {
        which: `created = ? AND conversationId = coalesce(?, conversationId)
                AND sender = coalesce(?, sender)`,
        values: [created, conversationId ?? null, sender ?? null],
      }),

    /** Releases some of the files that were held back for readers who hide deliveries. */
    releaseHeld: () =>
      release(
        `(file, inboxId) IN (
           SELECT file, inboxId FROM fileClaims WHERE heldUntil < ? LIMIT ${RELEASED_AT_ONCE})`,
        Date.now(),
      ),

    /** For everybody in the chat. A post can name somebody else's file, which stays. */
    releasePosted: (conversationId: string, { sender, file }: PostedFile) =>
      release("file = ? AND conversationId = ? AND sender = ?", file, conversationId, sender),

    *releaseChat(conversationId: string, accounts: readonly string[]): Generator<string[]> {
      for (const account of accounts) yield* releaseIn(account, conversationId);
    },

    /** Of this author alone, unless the account erases for itself. */
    releaseErased: (
      account: string,
      { conversationId, sender }: { conversationId: string; sender?: string | undefined },
      createds: readonly string[],
    ) =>
      release(
        `account = ? AND conversationId = ? AND sender = coalesce(?, sender)
         AND created IN (SELECT value FROM json_each(?))`,
        ...[account, conversationId, sender ?? null, JSON.stringify(createds)],
      ),

    /**
     * A message that is still to reach its device keeps its file. So does one that an erasing device never had, if
     * that names what it `had`: all else that was written since the first of these.
     */
    *releaseUpTo(
      account: string,
      conversationIds: readonly string[],
      upTo: number,
      had: readonly NamedMessage[] = [],
    ): Generator<string[]> {
      const which = `CAST(created AS INTEGER) <= ? AND NOT (CAST(created AS INTEGER) > ?
        AND ${ISNT_NAMED}) AND NOT EXISTS (
        SELECT 1 FROM inbox WHERE (inbox.inboxId, inbox.created, inbox.conversationId)
        = (fileClaims.inboxId, fileClaims.created, fileClaims.conversationId))`;
      const values = [upTo, firstNamed(had), namesOf(had)];
      for (const id of conversationIds) yield* releaseIn(account, id, which, ...values);
    },
  };
}
