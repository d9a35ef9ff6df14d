/*
 * Runs the sync of the friend list against the test server and checks what ends up in Ada's
 * database. A test spreads another module into what her phone loads, and so reaches
 * `rebuildFriends` or the stored progress on the phone object itself. Opening a phone already
 * starts a sync, so tests that need their accounts or spies in place first pass `connect: false`.
 */
import { eventually } from "@testing/phones/chatting";
import { friendOn, load, open, server, startChat, withServer } from "@testing/phones/controlling";
import { befriend, openMessenger } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { ExpectedError } from "@/wire/expected";
import { recordFrom } from "@/wire/json";

withServer();

test("a rebuilt friend list has working keys, however often it is asked for", async () => {
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("./resync")) }),
  });
  const bob = await openMessenger(server, "Bob", { load });
  await startChat(ada, bob);
  const { secretKey } = (await friendOn(ada, bob)) ?? {};
  // The first run leaves its progress marked complete, so the second shows that `rebuildFriends`
  // drops that mark and begins at page 1 again.
  for (const _run of [1, 2]) {
    await ada.dbService.updateFriend({ userNumber: bob.userNumber, secretKey: "" });
    const shares: number[] = [];
    await ada.rebuildFriends((share) => shares.push(share));
    expect(await friendOn(ada, bob)).toMatchObject({ secretKey });
    // One page with one friend: `storePage` reports share 0 itself, (1 - 0.5 + 0 / 2) / 1 = 0.5,
    // and `processFriends` then reports share 0 once more.
    expect(shares).toEqual([0.5, 0.5]);
  }
  await ada.goOffline();
  // Whoever waits for a rebuild must hear of the failure, whereas `friendsOnSocketSync` passes its
  // run through `tolerate`.
  await expect(ada.rebuildFriends()).rejects.toThrow();
});

test("a sign-in stores each friend once, though the server names them twice", async () => {
  const friends = ["300000001", "300000002", "300000003"];
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("@/core/prefs")) }),
    connect: false,
  });
  for (const number of friends) {
    server.store.accounts.create(number, ada.publicKey, { userName: "Friend" });
    server.store.contacts.befriend(ada.userNumber, number, `Friend ${number}`);
  }
  const store = vi.spyOn(ada.dbService, "storeFriendAnswer");
  const announce = vi.spyOn(ada.dbService, "announceFriends");
  ada.prefs.isFirstTimeLogin.of(ada.userNumber).set(true);
  await ada.transport.InitSocket();

  const progress = ada.prefs.REQUIRE_FRIENDS_V8.of(ada.userNumber);
  await vi.waitUntil(() => progress.get().syncCompletion && announce.mock.calls.length > 0, 60_000);
  // Sorted because the order of storing doesn't matter here. A friend stored twice would show up
  // twice in these calls, which a count of rows could hide.
  expect(store.mock.calls.map(([{ userNumber }]) => userNumber).sort()).toEqual(friends);
  expect(await ada.dbService.getAllFriendsNumbers()).toHaveLength(friends.length);
});

test("a phone that the account comes back to learns who was removed or unblocked since", async () => {
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("./resync")) }),
  });
  const [bob, cleo] = [await open("Bob"), await open("Cleo")];
  for (const friend of [bob, cleo]) {
    await befriend(ada, friend);
    server.store.contacts.unfriend(ada.userNumber, friend.userNumber);
  }
  const { userNumber } = cleo;
  // The test tells the server of no block, so this flag is stale and the rebuild has to clear it.
  await ada.dbService.updateFriend({ userNumber, isInMyContacts: false, isBlockedByMe: true });
  await ada.rebuildFriends();
  await eventually(() => friendOn(ada, bob)).toMatchObject({ isInMyContacts: false });
  await eventually(() => friendOn(ada, cleo)).toMatchObject({ isBlockedByMe: false });
});

test("friends for whom the phone has no space are asked for again", async () => {
  const ada = await openMessenger(server, "Ada", {
    load: async () => ({ ...(await load()), ...(await import("@/core/prefs")) }),
  });
  const progress = ada.prefs.REQUIRE_FRIENDS_V8.of(ada.userNumber);
  // The connection has asked for the list too, and notes at its end that it has come.
  await eventually(async () => progress.get()).toMatchObject({ syncCompletion: true });
  server.store.accounts.create("300000009", ada.publicKey, { userName: "Friend" });
  server.store.contacts.befriend(ada.userNumber, "300000009", "Friend");
  // With `syncCompletion` still true, `resync` would only mark the contacts done and never ask for
  // the new friend.
  progress.remove();
  const store = vi.spyOn(ada.dbService, "storeFriendAnswer");
  store.mockRejectedValueOnce(new DOMException("Full", "QuotaExceededError"));
  for (const _run of [1, 2]) await ada.messagesService.friendsOnSocketSync();
  // The first run fails before its progress is saved, so the second asks for page 1 again: two
  // attempts, one row.
  expect(store).toHaveBeenCalledTimes(2);
  expect(await ada.dbService.getAllFriendsNumbers()).toHaveLength(1);
});

test("friends that come as another account signs in say nothing under its name", async () => {
  const ada = await openMessenger(server, "Ada", { load, connect: false });
  server.store.accounts.create("300000021", ada.publicKey, { userName: "Friend" });
  const record = recordFrom((await ada.apiService.getUserReferral("300000021")).data);
  const store = vi.spyOn(ada.dbService, "storeFriendAnswer").mockImplementationOnce(async () => {
    ada.globalState.currentUser = "300000020";
    throw new ExpectedError("The account has been left");
  });
  const contactsDone = vi.fn();
  ada.subscribeTo(ada.EListners.syncLoadingStep, contactsDone);
  // The mock switches accounts in the middle of storing. "Another" isn't in the mock's own error,
  // so the rejection has to come from noticing the switch.
  await expect(ada.messagesService.processUserFriendsOnLogin([record])).rejects.toThrow("Another");
  expect(store).toHaveBeenCalledOnce();
  expect(contactsDone).not.toHaveBeenCalled();
});
