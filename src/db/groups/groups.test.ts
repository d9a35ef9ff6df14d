/*
 * Tests groups through `dbService`: their keys, their notes, and the reports of who has received a
 * message. Several tests sign in as another account or restart the database, to show that rows
 * belong to one account and outlast the memory.
 */
import { FRIEND, ME, OTHER, restartDatabase, signInAs, withFreshDatabase } from "@testing/database";
import { at, GROUP, moments } from "@testing/messages";
import { expect, test } from "vitest";
import { dbService } from "@/db";
import { findRows } from "../engine/execute";

withFreshDatabase();

const keys = (sharedKey: string) => ({ privateKey: "private", publicKey: "public", sharedKey });

test("old keys are tried newest first, twenty travel, and all go with the group", async () => {
  const ages = Array.from({ length: 25 }, (_, index) => index);
  // One at a time, so that the key ids rise together with the ages: reading by group sorts by id,
  // while the choice of twenty sorts by `created`.
  for (const ms of ages)
    await dbService.addGroupKeyToDb(GROUP, { ...keys(`key ${ms}`), created: at(ms) });
  await dbService.addGroupKeyToDb("group-2", keys("other"));

  expect((await dbService.getKeysByGroupId(GROUP))[0]?.sharedKey).toBe("key 24");
  // Of the ages 0 to 24 the newest twenty are 5 to 24, and they come oldest first, unlike the list
  // above.
  expect(moments((await dbService.getLast20KeysPerConversation())[GROUP] ?? [])).toEqual(
    ages.slice(5),
  );
  await dbService.removeGroupKeys(GROUP);
  expect(await dbService.getGroupUserKeys()).toMatchObject([{ secretKey: "other" }]);
  signInAs(OTHER);
  expect(await dbService.getKeysByGroupId("group-2")).toEqual([]);
});

test("a missing current key doesn't wipe the stored one", async () => {
  await dbService.addConversation({ chatId: GROUP, isGroup: true, ...keys("old") });
  // The empty private key is left out of the update, so the stored "private" stays while the
  // shared key turns from "old" to "new".
  await dbService.updateGroupKeys(GROUP, { ...keys("new"), privateKey: "" });
  expect(await dbService.getConversationsbyId(GROUP)).toMatchObject(keys("new"));
  // The update also patches the cached conversation, so only a look after the restart shows that
  // the table has it too.
  await restartDatabase();
  expect(await dbService.getConversationsbyId(GROUP)).toMatchObject(keys("new"));
});

test("a note belongs to the account that wrote it", async () => {
  // Two writes that overlap: the later call must stand, and the apostrophe must not break the
  // statement.
  await Promise.all(
    ["It's", "It's mine"].map((note) => dbService.updateGroupNoteByGroupId(GROUP, note)),
  );
  expect(await dbService.getGroupNoteByGroupId(GROUP)).toBe("It's mine");
  signInAs(OTHER);
  expect(await dbService.getGroupNoteByGroupId(GROUP)).toBeUndefined();
});

test("a member's latest report stands, and having received a message is never taken back", async () => {
  const report = (userNumber: string, type: string) => {
    const content = JSON.stringify({ created: at(1), userNumber, type });
    return dbService.addDeliveryStatus({ chatId: GROUP, created: at(2), content });
  };
  await report(FRIEND, "pendingDownloads");
  await report(OTHER, "sent");
  // The friend's status falls back from "pendingDownloads" to "sent", yet he still counts below as
  // one who has the message. The other one has only ever reported "sent", and doesn't.
  await report(FRIEND, "sent");
  // Content that can't be parsed rejects, and the statuses below are as they were.
  await expect(
    dbService.addDeliveryStatus({ chatId: GROUP, created: at(2), content: "{" }),
  ).rejects.toThrow();

  const message = { conversationId: GROUP, created: at(1) };
  expect(await dbService.getMessageDeliveryStatus(message)).toMatchObject([
    { userNumber: FRIEND, status: "sent" },
    { userNumber: OTHER, status: "sent" },
  ]);
  expect(await dbService.getUsersFromDeliveryReports(message)).toEqual([{ userNumber: FRIEND }]);
});

test("a message is delivered once all have it who were sent it and are still there", async () => {
  const own = { conversationId: GROUP, type: "text", content: "Hello", user: ME, isMine: true };
  const messages = [1, 2, 3].map((ms) => ({ ...own, created: at(ms), time: at(ms) }));
  for (const message of messages) await dbService.addMessage(message);
  const [first, second, third] = messages;
  if (!first || !second || !third) throw new Error("Nothing was written");
  // The first message went to both and the second to the friend alone; the third has no record of
  // whom it was sent to.
  await dbService.addSentReport(first, [FRIEND, OTHER]);
  await dbService.addSentReport(second, [FRIEND]);

  const createds = messages.map(({ created }) => created);
  // One report can cover several messages, and may come as an object instead of JSON text.
  const content = { created: createds, userNumber: FRIEND, type: "pendingDownloads" };
  await dbService.addDeliveryStatus({ chatId: GROUP, created: at(9), content });
  const delivered = async (...present: string[]) => {
    // The time is the number of people present, so each result tells which call has set it.
    const reach = { present, at: present.length, account: ME };
    await dbService.markDeliveredToAll(GROUP, createds, reach);
    const rows = await Promise.all(messages.map((key) => dbService.getMessagebyCreated(key)));
    return rows.map((row) => row?.deliveredTime);
  };
  // The other one lacks the first message, and the third, without a record, is measured by those
  // present. Only the second has reached all its recipients.
  expect(await delivered(FRIEND, OTHER)).toEqual([null, 2, null]);
  // With the other one gone, the friend's report is enough for the first and the third. The second
  // keeps its earlier time of 2.
  expect(await delivered(FRIEND)).toEqual([1, 2, 1]);
});

// Three ways for a message to go, which must all clean up alike.
test.each<[string, () => Promise<unknown>]>([
  ["erased", () => dbService.getAnddeleteMessagesByArrayIdsForMe(GROUP, [at(1)])],
  ["purged", () => dbService.purgeMessages(ME, 60)],
  ["gone with its chat", () => dbService.eraseChatUpTo(GROUP, { upTo: Date.now() }, ME)],
])("of a message that is %s, nobody can tell who got it", async (_, erase) => {
  const own = { conversationId: GROUP, type: "text", content: "Hello", user: ME, isMine: true };
  const message = { ...own, created: at(1), time: at(1), isMsgSent: true };
  await dbService.addMessage(message);
  await dbService.addSentReport(message, [FRIEND, OTHER]);
  const report = (userNumber: string) => {
    const content = { created: at(1), userNumber, type: "pendingDownloads" };
    return dbService.addDeliveryStatus({ chatId: GROUP, created: at(2), content });
  };
  // One report comes before the erasing and one after it: the first must go with the message, and
  // the late one must not leave a new row.
  await report(FRIEND);
  await erase();
  // He has been offline until now.
  await report(OTHER);
  expect(await findRows("messageDeliveryReports", { chatId: GROUP })).toEqual([]);
});
