/*
 * Runs whole links between simulated phones and a test server, and looks at what either side
 * holds, shows and reports afterwards. Before each test a fresh server and the friends Ada and Ben
 * are set up, with one message between them that a linked device is then expected to have. Tests
 * of failure swap a database or device method for one that stalls, fails or does something else
 * first, so that the link breaks at a known step. They then look for leftovers on the server, on
 * the phone and on the new device.
 */
import { findSession } from "@server/security/sessions";
import { expectFaults } from "@testing/faults";
import type { TestServer } from "@testing/network/server";
import { allTold, caughtUp, chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import { joinWhenInvited, sayIn, wordsOn } from "@testing/phones/grouping";
import {
  codeOn,
  type LinkingPhone,
  link,
  loadLinking,
  openBlank,
  outcomeOf,
} from "@testing/phones/linking";
import {
  openBlankMessenger,
  openFriends,
  openMessenger,
  openServer,
} from "@testing/phones/messenger";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { typed } from "@/core/typed";
import { chatOfGroups, createChatID } from "@/wire/chatId";
import { createHash, deviceHandle } from "@/wire/digest";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

let server: TestServer;
let ada: LinkingPhone;
let ben: LinkingPhone;
beforeEach(async () => {
  // With a limit of one, Ada's phone and one laptop fit, and a third device is turned away with
  // "device_limit".
  server = await openServer({ linkedDeviceLimit: 1 });
  ({ ada, ben } = await openFriends(server, { load: loadLinking }));
  await say(ada, ben, "before");
  await eventually(() => textsOf(ben, ada)).toEqual(["before"]);
});

/**
 * The phone itself counts here: 1 means that nothing is linked, 2 that one laptop is.
 */
const devicesOfAda = () => server.store.devices.holding(ada.userNumber).length;

/**
 * Looks in three places: the server's devices, the phone's own list of them, and the laptop's
 * database, session and key store. The first two are polled, since they may follow a little later.
 * The laptop is read once, so whatever clears it has to be done by the time the server and the
 * phone agree.
 */
async function expectNothingLeft(laptop: LinkingPhone): Promise<void> {
  await eventually(devicesOfAda).toBe(1);
  await eventually(async () =>
    (await ada.dbService.getUserDeviceInfo()).filter(({ isPrimary }) => !isPrimary),
  ).toEqual([]);
  const { dbService, device, globalState } = laptop;
  expect(globalState.currentUser || null).toBeNull();
  expect(await dbService.getUserByYarvoNumber(ada.userNumber)).toBeNull();
  expect(await dbService.getTotalMessages(ada.userNumber)).toBe(0);
  expect(await dbService.getMyAllFriends(ada.userNumber)).toEqual([]);
  expect(JSON.stringify(device.credentials.getMultipleInternetCredentials())).not.toContain(
    ada.privateKey,
  );
}

test("a new device has the account's people and chats, and is one with the phone from then on", async () => {
  await ada.corvelService.set({ pinDisabled: true, pinDisabledTime: String(Date.now()) });
  await ada.sendText({ to: ada.userNumber, text: "to myself" });
  const { userNumber } = ben;
  // The colour is set by hand and has to survive resetFriendColors on the laptop, which shows that
  // it came over with the friend.
  const color = ada.globalState.friendColor[7];
  await ada.dbService.updateFriend({ userNumber, color });
  const laptop = await link(ada, await openBlank(server));
  // That the PIN is switched off on the phone is a choice for that device, and doesn't come along
  // with the account.
  expect(laptop.corvelService.get().pinDisabled).toBeFalsy();
  expect(laptop.prefs.WHAT_NEW_22_MODAL.get()).toBe(true);
  await laptop.resetFriendColors();
  expect(await laptop.dbService.getFriendByNumber(userNumber)).toMatchObject({ color });
  expect(await textsOf(laptop, ben)).toEqual(["before"]);
  expect(await textsOf(laptop, ada)).toEqual(["to myself"]);
  await say(laptop, ben, "from the laptop");
  await say(ben, ada, "to both");
  const all = ["before", "from the laptop", "to both"];
  for (const phone of [ada, laptop]) await eventually(() => textsOf(phone, ben)).toEqual(all);

  const third = await openBlank(server);
  // The outcome is asked for before the link begins and awaited after it, so that an early end
  // can't be missed. Other tests here keep the same order.
  const outcome = outcomeOf(ada);
  ada.linkDevice(await codeOn(third));
  expect(await outcome).toBe("device_limit");
  expect(await textsOf(laptop, ben)).toEqual(all);
});

test("a new device knows of an edit that it is newer than one that is still on its way", async () => {
  const conversationId = chatOf(ada, ben);
  const text = await say(ada, ben, "at 5");
  // This time is taken between the message and its edit, so an edit that bears it is newer than
  // the text but older than "at 7". The laptop must therefore turn it down, which it can do only
  // if the link told it of the later edit.
  const created = String(ada.getUniqueMessageTime());
  await ada.addEditMessage(text, "at 7");
  const laptop = await link(ada, await openBlank(server));
  const type = EMsgTypes.editMessage;
  const older = { conversationId, type, user: ada.userNumber, created, time: created };
  expect(await laptop.dbService.noteIfLatest(older, text.created, ada.userNumber)).toBe(false);
});

test("a new device protects the account as the phone does, also in chats that have yet to begin", async () => {
  // The second chat has no messages, so its settings have to cross without a conversation to carry
  // them.
  const chats = [chatOf(ada, ben), createChatID(ada.userNumber, "200000002")];
  for (const chatId of chats) {
    await ada.dbService.saveVoiceFilter("Hacker Filter", chatId);
    await ada.dbService.saveSavingChoice(false, chatId);
  }
  await ada.dbService.saveSavingChoice(false, chatOfGroups(ada.userNumber));
  const { dbService } = await link(ada, await openBlank(server));
  for (const chatId of chats) {
    expect(await dbService.getVoiceFilterName(chatId)).toBe("Hacker Filter");
    expect(await dbService.maySaveFrom(chatId)).toBe(false);
  }
  expect(await dbService.maySaveFrom(chatOfGroups(ada.userNumber))).toBe(false);
});

test("the keys of a sign-in that was given up on the new device aren't offered to the account", async () => {
  const blank = await openBlank(server);
  // A key pair is left waiting on the blank device for the same account number. The link brings
  // the account's real keys, and the waiting pair has to be gone afterwards.
  const abandoned = blank.secrets.pendingKeypair.of(ada.userNumber);
  await abandoned.save(await blank.device.ciphers.createKeyPair());
  await link(ada, blank);
  expect(abandoned.isStored()).toBe(false);
});

test("a new device reads what friends write though the phone never heard that its new keys count", async () => {
  const { updateUser } = ada.apiService;
  // The change does reach the server, and then the call fails as if the answer had been lost. The
  // server now has the new public key while the phone has seen an error, and the link has to cope
  // with that state.
  vi.spyOn(ada.apiService, "updateUser").mockImplementationOnce(async (change) => {
    await updateUser(change);
    throw new ExpectedError("The answer is lost");
  });
  await expect(ada.initKeyChangeProcessV2()).rejects.toThrow("lost");
  const laptop = await link(ada, await openBlank(server));
  // Ben takes in Ada's changed record before he writes, so that his message is meant for the new
  // key.
  await ben.getChangedFriend(ada.userNumber);
  await say(ben, ada, "with the new key");
  await eventually(() => textsOf(laptop, ben)).toEqual(["before", "with the new key"]);
});

test("whoever links an account of his own to a phone that a decoy has shown with one finds no other there", async () => {
  await ada.corvelService.set({ pin: await createHash(ada.pin), digitPin: [...ada.pin] });
  const phone = await openBlankMessenger(server, {
    load: async () => ({ ...(await loadLinking()), ...(await import("@/core/knownAccounts")) }),
  });
  // The flag is set before the link, so the account arrives on a phone that already hides
  // accounts. Its PIN must still be accepted, but entering it mustn't make Ben's account nameable
  // there.
  phone.prefs.ACCOUNTS_HIDDEN.set(true);
  await link(ada, phone);
  expect(await phone.handlePinCallback(typed(ada.pin))).toEqual({ isAccepted: true });
  expect(phone.mayBeNamed(ben)).toBe(false);
});

test("a code that waits to be read lets the screen go dark, and a link keeps it on", async () => {
  const blank = await openBlank(server);
  const keepAwake = vi.spyOn(blank.device.deviceLinks, "keepAwake");
  const code = await codeOn(blank);
  // Showing the code is awaited on its own, so that the first check falls into the time before
  // anybody has read it.
  expect(keepAwake).not.toHaveBeenCalled();
  const outcome = outcomeOf(blank);
  ada.linkDevice(code);
  expect(await outcome).toBe("linked");
  expect(keepAwake).toHaveBeenCalledOnce();
});

test("a history that is stored in several lots arrives whole", async () => {
  const { dbService, userNumber } = ada;
  // Twenty messages of 200,000 characters make 4,000,000 in all, which is meant to be too much for
  // a single lot.
  const content = "a".repeat(200_000);
  for (let n = 1; n <= 20; n++) {
    const chatId = `${n}_${userNumber}`;
    await dbService.addConversation({ chatId });
    const row = { isMessageFor: userNumber, conversationId: chatId, created: "1", time: "1" };
    await dbService.addBackupMessage({ ...row, type: "text", user: ben.userNumber, content });
  }
  const laptop = await link(ada, await openBlank(server));
  const holdings = async (device: LinkingPhone) => {
    const chats = await device.dbService.getConversationsAndMessagesCount();
    return Object.fromEntries(chats.map(({ chatId, messageCount }) => [chatId, messageCount]));
  };
  const all = await holdings(ada);
  // Twenty chats are added to the one with Ben, so there are at least 21. Without this check, two
  // equally empty results would pass the comparison below.
  expect(Object.keys(all).length).toBeGreaterThan(20);
  expect(await holdings(laptop)).toEqual(all);
});

test("the phone knows when a linked device was last in use, and which are gone", async () => {
  const laptop = await link(ada, await openBlank(server));
  // Other devices are listed under a handle derived from the id, not under the id itself, so the
  // row must be keyed by the handle to be matched.
  const deviceUdid = await deviceHandle(laptop.device.info.uniqueId);
  const linked = { deviceUdid, sharedSecretKey: "shared" };
  // One row stands for the laptop that the server knows, the other for a device it has never heard
  // of. Both start with "1" as their date, so any real time is larger.
  for (const known of [linked, { deviceUdid: "gone" }]) {
    await ada.dbService.addOrUpdateUserDevice({ ...known, isPrimary: false, dateUpdated: "1" });
  }
  await ada.noteOtherDevices(ada.userNumber);
  const others = (await ada.dbService.getUserDeviceInfo()).filter(({ isPrimary }) => !isPrimary);
  // The unknown row is gone, and the known one keeps its shared key: a refresh has to update the
  // row, not replace it.
  expect(others).toMatchObject([linked]);
  expect(Number(others[0]?.dateUpdated)).toBeGreaterThan(1);
});

test("neither device of a link is told the other's id, which with the password opens the account", async () => {
  const blank = await openBlank(server);
  const noted = vi.spyOn(blank.dbService, "addOrUpdateUserDevice");
  const heard = vi.spyOn(ada.dbService, "addOrUpdateUserDevice");
  const { dbService, device } = await link(ada, blank);
  await ada.noteOtherDevices(ada.userNumber);
  // Makes sure that something was written down at all, or the search for the id would pass on an
  // empty list.
  expect(heard.mock.calls.length).toBeGreaterThan(1);
  expect(JSON.stringify(heard.mock.calls)).not.toContain(device.info.uniqueId);
  const { uniqueId } = ada.device.info;
  // The laptop lists itself under its plain id and the phone under its handle. Both sides are
  // sorted, since the order of the rows doesn't matter.
  const known = [device.info.uniqueId, await deviceHandle(uniqueId)].toSorted();
  await eventually(async () =>
    (await dbService.getUserDeviceInfo()).map(({ deviceUdid }) => deviceUdid).toSorted(),
  ).toEqual(known);
  expect(JSON.stringify(noted.mock.calls)).not.toContain(uniqueId);
});

test("the phone signs out when the account is deleted on a linked device", async () => {
  const laptop = await link(ada, await openBlank(server));
  await laptop.deleteAccount();
  await eventually(ada.alerts).toEqual([expect.stringMatching(/deleted on another/)]);
  // The phone didn't ask for the deletion, yet its own copy of the chats has to go as well, not
  // just its session.
  expect(await ada.dbService.getTotalMessages(ada.userNumber)).toBe(0);
});

test("whoever logs out on the phone is told that the linked devices go with it, but not at the lock", async () => {
  const ask = () => void ada.askToSignOut("ARE_YOU_SURE_YOU_WANT_TO_SIGNOUT");
  ask();
  await eventually(ada.alerts).toEqual([expect.stringMatching(/stay here\.$/)]);
  // The old alert has to go first, or the next poll would find it beside the new one.
  ada.alertService.dismissAll();

  await link(ada, await openBlank(server));
  ask();
  await eventually(ada.alerts).toEqual([
    expect.stringMatching(/linked devices too, and erases your chats/),
  ]);
  ada.alertService.dismissAll();

  // A laptop is linked by now, but at the lock the text is the same as without one, so that
  // whoever holds the locked phone learns nothing of it.
  ada.setPinLockShown(true);
  ask();
  await eventually(ada.alerts).toEqual([expect.stringMatching(/stay here\.$/)]);
});

test("a link that somebody has begun with the PIN ends as soon as its owner changes that elsewhere", async () => {
  const load = async () => ({
    ...(await loadLinking()),
    ...(await import("@/account/changePin/savePin")),
  });
  // This server is opened without the limit of one, since the account needs a second device here
  // while a third is being linked.
  const own = await openServer();
  const cleo = await openMessenger(own, "Cleo", { load });
  await cleo.sendText({ to: cleo.userNumber, text: "to myself" });
  // Without a password of its own, the new PIN would sign the phone out.
  own.store.accounts.update(cleo.userNumber, { isPsdChange: true });
  await cleo.corvelService.set({ isPsdChange: true, pin: await createHash(cleo.pin) });
  const laptop = await cleo.openSecondDevice();
  // The second device takes over the phone's settings, the hash of the PIN among them, and is then
  // opened with that PIN. This makes it the place from which the owner can change the PIN.
  await laptop.corvelService.set(cleo.corvelService.get());
  laptop.admitOwner(cleo.userNumber, cleo.pin);

  const [blank, { getNewestMessagesAsJson }] = [await openBlank(own), cleo.dbService];
  const outcomes = [cleo, blank].map(outcomeOf);
  const reading = vi.spyOn(cleo.dbService, "getNewestMessagesAsJson");
  // The first reading passes through untouched. The second changes the PIN on the other device and
  // waits until the phone has given the link up, and only then returns the messages. So the link
  // must end while there is still something to send.
  reading.mockImplementationOnce(getNewestMessagesAsJson).mockImplementationOnce(async (...of) => {
    await laptop.savePin("1379");
    await outcomes[0];
    return getNewestMessagesAsJson(...of);
  });
  cleo.linkDevice(await codeOn(blank));
  expect(await Promise.all(outcomes)).toEqual(["sync_failed", "sync_failed"]);
  const { userNumber } = cleo;
  // The phone and the second device remain. The blank one would have been the third.
  expect(own.store.devices.holding(userNumber)).toHaveLength(2);
  await eventually(() => blank.dbService.getUserByYarvoNumber(userNumber)).toBeNull();
  expect(await blank.dbService.getTotalMessages(userNumber)).toBe(0);
});

describe("a linked device signs out, keeps nothing and says so", () => {
  const UNLINKED = /no longer linked/;

  // Each case has a name, a deed that ends the link, and the alert expected on the laptop. Without
  // a pattern, no alert may show up.
  const ENDS: [string, (laptop: LinkingPhone) => unknown, said?: RegExp][] = [
    ["when the account is deleted", () => ada.deleteAccount(), UNLINKED],
    [
      "when the server has forgotten it",
      async (laptop) => {
        const device = { account: ada.userNumber, udid: laptop.device.info.uniqueId };
        // Else it may ask the server first, and hear only that its session has ended. That leaves the chats here.
        await laptop.goOffline();
        // Taking the device out of the store directly means that no news of it goes out. The phone
        // then has to compare its list with the server's, or its row for the laptop would stay and
        // expectNothingLeft would fail.
        server.store.devices.remove(device);
        await ada.noteOtherDevices(ada.userNumber);
        // With isForgotten true the chats go as well. Tests further down pass false, and there the
        // chats stay.
        return laptop.leaveEndedSession({ isForgotten: true });
      },
      UNLINKED,
    ],
    ["unless it is signed out by hand", (laptop) => laptop.signoutProcess()],
  ];
  test.each(ENDS)("%s", async (_, end, said) => {
    const laptop = await link(ada, await openBlank(server));
    await end(laptop);
    await expectNothingLeft(laptop);
    await eventually(laptop.alerts).toEqual(said ? [expect.stringMatching(said)] : []);
  });

  test("and can be linked again while a start still clears up what a kill has left", async () => {
    const laptop = await link(ada, await openBlank(server));
    // The clearing up halts at this call and never goes on, which stands for an app that is killed
    // halfway through signing out. The promise tells the test when that point is reached.
    const isStuck = new Promise<void>((resolve) => {
      laptop.dbService.deleteAllFriendsofRemovedAccount = async () => {
        resolve();
        await new Promise(() => {});
      };
    });
    void laptop.signoutProcess();
    await isStuck;
    laptop.device.setConnected(false);
    const restarted = await laptop.restart();
    restarted.device.setConnected(true);
    const { deleteAllFriendsofRemovedAccount } = restarted.dbService;
    // Two seconds of delay keep the old removal busy while the new link is under way. If the two
    // weren't kept apart, the late deletion would strike the friends who had just arrived.
    restarted.dbService.deleteAllFriendsofRemovedAccount = async (account) => {
      await delay(2000);
      await deleteAllFriendsofRemovedAccount(account);
    };
    // This isn't awaited yet, because the link has to start while the removal is still running.
    const cleared = restarted.finishOwedRemovals();
    await link(ada, restarted);
    await cleared;
    expect(await restarted.dbService.getUserByYarvoNumber(ada.userNumber)).not.toBeNull();
    expect(await textsOf(restarted, ben)).toEqual(["before"]);
  });

  test("when it is removed while it is away", async () => {
    const laptop = await link(ada, await openBlank(server));
    // The token is read while the laptop is still signed in, since its settings may no longer hold
    // it later.
    const token = laptop.corvelService.get().authToken ?? "";
    await laptop.goOffline();
    await ada.removeLinkedDevice(await deviceHandle(laptop.device.info.uniqueId));
    // The server keeps the session with the standing "moved" while the laptop is away, so that it
    // can still learn of its removal. Once the laptop has been back and cleared itself, the
    // session is gone too.
    expect(findSession(server.store, token)?.standing).toBe("moved");
    expect(await ada.dbService.getUserDeviceInfo()).toHaveLength(1);

    // Coming online may be refused for a removed device. The alert and the checks below decide the
    // test, so a rejection here mustn't fail it.
    laptop.goOnline().catch(() => {});
    await eventually(laptop.alerts).toEqual([expect.stringMatching(UNLINKED)]);
    await expectNothingLeft(laptop);
    expect(findSession(server.store, token)).toBeNull();
  });

  test("when it is closed as soon as it hears that it was removed", async () => {
    const laptop = await link(ada, await openBlank(server));
    const device = { account: ada.userNumber, udid: laptop.device.info.uniqueId };
    // The laptop is stopped inside its clearing up, and only after the server has dropped the
    // device. After the restart it has to finish from what it noted down itself.
    const restarted = new Promise<LinkingPhone>((resolve) => {
      laptop.dbService.deleteAllUserDevices = async () => {
        // From then on the server has nothing more to tell it.
        await eventually(() => server.store.devices.find(device)).toBeNull();
        resolve(laptop.restart());
        await new Promise(() => {});
      };
    });
    await ada.removeLinkedDevice(await deviceHandle(device.udid));
    const left = await restarted;
    await left.finishOwedRemovals();
    await expectNothingLeft(left);
  });

  test("when it is removed by a phone that then has no line for days", async () => {
    const laptop = await link(ada, await openBlank(server));
    await ada.goOffline();
    const handle = await deviceHandle(laptop.device.info.uniqueId);
    // The phone is offline, so the removal is left running and the test goes on. The toast says
    // that it will take effect later.
    void ada.removeLinkedDevice(handle);
    expect(ada.toast()).toMatch(/once Yarvo is open and online/);
    const { getPendingSocketEvents, deletePendingSocketEvent, addPendingsocketEvents } =
      ada.dbService;
    // The news of the laptop may wait there as well.
    const names = async () => (await getPendingSocketEvents()).map(({ eventName }) => eventName);
    await eventually(names).toContain("logoutUser");
    // Each waiting event is taken out and put back with a date three days earlier, 3 × 86,400,000
    // = 259,200,000 ms. The removal must still be sent after such a wait, and not be dropped as
    // too old.
    for (const { id, ...event } of await getPendingSocketEvents()) {
      await deletePendingSocketEvent(id);
      await addPendingsocketEvents({ ...event, dateAdded: event.dateAdded - 3 * 86_400_000 });
    }
    await ada.goOnline();
    await eventually(laptop.alerts).toEqual([expect.stringMatching(UNLINKED)]);
    await expectNothingLeft(laptop);
  });

  test("when the account gets other keys, and reads again once it is linked again", async () => {
    const laptop = await link(ada, await openBlank(server));
    await ada.initKeyChangeProcessV2();
    await eventually(laptop.alerts).toEqual([expect.stringMatching(UNLINKED)]);
    await expectNothingLeft(laptop);
    await link(ada, laptop);
    await say(ben, ada, "with the new key");
    // The laptop reads both the message from before the change of keys and the one written after
    // it.
    await eventually(() => textsOf(laptop, ben)).toEqual(["before", "with the new key"]);
  });
});

test("a linked device on which somebody tries PINs logs out and keeps its chats, and its owner can link it again at once", async () => {
  await ada.corvelService.set({ pin: await createHash(ada.pin), digitPin: [...ada.pin] });
  const laptop = await link(ada, await openBlank(server));
  for (let attempt = 1; attempt <= 4; attempt++) await laptop.handlePinCallback(typed("9999"));
  // The session has ended, but the server still counts two devices: the laptop keeps its place.
  // Linking it again therefore works despite the limit of one, as it is no further device.
  expect([laptop.globalState.currentUser || null, devicesOfAda()]).toEqual([null, 2]);

  await link(ada, laptop);
  laptop.checkSixDigit();
  expect(await laptop.handlePinCallback(ada.pin)).toMatchObject({ isAccepted: true });
  // The count of wrong PINs has to start afresh with the new link. If the earlier attempts still
  // counted, the first of these three would not be a plain "Wrong PIN".
  for (const text of [/Wrong PIN/, /Wrong PIN/, /logged out after three/]) {
    const verdict = await laptop.checkPin(typed("9999"), "deleteAccount");
    expect(verdict).toMatchObject({ kind: "refused", text: expect.stringMatching(text) });
  }
  expect(await laptop.dbService.getTotalMessages(ada.userNumber)).toBeGreaterThan(0);
});

describe("nothing is left of a link", () => {
  test("with a code that nobody waits behind, or that another device answers for", async () => {
    const laptop = await openBlank(server);
    const wrong = outcomeOf(ada);
    ada.linkDevice("a bottle of water");
    expect(await wrong).toBe("wrong_code");

    expectFaults(/Another device has answered/);
    // Both phones run in this process, so a spy on JSON.parse sees what either of them parses. No
    // text with "db_transfer" may be among it, which shows that no part of the account was read on
    // the other side.
    const heard = vi.spyOn(JSON, "parse");
    const outcomes = [outcomeOf(ada), outcomeOf(laptop)];
    const code = await codeOn(laptop);
    // The part before the dot stays as it was, and the part after it is replaced by other base64
    // text. The laptop that answers then doesn't match the code, and both sides have to give up.
    ada.linkDevice(`${code.split(".")[0]}.${btoa("the server's own")}`);
    expect(await Promise.all(outcomes)).toEqual(["sync_failed", "sync_failed"]);
    expect(heard.mock.calls.flat()).not.toContainEqual(expect.stringContaining("db_transfer"));
    await expectNothingLeft(laptop);
  });

  /** What may become of the new device once a part of the account has arrived. */
  const ENDS: [string, (laptop: LinkingPhone) => Promise<LinkingPhone> | LinkingPhone][] = [
    [
      "whose line is cut",
      (laptop) => {
        laptop.device.cutDeviceLinks();
        return laptop;
      },
    ],
    [
      "when the new device is killed",
      async (laptop) => {
        // The restart alone isn't enough: the half-finished account is removed by
        // finishOwedRemovals, which has to end before anything is checked.
        const restarted = await laptop.restart();
        await restarted.finishOwedRemovals();
        return restarted;
      },
    ],
  ];
  test.each(ENDS)("%s, and it can be tried again", async (_, end) => {
    const laptop = await openBlank(server);
    const ended = new Promise<LinkingPhone>((resolve) => {
      const stop = laptop.subscribeTo(laptop.EListners.syncProgress, ({ completed }) => {
        // Her chat, and the first table.
        if (completed !== 2) return;
        // Unsubscribing first makes sure that the line is cut, or the app restarted, just once,
        // even if more progress is reported meanwhile.
        stop();
        resolve(end(laptop));
      });
    });
    const outcome = outcomeOf(ada);
    ada.linkDevice(await codeOn(laptop));
    const left = await ended;
    expect(await outcome).toBe("sync_failed");
    await expectNothingLeft(left);
    // The same device is used for the second try, so a leftover from the first would get in its
    // way.
    expect(await textsOf(await link(ada, left), ben)).toEqual(["before"]);
  });

  test("that is killed while it stores, once it starts again", async () => {
    const laptop = await openBlank(server);
    const restarted = new Promise<LinkingPhone>((resolve) => {
      const { addRemeberAccount } = laptop.dbService;
      // The real method runs first, so the account is stored, and then the call never returns. The
      // app is restarted at that point, and the next check confirms that messages had already been
      // written.
      laptop.dbService.addRemeberAccount = async (account) => {
        await addRemeberAccount(account);
        resolve(laptop.restart());
        await new Promise(() => {});
      };
    });
    const outcome = outcomeOf(ada);
    ada.linkDevice(await codeOn(laptop));
    const left = await restarted;
    expect(await left.dbService.getTotalMessages(ada.userNumber)).toBeGreaterThan(0);
    await left.finishOwedRemovals();
    expect(await outcome).toBe("sync_failed");
    await expectNothingLeft(left);
  });

  test("that ends before the new device has a code", async () => {
    const laptop = await openBlank(server);
    // The link fails before there is a code to show, so the phone never takes part. The new device
    // must still report an end and keep nothing.
    laptop.device.deviceLinks.createIdentity = () => Promise.reject(new ExpectedError("None"));
    await expect(link(ada, laptop)).rejects.toThrow("sync_failed");
    await expectNothingLeft(laptop);
  });

  test("whose phone is signed out, and sends nothing more", async () => {
    const laptop = await openBlank(server);
    const readMessages = ada.dbService.getNewestMessagesAsJson;
    const reading = vi.spyOn(ada.dbService, "getNewestMessagesAsJson");
    // The first reading only measures the chat.
    reading.mockImplementationOnce(readMessages).mockImplementationOnce(async (...given) => {
      // The phone signs out during the second reading, yet the messages are still handed back.
      // They mustn't be sent any more, so the progress on the laptop stays at 0.
      await ada.signoutProcess();
      return readMessages(...given);
    });
    let arrived = 0;
    laptop.subscribeTo(laptop.EListners.syncProgress, ({ completed }) => {
      arrived = completed;
    });
    await expect(link(ada, laptop)).rejects.toThrow("sync_failed");
    expect(arrived).toBe(0);
    expect(laptop.globalState.currentUser || null).toBeNull();
  });

  test("that would cut a call off", async () => {
    const laptop = await openBlank(server);
    const outcomes = [outcomeOf(ada), outcomeOf(laptop)];
    laptop.subscribeTo(laptop.EListners.syncProgress, ({ completed }) => {
      // The call is set only after a first part has arrived, so there is something to clear away.
      // The laptop names the call as its reason, while the phone just sees that the link failed.
      if (completed > 0) laptop.callState.set({ answerdCall: true });
    });
    ada.linkDevice(await codeOn(laptop));
    expect(await Promise.all(outcomes)).toEqual(["sync_failed", "in_call"]);
    await expectNothingLeft(laptop);
  });

  test("that the server doesn't let in", async () => {
    const laptop = await openBlank(server);
    const outcomes = [outcomeOf(ada), outcomeOf(laptop)];
    const answer = { status: "error", data: "", statusCode: "" } as const;
    // The refusal comes as an answer with the status "error" and not as a thrown error, so the
    // link has to look at the answer to notice it.
    laptop.apiService.authByStored = async () => ({ answer });
    ada.linkDevice(await codeOn(laptop));
    expect(await Promise.all(outcomes)).toEqual(["sync_failed", "sync_failed"]);
    await expectNothingLeft(laptop);
  });
});

test("what is written, edited and erased while the chats are on their way is on both, and counted once", async () => {
  const { dbService } = ada;
  const chatId = chatOf(ada, ben);
  const erased = await say(ben, ada, "for nobody");
  const misspelt = await say(ben, ada, "Helo");
  await eventually(() => textsOf(ada, ben)).toEqual(["before", "for nobody", "Helo"]);

  // An erased message keeps its place in the list with an empty text, hence the "" where "for
  // nobody" was.
  const all = ["before", "", "Hello", "meanwhile"];
  const readMessages = dbService.getNewestMessagesAsJson;
  const reading = vi.spyOn(dbService, "getNewestMessagesAsJson");
  // The first reading only measures the chat.
  reading.mockImplementationOnce(readMessages).mockImplementationOnce(async (...given) => {
    // These three changes fall between the measuring and the reading of the chat. The phone has
    // taken them in before it reads, so the laptop can get them twice: with the chats and from the
    // server.
    await say(ben, ada, "meanwhile");
    await ben.addEditMessage(misspelt, "Hello");
    await ben.eraseForEveryone({ account: ben.userNumber, chatId }, [erased.created]);
    await eventually(() => textsOf(ada, ben)).toEqual(all);
    return readMessages(...given);
  });
  const laptop = await link(ada, await openBlank(server));
  await caughtUp(server, laptop);
  expect(await textsOf(laptop, ben)).toEqual(all);
  // The phone's own count is the measure. It has to be above 1, so that a message counted twice or
  // left out on the laptop would show as a difference.
  const unread = await dbService.getUnreadConversationCountById(chatId);
  expect(unread).toBeGreaterThan(1);
  expect(await laptop.dbService.getUnreadConversationCountById(chatId)).toBe(unread);
});

test("what the phone still takes in as it links a device reaches both", async () => {
  const { groupId } = await ben.groupActions.create({ name: "Walkers", members: [ada.userNumber] });
  await joinWhenInvited(ada, groupId);
  const misspelt = await say(ben, ada, "Helo");
  await eventually(() => textsOf(ada, ben)).toEqual(["before", "Helo"]);
  // The promise runs its function at once, so goOn is the real release before anything below can
  // call it.
  let goOn = () => {};
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const { addMessages } = ada.dbService;
  // Whatever Ben sends from here on stays unstored on the phone until goOn is called. The link
  // copies the database without it, and it has to reach the laptop some other way.
  vi.spyOn(ada.dbService, "addMessages").mockImplementation(async (...given) => {
    await held;
    return addMessages(...given);
  });
  await say(ben, ada, "waits");
  await ben.addEditMessage(misspelt, "Hello");
  await sayIn(groupId, ben, "Boots?");
  await allTold(ben);

  const laptop = await link(ada, await openBlank(server));
  // The link is complete before the phone may store what it held back, so the copied chats can't
  // contain it.
  goOn();
  for (const device of [ada, laptop]) {
    await eventually(() => textsOf(device, ben)).toEqual(["before", "Hello", "waits"]);
    await eventually(() => wordsOn(device, groupId)).toEqual(["Boots?"]);
  }
});

describe("a device that still has the account's chats, and is linked again", () => {
  test("has what was changed since its session ended", async () => {
    const erased = await say(ben, ada, "for nobody");
    const misspelt = await say(ben, ada, "Helo");
    const laptop = await link(ada, await openBlank(server));
    expect(await textsOf(laptop, ben)).toEqual(["before", "for nobody", "Helo"]);
    // With isForgotten false the session ends but the chats stay, so the laptop later meets an
    // older copy of the same messages.
    await laptop.leaveEndedSession({ isForgotten: false });
    await ben.addEditMessage(misspelt, "Hello");
    const chatId = chatOf(ada, ben);
    await ben.eraseForEveryone({ account: ben.userNumber, chatId }, [erased.created]);
    const all = ["before", "", "Hello"];
    await eventually(() => textsOf(ada, ben)).toEqual(all);
    await link(ada, laptop);
    await eventually(() => textsOf(laptop, ben)).toEqual(all);
  });

  test("loses what was erased while the account wasn't on it", async () => {
    const erased = await say(ben, ada, "for nobody");
    const laptop = await link(ada, await openBlank(server));
    await laptop.leaveEndedSession({ isForgotten: false });
    // The account no longer counts this device when the erasing happens, so the laptop can learn
    // of it only from the new link. Its old copy of the text has to give way to the empty one.
    await ada.removeLinkedDevice(await deviceHandle(laptop.device.info.uniqueId));
    const chatId = chatOf(ada, ben);
    await ben.eraseForEveryone({ account: ben.userNumber, chatId }, [erased.created]);
    await eventually(() => textsOf(ada, ben)).toEqual(["before", ""]);
    await link(ada, laptop);
    await eventually(() => textsOf(laptop, ben)).toEqual(["before", ""]);
  });
});
