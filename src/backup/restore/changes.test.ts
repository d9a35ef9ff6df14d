/*
 * Checks what replaying a backup's journal can do to the database it is restored into. Before each
 * test OTHER gets a message and a friend that carry the word "marzipan", and ME, who stays signed
 * in, gets one message of his own. The replay helper then runs a single statement as a journal of
 * one line for ME. Statements that reach for another account must leave no trace, while one that
 * needs only ME's own rows has to be applied.
 */
import { FRIEND, ME, OTHER, signInAs, withFreshDatabase } from "@testing/database";
import { at, CHAT, own, received, store } from "@testing/messages";
import { beforeEach, expect, test } from "vitest";
import { dbService } from "@/db";
import { getDB } from "@/db/engine/connection";
import type { SqlParam } from "@/device";
import { replayChanges } from "./changes";

withFreshDatabase();

/**
 * Later than the stored messages, so the time limit that replayChanges adds doesn't exclude them.
 * A row left alone is then not owed to its age.
 */
const LATER = Number(at(100));
const replay = async (sql: string, ...params: SqlParam[]) =>
  replayChanges(await getDB(), [{ seq: 1, ts: LATER, sql, params }], ME);
const rowsOf = async (account: string) =>
  (await getDB())
    .execute({ sql: "SELECT * FROM messages WHERE isMessageFor = ?", params: [account] })
    .then(({ rows }) => rows);

beforeEach(async () => {
  signInAs(OTHER);
  await store(received(1, { content: "marzipan" }));
  await dbService.addFriend({ userNumber: FRIEND, userName: "marzipan", secretKey: "k" });
  signInAs(ME);
  await store(own(2));
});

// Whoever has found a phone can sign in to an account of his own there, and restore a backup that he has made up.
test.each([
  "UPDATE messages SET content = (SELECT content FROM messages WHERE isMessageFor <> ?) WHERE 1",
  "UPDATE messages SET content = (SELECT userName FROM main.friends WHERE ? <> '') WHERE 1",
  "UPDATE messages SET content = (SELECT content FROM json_each('[1]'), messages WHERE isMessageFor <> ?) WHERE 1",
  "UPDATE messages SET content = (SELECT userName || ?1FROM friends) WHERE 1",
  "UPDATE messages SET content = f.userName FROM friends f WHERE ? <> ''",
  "UPDATE messages SET content = 'marzipan' WHERE ? <> '' AND 'marzipan' IN (SELECT userName FROM friends)",
  `UPDATE messages SET isMessageFor = '${OTHER}' WHERE ? <> ''`,
  `UPDATE messages SET isMessageFor = '${ME}' WHERE ? <> '' OR ? OR ? /*(*/ ) /*`,
  "DELETE FROM messages WHERE ? OR ? OR ? /*(*/ ) /*",
  "UPDATE messages SET content = ?1 || ?2 || ?3 \0 WHERE 1",
])("a made-up journal neither reads nor changes another account: %j", async (sql) => {
  const before = await rowsOf(OTHER);
  await replay(sql, ME);
  // The word betrays a read even where it is only tested for: one statement writes it as a literal
  // if it finds it among the friends.
  expect(JSON.stringify(await rowsOf(ME))).not.toContain("marzipan");
  expect(await rowsOf(OTHER)).toEqual(before);
});

test("a change that depends on the account's other messages and erasures is made", async () => {
  const rest = `NOT EXISTS (SELECT 1 FROM messages INDEXED BY messages_awaitingReport
      WHERE isMessageFor = ? AND conversationId = ? AND isMine = 1 AND isLastMessageDelivered IS NOT 0
        AND CAST(created AS INTEGER) > ?)
    AND NOT EXISTS (SELECT 1 FROM erasures WHERE erasedFor = ?)
    AND created IN (SELECT value FROM json_each(?))`;
  // These fill the placeholders of `rest` in order: three for the first subquery, one for the
  // erasures, and the list for json_each.
  const params = [ME, CHAT, LATER, ME, JSON.stringify([at(2)])];
  const sql = `DELETE FROM messages WHERE isMessageFor = ? AND ${rest}`;
  // `applied` counts statements that ran without an error, not rows, so the empty table below is
  // what proves the deletion.
  expect(await replay(sql, ME, ...params)).toMatchObject({ applied: 1 });
  expect(await rowsOf(ME)).toEqual([]);
});
