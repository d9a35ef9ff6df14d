/*
 * Drives the friends code through `dbService` and compares the places where a friend leaves data:
 * the table, the map in memory, the settings, the app store and the pictures. `friend` builds a
 * record and `add` stores it, after which a test reads the result back by one or more of these
 * routes. Where an answer must come from storage, `restartDatabase` or `clearVariables` goes
 * before the reading. Work that goes on after a call has resolved is awaited by polling.
 */
import {
  FRIEND,
  ME,
  OTHER,
  phone,
  restartDatabase,
  signInAs,
  withFreshDatabase,
} from "@testing/database";
import { expect, onTestFinished, test, vi } from "vitest";
import { getLocalFilePath } from "@/core/media/mediaPaths";
import { prefService } from "@/core/prefs";
import { appStore } from "@/core/store";
import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES } from "@/wire/enums";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { type FriendInput, friendFrom } from "@/wire/records/friend";
import { clearVariables } from "../engine/account";
import { write } from "../engine/execute";
import { provideDbPorts } from "../ports";
import { onPicturesChanged, pictureAtHand } from "../profiles/pictures";

withFreshDatabase();

/**
 * `fields` comes after the defaults, so a test can override each of them, even with `undefined`.
 * `userNumber` comes last and is always the argument.
 */
const friend = (userNumber: string | number, fields: Partial<FriendInput> = {}) => ({
  userName: "Ada",
  secretKey: "agreed",
  isInMyContacts: 1,
  ...fields,
  userNumber,
});
const add = (...args: Parameters<typeof friend>) => dbService.addFriend(friend(...args));

test("whatever a record tells of a friend is kept, but the screenshot flags", async () => {
  // `friendFrom({})` gives each field with its empty value, so a field added later is tested
  // without a change here. A boolean is told as true, and another field as its own name:
  // `userAlias` gets the text "userAlias".
  const told = Object.entries(friendFrom({})).map(([field, empty]) => {
    if (field.startsWith("allow")) return [field, ECALLSTATES.DISABLED];
    return [field, typeof empty === "boolean" || field];
  });
  // The filler text "userNumber" is no number, so a real one has to replace it.
  const all = { ...Object.fromEntries(told), thumbBase64: "thumb", userNumber: FRIEND };
  await dbService.addFriend(all);
  const [row] = (await write("SELECT * FROM friends")).rows;
  // These are told otherwise and must not be believed: the owner arrives as the text "friendOf"
  // and is stored as the account, and both flags arrive as true and are stored as false.
  const ours = { friendOf: ME, ssBlockEnabled: false, blockUponSsEnabled: false };
  expect(friendFrom({ ...row })).toEqual({ ...all, ...ours, color: expect.anything() });
});

test("every form of a number finds, updates and deletes the same friend", async () => {
  // Given as a number of eight digits, it is expected back as text with a leading zero,
  // "012345678". The forms with a fraction or a space must lead to that same key.
  await add(12345678);
  await dbService.updateFriend({ userNumber: "12345678.0", userName: "Grace" });
  await restartDatabase();
  const expected = { userNumber: "012345678", userName: "Grace" };
  expect(await dbService.getMyAllFriends()).toMatchObject([expected]);
  expect(await dbService.getFriendByNumber(" 12345678.00")).toMatchObject(expected);
  expect(await dbService.getFriendsByNumbers([12345678])).toMatchObject([expected]);
  expect(dbService.getFriendInPreferences("012345678")).toMatchObject(expected);

  await dbService.deleteFriendByNumber("12345678");
  expect(await dbService.getFriendByNumber("012345678")).toBeNull();
  expect(dbService.getFriendInPreferences("012345678")).toBeNull();
});

test.each<[string, () => Promise<unknown>]>([
  ["takes his picture away", () => dbService.updateFriend({ userNumber: FRIEND, imageUrl: "" })],
  ["closes his account", () => dbService.deleteFriendByNumber(FRIEND)],
])("a friend who %s leaves no copy of it here", async (_, leave) => {
  const imageUrl = "https://example.org/face.jpg";
  const copy = getLocalFilePath(imageUrl);
  await add(FRIEND, { imageUrl });
  await phone.files.write(copy, new Blob(["face"]));
  // An update that doesn't mention the picture must leave its file alone. Without this step, a
  // file removed by just any write would pass as well.
  await dbService.updateFriend({ userNumber: FRIEND, userName: "Grace" });
  expect(await phone.files.exists(copy)).toBe(true);
  await leave();
  // The file may go only after the call has resolved, hence the polling.
  await expect.poll(() => phone.files.exists(copy)).toBe(false);
});

test("a write that stores nothing rejects", async () => {
  // The explicit `undefined` takes the place of the default "agreed", so the record comes without
  // a key.
  await expect(add(FRIEND, { secretKey: undefined })).rejects.toMatchObject({ code: 6 });
  // The add before it has failed, so there is no row to update, and neither attempt may leave a
  // copy in the settings.
  await expect(dbService.updateFriend(friend(FRIEND))).rejects.toThrow("isn't stored");
  expect(dbService.getFriendInPreferences(FRIEND)).toBeNull();
});

test("the chat with a friend tells once of each key but his first, also after a restore", async () => {
  const chatId = createChatID(ME, FRIEND);
  const notices = async () =>
    (await dbService.getMessagebyChatId(chatId)).filter(({ type }) => type === "keyChanged").length;
  // `content` is declared below, which works because `say` is first called after that line has
  // run.
  const say = (created: string) =>
    dbService.addMessage({ conversationId: chatId, created, time: created, type: "text", content });
  const content = "hello";
  // A second ahead of now, so that the message is dated after the notice that is already in the
  // chat.
  const later = () => String(Date.now() + 1000);
  await add(FRIEND, { publicKey: "first" });
  // A changed key, but without a conversation there is no chat to tell it in.
  await add(FRIEND, { publicKey: "before they had a chat" });
  expect(await notices()).toBe(0);

  await dbService.addConversation({ chatId });
  // Both adds bring the same new key at once, and only one of them may write the notice.
  await Promise.all([1, 2].map(() => add(FRIEND, { publicKey: "second" })));
  expect(await notices()).toBe(1);
  await say(later());
  await add(FRIEND, { publicKey: "second" });
  // The chats are back from a backup, and the friend is still as this phone knew him long ago.
  await write("UPDATE friends SET publicKey = 'first'");
  // The old key has to be back in the settings as well as in the table, and memory has to be
  // empty, or the newer key would still be known from one of them.
  clearVariables();
  dbService.setFriendInPreferences({ userNumber: FRIEND, publicKey: "first" });
  // For the friend's record this is a change from "first" to "second", but the chat has already
  // told of "second", so the count stays at 1.
  await add(FRIEND, { publicKey: "second" });
  expect(await notices()).toBe(1);

  // Returning to the very first key is a change from "second" and is told, which makes 2.
  await add(FRIEND, { publicKey: "first" });
  expect(await notices()).toBe(2);
});

test("two overlapping adds leave one row with both their fields", async () => {
  // Each add has a field that the other lacks, so a write that replaced the whole row with its own
  // record would lose one of them.
  await Promise.all([add(FRIEND, { imageUrl: "a.png" }), add(FRIEND, { userAlias: "Lady" })]);
  expect(await dbService.getMyAllFriends()).toMatchObject([
    { imageUrl: "a.png", userAlias: "Lady", color: { dark: expect.any(String) } },
  ]);
});

test("a new key is seen at once, and a stale record brings back nothing old", async () => {
  // Copied, because entries in memory change in place and the returned record could take on the
  // new key. The copy keeps "agreed".
  const stale = { ...(await add(FRIEND, { thumbBase64: "thumb" })) };
  const held = await dbService.getFriendByNumber(FRIEND);
  await add(FRIEND, { secretKey: "renewed" });
  expect(held?.secretKey).toBe("renewed");

  // The stale record goes along as the second argument. Its old key must not overwrite "renewed".
  await dbService.updateFriend({ userNumber: FRIEND, isFavorite: true }, stale);
  expect(await dbService.getMyAllFriends()).toMatchObject([
    { secretKey: "renewed", thumbBase64: "thumb", isFavorite: true, color: stale.color },
  ]);
  // The key belongs in neither the settings nor the store.
  expect(prefService.getSetting(`${FRIEND}_${ME}`)).not.toContain("renewed");
  expect(JSON.stringify(appStore.getState())).not.toContain("renewed");
});

test("a small picture stays out of the settings, and comes to whoever draws its friend", async () => {
  const stored = () => prefService.getSetting(`${FRIEND}_${ME}`);
  const drawn = () => pictureAtHand(FRIEND);
  const told = vi.fn();
  onTestFinished(onPicturesChanged(told));
  await add(FRIEND, { thumbBase64: "face", isFavorite: true });
  // As an earlier release has left it.
  prefService.setSetting(`${FRIEND}_${ME}`, stored().replace("{", '{"thumbBase64":"face",'));
  await dbService.dropPicturesFromCopies();
  expect(stored()).not.toContain("face");

  await restartDatabase();
  expect(dbService.getFriendInPreferences(FRIEND)).toMatchObject({ isFavorite: true, curve: "" });
  // `undefined` means that the picture hasn't been read yet, whereas the empty text at the end of
  // this test means that there is none.
  expect(drawn()).toBeUndefined();
  await expect.poll(drawn).toBe("face");
  expect(told).toHaveBeenCalled();
  // Clears the earlier calls, so that the update alone is counted.
  told.mockClear();
  await dbService.updateFriend({ userNumber: FRIEND, thumbBase64: "new face" });
  expect(told).toHaveBeenCalledOnce();
  expect(drawn()).toBe("new face");
  await dbService.deleteFriendByNumber(FRIEND);
  expect(drawn()).toBe("");
});

test("lists of chats and of contacts have their pictures for the first drawing", async () => {
  await add(FRIEND, { thumbBase64: "a face" });
  await add(OTHER, { thumbBase64: "another" });
  await dbService.addConversation({ chatId: createChatID(ME, FRIEND) });
  await restartDatabase();
  await dbService.loadPicturesOfChats();
  // Read without polling, because `loadPicturesOfChats` resolves only once the pictures are
  // loaded.
  expect(pictureAtHand(FRIEND)).toBe("a face");
  // The contacts are refreshed half a second after a new friend, by when all may have been read since the start.
  clearVariables();
  const told = vi.fn();
  onTestFinished(onPicturesChanged(told));
  await dbService.getMyFriends();
  // Whether the listener was told is looked at first, since asking for a picture could itself
  // start its reading. OTHER has no chat, so his picture wasn't among those loaded above.
  const pictureOnceTold = () => told.mock.calls.length > 0 && pictureAtHand(OTHER);
  await expect.poll(pictureOnceTold).toBe("another");
});

test("a switch in the middle of a write mixes no accounts", async () => {
  // Not awaited, so that the account changes while the write is under way. The record also names
  // OTHER as owner, yet the row must end up with ME, as the count at the end shows.
  const adding = add(FRIEND, { userName: "Only mine", friendOf: OTHER });
  signInAs(OTHER);
  await adding;
  expect(await dbService.getFriendByNumber(FRIEND)).toBeNull();
  expect(await dbService.getMyFriendsInMyContacts()).toEqual([]);
  expect(dbService.getFriendInPreferences(FRIEND)).toBeNull();
  expect(JSON.stringify(appStore.getState())).not.toContain("Only mine");
  expect(await dbService.getFriendsCount(ME)).toBe(1);
});

test("the contact list holds unblocked contacts by name, whatever the case", async () => {
  await add("400000001", { userName: "bea", isFavorite: true });
  await add("400000002", { userName: "Cy" });
  await add("400000003", { userName: "Al" });
  await add("400000004", { userName: "Blocked", isBlockedByMe: "true", isFavorite: true });
  await add("400000005", { userName: "Stranger", isInMyContacts: false });
  // Ten digits make no user number, so this contact is left out although nothing else speaks
  // against him.
  await add("4000000060", { userName: "Too long" });
  // Takes Cy off the list again: 0 has to count as false, just as the text "true" counts as a
  // block above.
  await dbService.updateFriend({ userNumber: "400000002", isInMyContacts: 0 });

  const names = (friends: { userName: string }[]) => friends.map(({ userName }) => userName);
  expect(names(await dbService.getAndDispatchContacts())).toEqual(["Al", "bea"]);
  expect(names(await dbService.getFavoriteContacts())).toEqual(["bea"]);
  expect(names(await dbService.getBlockedFriends())).toEqual(["Blocked"]);
});

test("a new friend is announced with the whole list, official accounts left out", async () => {
  const emitSocketEvent = vi.fn();
  provideDbPorts({ emitSocketEvent, tellRead() {} });
  await dbService.addFriend(friend(OTHER), true);
  await dbService.addFriend(friend(OFFICIAL_NUMBERS.marketing), true);
  // Added without the second argument, yet he is in the expected text, which shows that the whole
  // list is sent and not just the newcomer.
  await add(FRIEND);
  // An earlier test's announcement may come first.
  await expect
    .poll(() => emitSocketEvent.mock.lastCall)
    .toEqual(["UPDATE_FRIENDS", { friends: `${FRIEND},${OTHER}` }, expect.any(Function)]);
});

test("of more people than the server takes, the contacts are announced", async () => {
  const emitSocketEvent = vi.fn();
  provideDbPorts({ emitSocketEvent, tellRead() {} });
  await dbService.addFriend(friend(FRIEND), true);
  // Adds 10000 strangers, 500000000 to 500009999, straight to the table in one statement. They
  // aren't marked as contacts, so only FRIEND remains once the list is cut down to contacts.
  await write(
    `WITH RECURSIVE stranger(number) AS
       (SELECT 500000000 UNION ALL SELECT number + 1 FROM stranger LIMIT 10000)
     INSERT INTO friends (friendOf, userNumber, secretKey) SELECT ?, number, 'agreed' FROM stranger`,
    [ME],
  );
  await dbService.updateFriendsOnSocket();
  expect(emitSocketEvent.mock.lastCall?.[1]).toEqual({ friends: FRIEND });
});
