/*
 * Runs several phones against a test server and checks what the members of a group see and store
 * while lines drop, keys don't fit or the server fails. Each test opens its own phones, mostly
 * through `joinedGroup`, and drives them by their actions, services and databases. What travels
 * between phones arrives at some later time, so it is waited for with `eventually`; a plain
 * `expect` stands where something must hold at that very moment. Faults are made by going offline,
 * by saving a wrong key or by replacing a service's method.
 */
import { setTimeout as delay } from "node:timers/promises";
import { allTold, caughtUp, eventually } from "@testing/phones/chatting";
import {
  groupOn,
  historyOn,
  joinedGroup,
  joinWhenInvited,
  loadGroups,
  type Member,
  openMember,
  rowOn,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { mediaStateOf } from "@/messaging/media";
import { EGroupEvents, EMsgTypes, EGroupTypes as Type } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { toConversation } from "@/wire/records/conversation";
import { type MessageKey, messageFrom } from "@/wire/records/message";

test("a member away catches up with all that was said, and its author learns who has it", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  // She has seen the invitation.
  await cleo.dbService.clearConversationCount(groupId, cleo.userNumber);
  await cleo.goOffline();
  const first = await sayIn(groupId, ada, "from Ada");
  await sayIn(groupId, ben, "from Ben");
  await cleo.groupActions.write({ groupId, text: "from a tunnel" });
  // Ben is online, but the time stays null as long as one member, here Cleo, hasn't got the
  // message.
  expect((await ada.dbService.getMessagebyCreated(first))?.deliveredTime).toBeNull();

  await cleo.goOnline();
  // Cleo wrote last, though offline, so her text stands at the end on every phone, her own
  // included.
  for (const phone of members) {
    const all = ["from Ada", "from Ben", "from a tunnel"];
    await eventually(() => wordsOn(phone, groupId)).toEqual(all);
  }
  // Her count was cleared before she left. The two are Ada's and Ben's texts; her own isn't
  // counted.
  expect(await cleo.dbService.getConversationsCountbyId(groupId)).toBe(2);
  await eventually(
    async () => (await ada.dbService.getMessagebyCreated(first))?.deliveredTime,
  ).toBeGreaterThan(0);
  // One report for each of the two other members, and none for the author herself.
  expect(await ada.dbService.getMessageDeliveryStatus(first)).toMatchObject([
    { status: "pendingDownloads" },
    { status: "pendingDownloads" },
  ]);
});

test("a tapped invitation opens its group, however slow the line that brings it", async () => {
  const server = await openServer();
  const [ada, ben] = [await openMember(server, "Ada"), await openMember(server, "Ben")];
  await befriend(ada, ben);
  const openQuickGroupChat = vi.fn();
  // The stub takes the place of what opens a chat, so the test can see which group is asked for
  // and how often.
  Object.assign(ben.controlPorts, { openQuickGroupChat });
  // Ben's line is closed before the group is made, so the invitation can't reach him by it and
  // only the tapped notification points to the group.
  ben.transport.disconnectSocket();
  const members = [ben.userNumber];
  const { groupId } = await ada.groupActions.create({ name: "Walkers", members });
  // The id is read from Ada's row, since Ben's phone doesn't have the group yet.
  ben.globalState.setPushId = (await rowOn(ada, groupId)).pushId;
  await ben.messagesService.checkPushClicked();
  // This is checked before Ben connects: the chat is opened exactly once, without waiting for the
  // invitation.
  expect(openQuickGroupChat.mock.calls).toEqual([[groupId, { isFromBanner: true }]]);

  await ben.goOnline();
  const typesOn = async () => (await historyOn(ben, groupId)).map(({ type }) => type);
  // The invitation is the only row at first. Ada speaks only after he has accepted, so that her
  // text is meant for him too.
  await eventually(typesOn).toEqual([Type.REQUEST_TO_JOIN_GROUP]);
  await ben.groupActions.accept(groupId);
  await sayIn(groupId, ada, "Welcome");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["Welcome"]);
});

test("a message counts as delivered without the word of a member who hides what reaches him", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  // A stranger's phone isn't told of that.
  server.store.accounts.update(cleo.userNumber, { hideDS: false });
  const message = await sayIn(groupId, ada, "hello");
  await eventually(
    async () => (await ada.dbService.getMessagebyCreated(message))?.deliveredTime,
  ).toBeGreaterThan(0);
  const reports = await ada.dbService.getMessageDeliveryStatus(message);
  const statuses = Object.fromEntries(reports.map((it) => [it.userNumber, it.status]));
  // Cleo's report stays at "sent" although the message already has its delivered time, which shows
  // that she isn't waited for.
  expect(statuses).toEqual({ [ben.userNumber]: "pendingDownloads", [cleo.userNumber]: "sent" });
});

test("somebody who is looked up doesn't stand behind all members of a large group", async () => {
  // The phone offers what these modules export, which is how both lookups below can be called on
  // it.
  const load = async () => ({
    ...(await loadGroups()),
    ...(await import("@/messaging/friends/lookup")),
    ...(await import("./record/groups")),
  });
  const ada = await openMessenger(await openServer(), "Ada", { load });
  const lookUp = vi.spyOn(ada.apiService, "getUserReferral");
  // No lookup ever finishes, so whatever queues behind the first one stays unasked for the whole
  // test.
  lookUp.mockReturnValue(new Promise(() => {}));
  const asked = () => lookUp.mock.calls.map(([number]) => number);
  const users = ["300000001", "300000002", "300000003"];
  void ada.getGroupMembersDetail(toConversation({ chatId: "crowd", users }));
  // Only the first of three members is asked for, which shows that the members of a group are
  // looked up one after the other.
  await eventually(asked).toEqual(["300000001"]);
  void ada.getFriendFromServer("400000000");
  // There is no waiting here: the single lookup must go out at once, past the two members who are
  // still queued.
  expect(asked()).toEqual(["300000001", "400000000"]);
});

test("each own phone says who was sent a message, and who of them has it by now", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const dan = await openMember(server, "Dan");
  await befriend(ada, dan);
  const tablet = await ada.openSecondDevice();
  await eventually(() => groupOn(tablet, groupId)).toBeTruthy();
  const [sending, sent, received] = ["sending", "sent", "delivered"];
  // Gives a function and not a promise, so that `eventually` can read the marks anew at each try.
  // A phone that doesn't have the message yet gives an empty object, which matches none of the
  // marks expected below.
  const marksOn = (phone: Member, message: MessageKey) => async () => {
    const row = await phone.dbService.getMessagebyCreated(message);
    const members = row ? await phone.deliveryToMembers(row) : [];
    return Object.fromEntries(members.map(({ userNumber, status }) => [userNumber, status]));
  };
  async function expectOnBoth(message: MessageKey, marks: object): Promise<void> {
    for (const phone of [ada, tablet]) await eventually(marksOn(phone, message)).toEqual(marks);
  }

  await ada.goOffline();
  const waiting = await ada.groupActions.write({ groupId, text: "from a tunnel" });
  const unsent = { [ben.userNumber]: sending, [cleo.userNumber]: sending };
  // The message waits on Ada's phone, so both members stand at "sending" before anything has left.
  expect(await marksOn(ada, waiting.message)()).toEqual(unsent);
  await ada.goOnline();
  await expectOnBoth(waiting.message, { [ben.userNumber]: received, [cleo.userNumber]: received });

  for (const phone of [ben, cleo]) await phone.goOffline();
  const live = await sayIn(groupId, ada, "live");
  // With both members away the server has the message but neither phone does, hence "sent" and not
  // "delivered".
  await expectOnBoth(live, { [ben.userNumber]: sent, [cleo.userNumber]: sent });
  // One phone, and not each, sends the message again to members who can't read it.
  expect(await tablet.dbService.getRecipientsOf(live)).toEqual([]);

  // The tablet misses the sending of a text and a picture as well as Ben's fetching them, and has
  // to learn all of it when it returns.
  await tablet.goOffline();
  const missed = await sayIn(groupId, ada, "missed");
  const view = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  const picture = await ada.sendMedia(view);
  expect(await picture.sent).toBe(true);
  await ben.goOnline();
  await eventually(marksOn(ada, missed)).toMatchObject({ [ben.userNumber]: received });
  await ada.groupActions.invite(groupId, [dan.userNumber]);
  await joinWhenInvited(dan, groupId);
  // Ada's row now counts four members. The marks below are compared in full and name only Ben and
  // Cleo, so a mark for Dan would fail them.
  await eventually(async () => (await rowOn(ada, groupId)).chatContainIDs).toHaveLength(4);

  await tablet.goOnline();
  for (const message of [live, missed]) {
    // Ben came back and Cleo didn't, so the same message has a different mark for each. The tablet
    // must show this too, though it was away when Ben's word came.
    await expectOnBoth(message, { [ben.userNumber]: received, [cleo.userNumber]: sent });
  }
  // He has yet to fetch it.
  await expectOnBoth(picture.message, { [ben.userNumber]: sent, [cleo.userNumber]: sent });

  await cleo.goOnline();
  // The member who has joined since was never sent these messages.
  for (const phone of [ada, tablet]) {
    // Cleo was the last one missing, so both texts now get their delivered time. The picture is
    // left out, as nobody in this test downloads it.
    for (const message of [live, missed]) {
      await eventually(() => phone.dbService.getMessagebyCreated(message)).toMatchObject({
        deliveredTime: expect.any(Number),
      });
    }
  }
});

test("a message is delivered once the only member has gone who hadn't got it", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo", "Dan");
  const [ada, ben, cleo, dan] = members;
  // She never hears what has reached him.
  await dan.messagesService.justBlockUser(ada);
  const hasBlocked = () => ada.dbService.getFriendInPreferences(dan.userNumber)?.isBlockedByFriend;
  // Waits until Ada's phone has heard of the block, so that the messages below are sent with it
  // already in force.
  await eventually(hasBlocked).toBe(true);
  await cleo.goOffline();
  const message = await sayIn(groupId, ada, "hello");
  // Of three other members only Ben is reported: Cleo is away, and nothing is heard from Dan.
  await eventually(() => ada.dbService.getUsersFromDeliveryReports(message)).toEqual([
    { userNumber: ben.userNumber },
  ]);
  await ben.goOffline();
  // Ben is away by now as well, so this message, unlike the first, still lacks a member who will
  // stay in the group.
  const missed = await sayIn(groupId, ada, "nobody is here");

  await ada.groupActions.removeMember(groupId, cleo.userNumber);
  const deliveredAt = async (key: MessageKey) =>
    (await ada.dbService.getMessagebyCreated(key))?.deliveredTime;
  // With Cleo gone, Ben has the first message and Dan isn't waited for. Nobody sends anything new:
  // the removal alone has to complete the delivery.
  await eventually(() => deliveredAt(message)).toBeGreaterThan(0);
  // The counterpart: this one still waits for Ben, so a removal mustn't mark everything as
  // delivered.
  expect(await deliveredAt(missed)).toBeNull();
});

test("what no key opens is asked for again, and its author sends it to who asks", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const entry = ben.secrets.groupKeys.of(groupId, ben.userNumber);
  const right = entry.get();
  // Ben now seals with a key that no other member holds, while the right one is kept aside in
  // `right` for later.
  await entry.save({ ...right, sharedKey: "ab".repeat(32) });
  const { created } = await sayIn(groupId, ben, "who can read this?");
  // The author has to be away, or he could answer the readers before the failed state below is
  // seen.
  await ben.goOffline();
  const key = { conversationId: groupId, created, user: ben.userNumber };
  for (const phone of [ada, cleo]) {
    // A message that can't be opened still gets its row, marked as failed, and that row is filled
    // in later.
    await eventually(() => phone.dbService.getMessagebyCreated(key)).toMatchObject({
      isDecryptionFailed: true,
    });
  }
  // The right key must be back before Ben connects, since what he sends again on his return has to
  // open for the others.
  await entry.save(right);
  await ben.goOnline();
  for (const phone of [ada, cleo]) {
    await eventually(() => phone.dbService.getMessagebyCreated(key)).toMatchObject({
      isDecryptionFailed: false,
      content: "who can read this?",
    });
  }
});

test("a picture that is sent once more keeps its row as it is, and goes although that fails at first", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const entry = ben.secrets.groupKeys.of(groupId, ben.userNumber);
  const right = entry.get();
  // As in the test before, a wrong key makes sure that the first sending can't be opened.
  await entry.save({ ...right, sharedKey: "ab".repeat(32) });
  const media = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] };
  await ada.goOffline();
  const { message, sent } = await ben.sendMedia(media);
  expect(await sent).toBe(true);
  // Ben leaves before Ada returns, so she finds the picture unreadable while its author can't
  // answer her yet.
  await ben.goOffline();
  await ada.goOnline();
  const onAda = () => ada.dbService.getMessagebyCreated(message);
  await eventually(onAda).toMatchObject({ isDecryptionFailed: true });
  await entry.save(right);

  const uploading = vi.spyOn(ben.apiService, "uploadMediaFile");
  // Only the first upload after his return fails, and it takes the line down with it. Later
  // uploads run the real method.
  uploading.mockImplementationOnce(async () => {
    await ben.goOffline();
    throw new ExpectedError("The line is dead");
  });
  await ben.goOnline();
  // Waits for the rejection itself and not just the call, so that the row below is read after the
  // failure.
  await eventually(() => uploading.mock.settledResults[0]?.type).toBe("rejected");
  // The failed repeat concerns Ada alone. In Ben's own chat the picture was sent and uploaded long
  // ago, and its row has to go on saying so.
  expect(await ben.dbService.getMessagebyCreated(message)).toMatchObject({
    isMsgSent: true,
    isMediaUploaded: true,
  });
  // The second return has to take the repeat up again without Ben doing anything else.
  await ben.goOnline();
  await eventually(onAda).toMatchObject({ isDecryptionFailed: false });
  // A cleared mark alone wouldn't show that the file is there. The test passes only if this
  // download succeeds as well.
  await ada.downloadMedia(message);
});

test("texts that no key opens have nobody ask for the key at each of them, or report it", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  // Both spies are set before the first text is sent, so the counts at the end cover all five.
  const asking = vi.spyOn(ada.socketService, "askServer");
  const reporting = vi.spyOn(ada.apiService, "addClientLog");
  for (let sent = 0; sent < 5; sent++) {
    // Each text gets a time of its own, so the five count as separate messages and not as one
    // repeated.
    const created = String(ben.getUniqueMessageTime());
    const message = { type: EMsgTypes.text, created, time: created, content: "no ciphertext" };
    const event = { type: Type.CREATE_MESSAGE, groupId, message };
    // The request goes straight to the server, past the sealing that `write` would do, so its
    // content is no ciphertext at all.
    await ben.socketService.askServer(EGroupEvents.GROUP_CONFIG, event);
  }
  // A readable text goes last, and its arrival tells the test when to count.
  await sayIn(groupId, ben, "here I am");
  await eventually(() => wordsOn(ada, groupId)).toContain("here I am");
  const questions = asking.mock.calls.filter(
    ([event]) => event === EGroupEvents.GROUP_KEY_CHANGE_BY_ID,
  );
  // Five unreadable texts lead to one question for the key and one report, not to five of each.
  expect(questions).toHaveLength(1);
  expect(reporting).toHaveBeenCalledOnce();
});

test("a group whose key can't be had now keeps no other from its own", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const { groupId: other } = await ada.groupActions.create({
    name: "Climbers",
    members: [ben.userNumber],
  });
  await joinWhenInvited(ben, other);
  const keyed = async () => {
    const rows = await Promise.all([groupId, other].map((id) => groupOn(ben, id)));
    return rows.filter((row) => row?.sharedKey);
  };
  // Both groups must have their keys first, or the losses below would prove nothing.
  await eventually(keyed).toHaveLength(2);
  // Takes the keys out of the secrets and out of the database, since a copy left in either could
  // still be found. Ben is offline meanwhile, so nothing fetches them anew before the test is
  // ready.
  async function loseKeys(): Promise<void> {
    await ben.goOffline();
    for (const id of [groupId, other]) {
      await ben.secrets.groupKeys.of(id, ben.userNumber).remove();
      await ben.dbService.removeGroupKeys(id, ben.userNumber);
    }
  }

  // The real method is taken out before the spy replaces it; called through the service
  // afterwards, it would call itself without end.
  const { askServer } = ben.socketService;
  const answering = vi.fn<() => unknown>();
  vi.spyOn(ben.socketService, "askServer").mockImplementation(async (event, ...rest) => {
    // Only questions for a group's key reach `answering`. When that gives nothing, the real server
    // is asked, as it is for all other events.
    const answer = event === EGroupEvents.GROUP_KEY_CHANGE_BY_ID && answering();
    return answer || askServer(event, ...rest);
  });
  await loseKeys();
  // This holds for one question: the first group is refused and the second gets its real answer,
  // so one of the two has its key again.
  answering.mockReturnValueOnce({ data: { statusCode: "too_many_requests" } });
  await ben.goOnline();
  await eventually(keyed).toHaveLength(1);

  // Without a line there is nobody to ask for the other groups' keys either.
  await loseKeys();
  // The reset also forgets the earlier calls, so counting starts from zero. Now the first question
  // for a key cuts the line.
  answering.mockReset().mockImplementation(() => ben.line.cut());
  // The line is cut while he is connecting, so this may reject. It isn't awaited, and the
  // rejection is swallowed to keep it from failing the test.
  ben.goOnline().catch(() => {});
  await eventually(() => answering.mock.calls.length).toBe(1);
  // The wait above ends at the first question. The pause gives a second one the time to show up,
  // if there were one.
  await delay(200);
  expect(answering).toHaveBeenCalledTimes(1);
});

test("a server that fails isn't taken to say that one is in no such group", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  // What his joining still has to read would bring the group back.
  await sayIn(groupId, ada, "welcome");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["welcome"]);
  await ben.groupActions.refresh(groupId);
  const failed = { status: "error", data: { statusCode: "server_failed" } };
  const { askServer } = ben.socketService;
  const failing = new Set<string>([EGroupEvents.GET_GROUP_DETAIL_BY_ID]);
  // `delete` gives true only while the event is still in the set, so the first question for the
  // group's details fails and each later one reaches the server.
  vi.spyOn(ben.socketService, "askServer").mockImplementation(async (event, ...rest) =>
    failing.delete(event) ? failed : askServer(event, ...rest),
  );
  // The phone has yet to hear of the group.
  await ben.corvelService.deleteSingleChat({ chatId: groupId });
  await sayIn(groupId, ada, "are you there?");
  // An empty set shows that the failure has really happened. Otherwise the text could arrive
  // without the case having been tried.
  await eventually(() => failing.size).toBe(0);
  await eventually(() => wordsOn(ben, groupId)).toEqual(["are you there?"]);
});

test("a text full of numbers that nobody has locks none of its readers out", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  // Forty numbers, from 100000000 to 100000039, each mentioned once in the text.
  const mentioned = Array.from({ length: 40 }, (_, place) => String(100_000_000 + place));
  const text = mentioned.map((number) => `@{${number}}`).join("");
  await ada.groupActions.write({ groupId, text, mentioned });
  await eventually(() => wordsOn(ben, groupId)).toEqual([text]);
  for (const message of await historyOn(ben, groupId)) {
    await ben.filterMentionDataFromTextContent(message);
  }
  // Making a new friend after all the mentions have been worked through shows that Ben's phone is
  // still being served.
  await befriend(ben, await openMember(server, "Dan"));
});

test("a picture goes up once, and opens at every member's", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const picture = new Blob(["a hill"]);
  const media = { chatId: groupId, type: EMsgTypes.image, paths: [picture], text: "the view" };
  const { message, sent } = await ada.sendMedia(media);
  expect(await sent).toBe(true);
  for (const phone of [ben, cleo]) {
    // The row is found by its author too, so the key names Ada on every reader's phone.
    const key = { ...message, user: ada.userNumber };
    await eventually(() => phone.dbService.getMessagebyCreated(key)).not.toBeNull();
    const row = await phone.downloadMedia(key);
    // The content is JSON that holds the caption and a path, which is relative to the phone's
    // documents folder.
    const { path, text } = JSON.parse(row.content);
    expect(text).toBe("the view");
    const file = await phone.device.files.read(`${phone.device.files.folders.documents}/${path}`);
    // Compares what is in the file: one that was there but not opened would fail here.
    expect(await file.text()).toBe("a hill");
  }
});

test("a message that disappears goes from everybody's phone, and not before it has left", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ada.openSecondDevice();
  const phones = [ada, ben, tablet];
  // What `watchExpiry` returns ends the watching. Handing it to `onTestFinished` has it run even
  // when an expectation fails.
  for (const phone of phones) onTestFinished(phone.watchExpiry());

  await ada.goOffline();
  const { message } = await ada.groupActions.write({ groupId, text: "4071", disappearsAfter: 1 });
  // The text lives for one second, yet looking a full minute ahead finds nothing to expire: its
  // time doesn't run while it waits to leave.
  expect((await ada.dbService.getExpiredMessages(Date.now() + 60_000)).length).toBe(0);
  await ada.goOnline();
  await eventually(() => wordsOn(ben, groupId)).toEqual(["4071"]);
  // On the author's devices the time starts with the sending, so the text goes from both without
  // anybody opening it.
  for (const phone of [ada, tablet]) await eventually(() => wordsOn(phone, groupId)).toEqual([]);

  // A reader's time is started by hand here. Until then the text has stayed on Ben's phone.
  await ben.dbService.setBubbleMessageStartTime(message, String(Date.now()));
  await eventually(() => wordsOn(ben, groupId)).toEqual([]);

  await tablet.goOffline();
  // Ten minutes are long enough that this text can't run out while the test still looks at it.
  const missed = await ada.groupActions.write({ groupId, text: "4072", disappearsAfter: 600 });
  await eventually(() => wordsOn(ben, groupId)).toEqual(["4072"]);
  const returnedAt = Date.now();
  await tablet.goOnline();
  const clockOnTablet = async () =>
    Number((await tablet.dbService.getMessagebyCreated(missed.message))?.bubbleMessageAddedTime);
  await eventually(clockOnTablet).toBeGreaterThan(0);
  // The tablet has to count from the sending. Had it started its clock on arrival, the value would
  // lie after `returnedAt`.
  expect(await clockOnTablet()).toBeLessThanOrEqual(returnedAt);
});

test("a member's message that has run out where it was read stays on no other of one's devices", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ada.openSecondDevice();
  for (const { device } of [ada, tablet]) {
    await ada.dbService.addOrUpdateUserDevice({ deviceUdid: device.info.uniqueId });
  }
  await tablet.goOffline();
  await sayIn(groupId, ben, "stays");
  const { message } = await ben.groupActions.write({ groupId, text: "4071", disappearsAfter: 1 });
  await eventually(() => wordsOn(ada, groupId)).toEqual(["stays", "4071"]);

  // Starts the second that the text has to live, on this phone alone, while the tablet is still
  // away.
  await ada.dbService.setBubbleMessageStartTime(message, String(Date.now()));
  onTestFinished(ada.watchExpiry());
  await eventually(() => wordsOn(ada, groupId)).toEqual(["stays"]);
  await tablet.goOnline();
  await sayIn(groupId, ben, "since");
  // "since" shows that the tablet has caught up, so the absence of "4071" isn't just a delay.
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["stays", "since"]);
  // Expiry is watched on Ada's phone only, so the author's own copy stays where it is.
  expect(await wordsOn(ben, groupId)).toEqual(["stays", "4071", "since"]);

  const long = { groupId, text: "4072", disappearsAfter: 3600 };
  const { message: early } = await ben.groupActions.write(long);
  for (const phone of [ada, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["stays", "since", "4072"]);
  }
  await ada.dbService.setBubbleMessageStartTime(early, String(Date.now()));
  // Without a line, only this phone's clock says that its time is over.
  await ada.goOffline();
  // Puts this phone's clock a day ahead, far past the hour (3600 seconds) that the text has to
  // live.
  ada.globalState.timeOffsetInMiliSeconds = 86_400_000;
  await eventually(() => wordsOn(ada, groupId)).toEqual(["stays", "since"]);
  await ada.goOnline();
  await allTold(ada);
  // An unchanged list proves something only after Ada's phone has told all it had to and the
  // tablet has taken it in.
  await caughtUp(server, tablet);
  // The tablet keeps the text: an expiry that only a wrong clock claims mustn't delete it on
  // another device.
  expect(await wordsOn(tablet, groupId)).toEqual(["stays", "since", "4072"]);
});

test("a group's timer holds for what is written before the first connection", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ada.groupActions.setTimer(groupId, 300);
  // The timer has to be stored before the restart, which reads it back.
  await eventually(() => groupOn(ada, groupId)).toMatchObject({ bubbleMessageTimer: 300 });
  await ada.goOffline();

  // The restarted phone hasn't connected yet, so it can know the timer only from what it has
  // stored.
  const restarted = await ada.restart();
  const groupDetail = restarted.dbService.getCachedConversationById(groupId);
  if (!groupDetail) throw new Error("The group is gone");
  const { createGroupSession } = await import("@/groups/screens/chat/kind");
  // No duration is passed here. The 300 seconds that Ben sees below have to come from the group's
  // own record.
  await createGroupSession({ groupDetail, messages: [] }).send("from a tunnel");
  await restarted.goOnline();

  await eventually(() => historyOn(ben, groupId)).toContainEqual(
    expect.objectContaining({ content: "from a tunnel", duration: 300 }),
  );
});

test("one's own other phone follows, and opening something once spends it for nobody else", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const tablet = await ben.openSecondDevice();
  await sayIn(groupId, ben, "from my phone");
  await sayIn(groupId, tablet, "from my tablet");
  for (const phone of [ben, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["from my phone", "from my tablet"]);
  }
  await ada.groupActions.tellOfScreenshot(groupId);
  const notice = { type: EMsgTypes.screenShot, user: ada.userNumber };
  for (const phone of [ben, cleo, tablet]) {
    await eventually(async () => (await historyOn(phone, groupId)).at(-1)).toMatchObject(notice);
  }

  const secret = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["psst"])] } as const;
  const { message } = await ada.sendMedia({ ...secret, viewOnce: true });
  const isSpentOn = async (phone: Member) => {
    const row = await phone.dbService.getMessagebyCreated(message);
    // A phone without the message gives no row and so not false, which makes waiting for false
    // also wait for the arrival.
    return row && row.metaData.viewOnceViewed === true;
  };
  for (const phone of [ben, cleo, tablet]) await eventually(() => isSpentOn(phone)).toBe(false);
  await ben.dbService.updateViewOnceOpened(message, ben.userNumber);
  ben.messagesService.emitViewOnceOpened(groupId, ada.userNumber, message.created);
  // Ada learns that her picture was opened, and Ben's tablet follows his phone, though it never
  // opened the picture itself.
  for (const phone of [ada, tablet]) await eventually(() => isSpentOn(phone)).toBe(true);
  // Cleo hasn't opened hers, and Ben's opening mustn't use it up.
  expect(await isSpentOn(cleo)).toBe(false);
  const emptied = messageFrom(await tablet.dbService.getMessagebyCreated(message));
  expect(mediaStateOf(emptied), "there is nothing left to fetch").toBe("ready");
  const keptFor = () =>
    server.store.db.all(
      z.object({ udid: z.string() }),
      "SELECT udid FROM fileClaims JOIN devices USING (inboxId)",
    );
  // The server now holds the file for Cleo's device alone. The claims of Ben's two devices are
  // gone, as neither can open it again.
  await eventually(keptFor).toEqual([{ udid: cleo.device.info.uniqueId }]);

  await ben.groupActions.deleteForMe(groupId);
  await eventually(() => groupOn(tablet, groupId)).toBeNull();
  // Deleting takes the group from Ben's own devices only. Ada still has both texts; the notice and
  // the picture don't count as words.
  expect(await wordsOn(ada, groupId)).toHaveLength(2);
});
