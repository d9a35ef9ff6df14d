/** A server that was put back to its nightly copy knows less than its phones do. */

import type { TestServer } from "@testing/network/server";
import {
  type BackupPhone,
  backUp,
  backupFriends,
  openBackupPhone,
  openBlankBackupPhone,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import {
  caughtUp,
  chatOf,
  eventually,
  rowsOf,
  say,
  textsOf,
  waitingOn,
} from "@testing/phones/chatting";
import {
  groupOn,
  historyOn,
  joinedGroup,
  joinWhenInvited,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { link } from "@testing/phones/linking";
import { signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import { ECALLSTATES } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { mediaPathsOf } from "@/wire/records/message";

/**
 * The phone is offline while the server changes, so it meets the older data on a new connection.
 * Other phones in the test are left as they are.
 */
async function putBack(server: TestServer, phone: BackupPhone): Promise<void> {
  await phone.goOffline();
  await server.putBack();
  // It takes longer than a phone keeps them in mind.
  phone.invalidateBackupKeys();
  // Connecting may fail, as for a device that the older server doesn't know. The tests judge by
  // what follows.
  await phone.goOnline().catch(() => {});
}

test("a request that has come since stays, and can be answered", async () => {
  const { server, ada } = await backupFriends();
  const { userNumber } = ada;
  server.store.accounts.update(userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
  const [eve, zoe] = [await openBackupPhone(server, "Eve"), await openBackupPhone(server, "Zoe")];
  const ask = async (stranger: BackupPhone) => {
    await say(stranger, ada, "may I?");
    await eventually(() => textsOf(ada, stranger)).toEqual(["may I?"]);
  };
  // Eve asks before the copy and Zoe after it, so the server that is put back knows of Eve's
  // request alone.
  await ask(eve);
  await server.copyData();
  await ask(zoe);
  await eve.goOffline();
  await ada.goOffline();
  await server.putBack();
  // As Ada does on her tablet.
  server.store.conversations.updateMember(chatOf(eve, ada), userNumber, { isDeleted: true });
  await ada.goOnline();

  // Eve's chat was deleted on the server and has to go, while Zoe's, of which the server knows
  // nothing, has to stay. The two look much alike to a phone that compares itself with the server.
  await eventually(() => textsOf(ada, eve)).toEqual([]);
  await say(ada, zoe, "you may");
  await eventually(() => textsOf(zoe, ada)).toEqual(["may I?", "you may"]);
});

test("what was backed up since is stored anew before another phone takes over", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "first");
  await switchOn(ada);
  await backUp(ada);
  await server.copyData();
  // This message and the photo are only in the second backup, which the put-back server has lost.
  await say(ada, ben, "second");
  const photo = { chatId: chatOf(ada, ben), type: "image", paths: [new Blob(["hill"])] } as const;
  const { message, sent } = await ada.sendMedia(photo);
  expect(await sent).toBe(true);
  await backUp(ada);
  // The server has told when that arrived.
  await eventually(ada.backupPrefs.ownBackupAt.of(ada.userNumber).get).toBeGreaterThan(1);
  await putBack(server, ada);

  // Asked repeatedly until it succeeds, and before the new phone signs in, since that one can
  // restore only what the server holds by then.
  await eventually(ada.backup.backUpBeforeMove).toBe(true);
  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await eventually(next.isMediaRestorePending).toBe(false);
  expect(await textsOf(next, ben)).toEqual(["first", "second"]);
  const restored = await next.dbService.getMessagebyCreated({ ...message, user: ada.userNumber });
  const [path] = restored ? mediaPathsOf(restored) : [];
  // Reading the content shows that the file itself has come back, and not just the row that names
  // it.
  expect(await next.device.files.readText(`/documents/${path}`)).toBe("hill");
});

test("a backup that was set up since is off, and can be set up again", async () => {
  const { server, ada, ben } = await backupFriends();
  // Copied before the backup is switched on, so the server forgets that there ever was one, while
  // the phone still remembers it.
  await server.copyData();
  await say(ada, ben, "first");
  await switchOn(ada);
  await backUp(ada);
  await putBack(server, ada);

  expect(await ada.runBackupNow()).toEqual({ ok: false, outcome: "not-enabled" });
  expect(ada.isBackupEnabled(ada.userNumber)).toBe(false);
  await switchOn(ada);
  await backUp(ada);
});

test("a laptop that was linked since is signed out, and keeps its chats", async () => {
  const { server, ada, ben } = await backupFriends();
  await server.copyData();
  const laptop = await openBlankBackupPhone(server);
  await link(ada, laptop);
  // With Ada's phone offline, the message arrives on the laptop alone, and signing out must not
  // lose it.
  await ada.goOffline();
  await say(ben, ada, "on the laptop alone");
  await eventually(() => textsOf(laptop, ben)).toEqual(["on the laptop alone"]);
  await putBack(server, laptop);

  await eventually(laptop.alerts).toEqual([expect.stringMatching(/Log in again/)]);
  // Counted after the alert, when the sign-out has already been announced.
  expect(await laptop.dbService.getTotalMessages(ada.userNumber)).toBe(1);
});

test.each(["signed in", "signed out"])(
  "a phone that was erased since, had the account again, and is %s, isn't erased once more",
  async (standing) => {
    const { server, ada, ben } = await backupFriends();
    const orders = vi.fn(ada.handleDeviceChange);
    ada.subscribeTo(ada.EListners.DEVICE_CHANGE_EVENT, orders);
    await ada.goOffline();
    // The account moves to another phone while Ada's is offline, so her old phone learns of it
    // only when it connects again.
    await signInOn(await openBlankBackupPhone(server), ada, true);
    const device = { account: ada.userNumber, udid: ada.device.info.uniqueId };
    server.store.devices.setLastSeen(device, Date.now() - 24 * 3_600_000);
    // The copy is made while the order to clear Ada's phone is still to be delivered. Putting the
    // server back therefore brings back an order that the phone has already followed.
    await server.copyData();
    await ada.goOnline().catch(() => {});
    await eventually(() => ada.globalState.currentUser).toBeFalsy();
    // Makes sure that the order did come with clearData the first time, or its return would test
    // nothing.
    expect(orders).toHaveBeenCalledWith(expect.objectContaining({ clearData: true }));

    await signInOn(ada, ada);
    await ada.transport.InitSocket();
    await say(ben, ada, "today");
    await eventually(() => textsOf(ada, ben)).toEqual(["today"]);
    // Signed out, the phone is already offline from the account and only the server is put back.
    // Signed in, it has to go offline and connect again itself.
    if (standing === "signed out") {
      await ada.signoutProcess();
      await server.putBack();
    } else await putBack(server, ada);
    await eventually(() => ada.globalState.currentUser).toBeFalsy();
    // The procedure is called outright, and today's single message must outlive it.
    await ada.executeSelfDestructProcedure();
    expect(await ada.dbService.getTotalMessages(ada.userNumber)).toBe(1);
  },
);

test("what has been sent since arrives once, though the server was put back twice, and not where it was erased", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  await server.copyData();
  // Ben stays offline from here on, so what is sent to him waits on the server and is lost with
  // it.
  await ben.goOffline();
  const { time } = await say(ada, ben, "to Ben");
  const sendPhoto = async (content: string) => {
    const photo = {
      chatId: chatOf(ada, ben),
      type: "image",
      paths: [new Blob([content])],
    } as const;
    const { message, sent } = await ada.sendMedia(photo);
    expect(await sent).toBe(true);
    return message;
  };
  const cleared = await sendPhoto("lake");
  // Without its files the first photo can't be sent again, so Ben is to receive one image and not
  // two.
  for (const path of mediaPathsOf(cleared)) await ada.device.files.remove(path);
  await sendPhoto("hill");
  await sayIn(groupId, ada, "to all");
  await sayIn(groupId, ada, "erased");
  await eventually(() => wordsOn(cleo, groupId)).toEqual(["to all", "erased"]);
  // Only texts are kept of the history, and the second of them is the one that Cleo erases.
  const [, erased] = (await historyOn(cleo, groupId)).filter(({ type }) => type === "text");
  await cleo.groupActions.eraseForMe(groupId, erased ? [erased] : []);
  const asked = vi.spyOn(ada.socketService, "askServer");
  await Promise.all([ada.goOffline(), cleo.goOffline()]);
  await server.putBack();
  // Forgets the requests of the first sending, so that only those made after the server was put
  // back are looked at.
  asked.mockClear();
  await ada.goOnline();
  // Ada has sent again by now, but Ben hasn't fetched it. The second put-back takes it away once
  // more, and she has to notice that too.
  await eventually(() => waitingOn(server, ben)).toHaveLength(2);
  await ada.goOffline();
  await server.putBack();
  await Promise.all(members.map((phone) => phone.goOnline()));

  await eventually(() => textsOf(ben, ada)).toEqual(["to Ben"]);
  await eventually(() => wordsOn(ben, groupId)).toEqual(["to all", "erased"]);
  await eventually(async () => (await rowsOf(ben, ada)).map(({ type }) => type)).toEqual([
    "text",
    "image",
  ]);
  // The message keeps the time at which it was first sent, though it was sent again later.
  expect((await rowsOf(ben, ada))[0]).toMatchObject({ time });
  const kept = await ada.dbService.getMessagebyCreated(cleared);
  // The photo that couldn't be sent again must not fall back to unsent on Ada's phone.
  expect(kept).toMatchObject({ isMsgSent: true, isMessageDelivered: true });
  // They were notified then.
  const pushed = asked.mock.calls.filter(([, envelope]) => recordFrom(envelope).pushData);
  expect(pushed).toEqual([]);
  // That something is missing can only be told once everything that waits for Cleo has arrived.
  await caughtUp(server, cleo);
  expect(await wordsOn(cleo, groupId)).toEqual(["to all"]);
});

test("a block, a departure and a removal of that day hold again, and who was let in again stays", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo", "Dan");
  const [ada, ben, cleo, dan] = members;
  await server.copyData();
  await ada.messagesService.justBlockUser(ben);
  // Ben stays out, while Dan is invited and joins again below. Repeating the removals without
  // regard to their order would put Dan out as well.
  for (const { userNumber } of [ben, dan]) await ada.groupActions.removeMember(groupId, userNumber);
  await ada.groupActions.invite(groupId, [dan.userNumber]);
  await joinWhenInvited(dan, groupId);
  await cleo.groupActions.leave(groupId);
  for (const phone of members) await phone.goOffline();
  await server.putBack();
  // Shows that the block is really gone from the server, so that finding it later means that it
  // was set again.
  expect(server.store.contacts.between(ada.userNumber, ben.userNumber).isBlocked).toBe(false);
  for (const phone of members) await phone.goOnline();

  await eventually(
    () => server.store.contacts.between(ada.userNumber, ben.userNumber).isBlocked,
  ).toBe(true);
  const inside = () =>
    server.store.groups
      .membersOf(groupId)
      .filter(({ standing }) => standing === "joined")
      .map(({ account }) => account);
  // Of the four, Ben was removed and Cleo has left, which leaves Ada and Dan.
  await eventually(inside).toEqual([ada.userNumber, dan.userNumber]);
  await eventually(async () => (await groupOn(cleo, groupId))?.chatContainIDs).not.toContain(
    cleo.userNumber,
  );
});

test("what was said behind somebody's back isn't sent to him again, though he is in the group once more", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo", "Dan");
  const [ada, ben, cleo, dan] = members;
  await server.copyData();
  // Dan must not get the message before the server is put back, so that his copy has to come from
  // a second sending.
  await dan.goOffline();
  await ada.groupActions.removeMember(groupId, ben.userNumber);
  const present = async () => (await groupOn(cleo, groupId))?.chatContainIDs;
  // Cleo's phone has to know that Ben is out before she writes, or the message would be meant for
  // him too.
  await eventually(present).not.toContain(ben.userNumber);
  await sayIn(groupId, cleo, "about Ben");
  await Promise.all([ada, ben, cleo].map((phone) => phone.goOffline()));
  await server.putBack();
  // Ada, who has put him out, comes back last.
  for (const phone of [ben, cleo, dan]) await phone.goOnline();

  await eventually(() => wordsOn(dan, groupId)).toEqual(["about Ben"]);
  // Sent last, to give Ben something to wait for: once it is there, his list must hold nothing
  // from the time he was out.
  await sayIn(groupId, cleo, "to all");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["to all"]);
});

test("a laptop that comes back later doesn't repeat a block that the phone has lifted since", async () => {
  const { server, ada, ben } = await backupFriends();
  const laptop = await openBlankBackupPhone(server);
  await link(ada, laptop);
  // Copied after the laptop was linked, so it stays signed in, but before the block, which the
  // server therefore forgets.
  await server.copyData();
  await ada.messagesService.justBlockUser(ben);
  const isBlockedOn = async ({ dbService }: BackupPhone) =>
    (await dbService.getFriendByNumber(ben.userNumber))?.isBlockedByMe;
  await eventually(() => isBlockedOn(laptop)).toBe(true);
  await Promise.all([ada.goOffline(), laptop.goOffline()]);
  // As after a day on which the server's clock was ahead.
  ada.prefs.MENDED_UP_TO.of(ada.userNumber).set(Date.now() + 3_600_000);
  await server.putBack();
  const isBlocked = () => server.store.contacts.between(ada.userNumber, ben.userNumber).isBlocked;
  await ada.goOnline();
  // Ada's phone has to repeat the block first, for lifting it means something only while it holds.
  await eventually(isBlocked).toBe(true);
  // Not awaited yet, because it asks Ada first and ends only after "Yes" is pressed below.
  const lifting = ada.messagesService.blockUser(ben);
  await eventually(ada.alerts).toHaveLength(1);
  ada.press("Yes");
  await lifting;
  expect(isBlocked()).toBe(false);
  await laptop.goOnline();

  await eventually(() => isBlockedOn(laptop)).toBe(false);
  await caughtUp(server, laptop);
  // Looked at again after the laptop has caught up, since a late repetition from it would show
  // only now.
  expect(isBlocked()).toBe(false);
});

test("whoever was blocked that day and has deleted his account takes nothing away as that is done again", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ben, ada, "meet at nine");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  await server.copyData();
  // The block and the deletion both come after the copy, so the put-back server knows neither.
  await ada.messagesService.justBlockUser(ben);
  await ben.apiService.deactivate();
  await ben.goOffline();
  await ada.goOffline();
  await server.putBack();
  // The account is closed again directly in the store, since Ben's phone stays offline and doesn't
  // ask for it anew.
  server.store.closeAccount(ben.userNumber);
  await server.restart();
  // The restarted server has to finish its farewells before Ada connects, so that she finds the
  // news of Ben waiting and repeats her block against a closed account.
  await eventually(() => server.store.farewells.owed()).toEqual([]);
  expect(waitingOn(server, ada)).not.toEqual([]);
  await ada.goOnline();

  await caughtUp(server, ada);
  const isBlocked = () => server.store.contacts.between(ada.userNumber, ben.userNumber).isBlocked;
  await eventually(isBlocked).toBe(true);
  // Neither the news nor the repeated block may take the old chat away, and Ben must still be
  // known as blocked.
  expect(await textsOf(ada, ben)).toEqual(["meet at nine"]);
  expect(await ada.dbService.getFriendByNumber(ben.userNumber)).toMatchObject({
    isBlockedByMe: true,
  });
});
