import { z } from "zod";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";

export interface NamingMessage {
  conversationId: string;
  sender: string;
  created: string;
}

/** A message whose file a device has yet to fetch. */
export type AwaitedFile = NamingMessage & DeviceRef;

const claimRow = z.object({ file: z.string() });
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
    `SELECT account, udid, conversationId, sender, created FROM fileClaims
     WHERE file IN (SELECT value FROM json_each(?))`,
    JSON.stringify(files),
  );

/** Which devices have yet to fetch a message's file. Each release gives the files it concerned. */
export function fileClaimStore(db: Database) {
  const release = (which: string, ...values: (string | number | null)[]) =>
    db
      .all(claimRow, `DELETE FROM fileClaims WHERE ${which} RETURNING file`, ...values)
      .map(({ file }) => file);

  return {
    /** Only a file's uploader can have it kept for somebody. */
    add({ account, udid }: DeviceRef, file: string, message: NamingMessage): void {
      db.run(
        `INSERT OR IGNORE INTO fileClaims SELECT id, ?, ?, ?, owner, ? FROM files
         WHERE id = ? AND owner = ? AND kind = 'media'`,
        ...[account, udid, message.conversationId, message.created, file, message.sender],
      );
    },

    releaseFile: ({ account, udid }: DeviceRef, file: string) =>
      release("file = ? AND account = ? AND udid = ?", file, account, udid),

    /** Without chat and sender, whichever of the device's messages has that time. */
    releaseMessage: (
      { account, udid }: DeviceRef,
      created: string,
      conversationId: string | null,
      sender: string | null,
    ) =>
      release(
        `account = ? AND udid = ? AND created = ?
         AND conversationId = coalesce(?, conversationId) AND sender = coalesce(?, sender)`,
        ...[account, udid, created, conversationId, sender],
      ),

    /** For everybody in the chat. */
    releaseFiles: (conversationId: string, files: readonly string[]) =>
      release(
        "file IN (SELECT value FROM json_each(?)) AND conversationId = ?",
        ...[JSON.stringify(files), conversationId],
      ),

    releaseChat: (conversationId: string, accounts: readonly string[]) =>
      release(
        "account IN (SELECT value FROM json_each(?)) AND conversationId = ?",
        ...[JSON.stringify(accounts), conversationId],
      ),

    releaseErased: (account: string, conversationId: string, createds: readonly string[]) =>
      release(
        "account = ? AND conversationId = ? AND created IN (SELECT value FROM json_each(?))",
        ...[account, conversationId, JSON.stringify(createds)],
      ),

    /** A message that is still to reach its device keeps its file. */
    releaseUpTo: (account: string, conversationId: string, upTo: number) =>
      release(
        `account = ? AND conversationId = ? AND CAST(created AS INTEGER) <= ? AND NOT EXISTS (
           SELECT 1 FROM devices JOIN inbox USING (inboxId)
           WHERE (devices.account, devices.udid, inbox.created, inbox.conversationId)
           = (fileClaims.account, fileClaims.udid, fileClaims.created, fileClaims.conversationId))`,
        ...[account, conversationId, upTo],
      ),
  };
}
