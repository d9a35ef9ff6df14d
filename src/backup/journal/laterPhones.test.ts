/*
 * Plays whole stories with several simulated phones and one test server: something in Ada's chats
 * is erased, edited or taken back, and a new phone, or the one she returns to, must show the right
 * state. Typically the chats are backed up first, the change goes up in the journal or a new
 * backup, and another phone restores. Some stories have no backup, and there the server alone has
 * to bring the change. Changes arrive in the background, so the tests poll with eventually, or
 * wait with allTold and caughtUp; without that, going offline or restoring would race with the
 * delivery.
 */
import { holdAnswer } from "@testing/phones/answers";
import {
  type BackupPhone,
  backUp,
  backupFriends,
  letPass,
  reaching,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import {
  allTold,
  caughtUp,
  chatOf,
  eventually,
  rowsOf,
  rowWith,
  say,
  textsOf,
} from "@testing/phones/chatting";
import { groupOn, joinWhenInvited, sayIn, wordsOn } from "@testing/phones/grouping";
import { noteDevices } from "@testing/phones/messenger";
import { signInOn } from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { EGroupEvents, EMsgTypes, WHOCANPOSTINGROUP } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { BACKUP_TRAIL_OBJECT } from "../names";

vi.mock("@/ui/shell/keyboard");

test("what is erased while the first backup goes up, or later, comes back on no later phone", async () => {
  const { server, ada, ben } = await backupFriends();
  const { groupId } = await ben.groupActions.create({
    name: "Walkers",
    members: [ada.userNumber],
  });
  await joinWhenInvited(ada, groupId);
  await sayIn(groupId, ben, "Boots?");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["Boots?"]);
  const early = await say(ada, ben, "erased at once");
  const late = await say(ada, ben, "erased later");
  const typo = await say(ada, ben, "tpyo");
  await say(ada, ben, "stays");
  await ada.sendText({ to: ada.userNumber, text: "no backup has this", disappearsAfter: 3600 });

  await switchOn(ada);
  // Asks for the phase before the backup starts, so that it can't be missed. At that moment no
  // backup has succeeded yet, and the hook writes the deletion only because a run is in progress.
  const erased = reaching(ada, "uploading").then(() => ada.dbService.deleteMessagebyCreated(early));
  await Promise.all([backUp(ada), erased]);
  await ada.dbService.deleteMessagebyCreated(late);
  await ada.addEditMessage(typo, "typo");
  await ada.groupActions.deleteForMe(groupId);
  await ada.eraseChatForMe(chatOf(ada, ada));
  // The lines are written behind the actions, so the count is polled. Going up earlier would leave
  // the last changes on this phone, which is then cut off.
  await eventually(() => ada.countJournalLines(ada.userNumber)).toBeGreaterThan(3);
  await ada.backup.uploadAsAppIsLeft(ada.userNumber);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(second, ben)).toEqual(["typo", "stays"]);
  const chats = await second.dbService.getAllConversations(ada.userNumber);
  // Neither the group nor Ada's chat with herself is listed: both were erased after the snapshot,
  // and the replay has to take the chats away as well as their messages.
  expect(chats.map(({ chatId }) => chatId)).toEqual([chatOf(ada, ben)]);

  // The second phone's journal takes the place of the first phone's, beside the same snapshot.
  const before = await second.countJournalLines(ada.userNumber);
  // Changed after the restore, with no new backup: the journal has to carry it to the third phone.
  const row = await rowWith(second, ben, "stays");
  if (row) await second.addEditMessage(row, "stays, too");
  await eventually(() => second.countJournalLines(ada.userNumber)).toBeGreaterThan(before);
  await second.backup.uploadAsAppIsLeft(ada.userNumber);
  const third = await signInOnNewPhone(server, ada, ada.pin);
  expect(await third.restoreFromActiveSource()).toBe(true);
  // "typo" comes from the first phone's line and "stays, too" from the second's, so the journal
  // that went up last must hold both. Had the second phone begun with an empty one, the text would
  // be "tpyo" again.
  expect(await textsOf(third, ben)).toEqual(["typo", "stays, too"]);
});

test("words that the server refuses after the backup don't stand for the old ones on a later phone", async () => {
  const { server, ada, ben } = await backupFriends();
  const { groupId } = await ben.groupActions.create({ name: "Walkers", members: [ada.userNumber] });
  await joinWhenInvited(ada, groupId);
  const text = await sayIn(groupId, ada, "Helo");
  await switchOn(ada);
  await ben.groupActions.setWhoCanPost(groupId, WHOCANPOSTINGROUP.ADMIN_ONLY);
  // Holding the refusal keeps the edited words on the phone while the backup is made, so the
  // snapshot has "Hello". The refusal then puts "Helo" back, and that change reaches a later phone
  // by the journal, not by the snapshot.
  const refusal = holdAnswer(ada, EGroupEvents.GROUP_CONFIG);
  await ada.groupActions.edit(text, "Hello");
  await refusal.isGiven;
  await backUp(ada);
  expect(await wordsOn(ada, groupId)).toEqual(["Hello"]);
  refusal.letThrough();
  // The refusal must have been dealt with before the journal goes up, or its line would be missing
  // there.
  await allTold(ada);
  await ada.backup.uploadAsAppIsLeft(ada.userNumber);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.restoreFromActiveSource()).toBe(true);
  expect(await wordsOn(second, groupId)).toEqual(["Helo"]);
});

test("what was erased before another account had its turn comes back on no later phone", async () => {
  const { server, ada, ben } = await backupFriends();
  const early = await say(ada, ben, "erased before");
  const late = await say(ada, ben, "erased after");
  const words = (await switchOn(ada)).join(" ");
  await backUp(ada);
  await ada.goOffline();

  /** For a phone whose PIN doesn't open the backup's key. */
  async function restoreByPhrase() {
    server.store.backups.save(ada.userNumber, { cloudPassword: "bG9zdA==" });
    const phone = await signInOnNewPhone(server, ada, ada.pin);
    expect(await phone.recoverWithPhrase(ada.userNumber, words)).toBe(true);
    expect(await phone.restoreFromActiveSource()).toBe(true);
    return phone;
  }
  const second = await restoreByPhrase();
  await second.dbService.deleteMessagebyCreated(early);
  // Ben signs in on the same phone and then Ada returns, each after a sign-out. Ada's journal is a
  // file of her own, and the line for the first deletion has to outlast Ben's turn.
  for (const account of [ben, ada]) {
    await second.signoutProcess();
    await signInOn(second, account);
  }
  const before = await second.countJournalLines(ada.userNumber);
  await second.dbService.deleteMessagebyCreated(late);
  await eventually(() => second.countJournalLines(ada.userNumber)).toBeGreaterThan(before);
  await second.backup.uploadAsAppIsLeft(ada.userNumber);

  // An empty chat needs both lines: a journal begun anew after Ben's turn would bring "erased
  // before" back.
  expect(await textsOf(await restoreByPhrase(), ben)).toEqual([]);
});

test("a chat that I erase on my tablet after the backup comes back on no later phone", async () => {
  const { server, ada, ben } = await backupFriends();
  const tablet = await ada.openSecondDevice();
  await say(ben, ada, "erased on the tablet");
  for (const device of [ada, tablet]) await eventually(() => textsOf(device, ben)).toHaveLength(1);
  await switchOn(ada);
  await backUp(ada);
  await tablet.eraseChatForMe(chatOf(ada, ben));
  // The erasure reaches the phone from the tablet and changes the phone's own database, which is
  // what adds a line to the journal. Both are awaited, because the backup itself was made before
  // and still has the message.
  await eventually(() => textsOf(ada, ben)).toEqual([]);
  await eventually(() => ada.countJournalLines(ada.userNumber)).toBeGreaterThan(0);
  await ada.backup.uploadAsAppIsLeft(ada.userNumber);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(second, ben)).toEqual([]);
});

/**
 * Each way must send the journal by itself: the test below doesn't call uploadAsAppIsLeft.
 */
const WAYS_TO_LEAVE: Record<string, (phone: BackupPhone) => unknown> = {
  "leave the app": ({ device }) => device.setAppState("background"),
  "log out": (phone) => phone.signoutProcess(),
  "log out and take the chats along": (phone) =>
    phone.signoutProcess({ account: phone.userNumber, isDeleteData: true }),
};

test.each(Object.entries(WAYS_TO_LEAVE))(
  "what I erase or edit just before I %s comes back on no later phone",
  async (_, leave) => {
    const { server, ada, ben } = await backupFriends();
    await say(ada, ben, "erased");
    const typo = await say(ada, ben, "tpyo");
    await ada.sendText({ to: ada.userNumber, text: "erased with its chat" });
    await switchOn(ada);
    await backUp(ada);
    ada.watchAppState();
    ada.watchLine();
    onTestFinished(() => ada.device.screen.killApp());
    // Reads the object that the server holds for the account, null until a first upload.
    const journal = () =>
      server.store.backupObjects.find(ada.userNumber, `${ada.userNumber}/${BACKUP_TRAIL_OBJECT}`);
    const route = { account: ada.userNumber, chatId: chatOf(ada, ben) };
    const erased = await rowWith(ada, ben, "erased");
    await ada.eraseForMe(route, [erased?.created ?? ""]);
    await eventually(journal).not.toBeNull();
    // The first erasure goes up at once and its upload is kept for comparison. The two changes
    // after it follow closely, and leaving must send them: the object has to differ from this one
    // before Ada is cut off.
    const first = journal();
    await ada.eraseChatForMe(chatOf(ada, ada));
    await ada.addEditMessage(typo, "typo");
    await leave(ada);
    await eventually(journal).not.toEqual(first);
    await ada.goOffline();

    const second = await signInOnNewPhone(server, ada, ada.pin);
    expect(await second.restoreFromActiveSource()).toBe(true);
    // The snapshot has "erased" and "tpyo", so this result needs the first upload's line and the
    // second's.
    expect(await textsOf(second, ben)).toEqual(["typo"]);
    expect(await textsOf(second, ada)).toEqual([]);
  },
);

test("what I erased for myself on my tablet stays gone on a new phone that connects before it restores", async () => {
  const { server, ada, ben } = await backupFriends();
  const tablet = await ada.openSecondDevice();
  await noteDevices(ada, tablet);
  const bens: MessageRecord[] = [];
  for (const name of ["Walkers", "Cooks", "Singers"]) {
    const { groupId } = await ben.groupActions.create({ name, members: [ada.userNumber] });
    await joinWhenInvited(ada, groupId);
    bens.push(await sayIn(groupId, ben, "Ben's"));
    await eventually(() => wordsOn(ada, groupId)).toEqual(["Ben's"]);
    await sayIn(groupId, ada, "Ada's");
    await eventually(() => wordsOn(tablet, groupId)).toEqual(["Ben's", "Ada's"]);
  }
  const [walkers = "", cooks = "", singers = ""] = bens.map((message) => message.conversationId);
  const regretted = await say(ada, ben, "erased");
  await say(ben, ada, "stays");
  await ada.sendText({ to: ada.userNumber, text: "erased with its chat" });
  for (const phone of [ada, tablet]) {
    await eventually(() => textsOf(phone, ben)).toEqual(["erased", "stays"]);
    await eventually(() => textsOf(phone, ada)).toHaveLength(1);
  }
  await switchOn(ada);
  await backUp(ada);
  // Ada's phone is cut off before the tablet erases, so her journal has none of it. For the new
  // phone, word of these erasures has to come from the server.
  await ada.goOffline();

  const route = { account: ada.userNumber, chatId: chatOf(ada, ben) };
  // Five kinds of erasure: one message and a whole chat in private, then one message, Ada's own
  // and everything in a group.
  await tablet.eraseForMe(route, [regretted.created]);
  await tablet.eraseChatForMe(chatOf(ada, ada));
  await tablet.groupActions.eraseForMe(walkers, bens.slice(0, 1));
  await tablet.groupActions.eraseOwnForMe(cooks);
  await tablet.groupActions.eraseAllForMe(singers);
  await allTold(tablet);

  const second = await signInOnNewPhone(server, ada, ada.pin);
  await second.goOnline();
  // Sent after the erasures, so these must outlast the restore. On arrival they stand alone, since
  // the old messages aren't on this phone yet.
  await say(ben, second, "new");
  await sayIn(singers, ben, "New");
  await eventually(() => textsOf(second, ben)).toEqual(["new"]);
  await eventually(() => wordsOn(second, singers)).toEqual(["New"]);
  // The erasures have to be on the phone before the restore, which is the order that the test is
  // about.
  await caughtUp(server, second);
  expect(await second.restoreFromActiveSource()).toBe(true);
  // In Cooks Ada erased what was hers, so Ben's words come back. In Walkers it is the other way
  // round: the one message of Ben's is gone and hers is back.
  await eventually(() => wordsOn(second, cooks)).toEqual(["Ben's"]);
  // Sorted, because the old and the new message may stand in either order after a restore.
  expect({
    ben: (await textsOf(second, ben)).toSorted(),
    notes: await textsOf(second, ada),
    walkers: await wordsOn(second, walkers),
    singers: await wordsOn(second, singers),
  }).toEqual({ ben: ["new", "stays"], notes: [], walkers: ["Ada's"], singers: ["New"] });
});

test("what is erased on a later phone goes from an earlier one to which the account returns, and no more", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "erased");
  await say(ada, ben, "stays");
  await eventually(() => textsOf(ben, ada)).toHaveLength(2);
  const liked = await rowWith(ben, ada, "stays");
  const friend = (await ben.dbService.getFriendByNumber(ada.userNumber)) ?? undefined;
  if (liked) await ben.setOwnReaction(liked, "like", friend);
  // It leaves a line of its own, which the chat list shows.
  const reactions = async () =>
    (await rowsOf(ada, ben)).filter(({ type }) => type === EMsgTypes.reaction);
  await eventually(reactions).toHaveLength(1);
  await ada.sendText({ to: ada.userNumber, text: "erased with its chat" });
  await switchOn(ada);
  await backUp(ada);
  await ada.goOffline();
  // Written without a line and after the backup, so no snapshot has them. The later backup lacks
  // them just as it lacks what was erased, and the restore must tell the two apart.
  for (const { userNumber: to } of [ada, ben]) await ada.sendText({ to, text: "only here" });

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.restoreFromActiveSource()).toBe(true);
  const row = await rowWith(second, ben, "erased");
  if (row) await second.dbService.deleteMessagebyCreated(row);
  await second.eraseChatForMe(chatOf(ada, ada));
  await backUp(second);
  await second.goOffline();

  ada.line.restore();
  await signInOn(ada, ada);
  expect(await ada.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(ada, ben)).toEqual(["stays", "only here"]);
  expect(await textsOf(ada, ada)).toEqual(["only here"]);
  // The reaction's row doesn't show in the texts above, so it is counted apart: neither lost nor
  // doubled.
  expect(await reactions()).toHaveLength(1);
});

test("a draft that is newer than its chat's erasure on a later phone lies in a chat that is listed", async () => {
  const { server, ada, ben } = await backupFriends();
  const chatId = chatOf(ada, ben);
  await say(ada, ben, "erased on the later phone");
  await ada.sendText({ to: ada.userNumber, text: "stays" });
  await switchOn(ada);
  await backUp(ada);
  await ada.goOffline();
  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.restoreFromActiveSource()).toBe(true);
  await second.eraseChatForMe(chatId);
  await backUp(second);

  ada.line.restore();
  await signInOn(ada, ada);
  // Set after the chat was erased elsewhere, so the draft is the newer of the two and has to
  // survive the restore.
  ada.prefs.draft.of(chatId, ada.userNumber).set({ value: "a long letter" });
  expect(await ada.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(ada, ben)).toEqual([]);
  // The chat has no message left, yet its row must exist, or the draft could not be reached from
  // the list.
  expect(await ada.dbService.getConversationsbyId(chatId)).not.toBeNull();
});

test("what was edited and reacted to since shows on an earlier phone to which the account returns, months later too", async () => {
  const { server, ada, ben } = await backupFriends();
  const { groupId } = await ben.groupActions.create({ name: "Walkers", members: [ada.userNumber] });
  await joinWhenInvited(ada, groupId);
  const inGroup = await sayIn(groupId, ben, "Boots at five");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["Boots at five"]);
  const bens = await say(ben, ada, "Meet at five");
  await eventually(() => textsOf(ada, ben)).toEqual(["Meet at five"]);
  const adas = await say(ada, ben, "Fine");
  await eventually(() => textsOf(ben, ada)).toEqual(["Meet at five", "Fine"]);
  const friend = (await ada.dbService.getFriendByNumber(ben.userNumber)) ?? undefined;
  // This like is in the first backup and is taken back on the second phone, so the returning phone
  // has to lose a reaction as well as gain one.
  await ada.setOwnReaction(bens, "like", friend);
  await ada.sendText({ to: ada.userNumber, text: "Bread" });
  await switchOn(ada);
  await backUp(ada);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.restoreFromActiveSource()).toBe(true);
  await second.goOnline();
  const note = await rowWith(second, ada, "Bread");
  if (note) await second.addEditMessage(note, "Bread and milk");
  await ben.addEditMessage(bens, "Meet at six");
  await ben.groupActions.edit(inGroup, "Boots at six");
  const fine = await rowWith(ben, ada, "Fine");
  const me = (await ben.dbService.getFriendByNumber(ada.userNumber)) ?? undefined;
  if (fine) await ben.setOwnReaction(fine, "heart", me);
  await eventually(() => textsOf(second, ben)).toContain("Meet at six");
  await eventually(() => wordsOn(second, groupId)).toEqual(["Boots at six"]);
  const there = await rowWith(second, ben, "Meet at six");
  if (there) await second.setOwnReaction(there, undefined, friend);
  // The lookup goes by the edited words, so the first entry is undefined until "Meet at six" has
  // arrived.
  const reactionsOn = async (phone: typeof ada) => [
    (await rowWith(phone, ben, "Meet at six"))?.reactions,
    (await rowWith(phone, ben, "Fine"))?.reactions,
  ];
  await eventually(() => reactionsOn(second)).toEqual([{}, { heart: [ben.userNumber] }]);
  await backUp(second);
  await second.goOffline();

  ada.line.restore();
  await signInOn(ada, ada);
  // An offer that was put off and then left for a while must still bring everything: the edits and
  // reactions made on the second phone are in its backup, not in this phone's journal.
  ada.RestoreOfferStore.putOff();
  letPass(40);
  expect(await ada.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(ada, ben)).toEqual(["Meet at six", "Fine"]);
  expect(await textsOf(ada, ada)).toEqual(["Bread and milk"]);
  expect(await reactionsOn(ada)).toEqual([{}, { heart: [ben.userNumber] }]);
  expect(await wordsOn(ada, groupId)).toEqual(["Boots at six"]);
  // Reactions are kept in the message's row and by message ID as well, and both have to agree.
  expect(await ada.dbService.getReactionsByMessageId(adas)).toMatchObject([{ emoji: "heart" }]);
});

test("what friends change while the offer to restore waits over a restarted app is in the restored chats", async () => {
  const { server, ada, ben } = await backupFriends();
  const { groupId } = await ben.groupActions.create({ name: "Walkers", members: [ada.userNumber] });
  await joinWhenInvited(ada, groupId);
  const inGroup = await sayIn(groupId, ben, "Boots at five");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["Boots at five"]);
  const { groupId: cooks } = await ben.groupActions.create({
    name: "Cooks",
    members: [ada.userNumber],
  });
  await joinWhenInvited(ada, cooks);
  await sayIn(cooks, ben, "Soup?");
  await eventually(() => wordsOn(ada, cooks)).toEqual(["Soup?"]);
  const toAda = await say(ben, ada, "Meet at five");
  await say(ada, ben, "Fine");
  await eventually(() => textsOf(ben, ada)).toEqual(["Meet at five", "Fine"]);
  await switchOn(ada);
  await backUp(ada);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  // Goes online without restoring, so the changes below meet a phone that lacks the messages they
  // belong to.
  await second.goOnline();
  await ben.addEditMessage(toAda, "Meet at six");
  await ben.groupActions.edit(inGroup, "Boots at six");
  // Erases "Soup?" alone: "Bread?" is sent afterwards and must outlast both the erasure and the
  // restore.
  await ben.groupActions.eraseOwnForEveryone(cooks);
  await sayIn(cooks, ben, "Bread?");
  await eventually(() => wordsOn(second, cooks)).toEqual(["Bread?"]);
  const fine = await rowWith(ben, ada, "Fine");
  const friend = (await ben.dbService.getFriendByNumber(ada.userNumber)) ?? undefined;
  if (fine) await ben.setOwnReaction(fine, "like", friend);
  await say(ben, second, "All changed");
  // The edit of "Meet at five" has made no row of its own. If it had, the chat would hold more
  // than Ben's last message.
  await eventually(() => textsOf(second, ben)).toEqual(["All changed"]);
  expect(await second.restoreFromActiveSource()).toBe(true);
  await eventually(() => textsOf(second, ben)).toContain("Meet at six");
  await eventually(() => wordsOn(second, groupId)).toEqual(["Boots at six"]);
  await eventually(() => wordsOn(second, cooks)).toEqual(["Bread?"]);
  await eventually(async () => (await rowWith(second, ben, "Fine"))?.reactions).toEqual({
    like: [ben.userNumber],
  });
  await caughtUp(server, second);
});

test("a reverse PIN that nobody has heard of takes nothing from what a later phone brings back", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "on the first phone");
  await switchOn(ada);
  await backUp(ada);
  await ada.goOffline();
  // Applied with the line cut, so neither the server nor another phone learns of it.
  await ada.applyRversePin({ isReported: true });
  await ada.chatsErased();
  expect(await textsOf(ada, ben)).toEqual([]);

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.restoreFromActiveSource()).toBe(true);
  await second.transport.InitSocket();
  await backUp(second);
  ada.line.restore();
  ada.device.setConnected(true);
  await signInOn(ada, ada);
  expect(await ada.restoreFromActiveSource()).toBe(true);
  // The first phone erased this itself, yet gets it back, because the erasure was never told to
  // the account.
  expect(await textsOf(ada, ben)).toEqual(["on the first phone"]);
});

test("a reverse PIN on a later phone leaves nothing on the one that the account comes back to", async () => {
  const { server, ada, ben } = await backupFriends();
  const members = [ada.userNumber];
  const groupIds: string[] = [];
  for (const name of ["Walkers", "Cooks"]) {
    const { groupId } = await ben.groupActions.create({ name, members });
    groupIds.push(groupId);
    await joinWhenInvited(ada, groupId);
    await sayIn(groupId, ben, "Boots?");
    await eventually(() => wordsOn(ada, groupId)).toEqual(["Boots?"]);
  }
  const [walkers = "", cooks = ""] = groupIds;
  await say(ada, ben, "on the first phone");
  await ada.sendText({ to: ada.userNumber, text: "a note" });
  await caughtUp(server, ada);
  // Cut off first, so Ada's phone still has its chats when the reverse PIN is used on the second.
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  await second.transport.conversationsMerged();
  await second.applyRversePin({ isReported: true });
  await second.chatsErased();
  await caughtUp(server, second);
  await second.transport.InitSocket();
  await ben.groupActions.invite(cooks, members);
  await joinWhenInvited(second, cooks);
  ada.line.restore();
  ada.device.setConnected(true);
  // No backup was switched on in this story, so nothing is restored: signing in alone must clear
  // the old chats.
  await signInOn(ada, ada);
  await eventually(async () =>
    (await ada.dbService.getConversations()).map(({ chatId }) => chatId),
  ).toEqual([cooks]);
  for (const person of [ben, ada]) await eventually(() => textsOf(ada, person)).toEqual([]);
  for (const groupId of groupIds) await eventually(() => wordsOn(ada, groupId)).toEqual([]);

  await ben.groupActions.invite(walkers, members);
  await joinWhenInvited(ada, walkers);
  // Both groups must take new words again and show nothing from before: an erasure applied too
  // broadly would swallow "Again?" too.
  for (const groupId of groupIds) {
    await sayIn(groupId, ben, "Again?");
    await eventually(() => wordsOn(ada, groupId)).toEqual(["Again?"]);
  }
});

test("what was erased in a group for everyone, or went with it, goes from the phone that the account comes back to", async () => {
  const { server, ada, ben } = await backupFriends();
  const groupIds: string[] = [];
  let adas: MessageRecord | undefined;
  for (const name of ["Walkers", "Cooks", "Singers", "Bakers", "Rowers"]) {
    const { groupId } = await ben.groupActions.create({ name, members: [ada.userNumber] });
    groupIds.push(groupId);
    await joinWhenInvited(ada, groupId);
    await sayIn(groupId, ben, "Ben's");
    await eventually(() => wordsOn(ada, groupId)).toEqual(["Ben's"]);
    // Overwritten in each round, so it ends as Ada's message in Rowers, the last group, and is
    // used for that one.
    adas = await sayIn(groupId, ada, "Ada's");
  }
  const [walkers = "", cooks = "", singers = "", bakers = "", rowers = ""] = groupIds;
  await caughtUp(server, ada);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  await second.transport.InitSocket();
  await second.transport.conversationsMerged();
  // One kind of loss for each group: everything in Walkers, Ada's own words in Cooks, one message
  // in Rowers, the group itself for everyone in Singers, and Bakers for Ada alone, who is then
  // invited back.
  await ben.groupActions.eraseAllForEveryone(walkers);
  await second.groupActions.eraseOwnForEveryone(cooks);
  await eventually(() => wordsOn(ben, cooks)).toEqual(["Ben's"]);
  if (adas) await ben.groupActions.eraseForEveryone(rowers, [adas]);
  await ben.groupActions.deleteForEveryone(singers);
  await second.groupActions.deleteForMe(bakers);
  await ben.groupActions.invite(bakers, [ada.userNumber]);
  await joinWhenInvited(second, bakers);
  // What waits for the one phone would wait for the next.
  const held = { account: ada.userNumber, udid: second.device.info.uniqueId };
  const { groupPosts } = server.store;
  await eventually(() => groupPosts.placesOf(held, 0, groupPosts.lastId())).toEqual([]);

  ada.line.restore();
  ada.device.setConnected(true);
  await signInOn(ada, ada);
  await eventually(() => wordsOn(ada, walkers)).toEqual([]);
  await eventually(() => wordsOn(ada, cooks)).toEqual(["Ben's"]);
  // A message erased alone leaves an empty row here, while erasing everything or all of one's own
  // leaves no row.
  await eventually(() => wordsOn(ada, rowers)).toEqual(["Ben's", ""]);
  await eventually(() => groupOn(ada, singers)).toBeNull();
  for (const groupId of [singers, bakers]) {
    await eventually(() => wordsOn(ada, groupId)).toEqual([]);
  }
  // Ada is a member of Bakers again, so the group is there though its old words are gone. Singers
  // is gone for everyone and stays null.
  await eventually(() => groupOn(ada, bakers)).not.toBeNull();
  await sayIn(walkers, ben, "Again?");
  await eventually(() => wordsOn(ada, walkers)).toEqual(["Again?"]);
});

test("a backup from after a reverse PIN leaves nothing older on the phone that brings it back", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "on the first phone");
  await caughtUp(server, ada);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  await second.transport.conversationsMerged();
  await second.applyRversePin({ isReported: true });
  await second.chatsErased();
  await caughtUp(server, second);
  second.globalState.reversPinEnabled = false;
  await second.transport.InitSocket();
  await say(second, ben, "since");
  await switchOn(second);
  await backUp(second);

  ada.line.restore();
  ada.device.setConnected(true);
  await signInOn(ada, ada);
  expect(await ada.restoreFromActiveSource()).toBe(true);
  await ada.transport.InitSocket();
  // Unlike rows that are merely unknown to a later backup, which a restore keeps, the first
  // phone's message must go here: the reverse PIN lies between it and the backup.
  await eventually(() => textsOf(ada, ben)).toEqual(["since"]);
});

test("what was taken back for everyone since goes from the phone that the account comes back to", async () => {
  const { server, ada, ben } = await backupFriends();
  const byBen = await say(ben, ada, "Ben's");
  await eventually(() => textsOf(ada, ben)).toEqual(["Ben's"]);
  const byAda = await say(ada, ben, "Ada's");
  await eventually(() => textsOf(ben, ada)).toEqual(["Ben's", "Ada's"]);
  await say(ben, ada, "stays");
  await caughtUp(server, ada);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  await second.transport.InitSocket();
  const [chatId, account] = [chatOf(ada, ben), ada.userNumber];
  // Each side takes back its own message, one from either end, while the first phone is offline.
  // That phone has no backup to restore and must learn of both when it signs in.
  await ben.eraseForEveryone({ account: ben.userNumber, chatId }, [byBen.created]);
  await second.eraseForEveryone({ account, chatId }, [byAda.created]);
  await eventually(() => textsOf(ben, ada)).toEqual(["", "", "stays"]);
  await caughtUp(server, second);

  ada.line.restore();
  ada.device.setConnected(true);
  await signInOn(ada, ada);
  await eventually(() => textsOf(ada, ben)).toEqual(["", "", "stays"]);
  // In the order of the rows: Ben's taken back by Ben, Ada's by her account, and the third
  // untouched, hence undefined.
  const deleters = (await rowsOf(ada, ben)).map(({ metaData }) => metaData.deletedBy);
  expect(deleters).toEqual([ben.userNumber, account, undefined]);
});

test("what was taken back since the backup isn't left on a new phone that is closed before it has heard of it", async () => {
  const { server, ada, ben } = await backupFriends();
  const { created } = await say(ben, ada, "taken back");
  await say(ben, ada, "stays");
  await eventually(() => textsOf(ada, ben)).toEqual(["taken back", "stays"]);
  await switchOn(ada);
  await backUp(ada);
  await caughtUp(server, ada);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  await second.transport.InitSocket();
  await ben.eraseForEveryone({ account: ben.userNumber, chatId: chatOf(ada, ben) }, [created]);
  const { conversations } = server.store;
  // The server must keep its own record of the message, since the second phone takes in the notice
  // below and the third signs in after that.
  await eventually(() => [...conversations.takenBackFor(ada.userNumber)]).toHaveLength(1);
  await caughtUp(server, second);

  const third = await signInOnNewPhone(server, ada, ada.pin);
  expect(await third.restoreFromActiveSource()).toBe(true);
  // Still there at this point: the backup is older, and the third phone hasn't gone online yet.
  expect(await textsOf(third, ben)).toEqual(["taken back", "stays"]);
  await third.goOffline();
  const connecting = await third.restart();
  const storing = vi.spyOn(connecting.dbService, "getAnddeleteMessagesByArrayIdsForEveryOne");
  // A promise that never settles stands for an app that is closed while the erasure is being
  // stored. Waiting for the first call makes sure that the phone had begun to hear of it.
  storing.mockReturnValue(new Promise(() => {}));
  await connecting.goOnline();
  await eventually(() => storing.mock.calls).toHaveLength(1);
  // The spy was set on the former run's dbService. If the phone had marked the erasure as done
  // before storing it, "taken back" would still be shown now.
  const reopened = await connecting.restart();
  await eventually(() => textsOf({ ...reopened, userNumber: ada.userNumber }, ben)).toEqual([
    "",
    "stays",
  ]);
});

test("what the others erase before a new phone restores its backup stays away", async () => {
  const { server, ada, ben } = await backupFriends();
  const { groupId } = await ben.groupActions.create({
    name: "Walkers",
    members: [ada.userNumber],
  });
  await joinWhenInvited(ada, groupId);
  const boots = await sayIn(groupId, ben, "Boots?");
  await sayIn(groupId, ben, "Yes");
  const secret = await say(ben, ada, "erased");
  await say(ben, ada, "stays");
  await eventually(() => textsOf(ada, ben)).toEqual(["erased", "stays"]);
  await eventually(() => wordsOn(ada, groupId)).toEqual(["Boots?", "Yes"]);
  await switchOn(ada);
  await backUp(ada);
  await ada.goOffline();

  const second = await signInOnNewPhone(server, ada, ada.pin);
  await second.transport.InitSocket();
  ben.messagesService.emitMessageDeleteMessageArray(ada.userNumber, [secret.created]);
  await ben.groupActions.eraseForEveryone(groupId, [boots]);
  await allTold(ben);
  await caughtUp(server, second);
  const device = { account: ada.userNumber, udid: second.device.info.uniqueId };
  await eventually(() => server.store.groupPosts.placesOf(device, 0, 1e12)).toEqual([]);
  expect(await second.restoreFromActiveSource()).toBe(true);
  // Erasures that found no row on arrival have to apply to the rows that the restore brings.
  // Neither message leaves an empty row behind.
  expect(await textsOf(second, ben)).toEqual(["stays"]);
  expect(await wordsOn(second, groupId)).toEqual(["Yes"]);
});

test("what was erased in a group before I left it comes back on no later phone", async () => {
  const { server, ada, ben } = await backupFriends();
  const { groupId } = await ben.groupActions.create({ name: "Walkers", members: [ada.userNumber] });
  await joinWhenInvited(ada, groupId);
  const slip = await sayIn(groupId, ben, "a slip");
  await sayIn(groupId, ben, "a song");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["a slip", "a song"]);
  await switchOn(ada);
  await backUp(ada);
  const tablet = await ada.openSecondDevice();
  await eventually(() => groupOn(tablet, groupId)).toBeTruthy();
  await ben.groupActions.eraseForEveryone(groupId, [slip]);
  await eventually(() => wordsOn(ada, groupId)).toEqual(["", "a song"]);
  const device = { account: ada.userNumber, udid: ada.device.info.uniqueId };
  // Ada's phone has heard of the erasure and has nothing left to fetch, so no waiting post will
  // tell the next phone.
  await eventually(() => server.store.groupPosts.placesOf(device, 0, 1e12)).toEqual([]);
  await ada.goOffline();
  // The tablet leaves for the whole account, so the second phone signs in as one who is no longer
  // a member and must still learn of the erasure made before.
  await tablet.groupActions.leave(groupId);
  await allTold(tablet);

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.restoreFromActiveSource()).toBe(true);
  await second.goOnline();
  await eventually(() => wordsOn(second, groupId)).toEqual(["", "a song"]);
});
