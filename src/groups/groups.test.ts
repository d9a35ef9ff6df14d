import { setTimeout as delay } from "node:timers/promises";
import { caughtUp, eventually } from "@testing/phones/chatting";
import {
  groupOn,
  historyOn,
  joinedGroup,
  joinWhenInvited,
  loadGroups,
  type Member,
  openMember,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, onTestFinished, test, vi } from "vitest";
import { mediaStateOf } from "@/messaging/media";
import { memberStatus } from "@/ui/chat/details/delivery";
import { EGroupEvents, EMsgTypes, EGroupTypes as Type, WHOCANPOSTINGROUP } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { type MessageKey, messageFrom } from "@/wire/records/message";
import { groupStanding } from "./standing";

/** What the chat says of its members' doings. */
async function eventsOn(phone: Member, groupId: string) {
  return (await historyOn(phone, groupId))
    .filter(({ type }) => type !== EMsgTypes.text)
    .map(({ type, user, metaData }) => [type, user, metaData.receiver]);
}

async function rowOn(phone: Member, groupId: string) {
  return (await groupOn(phone, groupId)) ?? expect.fail("The group is gone");
}

test("a member away catches up with all that was said, and its author learns who has it", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  // She has seen the invitation.
  await cleo.dbService.clearConversationCount(groupId, cleo.userNumber);
  await cleo.goOffline();
  const first = await sayIn(groupId, ada, "from Ada");
  await sayIn(groupId, ben, "from Ben");
  await cleo.groupActions.write({ groupId, text: "from a tunnel" });
  expect((await ada.dbService.getMessagebyCreated(first))?.deliveredTime).toBeNull();

  await cleo.goOnline();
  for (const phone of members) {
    const all = ["from Ada", "from Ben", "from a tunnel"];
    await eventually(() => wordsOn(phone, groupId)).toEqual(all);
  }
  expect(await cleo.dbService.getConversationsCountbyId(groupId)).toBe(2);
  await eventually(
    async () => (await ada.dbService.getMessagebyCreated(first))?.deliveredTime,
  ).toBeGreaterThan(0);
  expect(await ada.dbService.getMessageDeliveryStatus(first)).toMatchObject([
    { status: "pendingDownloads" },
    { status: "pendingDownloads" },
  ]);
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
  expect(statuses).toEqual({ [ben.userNumber]: "pendingDownloads", [cleo.userNumber]: "sent" });
});

test("whom a new phone looks for doesn't stand behind all members of its groups", async () => {
  const server = await openServer();
  const load = async () => ({
    ...(await loadGroups()),
    ...(await import("@/messaging/friends/lookup")),
  });
  const [ada, ben] = [
    await openMessenger(server, "Ada", { load }),
    await openMember(server, "Ben"),
  ];
  const strangers = Array.from({ length: 50 }, (_, index) => String(300_000_000 + index));
  for (const number of strangers) server.store.accounts.create(number, ben.publicKey, {});
  const { groupId } = await ada.groupActions.create({ name: "Crowd", members: [] });
  for (const number of strangers) {
    server.store.groups.setMember(groupId, number, { standing: "joined", joinedAt: 1 });
  }
  const phone = await ada.openSecondDevice();
  const countKnown = async () => (await phone.dbService.getAllFriendsNumbers()).length;
  await eventually(countKnown).toBeGreaterThan(0);
  await phone.getFriendFromServer(ben.userNumber);
  expect(await countKnown()).toBeLessThan(strangers.length / 2);
});

test("a group whose creation wasn't answered doesn't become a second one", async () => {
  const server = await openServer();
  const [ada, ben] = [await openMember(server, "Ada"), await openMember(server, "Ben")];
  await befriend(ada, ben);
  const create = () => ada.groupActions.create({ name: "Walkers", members: [ben.userNumber] });
  const { askServer } = ada.socketService;
  vi.spyOn(ada.socketService, "askServer").mockImplementationOnce(async (...question) => {
    await askServer(...question);
    throw new ExpectedError("The answer was lost");
  });
  await expect(create()).rejects.toThrow();
  const { groupId, invited } = await create();
  expect(invited).toEqual([ben.userNumber]);
  expect(server.store.groups.idsOf(ada.userNumber)).toEqual([groupId]);
  expect((await create()).groupId).not.toBe(groupId);
});

test("each own phone says who was sent a message, and who of them has it by now", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const dan = await openMember(server, "Dan");
  await befriend(ada, dan);
  const tablet = await ada.openSecondDevice();
  await eventually(() => groupOn(tablet, groupId)).toBeTruthy();
  const [sent, received] = ["sent", "delivered"];
  const marksOn = (phone: Member, message: MessageKey) => async () => {
    const reports = await phone.dbService.getMessageDeliveryStatus(message);
    const marks = reports.map((it) => [it.userNumber, memberStatus(it.status, false)]);
    return Object.fromEntries(marks);
  };
  async function expectOnBoth(message: MessageKey, marks: object): Promise<void> {
    for (const phone of [ada, tablet]) await eventually(marksOn(phone, message)).toEqual(marks);
  }

  for (const phone of [ben, cleo]) await phone.goOffline();
  const live = await sayIn(groupId, ada, "live");
  await expectOnBoth(live, { [ben.userNumber]: sent, [cleo.userNumber]: sent });
  // Whoever can't read it is sent it once more by one phone, not by each.
  expect(await tablet.dbService.getRecipientsOf(live)).toEqual([]);

  await tablet.goOffline();
  const missed = await sayIn(groupId, ada, "missed");
  const view = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  const picture = await ada.sendMedia(view);
  expect(await picture.sent).toBe(true);
  await ben.goOnline();
  await eventually(marksOn(ada, missed)).toMatchObject({ [ben.userNumber]: received });
  await ada.groupActions.invite(groupId, [dan.userNumber]);
  await joinWhenInvited(dan, groupId);
  await eventually(async () => (await rowOn(ada, groupId)).chatContainIDs).toHaveLength(4);

  await tablet.goOnline();
  for (const message of [live, missed]) {
    await expectOnBoth(message, { [ben.userNumber]: received, [cleo.userNumber]: sent });
  }
  // He has yet to fetch it.
  await expectOnBoth(picture.message, { [ben.userNumber]: sent, [cleo.userNumber]: sent });

  await cleo.goOnline();
  // The one who has joined since was never sent them.
  for (const phone of [ada, tablet]) {
    for (const message of [live, missed]) {
      await eventually(() => phone.dbService.getMessagebyCreated(message)).toMatchObject({
        deliveredTime: expect.any(Number),
      });
    }
  }
});

test("who comes by the link asks, and an admin lets him in or not", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const dan = await openMember(server, "Dan");
  const link = await ada.groupActions.resetLink(groupId);
  await dan.checkGroupLinkValidOrNot(link);
  expect(await groupOn(dan, groupId)).toMatchObject({ groupName: "Walkers" });

  const asking = { pendingRequests: [dan.userNumber], rejectedRequests: [] };
  const refused = { pendingRequests: [], rejectedRequests: [dan.userNumber] };
  await dan.groupActions.askToJoin(groupId);
  await eventually(() => groupOn(ada, groupId)).toMatchObject(asking);
  await expect(ben.groupActions.grant(groupId, [dan.userNumber])).rejects.toThrow();
  await ada.groupActions.refuse(groupId, [dan.userNumber]);
  await eventually(() => groupOn(ada, groupId)).toMatchObject(refused);
  await eventually(() => groupOn(dan, groupId)).toBeNull();
  await dan.checkGroupLinkValidOrNot(link);
  expect(await groupOn(dan, groupId)).toBeNull();

  await ada.groupActions.forgive(groupId, dan.userNumber);
  await dan.checkGroupLinkValidOrNot(link);
  await dan.groupActions.askToJoin(groupId);
  await eventually(() => groupOn(ada, groupId)).toMatchObject(asking);
  await ada.groupActions.grant(groupId, [dan.userNumber]);
  for (const phone of [ada, ben, dan]) {
    await eventually(async () => (await groupOn(phone, groupId))?.chatContainIDs).toHaveLength(3);
  }
  await sayIn(groupId, ben, "welcome");
  await eventually(() => wordsOn(dan, groupId)).toEqual(["welcome"]);

  // Whoever has left comes back the same way.
  await dan.groupActions.leave(groupId);
  await dan.checkGroupLinkValidOrNot(link);
  await dan.groupActions.askToJoin(groupId);
  await dan.groupActions.withdrawRequest(groupId);
  expect(await wordsOn(dan, groupId)).toEqual(["welcome"]);
  await dan.groupActions.askToJoin(groupId);
  await eventually(() => groupOn(ada, groupId)).toMatchObject(asking);
  await ada.groupActions.grant(groupId, [dan.userNumber]);
  await eventually(async () => (await eventsOn(dan, groupId)).at(-1)).toEqual([
    Type.ADD_USER,
    ada.userNumber,
    dan.userNumber,
  ]);
  expect((await rowOn(dan, groupId)).chatContainIDs).toContain(dan.userNumber);
});

test("an admin who grants a request too late isn't left with a line that somebody came", async () => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const dan = await openMember(server, "Dan");
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  const asking = { pendingRequests: [dan.userNumber] };
  await eventually(() => groupOn(ada, groupId)).toMatchObject(asking);
  await ada.goOffline();
  await dan.groupActions.withdrawRequest(groupId);
  await ada.groupActions.grant(groupId, [dan.userNumber]);
  expect(await eventsOn(ada, groupId)).toHaveLength(1);
  await ada.goOnline();
  await eventually(() => eventsOn(ada, groupId)).toEqual([]);
  expect((await rowOn(ada, groupId)).chatContainIDs).toEqual([ada.userNumber]);
});

test("an invitation can be declined and withdrawn, and given again", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const cleo = await openMember(server, "Cleo");
  await befriend(ada, cleo);
  const standing = (phone: Member) => async () => {
    const { users = [], rejectedUsers, removedRequests } = (await groupOn(phone, groupId)) ?? {};
    return { isListed: [users].flat().includes(cleo.userNumber), rejectedUsers, removedRequests };
  };

  expect(await ada.groupActions.invite(groupId, [cleo.userNumber])).toEqual([cleo.userNumber]);
  await eventually(() => eventsOn(cleo, groupId)).toEqual([
    [Type.REQUEST_TO_JOIN_GROUP, ada.userNumber, cleo.userNumber],
  ]);
  await cleo.groupActions.decline(groupId);
  const declined = { isListed: false, rejectedUsers: [cleo.userNumber] };
  for (const phone of [ada, ben]) await eventually(standing(phone)).toMatchObject(declined);
  await ada.groupActions.removeMember(groupId, cleo.userNumber);
  await ada.groupActions.refresh(groupId);
  expect(await standing(ada)()).toMatchObject({ isListed: false, rejectedUsers: [] });

  await ada.groupActions.invite(groupId, [cleo.userNumber]);
  await ada.groupActions.cancelInvitation(groupId, cleo.userNumber);
  const withdrawn = { removedRequests: [cleo.userNumber] };
  for (const phone of [ada, ben]) await eventually(standing(phone)).toMatchObject(withdrawn);
  await expect(cleo.groupActions.accept(groupId)).rejects.toThrow();
  // Nothing is left of what she did here before the server said no.
  expect((await rowOn(cleo, groupId)).chatContainIDs).not.toContain(cleo.userNumber);
  expect(await eventsOn(cleo, groupId)).not.toContainEqual(expect.arrayContaining([Type.ADD_USER]));

  await ada.groupActions.invite(groupId, [cleo.userNumber]);
  await joinWhenInvited(cleo, groupId);
  await sayIn(groupId, cleo, "after all");
  for (const phone of [ada, ben]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["after all"]);
  }
});

test("whoever was away learns that he is out, also by what he did on his other phone", async () => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const dan = await openMember(server, "Dan");
  await befriend(ada, dan);
  const tablet = await dan.openSecondDevice();
  const standingOn = (phone: Member) => async () => {
    const group = await groupOn(phone, groupId);
    return group && groupStanding(group, dan.userNumber);
  };
  async function inviteDan(): Promise<void> {
    await ada.groupActions.invite(groupId, [dan.userNumber]);
    for (const phone of [dan, tablet]) await eventually(standingOn(phone)).toBe("invited");
  }

  await inviteDan();
  await dan.goOffline();
  await ada.groupActions.cancelInvitation(groupId, dan.userNumber);
  await dan.goOnline();
  await eventually(standingOn(dan)).toBe("left");

  await inviteDan();
  await tablet.goOffline();
  await dan.groupActions.decline(groupId);
  await tablet.goOnline();
  for (const phone of [dan, tablet]) await eventually(standingOn(phone)).toBe("left");

  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  await eventually(standingOn(dan)).toBe("asking");
  await dan.goOffline();
  await ada.groupActions.refuse(groupId, [dan.userNumber]);
  await dan.goOnline();
  await eventually(standingOn(dan)).toBe("left");

  await inviteDan();
  await dan.groupActions.accept(groupId);
  await eventually(standingOn(tablet)).toBe("member");
  await tablet.goOffline();
  await dan.groupActions.deleteForMe(groupId);
  await tablet.goOnline();
  await eventually(standingOn(tablet)).toBeNull();

  // He is back before his tablet hears that he had deleted it.
  await inviteDan();
  await dan.groupActions.accept(groupId);
  await sayIn(groupId, ada, "hello again");
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["hello again"]);
  await tablet.goOffline();
  await dan.groupActions.deleteForMe(groupId);
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.getLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  await tablet.goOnline();
  await eventually(() => wordsOn(tablet, groupId)).toEqual([]);
  expect(await standingOn(tablet)()).toBe("asking");
});

test("whoever went, or was put out, while a phone was away learns it there though the group has ended since", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const [cleo, dan] = [await openMember(server, "Cleo"), await openMember(server, "Dan")];
  for (const friend of [cleo, dan]) await befriend(ada, friend);
  const tablet = await dan.openSecondDevice();
  await ada.groupActions.invite(groupId, [cleo.userNumber, dan.userNumber]);
  for (const phone of [cleo, dan, tablet]) {
    await eventually(() => groupOn(phone, groupId)).toBeTruthy();
  }
  const away = [ben, cleo, tablet];
  for (const phone of away) {
    await caughtUp(server, phone);
    await phone.goOffline();
  }

  await ada.groupActions.removeMember(groupId, ben.userNumber);
  await ada.groupActions.cancelInvitation(groupId, cleo.userNumber);
  await dan.groupActions.decline(groupId);
  await ada.groupActions.deleteForEveryone(groupId);
  for (const phone of away) {
    await phone.goOnline();
    const standing = async () => groupStanding(await rowOn(phone, groupId), phone.userNumber);
    await eventually(standing).toBe("left");
    await eventually(() => groupOn(phone, groupId)).toMatchObject({ sharedKey: "" });
  }
});

test("who accepts on his phone sees on his tablet too what the group has become since he was invited", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const dan = await openMember(server, "Dan");
  await befriend(ada, dan);
  const tablet = await dan.openSecondDevice();
  await ada.groupActions.invite(groupId, [dan.userNumber]);
  for (const phone of [dan, tablet]) await eventually(() => groupOn(phone, groupId)).toBeTruthy();
  await ben.groupActions.leave(groupId);
  await ada.groupActions.setProfile(groupId, { name: "Runners" });

  await dan.groupActions.accept(groupId);
  const now = { groupName: "Runners", chatContainIDs: [ada.userNumber, dan.userNumber] };
  for (const phone of [dan, tablet])
    await eventually(() => groupOn(phone, groupId)).toMatchObject(now);
});

test("a message is delivered once the only member has gone who hadn't got it", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  await cleo.goOffline();
  const message = await sayIn(groupId, ada, "hello");
  await eventually(() => ada.dbService.getUsersFromDeliveryReports(message)).toEqual([
    { userNumber: ben.userNumber },
  ]);
  await ben.goOffline();
  const missed = await sayIn(groupId, ada, "nobody is here");

  await ada.groupActions.removeMember(groupId, cleo.userNumber);
  const deliveredAt = async (key: MessageKey) =>
    (await ada.dbService.getMessagebyCreated(key))?.deliveredTime;
  await eventually(() => deliveredAt(message)).toBeGreaterThan(0);
  expect(await deliveredAt(missed)).toBeNull();
});

test("what a member wrote in a tunnel comes though the group has been erased for oneself since", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  await ben.goOffline();
  await ben.groupActions.write({ groupId, text: "from a tunnel" });
  await delay(5);
  await sayIn(groupId, cleo, "later");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["later"]);
  await ada.groupActions.eraseAllForMe(groupId);
  await ben.goOnline();
  await eventually(() => wordsOn(ada, groupId)).toEqual(["from a tunnel"]);
});

test("erasing a group on one's tablet spares what the tablet has never had", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ben.openSecondDevice();
  await eventually(() => groupOn(tablet, groupId)).toBeTruthy();
  await sayIn(groupId, ada, "old");
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["old"]);
  await tablet.goOffline();
  await sayIn(groupId, ada, "news");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["old", "news"]);
  await ben.goOffline();
  await ben.groupActions.write({ groupId, text: "from a tunnel" });

  await tablet.groupActions.eraseAllForMe(groupId);
  await tablet.goOnline();
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["news"]);
  await ben.goOnline();
  for (const phone of [ben, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["news", "from a tunnel"]);
  }
  await eventually(() => wordsOn(ada, groupId)).toEqual(["old", "news", "from a tunnel"]);
  // Until the server's answer is here, his phone takes the text for one that nobody has.
  await eventually(async () => (await historyOn(ben, groupId)).at(-1)).toMatchObject({
    content: "from a tunnel",
    isMsgSent: true,
  });

  await ben.goOffline();
  await ben.groupActions.write({ groupId, text: "from another" });
  await tablet.groupActions.eraseOwnForMe(groupId);
  await ben.goOnline();
  await eventually(() => wordsOn(ada, groupId)).toContain("from another");
  for (const phone of [ben, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["news", "from another"]);
  }
});

test("what is erased on a tablet whose clock is slow goes everywhere", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ada.openSecondDevice();
  await eventually(() => groupOn(tablet, groupId)).toBeTruthy();
  tablet.globalState.timeOffsetInMiliSeconds -= 5000;
  await sayIn(groupId, ada, "mine");
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["mine"]);
  await tablet.groupActions.eraseOwnForEveryone(groupId);
  for (const phone of members) await eventually(() => wordsOn(phone, groupId)).toEqual([]);

  await sayIn(groupId, ben, "his");
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["his"]);
  await tablet.groupActions.eraseOwnForMe(groupId);
  await tablet.groupActions.eraseAllForEveryone(groupId);
  for (const phone of members) await eventually(() => wordsOn(phone, groupId)).toEqual([]);
});

test("who joins is listed also where the chat was erased before that was heard", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const cleo = await openMember(server, "Cleo");
  await befriend(ada, cleo);
  await ada.groupActions.invite(groupId, [cleo.userNumber]);
  await eventually(() => eventsOn(cleo, groupId)).toHaveLength(1);
  await cleo.goOffline();
  await cleo.groupActions.accept(groupId);

  await sayIn(groupId, ben, "Is she coming?");
  await ben.groupActions.eraseAllForMe(groupId);
  await cleo.goOnline();
  const membersOn = async (phone: Member) => (await rowOn(phone, groupId)).chatContainIDs;
  for (const phone of [ada, ben]) {
    await eventually(() => membersOn(phone)).toContain(cleo.userNumber);
  }
  expect(await eventsOn(ben, groupId)).toEqual([]);
});

test("admins settle the group's affairs, and nobody else does", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  await expect(ben.groupActions.setProfile(groupId, { name: "Ben's" })).rejects.toThrow();
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ groupName: "Walkers" });
  await expect(ada.groupActions.leave(groupId)).rejects.toThrow();

  await ada.groupActions.inviteAdmin(groupId, ben.userNumber);
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ invitedAdmins: [ben.userNumber] });
  await ben.groupActions.answerAdminInvitation(groupId, true);
  const both = [ada.userNumber, ben.userNumber].sort();
  for (const phone of members) {
    await eventually(async () => (await groupOn(phone, groupId))?.admin.toSorted()).toEqual(both);
  }
  for (const admin of [ada, ben]) {
    const inviteLink = await admin.groupActions.resetLink(groupId);
    for (const phone of [ada, ben]) {
      await eventually(() => groupOn(phone, groupId)).toMatchObject({ inviteLink });
    }
  }

  await cleo.goOffline();
  await ben.groupActions.setProfile(groupId, { name: "Runners", description: "Early" });
  await ben.groupActions.setWhoCanPost(groupId, WHOCANPOSTINGROUP.ADMIN_ONLY);
  await cleo.goOnline();
  for (const phone of members) {
    await eventually(() => groupOn(phone, groupId)).toMatchObject({
      groupName: "Runners",
      groupDescription: "Early",
      whoCanPost: WHOCANPOSTINGROUP.ADMIN_ONLY,
    });
  }
  expect(await (await cleo.groupActions.write({ groupId, text: "me too" })).sent).toBe(false);

  await ada.groupActions.leave(groupId);
  for (const phone of members) {
    const without = { admin: [ben.userNumber], leftUsers: [ada.userNumber] };
    await eventually(() => groupOn(phone, groupId)).toMatchObject(without);
  }
  // She was away, and comes back behind the lock.
  await cleo.goOffline();
  cleo.setPinLockShown(true);
  await ben.groupActions.deleteForEveryone(groupId);
  await cleo.goOnline();
  for (const phone of [ben, cleo]) await eventually(() => groupOn(phone, groupId)).toBeNull();
  await eventually(() => cleo.newsShown()).toEqual(["Ben ended the group Runners"]);
  await ada.groupActions.deleteForMe(groupId);
  expect(await groupOn(ada, groupId)).toBeNull();
});

test("a group's picture is never given in the name of the phone's other account", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const group = await groupOn(ada, groupId);
  await ada.dbService.addConversation({ ...group, chatId: groupId }, false, ben.userNumber);
  vi.spyOn(ada.apiService, "uploadGroupProfilePicture").mockImplementationOnce(async () => {
    ada.globalState.currentUser = ben.userNumber;
    return { status: "ok", data: "https://example.org/picture.jpg" };
  });
  const picture = { path: "/documents/picture.jpg", mime: "image/jpeg" };
  await expect(ada.groupActions.setPicture(groupId, picture)).rejects.toThrow("Another account");
  expect(await groupOn(ada, groupId)).toMatchObject({ imageUrl: "" });
});

test("an app that is killed as it leaves a group keeps none of its keys", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [, ben] = members;
  await ben.goOffline();
  vi.spyOn(ben.dbService, "removeGroupKeys").mockReturnValue(new Promise(() => {}));
  void ben.groupActions.leave(groupId);
  // An acknowledgement that the cut has lost may wait beside it.
  await eventually(() => ben.dbService.getPendingSocketEvents(ben.userNumber)).toContainEqual(
    expect.objectContaining({ eventName: EGroupEvents.GROUP_CONFIG }),
  );
  const restarted = await ben.restart();
  expect(await groupOn(restarted, groupId)).toMatchObject({
    sharedKey: expect.stringMatching(/./),
  });
  await restarted.goOnline();
  await eventually(() => groupOn(restarted, groupId)).toMatchObject({ sharedKey: "" });
});

test("a group that an admin has ended isn't left on the phone that was killed as it asked for that", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  vi.spyOn(ada.corvelService, "deleteSingleChat").mockReturnValue(new Promise(() => {}));
  void ada.groupActions.deleteForEveryone(groupId);
  await eventually(() => groupOn(ben, groupId)).toBeNull();

  const restarted = await ada.restart();
  await eventually(() => groupOn(restarted, groupId)).toBeNull();
});

test("a phone that was away as its account left a group keeps no key, though the chat was emptied since", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ben.openSecondDevice();
  const withKey = { sharedKey: expect.stringMatching(/./) };
  await eventually(() => groupOn(tablet, groupId)).toMatchObject(withKey);
  await ben.goOffline();
  await ben.groupActions.leave(groupId);
  await delay(5);
  await ada.groupActions.eraseAllForEveryone(groupId);
  await caughtUp(server, tablet);
  await tablet.goOffline();
  await ben.goOnline();
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(1);
  await tablet.goOnline();
  await eventually(() => groupOn(tablet, groupId)).toMatchObject({
    chatContainIDs: [ada.userNumber],
    sharedKey: "",
  });
});

test("whoever had been asked to be an admin and inherits the group is told, and has nothing to answer", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const tablet = await cleo.openSecondDevice();
  await ada.groupActions.inviteAdmin(groupId, cleo.userNumber);
  for (const phone of [cleo, tablet]) {
    await eventually(() => phone.dbService.getAdminInviteMessage(groupId)).not.toBeNull();
  }
  await tablet.goOffline();
  cleo.setPinLockShown(true);
  await ada.apiService.deactivate();
  await eventually(() => groupOn(cleo, groupId)).toMatchObject({ admin: [cleo.userNumber] });
  // She closes the app without having unlocked it.
  const restarted = await cleo.restart();
  expect(restarted.newsShown()).toEqual([]);
  restarted.greetHeir();
  await tablet.goOnline();
  for (const phone of [restarted, tablet]) {
    const own = { admin: [cleo.userNumber], invitedAdmins: [] };
    await eventually(() => groupOn(phone, groupId)).toMatchObject(own);
    await eventually(() => phone.dbService.getAdminInviteMessage(groupId)).toBeNull();
    await eventually(() => phone.newsShown()).toEqual(["You’re now an admin of Walkers"]);
  }
  // The question was hers alone.
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ admin: [cleo.userNumber] });
  expect(await ben.dbService.getAdminInviteMessage(groupId)).toBeNull();

  // She went on without closing the notice.
  const nextDay = await restarted.restart();
  nextDay.greetHeir();
  expect(nextDay.newsShown()).toEqual(["You’re now an admin of Walkers"]);
});

test("an offer that one phone has answered isn't made on another that was away", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ben.openSecondDevice();
  await tablet.goOffline();
  await ada.groupActions.inviteAdmin(groupId, ben.userNumber);
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ invitedAdmins: [ben.userNumber] });
  await ben.groupActions.answerAdminInvitation(groupId, false);
  const { content } = await sayIn(groupId, ada, "as you like");
  await tablet.goOnline();
  await eventually(() => wordsOn(tablet, groupId)).toEqual([content]);
  expect(await tablet.dbService.getAdminInviteMessage(groupId)).toBeNull();
});

test("an invitation isn't shown on a phone that was away while it was accepted, and he left again", async () => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const dan = await openMember(server, "Dan");
  await befriend(ada, dan);
  const tablet = await dan.openSecondDevice();
  await tablet.goOffline();
  await ada.groupActions.invite(groupId, [dan.userNumber]);
  await joinWhenInvited(dan, groupId);
  await dan.groupActions.leave(groupId);
  await tablet.goOnline();
  const { account, udid } = { account: dan.userNumber, udid: tablet.device.info.uniqueId };
  await eventually(() => server.store.groupPosts.page({ account, udid }, 0, 1e9).posts).toEqual([]);
  expect(await groupOn(tablet, groupId)).toMatchObject({ leftUsers: [dan.userNumber] });
  expect(await tablet.dbService.getGroupInviteMessage(groupId)).toBeNull();
});

test("what two admins settle at the same moment is one thing on every phone", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  server.store.groups.setMember(groupId, ben.userNumber, { isAdmin: true });
  for (const round of ["1", "2", "3"]) {
    const names = { [ada.userNumber]: `Ada's ${round}`, [ben.userNumber]: `Ben's ${round}` };
    const rename = (phone: Member) =>
      phone.groupActions.setProfile(groupId, { name: names[phone.userNumber] ?? "" });
    await Promise.all([rename(ada), rename(ben)]);
    await sayIn(groupId, cleo, round);
    const { groupName } = server.store.groups.find(groupId)?.details ?? {};
    for (const phone of [ada, ben]) {
      // It came after both changes.
      await eventually(() => wordsOn(phone, groupId)).toContain(round);
      expect((await rowOn(phone, groupId)).groupName).toBe(groupName);
    }
  }
});

test("what was set offline stands once the server has it", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ada.goOffline();
  await ada.groupActions.setProfile(groupId, { name: "Underground" });
  expect(await groupOn(ada, groupId)).toMatchObject({ groupName: "Underground" });
  const restarted = await ada.restart();
  await restarted.goOnline();
  for (const phone of [restarted, ben]) {
    await eventually(() => groupOn(phone, groupId)).toMatchObject({ groupName: "Underground" });
  }
});

test("what an admin chose offline doesn't undo what another has chosen since", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  server.store.groups.setMember(groupId, ben.userNumber, { isAdmin: true });
  await ada.goOffline();
  const { EVERYONE, ADMIN_ONLY } = WHOCANPOSTINGROUP;
  await ada.groupActions.setProfile(groupId, { name: "Underground" });
  await ada.groupActions.setWhoCanPost(groupId, EVERYONE);
  await delay(5);
  const since = { groupName: "Hikers", whoCanPost: ADMIN_ONLY };
  await ben.groupActions.setProfile(groupId, { name: since.groupName });
  await ben.groupActions.setWhoCanPost(groupId, since.whoCanPost);
  await ada.goOnline();
  await eventually(() => ada.dbService.getPendingSocketEvents()).toEqual([]);
  await sayIn(groupId, ada, "Hikers it is");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["Hikers it is"]);
  for (const phone of members) await eventually(() => groupOn(phone, groupId)).toMatchObject(since);
});

test("a removed member hears that, and nothing more", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  await ada.groupActions.removeMember(groupId, cleo.userNumber);
  const line = [Type.REMOVE_USER, ada.userNumber, cleo.userNumber];
  for (const phone of members) {
    await eventually(() => eventsOn(phone, groupId)).toContainEqual(line);
  }
  await sayIn(groupId, ben, "is she gone?");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["is she gone?"]);
  expect(await (await cleo.groupActions.write({ groupId, text: "let me in" })).sent).toBe(false);
  const picture = {
    chatId: groupId,
    type: EMsgTypes.image,
    paths: [new Blob(["a hill"])],
  } as const;
  expect(await (await cleo.sendMedia(picture)).sent).toBe(false);
  const history = await historyOn(cleo, groupId);
  const refused = history.filter(({ isMessageDelivered }) => !isMessageDelivered);
  expect(refused.map(({ type }) => type)).toEqual([EMsgTypes.text, EMsgTypes.image]);
  expect(cleo.secrets.groupKeys.of(groupId, cleo.userNumber).isStored()).toBe(false);

  server.store.accounts.update(cleo.userNumber, { allowGroupsInvitation: "DISABLED" });
  expect(await ada.groupActions.invite(groupId, [cleo.userNumber])).toEqual([]);
});

test("erasing takes one's own, and everybody's by an admin's word alone", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const tablet = await ben.openSecondDevice();
  const said = [];
  for (const phone of members) {
    for (const word of ["one", "two"])
      said.push(await sayIn(groupId, phone, phone.userName + word));
  }
  const [ada1, , ben1, ben2, cleo1] = said;
  if (!ada1 || !ben1 || !ben2 || !cleo1) throw new Error("Somebody was silent");
  const all = said.map(({ content }) => content);
  for (const phone of [...members, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(all);
  }

  await ben.groupActions.eraseForMe(groupId, [ada1]);
  for (const phone of [ben, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).not.toContain(ada1.content);
  }
  await expect(ben.groupActions.eraseForEveryone(groupId, [ben1, cleo1])).rejects.toThrow();
  await ben.groupActions.eraseForEveryone(groupId, [ben1]);
  await ada.groupActions.eraseForEveryone(groupId, [cleo1]);
  const left = all.map((text) => ([ben1.content, cleo1.content].includes(text) ? "" : text));
  for (const phone of [ada, cleo]) await eventually(() => wordsOn(phone, groupId)).toEqual(left);

  // A screenshot isn't hushed up by taking back one's messages.
  await cleo.goOffline();
  await ben.groupActions.tellOfScreenshot(groupId);
  await ben.groupActions.eraseOwnForEveryone(groupId);
  await cleo.goOnline();
  for (const phone of [ada, ben, cleo]) {
    await eventually(() => wordsOn(phone, groupId)).not.toContain(ben2.content);
  }
  const notice = { type: EMsgTypes.screenShot, user: ben.userNumber };
  for (const phone of [ada, cleo]) {
    expect(await historyOn(phone, groupId)).toContainEqual(expect.objectContaining(notice));
  }
  await cleo.goOffline();
  await ada.groupActions.eraseAllForEveryone(groupId);
  await sayIn(groupId, ada, "a fresh start");
  await cleo.goOnline();
  for (const phone of [...members, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["a fresh start"]);
  }

  // An admin who does it again and again covers nobody's screen with notices.
  ben.globalState.currentChat = groupId;
  for (let again = 0; again < 3; again++) await ada.groupActions.eraseAllForEveryone(groupId);
  await sayIn(groupId, ada, "done");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["done"]);
  ben.alertService.show("later");
  const alerts = () => ben.alertRequests.get().map(({ message }) => message);
  await eventually(alerts).toEqual(["Ada erased all messages", "later"]);

  // She left the phone with the chat open, and comes back behind the lock.
  await cleo.goOffline();
  cleo.globalState.currentChat = groupId;
  cleo.setPinLockShown(true);
  await ada.groupActions.eraseAllForEveryone(groupId);
  await sayIn(groupId, ada, "once more");
  await cleo.goOnline();
  await eventually(() => wordsOn(cleo, groupId)).toEqual(["once more"]);
  expect(cleo.alertRequests.get()).toEqual([]);
  cleo.setPinLockShown(false);
  await eventually(() => cleo.alertRequests.get()).toMatchObject([
    { message: "Ada erased all messages" },
  ]);
});

test("who erases his own on a phone that is away means also what it hasn't heard yet", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ben.openSecondDevice();
  await tablet.goOffline();
  await sayIn(groupId, ben, "a slip");
  await tablet.groupActions.eraseOwnForMe(groupId);
  await sayIn(groupId, ben, "much better");
  await tablet.goOnline();
  for (const phone of [ben, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["much better"]);
  }
  expect(await wordsOn(ada, groupId)).toEqual(["a slip", "much better"]);
});

test("what no key opens is asked for again, and its author sends it to who asks", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const entry = ben.secrets.groupKeys.of(groupId, ben.userNumber);
  const right = entry.get();
  await entry.save({ ...right, sharedKey: "ab".repeat(32) });
  const { created } = await sayIn(groupId, ben, "who can read this?");
  await ben.goOffline();
  const key = { conversationId: groupId, created, user: ben.userNumber };
  for (const phone of [ada, cleo]) {
    await eventually(() => phone.dbService.getMessagebyCreated(key)).toMatchObject({
      isDecryptionFailed: true,
    });
  }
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
  await entry.save({ ...right, sharedKey: "ab".repeat(32) });
  const media = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] };
  await ada.goOffline();
  const { message, sent } = await ben.sendMedia(media);
  expect(await sent).toBe(true);
  await ben.goOffline();
  await ada.goOnline();
  const onAda = () => ada.dbService.getMessagebyCreated(message);
  await eventually(onAda).toMatchObject({ isDecryptionFailed: true });
  await entry.save(right);

  const uploading = vi.spyOn(ben.apiService, "uploadMediaFile");
  uploading.mockImplementationOnce(async () => {
    await ben.goOffline();
    throw new ExpectedError("The line is dead");
  });
  await ben.goOnline();
  await eventually(() => uploading.mock.settledResults[0]?.type).toBe("rejected");
  expect(await ben.dbService.getMessagebyCreated(message)).toMatchObject({
    isMsgSent: true,
    isMediaUploaded: true,
  });
  await ben.goOnline();
  await eventually(onAda).toMatchObject({ isDecryptionFailed: false });
  await ada.downloadMedia(message);
});

test("texts that no key opens have nobody ask for the key at each of them, or report it", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const asking = vi.spyOn(ada.socketService, "askServer");
  const reporting = vi.spyOn(ada.apiService, "addClientLog");
  for (let sent = 0; sent < 5; sent++) {
    const created = String(ben.getUniqueMessageTime());
    const message = { type: EMsgTypes.text, created, time: created, content: "no ciphertext" };
    const event = { type: Type.CREATE_MESSAGE, groupId, message };
    await ben.socketService.askServer(EGroupEvents.GROUP_CONFIG, event);
  }
  await sayIn(groupId, ben, "here I am");
  await eventually(() => wordsOn(ada, groupId)).toContain("here I am");
  const questions = asking.mock.calls.filter(
    ([event]) => event === EGroupEvents.GROUP_KEY_CHANGE_BY_ID,
  );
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
  await eventually(keyed).toHaveLength(2);
  async function loseKeys(): Promise<void> {
    await ben.goOffline();
    for (const id of [groupId, other]) {
      await ben.secrets.groupKeys.of(id, ben.userNumber).remove();
      await ben.dbService.removeGroupKeys(id, ben.userNumber);
    }
  }

  const { askServer } = ben.socketService;
  const answering = vi.fn<() => unknown>();
  vi.spyOn(ben.socketService, "askServer").mockImplementation(async (event, ...rest) => {
    const answer = event === EGroupEvents.GROUP_KEY_CHANGE_BY_ID && answering();
    return answer || askServer(event, ...rest);
  });
  await loseKeys();
  answering.mockReturnValueOnce({ data: { statusCode: "too_many_requests" } });
  await ben.goOnline();
  await eventually(keyed).toHaveLength(1);

  // Without a line there is nobody to ask for the others' either.
  await loseKeys();
  answering.mockReset().mockImplementation(() => ben.line.cut());
  ben.goOnline().catch(() => {});
  await eventually(() => answering.mock.calls.length).toBe(1);
  await delay(200);
  expect(answering).toHaveBeenCalledTimes(1);
});

test("a text full of numbers that nobody has locks none of its readers out", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const mentioned = Array.from({ length: 40 }, (_, place) => String(100_000_000 + place));
  const text = mentioned.map((number) => `@{${number}}`).join("");
  await ada.groupActions.write({ groupId, text, mentioned });
  await eventually(() => wordsOn(ben, groupId)).toEqual([text]);
  for (const message of await historyOn(ben, groupId)) {
    await ben.filterMentionDataFromTextContent(message);
  }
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
    const key = { ...message, user: ada.userNumber };
    await eventually(() => phone.dbService.getMessagebyCreated(key)).not.toBeNull();
    const row = await phone.downloadMedia(key);
    const { path, text } = JSON.parse(row.content);
    expect(text).toBe("the view");
    const file = await phone.device.files.read(`${phone.device.files.folders.documents}/${path}`);
    expect(await file.text()).toBe("a hill");
  }
});

test("a message that disappears goes from everybody's phone, and not before it has left", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ada.openSecondDevice();
  const phones = [ada, ben, tablet];
  for (const phone of phones) onTestFinished(phone.watchExpiry());

  await ada.goOffline();
  const { message } = await ada.groupActions.write({ groupId, text: "4071", disappearsAfter: 1 });
  expect((await ada.dbService.getExpiredMessages(Date.now() + 60_000)).length).toBe(0);
  await ada.goOnline();
  await eventually(() => wordsOn(ben, groupId)).toEqual(["4071"]);
  for (const phone of [ada, tablet]) await eventually(() => wordsOn(phone, groupId)).toEqual([]);

  await ben.dbService.setBubbleMessageStartTime(message, String(Date.now()));
  await eventually(() => wordsOn(ben, groupId)).toEqual([]);

  await tablet.goOffline();
  const missed = await ada.groupActions.write({ groupId, text: "4072", disappearsAfter: 600 });
  await eventually(() => wordsOn(ben, groupId)).toEqual(["4072"]);
  const returnedAt = Date.now();
  await tablet.goOnline();
  const clockOnTablet = async () =>
    Number((await tablet.dbService.getMessagebyCreated(missed.message))?.bubbleMessageAddedTime);
  await eventually(clockOnTablet).toBeGreaterThan(0);
  expect(await clockOnTablet()).toBeLessThanOrEqual(returnedAt);
});

test("a member's message that has run out where it was read stays on no other of one's devices", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ada.openSecondDevice();
  for (const { device } of [ada, tablet]) {
    await ada.dbService.addOrUpdateUserDevice({ deviceUdid: device.info.uniqueId });
  }
  await tablet.goOffline();
  await sayIn(groupId, ben, "stays");
  const { message } = await ben.groupActions.write({ groupId, text: "4071", disappearsAfter: 1 });
  await eventually(() => wordsOn(ada, groupId)).toEqual(["stays", "4071"]);

  await ada.dbService.setBubbleMessageStartTime(message, String(Date.now()));
  onTestFinished(ada.watchExpiry());
  await eventually(() => wordsOn(ada, groupId)).toEqual(["stays"]);
  await tablet.goOnline();
  await sayIn(groupId, ben, "since");
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["stays", "since"]);
  expect(await wordsOn(ben, groupId)).toEqual(["stays", "4071", "since"]);
});

test("a group's timer holds for what is written before the first connection", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ada.groupActions.setTimer(groupId, 300);
  await eventually(() => groupOn(ada, groupId)).toMatchObject({ bubbleMessageTimer: 300 });
  await ada.goOffline();

  const restarted = await ada.restart();
  const groupDetail = restarted.dbService.getCachedConversationById(groupId);
  if (!groupDetail) throw new Error("The group is gone");
  const { createGroupSession } = await import("@/groups/screens/chat/kind");
  await createGroupSession({ groupDetail, messages: [] }).send("from a tunnel");
  await restarted.goOnline();

  await eventually(() => historyOn(ben, groupId)).toContainEqual(
    expect.objectContaining({ content: "from a tunnel", duration: 300 }),
  );
});

test("one's own other phone follows, and opening something once spends it for nobody else", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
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
    return row && row.metaData.viewOnceViewed === true;
  };
  for (const phone of [ben, cleo, tablet]) await eventually(() => isSpentOn(phone)).toBe(false);
  await ben.dbService.updateViewOnceOpened(message, ben.userNumber);
  ben.messagesService.emitViewOnceOpened(groupId, ada.userNumber, message.created);
  for (const phone of [ada, tablet]) await eventually(() => isSpentOn(phone)).toBe(true);
  expect(await isSpentOn(cleo)).toBe(false);
  const emptied = messageFrom(await tablet.dbService.getMessagebyCreated(message));
  expect(mediaStateOf(emptied), "there is nothing left to fetch").toBe("ready");

  await ben.groupActions.deleteForMe(groupId);
  await eventually(() => groupOn(tablet, groupId)).toBeNull();
  expect(await wordsOn(ada, groupId)).toHaveLength(2);
});

test("anybody joins a public group by its link, and reads what is written from then on", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const group = server.store.groups.find(groupId);
  if (!group) throw new Error("The server has lost the group");
  server.store.groups.setDetails(group, { isPublicGroup: true });
  for (const phone of members) await phone.groupActions.refresh(groupId);

  const dan = await openMember(server, "Dan");
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.accept(groupId);
  for (const phone of [ada, ben, dan]) {
    await eventually(async () => (await groupOn(phone, groupId))?.chatContainIDs).toHaveLength(3);
  }
  const view = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  const { message, sent } = await dan.sendMedia(view);
  expect(await sent).toBe(true);
  const written = await sayIn(groupId, ben, "hello, all");
  await ben.groupActions.edit(written, "hello, everybody");
  for (const phone of [ada, dan]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["hello, everybody"]);
  }
  await ada.downloadMedia(message);
});
