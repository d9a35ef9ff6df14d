/*
 * Lets several phones share one test server and checks that they end up agreeing on a group's
 * name, picture, link, admins and members. Most tests bring about an awkward order of events, with
 * a phone offline, an answer held back or lost, or two admins acting at once, and then compare the
 * phones with each other or with the server's store. Changes travel from one phone's groupActions
 * through the server to the others, so checks on other phones mostly poll. Where something must
 * not happen, a later message or a finished exchange first shows that the phone or the server has
 * caught up.
 */
import { setTimeout as delay } from "node:timers/promises";
import { holdAnswer } from "@testing/phones/answers";
import { allTold, eventually } from "@testing/phones/chatting";
import {
  groupOn,
  joinedGroup,
  type Member,
  openMember,
  rowOn,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { befriend, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { EGroupEvents, WHOCANPOSTINGROUP } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

test("a group whose creation wasn't answered doesn't become a second one", async () => {
  const server = await openServer();
  const [ada, ben] = [await openMember(server, "Ada"), await openMember(server, "Ben")];
  await befriend(ada, ben);
  const create = () => ada.groupActions.create({ name: "Walkers", members: [ben.userNumber] });
  const { askServer } = ada.socketService;
  // The real question is asked first, so the server has made the group by the time Ada's phone is
  // told of a failure. Only this one call is affected.
  vi.spyOn(ada.socketService, "askServer").mockImplementationOnce(async (...question) => {
    await askServer(...question);
    throw new ExpectedError("The answer was lost");
  });
  await expect(create()).rejects.toThrow();
  // The second attempt gets the group that the first one made, and still reports whom it invited.
  const { groupId, invited } = await create();
  expect(invited).toEqual([ben.userNumber]);
  expect(server.store.groups.idsOf(ada.userNumber)).toEqual([groupId]);
  // Once a creation has been answered it is over, so the same name and members now make a new
  // group.
  expect((await create()).groupId).not.toBe(groupId);
});

test("a group's new name outlasts an answer from before it", async () => {
  const { members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const answer = holdAnswer(ada, EGroupEvents.GET_GROUP_DETAIL_BY_ID);
  const asking = ada.groupActions.getLink(groupId);
  // The server must have answered before the name changes, so that the held answer still carries
  // the old name.
  await answer.isGiven;
  await ada.groupActions.setProfile(groupId, { name: "Runners" });
  answer.letThrough();
  // Waits until the late answer has been dealt with. Checked earlier, the name would be right even
  // if the answer were about to overwrite it.
  await asking;
  expect(await groupOn(ada, groupId)).toMatchObject({ groupName: "Runners" });
});

// One group's life from start to end. Each step needs the standing that the steps before it have
// brought about, so they can't be reordered.
test("admins settle the group's affairs, and nobody else does", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  await expect(ben.groupActions.setProfile(groupId, { name: "Ben's" })).rejects.toThrow();
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ groupName: "Walkers" });
  // Ada is the only admin while others remain, so she can't leave. Further down she can, because
  // Ben has become an admin too.
  await expect(ada.groupActions.leave(groupId)).rejects.toThrow();

  await ada.groupActions.inviteAdmin(groupId, ben.userNumber);
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ invitedAdmins: [ben.userNumber] });
  await ben.groupActions.answerAdminInvitation(groupId, true);
  // The order of admins isn't fixed, so both sides are sorted before they are compared.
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

  // Cleo misses both changes and has to learn of them when she connects again.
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
  // Cleo is no admin, so her message isn't sent. That shows as false from the promise, not as an
  // error.
  expect(await (await cleo.groupActions.write({ groupId, text: "me too" })).sent).toBe(false);

  await ada.groupActions.leave(groupId);
  // Ada's own phone is among these: it keeps the group after she has left, with her listed under
  // leftUsers.
  for (const phone of members) {
    const without = { admin: [ben.userNumber], leftUsers: [ada.userNumber] };
    await eventually(() => groupOn(phone, groupId)).toMatchObject(without);
  }
  // She was away, and comes back behind the lock.
  await cleo.goOffline();
  cleo.setPinLockShown(true);
  await ben.groupActions.deleteForEveryone(groupId);
  await cleo.goOnline();
  // Ada isn't checked here, since she had left before the group was ended. Her copy goes only when
  // she deletes it herself.
  for (const phone of [ben, cleo]) await eventually(() => groupOn(phone, groupId)).toBeNull();
  await eventually(() => cleo.newsShown()).toEqual(["Ben ended the group Runners"]);
  await ada.groupActions.deleteForMe(groupId);
  expect(await groupOn(ada, groupId)).toBeNull();
});

test("a group's picture is never given in the name of the phone's other account", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const group = await groupOn(ada, groupId);
  // The other account gets the same group on this phone, so the refusal below can't come merely
  // from the group being missing there.
  await ada.dbService.addConversation({ ...group, chatId: groupId }, false, ben.userNumber);
  // The account changes while the upload is under way, so by the time the picture's address comes
  // back somebody else is the current user.
  vi.spyOn(ada.apiService, "uploadGroupProfilePicture").mockImplementationOnce(async () => {
    ada.globalState.currentUser = ben.userNumber;
    return { status: "ok", data: "https://example.org/picture.jpg" };
  });
  const picture = { path: "/documents/picture.jpg", mime: "image/jpeg" };
  await expect(ada.groupActions.setPicture(groupId, picture)).rejects.toThrow("Another account");
  expect(await groupOn(ada, groupId)).toMatchObject({ imageUrl: "" });
});

test("whoever had been asked to be an admin and inherits the group is told, and has nothing to answer", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const tablet = await cleo.openSecondDevice();
  await ada.groupActions.inviteAdmin(groupId, cleo.userNumber);
  // Both devices must hold the question before Ada goes, or there would be nothing to withdraw
  // from them.
  for (const phone of [cleo, tablet]) {
    await eventually(() => phone.dbService.getAdminInviteMessage(groupId)).not.toBeNull();
  }
  // The two devices learn of the inheritance differently: the phone hears it while locked and is
  // then restarted, the tablet only when it connects again.
  await tablet.goOffline();
  cleo.setPinLockShown(true);
  // Ada was the only admin. With her account gone, the group passes to Cleo, who had been asked,
  // and not to Ben.
  await ada.apiService.deactivate();
  await eventually(() => groupOn(cleo, groupId)).toMatchObject({ admin: [cleo.userNumber] });
  // She closes the app without having unlocked it.
  const restarted = await cleo.restart();
  // After the restart the notice waits until greetHeir is called. It has to outlast the restart,
  // since the news itself came to the app before that.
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
  // The notice was shown once but not closed, so it comes again after the next restart.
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
  // This message is later than both the offer and the answer. Once the tablet shows it, the tablet
  // has caught up, and the missing question below is no matter of waiting longer.
  const { content } = await sayIn(groupId, ada, "as you like");
  await tablet.goOnline();
  await eventually(() => wordsOn(tablet, groupId)).toEqual([content]);
  expect(await tablet.dbService.getAdminInviteMessage(groupId)).toBeNull();
});

test("what was settled last holds, though an earlier word comes again for want of an answer", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const dan = await openMember(server, "Dan");
  for (const admin of [ada, cleo]) await befriend(admin, dan);
  const { groups } = server.store;
  // Cleo is made an admin in the server's store directly, without an offer, so that a second admin
  // can act while Ada is cut off.
  groups.setMember(groupId, cleo.userNumber, { isAdmin: true });
  const offer = (by: Member) => by.groupActions.inviteAdmin(groupId, ben.userNumber);
  const answer = (isAccepted: boolean) =>
    ben.groupActions.answerAdminInvitation(groupId, isAccepted);
  // Returns the polling expectation without a matcher, so that callers can wait for the offer
  // either to come or to go.
  const isOffered = () => eventually(() => ben.dbService.getAdminInviteMessage(groupId));
  const invite = (by: Member) => by.groupActions.invite(groupId, [dan.userNumber]);
  // Reads the server's state afresh at each call. Only what is listed here counts as a change in
  // sayTwice: the picture, and each member's standing and admin flags.
  const settled = () => ({
    picture: groups.find(groupId)?.details.picture,
    members: groups
      .membersOf(groupId)
      .map(({ account, standing, isAdmin, isInvitedAdmin }) => [
        account,
        standing,
        isAdmin,
        isInvitedAdmin,
      ]),
  });

  /** Does `next` when the server has what the phone says, and the phone hasn't heard so. */
  async function sayTwice(
    phone: Member,
    say: () => Promise<unknown>,
    next: () => Promise<unknown>,
  ): Promise<void> {
    const letIn = phone.line.hold("down");
    const before = settled();
    // Not awaited yet, because the answer is held back and may not come until the phone has
    // connected again.
    const said = say();
    // A change in the store is the sign that the server has heard the phone. So what is said must
    // alter something in settled, or this would wait in vain.
    await eventually(settled).not.toEqual(before);
    await next();
    const after = settled();
    // Closing the connection before letting the answers in makes them miss the phone, which then
    // says the same again once it is back online.
    await phone.goOffline();
    letIn();
    await phone.goOnline();
    await said;
    await allTold(phone);
    // The repeated word must change nothing. In the first use below, Ada's offer marks Ben as
    // invited and his refusal clears the mark. Her offer coming again must not set it a second
    // time.
    expect(settled()).toEqual(after);
  }

  async function refuse(): Promise<void> {
    await isOffered().not.toBeNull();
    await answer(false);
  }
  await sayTwice(ada, () => offer(ada), refuse);
  await isOffered().toBeNull();

  // A new offer does count after a refusal. Only the repetition of the old one is passed over.
  await offer(ada);
  await isOffered().not.toBeNull();
  // The same the other way round: Ben's earlier refusal comes again and must not take back the
  // offer made after it.
  await sayTwice(
    ben,
    () => answer(false),
    () => offer(ada),
  );
  await isOffered().not.toBeNull();

  async function promote(): Promise<void> {
    await offer(cleo);
    await isOffered().not.toBeNull();
    await answer(true);
  }
  // Ben accepts the offer still standing from above, so that Ada has an admin to remove. Cleo then
  // makes him one again, and Ada's repeated removal must leave him so.
  await answer(true);
  await sayTwice(ada, () => ada.groupActions.removeAdmin(groupId, ben.userNumber), promote);

  // Dan has to be invited before the invitation can be cancelled. Cleo's new invitation must
  // outlast the repeated cancelling.
  await invite(ada);
  await sayTwice(
    ada,
    () => ada.groupActions.cancelInvitation(groupId, dan.userNumber),
    () => invite(cleo),
  );

  const path = "/documents/picture.png";
  const png = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 0, 0, 0, 0);
  // Each phone sets the picture from its own files, so both need one at that path.
  for (const { device } of [ada, cleo]) await device.files.write(path, png);
  const setPicture = (by: Member) =>
    by.groupActions.setPicture(groupId, { path, mime: "image/png" });
  await setPicture(ada);
  await sayTwice(
    ada,
    () => ada.groupActions.removePicture(groupId),
    () => setPicture(cleo),
  );
});

test("what two admins settle at the same moment is one thing on every phone", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  server.store.groups.setMember(groupId, ben.userNumber, { isAdmin: true });
  for (const round of ["1", "2", "3"]) {
    // The names differ by admin and by round, such as "Ada's 2" and "Ben's 2", so a name left over
    // from an earlier round can't pass for the new one.
    const names = { [ada.userNumber]: `Ada's ${round}`, [ben.userNumber]: `Ben's ${round}` };
    const rename = (phone: Member) =>
      phone.groupActions.setProfile(groupId, { name: names[phone.userNumber] ?? "" });
    await Promise.all([rename(ada), rename(ben)]);
    await sayIn(groupId, cleo, round);
    // Either change may win. The server's name decides, and both phones must show that one.
    const { groupName } = server.store.groups.find(groupId)?.details ?? {};
    for (const phone of [ada, ben]) {
      // Cleo's message came after both changes.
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
  // The change has to survive a restart before it was ever sent, and then still reach Ben.
  const restarted = await ada.restart();
  await restarted.goOnline();
  for (const phone of [restarted, ben]) {
    await eventually(() => groupOn(phone, groupId)).toMatchObject({ groupName: "Underground" });
  }
});

test("one admin's description and another's name both hold, also from an earlier release", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  server.store.groups.setMember(groupId, ben.userNumber, { isAdmin: true });
  await ada.goOffline();
  await ben.groupActions.setProfile(groupId, { name: "Hikers" });
  // Makes Ada's change clearly the later one. If her phone sent its old name "Walkers" along with
  // the description, that name would win over "Hikers", and the test would show it.
  await delay(5);
  await ada.groupActions.setProfile(groupId, { description: "Early" });
  await ada.goOnline();
  const everywhere = async (groupName: string, groupDescription: string) => {
    for (const phone of members) {
      await eventually(() => groupOn(phone, groupId)).toMatchObject({
        groupName,
        groupDescription,
      });
    }
  };
  await everywhere("Hikers", "Early");

  // A phone may send both texts, whichever was changed.
  const change = { type: "CONFIG_CHANGE", subType: "GROUP_NAME", groupId };
  // The first has no date and brings the current name with a new description, which is taken. The
  // second says it was chosen a minute ago, before what now stands, so neither of its texts is.
  for (const words of [
    { groupName: "Hikers", groupDescription: "Late" },
    { groupName: "Walkers", groupDescription: "Never", chosenAt: Date.now() - 60_000 },
  ]) {
    // Asks the server directly, since groupActions wouldn't let the test choose which texts and
    // which date are sent.
    await ben.socketService.askServer(EGroupEvents.GROUP_CONFIG, { ...change, ...words });
    await ben.groupActions.refresh(groupId);
    await everywhere("Hikers", "Late");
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
  // Ben's choices must be dated after Ada's, although hers reach the server last. The date of
  // choosing decides, not that of arrival.
  await delay(5);
  const since = { groupName: "Hikers", whoCanPost: ADMIN_ONLY };
  await ben.groupActions.setProfile(groupId, { name: since.groupName });
  await ben.groupActions.setWhoCanPost(groupId, since.whoCanPost);
  await ada.goOnline();
  await allTold(ada);
  // Sent after Ada's old choices have been told, so once Ben has this message he would also have
  // heard of any harm they did.
  await sayIn(groupId, ada, "Hikers it is");
  await eventually(() => wordsOn(ben, groupId)).toEqual(["Hikers it is"]);
  for (const phone of members) await eventually(() => groupOn(phone, groupId)).toMatchObject(since);
});
