/*
 * Tests chat locks and screenshot protection through `dbService`, against a fresh database. The
 * cases start overlapping calls on purpose, and several restart the database to compare what was
 * stored with what was in memory. The later ones share two helpers: one sets up two friends with
 * chats, the other reads back who is protected.
 */
import { FRIEND, ME, OTHER, restartDatabase, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { dbService as db } from "@/db";
import { createChatID } from "@/wire/chatId";

withFreshDatabase();

const CHAT = createChatID(ME, FRIEND);

async function addFriendsWithChats() {
  for (const userNumber of [FRIEND, OTHER]) {
    await db.addFriend({ userNumber, secretKey: "k" });
    // The account's own entry starts out false with FRIEND and true with OTHER, so a policy has to
    // switch entries both on and off to pass.
    const enableChatLock = { [userNumber]: true, [ME]: userNumber === OTHER };
    await db.addConversation({ chatId: createChatID(ME, userNumber), enableChatLock });
  }
}

/** The friends who are protected, having checked that their flag and their chat agree. */
async function protectedFriends() {
  const numbers = [];
  for (const number of [FRIEND, OTHER]) {
    const isOn = (await db.getFriendByNumber(number))?.ssBlockEnabled;
    const chat = await db.getConversationsbyId(createChatID(ME, number));
    // The friend's own entry has to stay true: applying a policy may change only the account's
    // entry in the map.
    expect(chat?.enableChatLock).toEqual({ [number]: true, [ME]: isOn });
    if (isOn) numbers.push(number);
  }
  return numbers;
}

test("a change to a chat that isn't cached doesn't open its lock", async () => {
  await db.addConversation({ chatId: CHAT, chatLockedFor: { [FRIEND]: true } });
  await restartDatabase();
  // One change comes as JSON text and the other as an object. Each names one member, and both have
  // to end up in the same map.
  await Promise.all([
    db.updateConversationChatLockOnSS(CHAT, { enableChatLockObj: `{"${FRIEND}":true}` }),
    db.updateConversationChatLockOnSS(CHAT, { enableChatLockObj: { [ME]: false } }),
  ]);
  const maps = {
    enableChatLock: { [FRIEND]: true, [ME]: false },
    chatLockedFor: { [FRIEND]: true },
  };
  expect(await db.getChatLockOnSSData(CHAT)).toEqual(maps);
  expect(db.getChatDetailsInPrefrences(CHAT)).toMatchObject(maps);
});

test("locks that come before their chat wait for it", async () => {
  // No chat has been added yet, so this lock has no row to go to.
  await db.updateConversationChatLockOnSS(CHAT, { chatLockedForObj: { [ME]: true } });
  // The second lock races with the adding of the chat. Whichever comes first, neither it nor the
  // chat's own `chatLockedFor` may be lost.
  await Promise.all([
    db.updateConversationChatLockOnSS(CHAT, { blockUponSsForObj: { [FRIEND]: true } }),
    db.addConversation({ chatId: CHAT, isSpam: true, chatLockedFor: { [FRIEND]: true } }),
  ]);
  await db.addConversation({ chatId: CHAT });

  await restartDatabase();
  expect(await db.getConversationsbyId(CHAT)).toMatchObject({
    chatLockedFor: { [ME]: true, [FRIEND]: true },
    blockUponSsFor: { [FRIEND]: true },
  });
});

test("unlock requests are counted for each member, also when they overlap", async () => {
  await db.addConversation({ chatId: CHAT });
  const counts = [FRIEND, FRIEND, ME].map((by) => db.incrementSsUnblockRequestFor(CHAT, by));
  // The two requests by FRIEND overlap and must still give 1 and 2; the one by ME starts its own
  // count at 1.
  expect(await Promise.all(counts)).toEqual([1, 2, 1]);
  await db.resetSsUnblockRequestFor(CHAT, FRIEND);
  // OTHER has no count, and resetting it must not add an entry to the map.
  await db.resetSsUnblockRequestFor(CHAT, OTHER);
  expect(db.getCachedConversationById(CHAT)?.ssUnblockRequestFor).toEqual({ [FRIEND]: 0, [ME]: 1 });
});

// FRIEND stands in both lists of the policy, so the mode decides which list counts.
// EVERYONE_EXCLUDE leaves FRIEND out and protects OTHER; with FRIEND also in the blocked-upon
// list, both are protected. The expected numbers follow the order in which the helper goes through
// the friends.
test.each([
  ["OFF", [], []],
  ["OFF", [FRIEND], [FRIEND]],
  ["BLOCK_EVERYONE", [], [FRIEND, OTHER]],
  ["EVERYONE_EXCLUDE", [], [OTHER]],
  ["EVERYONE_EXCLUDE", [FRIEND], [FRIEND, OTHER]],
  ["SPECIFIC_CONTACT", [], [FRIEND]],
] as const)("%s with %j blocked upon a screenshot protects %j", async (mode, upon, expected) => {
  await addFriendsWithChats();
  await db.saveBlockUponSsNumbers(upon);
  await db.applyGlobalSsBlockToFriends({
    mode,
    excludedNumbers: [FRIEND],
    specificNumbers: [FRIEND],
  });
  expect(await protectedFriends()).toEqual(expected);
  await restartDatabase();
  expect(await protectedFriends()).toEqual(expected);
});

test("a re-sync builds on the page before, and a missing policy doesn't switch it off", async () => {
  await addFriendsWithChats();
  // Left from an earlier sync. The first page starts from empty lists, so this number has to be
  // gone at the end.
  await db.saveBlockUponSsNumbers(["444444444"]);
  // Code 3 is the place of SPECIFIC_CONTACT in `MODES`, which puts FRIEND on the specific list.
  // The null policy of the next item matches no place and leaves that mode standing.
  const listed = { userNumber: FRIEND, screenshotPolicy: 3, screenshotPolicyContact: true };
  const blocked = { userNumber: OTHER, screenshotPolicy: null, blockUponScreenshot: true };
  // The second page is handed over before the first is applied. Without the queue for each account
  // it could read the old settings and drop FRIEND.
  await Promise.all([
    db.syncFriendScreenshotSettings([listed], true),
    db.syncFriendScreenshotSettings([blocked]),
  ]);
  expect(await db.getSsBlockGlobalSetting()).toEqual({
    mode: "SPECIFIC_CONTACT",
    excludedNumbers: [],
    specificNumbers: [FRIEND],
  });
  expect(await db.getBlockUponSsNumbers()).toEqual([OTHER]);
  // FRIEND is protected by the mode, OTHER by the blocked-upon list.
  expect(await protectedFriends()).toEqual([FRIEND, OTHER]);
});
