/*
 * Checks the call log with calls that are both logged in the table and noted as messages in their
 * chats. The list is read back from the messages, while the badge needs a row and its message to
 * agree, so several tests change one side alone. Ids double as dates here, which makes the
 * expected order easy to follow.
 */
import { FRIEND, ME, OTHER, signInAs, storeRow, withFreshDatabase } from "@testing/database";
import { expect, onTestFinished, test, vi } from "vitest";
import { dbService as db } from "@/db";
import { createChatID } from "@/wire/chatId";
import { readRows, write } from "../engine/execute";
import { hasCallNotice } from "../messages/callMessages";

withFreshDatabase();

async function addCall(id: string, from: string, receiver: string, status: string) {
  const logData = { id, from, receiver, status, dateAdded: id, callerName: "as sent" };
  await db.addCallLog(logData);
  // The content is encoded twice, so reading it has to undo both layers. With the accepted type,
  // the status inside `logData` decides: "missed" stays missed and an empty one becomes
  // "completed".
  await storeRow("messages", {
    isMessageFor: ME,
    conversationId: createChatID(from, receiver),
    created: id,
    time: id,
    type: "acceptedCall",
    content: JSON.stringify(JSON.stringify({ logData })),
  });
}

async function addCalls() {
  await addCall("9", FRIEND, ME, "missed");
  await addCall("10", ME, FRIEND, "missed");
  await addCall("11", OTHER, ME, "");
}

const ids = (calls: { id: unknown }[]) => calls.map(({ id }) => id);

test("the list is built from the call messages, under the names saved for friends", async () => {
  await addCalls();
  await db.addFriend({ userNumber: FRIEND, userName: "Fran", secretKey: "k" });
  const bare = { id: "12", from: OTHER, receiver: ME };
  for (const [conversationId, created, content] of [
    [createChatID(ME, OTHER), "12", bare],
    [createChatID(ME, OTHER), "13", "not JSON"],
    ["group", "14", bare],
  ]) {
    // Of these three only 12 becomes a call: the content of 13 holds no caller, and 14 is not in a
    // one-to-one chat.
    const call = { conversationId, created, content, type: "missedCall", showLogInChat: 1 };
    await storeRow("messages", { isMessageFor: ME, ...call });
  }
  // Ids are ordered as numbers. As text, 9 would come first instead of last.
  expect(await db.getAllCallLogs()).toMatchObject([
    { id: "12", status: "missed" },
    { id: "11", status: "completed", callerName: "as sent" },
    { id: "10", callerName: "as sent", receiverName: "Fran" },
    { id: "9", callerName: "Fran" },
  ]);
  // Call 10 was missed too, but ME made it, so it is not an incoming one.
  expect(ids(await db.getAllMissedCalls())).toEqual(["12", "9"]);
});

test("as a call ends, its notice is looked for without decoding those of years", async () => {
  for (let id = 1000; id < 1050; id++) await addCall(String(id), FRIEND, ME, "missed");
  // Set up after the calls are added, so that only the two lookups below are counted. The real
  // parse still runs.
  const decoding = vi.spyOn(JSON, "parse");
  onTestFinished(() => decoding.mockRestore());
  expect(await hasCallNotice("1007", ME)).toBe(true);
  expect(await hasCallNotice("2000", ME)).toBe(false);
  expect(decoding.mock.calls.length).toBeLessThan(10);
});

test("the badge counts a missed call until it is seen or its message is gone", async () => {
  await addCalls();
  expect(await db.getLogCount()).toBe(1);
  await db.updateLogIsSeen();
  // A second report of call 9 replaces the row but keeps its `isLogSeen`, so the badge stays at 0.
  await db.addCallLog({ id: "9", from: FRIEND, status: "missed", dateAdded: "9" });
  expect(await db.getLogCount()).toBe(0);

  await addCall("20", FRIEND, ME, "missed");
  await write("DELETE FROM messages");
  expect(await db.getLogCount()).toBe(0);
});

test("the server's history, which dates a call otherwise, takes no missed call off the badge", async () => {
  const past = { id: "9", from: FRIEND, status: "missed", dateAdded: "8" };
  await db.addCallLog(past, { onlyNew: true });
  expect(await db.getLogCount()).toBe(0);
  await addCalls();
  // The row dated 9 has to stay. If date 8 replaced it, no message would match and the count would
  // fall to 0.
  await db.addCallLog(past, { onlyNew: true });
  expect(await db.getLogCount()).toBe(1);
});

test("two accounts on one device each keep their log of the same call", async () => {
  await db.addCallLog({ id: "1", from: ME });
  signInAs(FRIEND);
  await db.addCallLog({ id: "1", from: ME });
  // FRIEND is signed in by now, so the account to clear has to be named.
  await db.deleteAllCallLogs(null, ME);
  expect(await readRows("SELECT isLogFor FROM callLogs")).toEqual([{ isLogFor: FRIEND }]);
});

test.each([
  ["all", () => db.deleteAllCallLogs(), []],
  ["the missed ones", () => db.deleteAllCallLogs("missed_calls"), ["11", "10"]],
  ["one", () => db.deleteCallLog("10"), ["11", "9"]],
  ["a contact's", () => db.deleteCalllogsByNumber(FRIEND), ["11"]],
])("deleting %s holds when the list is read again", async (_, remove, left) => {
  await addCalls();
  expect((await db.getTerminatedUserCallLogIds(FRIEND)).sort()).toEqual(["10", "9"]);
  await remove();
  expect(ids(await db.getAllCallLogs())).toEqual(left);
  // The table is read as well, because a row left behind there would not show in the list.
  expect(ids(await readRows("SELECT id FROM callLogs ORDER BY logId DESC"))).toEqual(left);
});
