/*
 * Checks what goes when a device is cut down to one account, and how lost messages return from a
 * backup table. The first test judges single keys against made-up holdings. The next two fill the
 * device with data of two accounts plus leftovers, and run the clean-ups as a report and then for
 * real. ME is the account that stays and OTHER one that goes.
 */
import { FRIEND, ME, OTHER, restartDatabase, storeRow, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { dbService as db } from "@/db";
import { device } from "@/device";
import { createChatID } from "@/wire/chatId";
import { readRows, write } from "../engine/execute";
import { planSingleAccountKeys } from "./keyPlan";

withFreshDatabase();

const CHAT = createChatID(ME, FRIEND);
/**
 * Neither has a one-to-one chat. LEFT_MEMBER once belonged to a group, which is enough to be kept,
 * and STRANGER appears nowhere.
 */
const [LEFT_MEMBER, STRANGER] = ["444444444", "555555555"];

// Each row gives the store, the key, its value and the verdict: "keep", "review" or the reason for
// removal. The same key can fall either way by its value, as the unread counts of 3 and 0 show.
test.each([
  ["plain", `${FRIEND}_null`, "", "saved with no logged-in user"],
  ["plain", `${FRIEND}_${ME}`, "", "keep"],
  ["plain", `${FRIEND}_${OTHER}`, "", "friend record of another account"],
  ["plain", `${STRANGER}_${ME}`, "", "friend not in contacts or any conversation"],
  ["plain", `unreadCount_${CHAT}_${ME}`, "3", "keep"],
  ["plain", `unreadCount_${CHAT}_${ME}`, "0", "unread count is 0"],
  ["plain", `unreadCount_gone_${ME}`, "3", "chat key for a chat that no longer exists"],
  ["plain", `lastMessage_${CHAT}_${OTHER}`, "", "chat key of another account"],
  ["plain", `draft_${CHAT}_${ME}`, '{"value":"  "}', "empty draft"],
  ["plain", `draft_${CHAT}_${ME}`, "not JSON", "keep"],
  ["plain", `voiceDraft_${CHAT}_${ME}`, '{"path":"a.m4a"}', "keep"],
  ["plain", `ALLOW_DOWNLOAD_${CHAT}`, "", "keep"],
  ["plain", "ALLOW_DOWNLOAD_gone", "", "chat setting not for a current chat"],
  ["plain", `theme_${OTHER}`, "", "setting of another account"],
  ["plain", `theme_${STRANGER}`, "", "review"],
  ["secure", `old_Yarvo_${ME}_keypair_device`, "", "keep"],
  ["secure", `Yarvo_${OTHER}_keypair`, "", "key pair of another account"],
  ["secure", `account_${ME}_privateKey`, "", "keep"],
  ["secure", `account_${OTHER}_privateKey`, "", "secret of another account"],
  ["secure", `${ME}_gone`, "", "group key for a chat that no longer exists"],
  ["secure", `${ME}_devicePrivateKey`, "", "keep"],
  ["secure", `${OTHER}_devicePrivateKey`, "", "secret of another account"],
  ["secure", "Yarvo_privacy_1234567", "", "keep"],
  ["secure", "draft_x", "words", "review"],
] as const)("the %s key %s holding %j: %s", (store, key, value, expected) => {
  // Both stores get the same entry, but only the plan for the store under test is looked at.
  const entries = { [key]: value };
  const plan = planSingleAccountKeys(entries, entries, {
    account: ME,
    knownAccounts: new Set([ME, OTHER]),
    keptFriends: new Set([FRIEND]),
    chatIds: new Set([CHAT]),
  })[store];
  // With a single key just one outcome is filled in, so the first reason found, if there is one,
  // is the whole verdict.
  expect(Object.keys(plan.delete)[0] ?? (plan.keep ? "keep" : "review")).toBe(expected);
});

async function fillDevice() {
  await db.addConversation({ chatId: CHAT });
  await db.addConversation({ chatId: "group", isGroup: true, leftUsers: [LEFT_MEMBER] });
  // The same chat id under the other account, so a clean-up that looked at the id alone would get
  // this one wrong.
  await db.addConversation({ chatId: CHAT }, false, OTHER);
  for (const userNumber of [FRIEND, LEFT_MEMBER, STRANGER]) {
    await db.addFriend({ userNumber, secretKey: "k" });
  }
  await storeRow("messages", { isMessageFor: ME, conversationId: CHAT, created: "kept" });
  await storeRow("messages", { isMessageFor: ME, conversationId: "gone", created: "orphan" });
  await storeRow("messages", { isMessageFor: OTHER, conversationId: CHAT, created: "theirs" });
  // The first carries the account's number with a fraction and the second belongs to no account.
  // Both have to survive, and only the row of OTHER goes.
  for (const settingFor of [`${ME}.0`, "noUser", OTHER]) {
    await storeRow("settings", { settingFor, settingName: "probe" });
  }
  // A count for a chat that has no conversation, so the clean-up of preferences has a chat key to
  // remove.
  db.setChatCountInPreferences("gone", 1);
  await device.credentials.setInternetCredentialsForServer(`${ME}_gone`, "key");
  await device.credentials.setInternetCredentialsForServer(`${ME}_group`, "key");
  await device.credentials.setInternetCredentialsForServer(`${ME}_devicePrivateKey`, "key");
}

/**
 * Taken before and after a report, to show that neither the tables, the settings nor the
 * credentials changed.
 */
const snapshot = async () => [
  await db.getTableStatistics(),
  device.settings.getMultipleSettings([]),
  device.credentials.getMultipleInternetCredentials(),
];

test("by default both clean-ups only report", async () => {
  await fillDevice();
  const before = await snapshot();
  // Of the three messages one belongs to OTHER and one to a chat that is gone. STRANGER is the
  // friend not kept.
  expect((await db.runSingleAccountCleanup())?.database).toMatchObject({
    messages: { total: 3, deleteOtherAccounts: 1, deleteOrphaned: 1 },
    friends: { deleteNotKept: 1 },
  });
  expect(await db.cleanupCurrentUserPreferences()).toMatchObject({
    friendRecordsKept: 2,
    friendRecordsRemoved: 1,
    chatKeysRemoved: { unreadCount: 1 },
    secureGroupKeysRemoved: 1,
  });
  // The reports above count removals, yet nothing may have been removed.
  expect(await snapshot()).toEqual(before);
});

test("a real clean-up leaves the account's own, the device's own, and a database that opens", async () => {
  await fillDevice();
  expect((await db.runSingleAccountCleanup(false))?.erased?.dbErrors).toEqual([]);
  // Opened again before anything is read, so the checks also prove that the cleaned file still
  // opens.
  await restartDatabase();

  expect(await readRows("SELECT created FROM messages")).toEqual([{ created: "kept" }]);
  expect(
    await readRows("SELECT settingFor FROM settings WHERE settingName = 'probe' ORDER BY id"),
  ).toEqual([{ settingFor: `${ME}.0` }, { settingFor: "noUser" }]);
  // FRIEND counts through the one-to-one chat and LEFT_MEMBER through the group, which makes the
  // two friends that remain.
  expect(await db.getDatabaseCounts()).toMatchObject({
    totalConversations: 2,
    totalFriends: 2,
    totalUserFriendsWithConversations: 1,
    totalUserFriendsInGroups: 1,
  });
  // The chat's details are stored per account: those of OTHER go while those of ME stay, under one
  // chat id.
  expect(db.getChatDetailsInPrefrences(CHAT, OTHER)).toBeNull();
  expect(db.getChatDetailsInPrefrences(CHAT)).not.toBeNull();
  expect(device.credentials.getEncryptedTokenSync(`${ME}_gone`)).toBeUndefined();
  expect(device.credentials.getEncryptedTokenSync(`${ME}_group`)).toBe("key");
});

test("recovery brings back the ordinary messages of a larger copy with fewer columns", async () => {
  // There is no backup table yet, which gives null and not a count of 0.
  expect(await db.recoverWithCoalesce()).toBeNull();
  await storeRow("messages", { id: 1, created: "live" });
  await write("CREATE TABLE messagesbackup (id, created, messageType, isDeleted)");
  await write("INSERT INTO messagesbackup VALUES (1, 'stale', 'normal', 0)");
  // The copy holds only id 1, which the live table has as well, so nothing is inserted and "stale"
  // does not replace "live".
  expect(await db.recoverWithCoalesce()).toEqual({ inserted: 0 });

  await write(
    "INSERT INTO messagesbackup VALUES (2, 'lost', 'normal', NULL), (3, 'expired', 'bubble', 0)",
  );
  // Of the two new rows only 2 returns, because 3 is not of the "normal" type. Its missing
  // `isDeleted` is stored as 0.
  expect(await db.recoverWithCoalesce()).toEqual({ inserted: 1 });
  expect(await readRows("SELECT created, isDeleted FROM messages ORDER BY id")).toEqual([
    { created: "live", isDeleted: 0 },
    { created: "lost", isDeleted: 0 },
  ]);
});
