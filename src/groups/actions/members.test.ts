/*
 * Runs several simulated phones against a test server and checks how people come into a group and
 * go out of it: by link, invitation, grant, refusal, removal, leaving and deletion. The tests act
 * through one phone's groupActions and then read the records of the phones concerned. News crosses
 * the line in its own time, so a state that is still to come is polled with eventually. Where
 * something must not happen, the tests first wait for allTold, caughtUp or a similar sign, since a
 * check made too early would pass for nothing. Taking a phone offline before an action, or holding
 * its line or an answer, sets the order in which the server and the other phones hear of things.
 */
import { setTimeout as delay } from "node:timers/promises";
import { holdAnswer } from "@testing/phones/answers";
import { allTold, caughtUp, eventually } from "@testing/phones/chatting";
import {
  groupOn,
  historyOn,
  joinedGroup,
  joinWhenInvited,
  type Member,
  openMember,
  rowOn,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { befriend, openServer } from "@testing/phones/messenger";
import { expect, onTestFinished, test, vi } from "vitest";
import { TransferError } from "@/device/transfer/types";
import { EGroupEvents, EMsgTypes, EGroupTypes as Type, WHOCANPOSTINGROUP } from "@/wire/enums";
import { groupStanding } from "../standing";

/** What the chat says of its members' doings. */
async function eventsOn(phone: Member, groupId: string) {
  // Whatever isn't text stays in, so a picture would be listed too. An entry reads as what, by
  // whom, to whom: when Ada removes Cleo it is [REMOVE_USER, Ada's number, Cleo's number], and for
  // somebody who leaves by himself the last two are the same.
  return (await historyOn(phone, groupId))
    .filter(({ type }) => type !== EMsgTypes.text)
    .map(({ type, user, metaData }) => [type, user, metaData.receiver]);
}

test("who comes by the link asks, and an admin lets him in or not", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const dan = await openMember(server, "Dan");
  const link = await ada.groupActions.resetLink(groupId);
  await dan.checkGroupLinkValidOrNot(link);
  // Looking at the link already stores a record on Dan's phone, but one with the name and the
  // count of 2 alone. The lists of members and admins stay empty as long as he is outside.
  const visited = { groupName: "Walkers", memberCount: 2, chatContainIDs: [], admin: [] };
  expect(await groupOn(dan, groupId)).toMatchObject(visited);

  const asking = { pendingRequests: [dan.userNumber], rejectedRequests: [] };
  const refused = { pendingRequests: [], rejectedRequests: [dan.userNumber] };
  await dan.groupActions.askToJoin(groupId);
  await eventually(() => groupOn(ada, groupId)).toMatchObject(asking);
  // Ben is a member but no admin, so his grant has to reject. Had it gone through, Dan would be
  // in, and Ada's refusal in the next step would have no request left to answer.
  await expect(ben.groupActions.grant(groupId, [dan.userNumber])).rejects.toThrow();
  await ada.groupActions.refuse(groupId, [dan.userNumber]);
  await eventually(() => groupOn(ada, groupId)).toMatchObject(refused);
  await eventually(() => groupOn(dan, groupId)).toBeNull();
  // The link itself is still good, yet a number in rejectedRequests gets no record by it. The call
  // doesn't throw, so the empty place in Dan's database is what shows the result.
  await dan.checkGroupLinkValidOrNot(link);
  expect(await groupOn(dan, groupId)).toBeNull();

  // Forgiving takes Dan off rejectedRequests, which lets the very same link work for him again.
  // His request then starts afresh, with the lists exactly as they were at his first one.
  await ada.groupActions.forgive(groupId, dan.userNumber);
  await dan.checkGroupLinkValidOrNot(link);
  await dan.groupActions.askToJoin(groupId);
  await eventually(() => groupOn(ada, groupId)).toMatchObject(asking);
  await ada.groupActions.grant(groupId, [dan.userNumber]);
  // All three phones have to list three members before Ben writes, so that his words go out from a
  // phone that already knows of Dan.
  for (const phone of [ada, ben, dan]) {
    await eventually(async () => (await groupOn(phone, groupId))?.chatContainIDs).toHaveLength(3);
  }
  await sayIn(groupId, ben, "welcome");
  await eventually(() => wordsOn(dan, groupId)).toEqual(["welcome"]);

  // Somebody who has left comes back by the link as well.
  await dan.groupActions.leave(groupId);
  await dan.checkGroupLinkValidOrNot(link);
  await dan.groupActions.askToJoin(groupId);
  await eventually(() => groupOn(ada, groupId)).toMatchObject(asking);
  await ada.groupActions.grant(groupId, [dan.userNumber]);
  // Just the last event is compared: it has to tell of the second grant, whatever lines the first
  // stay has left before it.
  await eventually(async () => (await eventsOn(dan, groupId)).at(-1)).toEqual([
    Type.ADD_USER,
    ada.userNumber,
    dan.userNumber,
  ]);
  expect((await rowOn(dan, groupId)).chatContainIDs).toContain(dan.userNumber);
});

/**
 * A record is judged with regard to one number, which needn't be that of the phone's owner:
 * standingOf(ada, groupId, ben) tells how Ada's phone sees Ben.
 */
const standingOf = async (phone: Member, groupId: string, { userNumber }: Member) =>
  groupStanding(await rowOn(phone, groupId), userNumber);

/**
 * How the owner of the phone stands by his own record. Some tests below have a local function of
 * the same name that reads with groupOn instead, and so can answer null for a group that has gone.
 */
const standingOn = (phone: Member, groupId: string) => standingOf(phone, groupId, phone);

/** Has somebody leave who was told "welcome", on two devices, and gives the group's link. */
async function leftGroup() {
  // The text has to be on both of Ben's devices before he leaves, because it is what later proves
  // that the chat was kept. A device that never had it couldn't be told from one that lost it.
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ben.openSecondDevice();
  await sayIn(groupId, ada, "welcome");
  const his = [ben, tablet];
  for (const phone of his) await eventually(() => wordsOn(phone, groupId)).toEqual(["welcome"]);
  await ben.groupActions.leave(groupId);
  const link = await ada.groupActions.resetLink(groupId);
  // Both conditions count: the device must see Ben as outside, and his old text must still be
  // there. The standing is awaited first, so the words are read after the change that could have
  // erased them.
  async function expectOutsideWithChat(): Promise<void> {
    for (const phone of his) {
      await eventually(() => standingOn(phone, groupId)).toBe("left");
      expect(await wordsOn(phone, groupId)).toEqual(["welcome"]);
    }
  }
  // Here the wish comes from Ben, by the link. Waiting for "asking" on both devices makes sure
  // that the step after it, a withdrawal or a refusal, meets the request everywhere.
  async function askToComeBack(): Promise<void> {
    await ben.checkGroupLinkValidOrNot(link);
    await ben.groupActions.askToJoin(groupId);
    for (const phone of his) await eventually(() => standingOn(phone, groupId)).toBe("asking");
  }
  // The other way back, begun by Ada. Ben is "invited" on both devices but not a member yet, so
  // declining or cancelling afterwards ends an invitation and not a membership.
  async function askBack(): Promise<void> {
    await ada.groupActions.invite(groupId, [ben.userNumber]);
    for (const phone of his) await eventually(() => standingOn(phone, groupId)).toBe("invited");
  }
  return { ada, ben, groupId, askToComeBack, askBack, expectOutsideWithChat };
}
type Left = Awaited<ReturnType<typeof leftGroup>>;

// The first entry of a row fills the %s of the title, the second is what happens between Ben's
// leaving and his request. The row "left" does nothing there and is the plain case the others are
// compared with.
test.each<[string, (left: Left) => Promise<unknown>]>([
  ["left", async () => {}],
  [
    "was asked back and declined",
    async ({ ben, groupId, askBack }) => {
      await askBack();
      await ben.groupActions.decline(groupId);
    },
  ],
  [
    "declined, and was taken off the list for it",
    async ({ ada, ben, groupId, askBack }) => {
      // Declining puts Ben among those who have said no. Removing him then, though he is no
      // member, clears that entry, as the test of declined invitations below shows with
      // rejectedUsers going from one number to none.
      await askBack();
      await ben.groupActions.decline(groupId);
      await ada.groupActions.removeMember(groupId, ben.userNumber);
    },
  ],
  [
    "was asked back by mistake",
    async ({ ada, ben, groupId, askBack }) => {
      await askBack();
      await ada.groupActions.cancelInvitation(groupId, ben.userNumber);
    },
  ],
])(
  "a former member who %s keeps the chat, though his request comes to nothing",
  async (_, then) => {
    const left = await leftGroup();
    const { ada, ben, groupId, askToComeBack, expectOutsideWithChat } = left;
    await then(left);
    // The request comes to nothing twice, once by Ben's own withdrawal and once by Ada's refusal.
    // A stranger would lose the group in either case, but Ben was a member once, so he has to fall
    // back to "left" with his text in place.
    await askToComeBack();
    await ben.groupActions.withdrawRequest(groupId);
    await expectOutsideWithChat();
    await askToComeBack();
    await ada.groupActions.refuse(groupId, [ben.userNumber]);
    await expectOutsideWithChat();
  },
);

// With "as const" the two strings stay literal types, so that left[way] is known to be one of the
// two functions that leftGroup returns.
test.each(["askBack", "askToComeBack"] as const)(
  "a former member keeps the chat though the group ends before he is in it again: %s",
  async (way) => {
    const left = await leftGroup();
    const { ada, ben, groupId, expectOutsideWithChat } = left;
    await left[way]();
    // Ada may go though she is the only admin: Ben is merely invited or asking, so chatContainIDs
    // holds her number alone, mustNameAdminFirst finds no others and returns false. With her the
    // last member goes.
    await ada.groupActions.leave(groupId);
    await expectOutsideWithChat();
    // The chat has outlived the live news by now. Going away and coming back makes the phone catch
    // up with a group that has no members left, which must not take the chat away either.
    await ben.goOffline();
    await ben.goOnline();
    await allTold(ben);
    await expectOutsideWithChat();
  },
);

test("an admin who grants a request too late isn't left with a line that somebody came", async () => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const dan = await openMember(server, "Dan");
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  const asking = { pendingRequests: [dan.userNumber] };
  await eventually(() => groupOn(ada, groupId)).toMatchObject(asking);
  // Ada is cut off before Dan withdraws, so her phone still shows the request and lets her grant
  // it. That puts one line and one member there which the server will not accept.
  await ada.goOffline();
  await dan.groupActions.withdrawRequest(groupId);
  await ada.groupActions.grant(groupId, [dan.userNumber]);
  expect(await eventsOn(ada, groupId)).toHaveLength(1);
  await ada.goOnline();
  // Once the server has turned the grant down, both traces have to go: the event list falls from
  // one entry to none, and chatContainIDs is back to Ada alone.
  await eventually(() => eventsOn(ada, groupId)).toEqual([]);
  expect((await rowOn(ada, groupId)).chatContainIDs).toEqual([ada.userNumber]);
});

test.each(["hears of it at once", "was away"])(
  "a stranger who is refused and %s has the group no more",
  async (when) => {
    const { server, members, groupId } = await joinedGroup("Ada");
    const [ada] = members;
    const dan = await openMember(server, "Dan");
    await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
    await dan.groupActions.askToJoin(groupId);
    // In this case the refusal happens while Dan's phone is off, so the group can go there by
    // catching up alone. In the other case the live news has to remove it first.
    if (when === "was away") await dan.goOffline();
    await ada.groupActions.refuse(groupId, [dan.userNumber]);
    if (when !== "was away") {
      // The group is gone before he goes offline, so the reconnection that follows checks
      // something else here: that catching up doesn't bring the group back.
      await eventually(() => groupOn(dan, groupId)).toBeNull();
      await dan.goOffline();
    }
    await dan.goOnline();
    await dan.transport.conversationsMerged();
    await eventually(() => groupOn(dan, groupId)).toBeNull();
  },
);

test("whoever has left doesn't ask for a picture that has gone since", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const path = `${ada.device.files.folders.documents}/hill.gif`;
  await ada.device.files.write(path, new TextEncoder().encode("GIF89a and so on"));
  await ada.groupActions.setPicture(groupId, { path, mime: "image/gif" });
  // A local address shows that Ben's phone has fetched the picture while he was a member. Leaving
  // earlier would let a fetch that was still under way blur the result.
  await eventually(async () => (await rowOn(ben, groupId)).thumbLocalUrl).not.toBe("");
  await ben.groupActions.leave(groupId);
  await ben.groupActions.refresh(groupId);
  await ada.groupActions.removePicture(groupId);
  // Emptying the local address makes the row look as if the picture had still to be fetched.
  // Without this the phone would have no reason to ask for it, and the test would pass whatever
  // the code does.
  await ben.dbService.updateConversationsbyId(groupId, { thumbLocalUrl: "" });
  const { imageUrl } = await rowOn(ben, groupId);
  await ben.goOffline();
  // The picture has to be gone from the server before the phone returns. These requests by the
  // test itself come before the spy is set, so they aren't among the calls counted at the end.
  await eventually(async () => (await fetch(imageUrl)).status).toBe(404);
  const fetching = vi.spyOn(globalThis, "fetch");
  // The spy sits on the global fetch, which other tests share, so it is taken off even when an
  // expectation fails halfway.
  onTestFinished(() => fetching.mockRestore());
  await ben.goOnline();
  await ben.transport.conversationsMerged();
  // The absence of a request means something only after the phone has merged its conversations and
  // settled its news. Before that, the fetch might simply not have begun.
  await allTold(ben);
  expect(fetching.mock.calls.map(([address]) => address)).not.toContain(imageUrl);
});

test("a stranger loses the group that an earlier release has kept when he was refused", async () => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const dan = await openMember(server, "Dan");
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  await dan.goOffline();
  await ada.groupActions.refuse(groupId, [dan.userNumber]);
  const refused = { pendingRequests: [], rejectedRequests: [dan.userNumber] };
  // Written straight into the database while Dan is offline, the row already has him as refused.
  // The group therefore has to go although the row no longer shows a request that the refusal
  // could end.
  await dan.dbService.updateConversationsbyId(groupId, refused);
  await dan.goOnline();
  await eventually(() => groupOn(dan, groupId)).toBeNull();
});

test.each([
  ["that no longer leads anywhere", "expired", "This link is no longer valid."],
  [
    "at which the server is too busy to look",
    "server_busy",
    "The server is busy. Try again in a moment.",
  ],
])("whoever follows a link %s is told so", async (_, statusCode, text) => {
  const dan = await openMember(await openServer(), "Dan");
  const refusal = { status: "error", data: { statusCode } };
  // Set once the phone is open, so that opening it isn't disturbed. From then on whatever Dan's
  // socket service asks gets this refusal, and so neither a real group nor a real link is needed.
  vi.spyOn(dan.socketService, "askServer").mockResolvedValue(refusal);
  await dan.checkGroupLinkValidOrNot("https://yarvo.example/group/1");
  // An array given to toMatchObject must match in length as well, so there has to be exactly one
  // alert, with the text that belongs to the status code.
  await eventually(() => dan.alertRequests.get()).toMatchObject([{ message: text }]);
});

test.each<[string, "refuse" | "cancelInvitation"]>([
  ["turn down", "refuse"],
  ["uninvite", "cancelInvitation"],
])("an admin who would %s somebody too late is told, and sees him in the group", async (_, way) => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  // Both calls are wrapped in functions, so building the table does nothing yet, and given[way]()
  // runs just the one under test. Ben is a member already, which makes either of them come too
  // late.
  const given = {
    refuse: () => ada.groupActions.refuse(groupId, [ben.userNumber]),
    cancelInvitation: () => ada.groupActions.cancelInvitation(groupId, ben.userNumber),
  };
  await expect(given[way]()).rejects.toMatchObject({ data: { statusCode: "already_in_group" } });
  // The error alone isn't enough. Whatever Ada's phone noted for her attempt must not stay, so Ben
  // has to be a member in her own record too.
  await eventually(() => standingOf(ada, groupId, ben)).toBe("member");
});

test("an admin who turns down all keeps the others out, though one of them is in already", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const dan = await openMember(server, "Dan");
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  const all = [ben.userNumber, dan.userNumber];
  const refusal = { data: { statusCode: "already_in_group" } };
  // One call carries both numbers, and Ben's makes it reject. The rejection must not undo the part
  // about Dan: he counts as refused with Ada, and the group leaves his phone.
  await expect(ada.groupActions.refuse(groupId, all)).rejects.toMatchObject(refusal);
  await eventually(() => standingOf(ada, groupId, dan)).toBe("refused");
  await eventually(() => groupOn(dan, groupId)).toBeNull();
});

test("of all who are let in at once, whoever has withdrawn his request isn't said to have come", async () => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const link = await ada.groupActions.resetLink(groupId);
  // The three ask one after the other, not side by side, because pendingRequests is compared in
  // order further down: Ben, Cleo, Dan.
  const asking: Member[] = [];
  for (const name of ["Ben", "Cleo", "Dan"]) {
    const phone = await openMember(server, name);
    await phone.checkGroupLinkValidOrNot(link);
    await phone.groupActions.askToJoin(groupId);
    asking.push(phone);
  }
  const numbers = asking.map(({ userNumber }) => userNumber);
  await eventually(async () => (await rowOn(ada, groupId)).pendingRequests).toEqual(numbers);
  await ada.goOffline();
  // An index may give undefined for the type checker, hence the defaults for the two numbers that
  // are needed as strings below. That three numbers are there was settled by the comparison just
  // before.
  const [ben = "", cleo, dan = ""] = numbers;
  await asking[1]?.groupActions.withdrawRequest(groupId);
  await ada.groupActions.grant(groupId, numbers);
  // Without a line, Ada's phone takes the grant at its word and lists four: herself and the three.
  // The server hasn't judged it yet, and Cleo has withdrawn without Ada knowing.
  expect((await rowOn(ada, groupId)).chatContainIDs).toEqual([ada.userNumber, ...numbers]);
  await ada.goOnline();
  await eventually(async () => (await rowOn(ada, groupId)).chatContainIDs).not.toContain(cleo);
  await allTold(ada);
  const [ADD_USER, admin] = [Type.ADD_USER, ada.userNumber];
  // One grant of three numbers ends as two lines. Cleo's part falls away by itself, while the
  // lines for Ben and Dan stay and keep their order.
  expect(await eventsOn(ada, groupId)).toEqual([
    [ADD_USER, admin, ben],
    [ADD_USER, admin, dan],
  ]);
});

test("a removal that nobody has heard of yet counts as unsent where its author leaves the account", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben] = members;
  // The pair answers two questions: whether something unsent stands in the way of a restart, and
  // whether it does so for a switch of accounts. They are read one after the other on the same
  // phone.
  const held = async () => [await ada.isSending("restart"), await ada.isSending("switch")];
  await ada.goOffline();
  await ada.groupActions.removeMember(groupId, ben.userNumber);
  // Offline, the removal waits in the database. A restart finds it there again, so it gives false,
  // whereas whoever leaves the account would leave it unsent, so that gives true. Once the server
  // has it, both are false.
  expect(await held()).toEqual([false, true]);
  await ada.goOnline();
  await eventually(held).toEqual([false, false]);
});

test("a member who was away reads last that somebody is in again, and who has let him in", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  // Ben misses the whole sequence: the removal, the request and the grant. He gets it all at once
  // on his return, and the order in his history has to come out right nevertheless.
  await ben.goOffline();
  await ada.groupActions.removeMember(groupId, cleo.userNumber);
  await cleo.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await cleo.groupActions.askToJoin(groupId);
  await eventually(async () => (await rowOn(ada, groupId)).pendingRequests).toHaveLength(1);
  await ada.groupActions.grant(groupId, [cleo.userNumber]);
  await ben.goOnline();
  await caughtUp(server, ben);
  const last = async () => (await historyOn(ben, groupId)).at(-1);
  // The sender is Ada although Cleo asked herself, since the line names who let her in. If it
  // sorted before the removal, the last thing Ben read would be that Cleo is out.
  await eventually(last).toMatchObject({
    type: Type.ADD_USER,
    metaData: { sender: ada.userNumber, receiver: cleo.userNumber },
  });
});

test("a request can be seen and withdrawn on all of one's devices, and is no invitation there", async () => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const dan = await openMember(server, "Dan");
  // Two ways of hearing are covered: the laptop is connected and learns of the request live, while
  // the other device is cut off before it and learns by catching up.
  const [laptop, away] = [await dan.openSecondDevice(), await dan.openSecondDevice()];
  await away.goOffline();
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  await away.goOnline();
  for (const device of [laptop, away]) {
    // Gives null while the device has no record yet, so that polling goes on until the request
    // arrives. Reading the standing of a missing record isn't tried.
    const standing = async () => {
      const group = await groupOn(device, groupId);
      return group && groupStanding(group, dan.userNumber);
    };
    await eventually(standing).toBe("asking");
    expect(await eventsOn(device, groupId)).toEqual([]);
    // The chat list has it among what is new, and not where the group was founded.
    expect(Number((await rowOn(device, groupId)).updated)).toBeGreaterThan(Number(groupId));
  }
  // The withdrawal comes from a device that didn't make the request and has only heard of it. Dan
  // was never in the group, so the record goes from all three devices and isn't kept as "left".
  await away.groupActions.withdrawRequest(groupId);
  for (const device of [dan, laptop, away]) {
    await eventually(() => groupOn(device, groupId)).toBeNull();
  }
});

test("an invitation can be declined and withdrawn, and given again", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const cleo = await openMember(server, "Cleo");
  await befriend(ada, cleo);
  const standing = (phone: Member) => async () => {
    const group = await groupOn(phone, groupId);
    const { users = [], rejectedUsers, removedRequests = [] } = group ?? {};
    // A list may come as an array, as a single value or not at all. Wrapping and flattening makes
    // one array of each: ["5"] stays ["5"], "5" becomes ["5"], and undefined becomes [undefined],
    // in which no number is found.
    const isIn = (list: unknown) => [list].flat().includes(cleo.userNumber);
    // Being in users isn't enough, because a number may stand in removedRequests at the same time.
    // Such an invitation counts as withdrawn, so both lists have to be asked.
    return { isListed: isIn(users) && !isIn(removedRequests), rejectedUsers };
  };

  // The result names those who were really invited. It is empty for somebody who doesn't allow
  // invitations, as the end of the test about the removed member shows.
  expect(await ada.groupActions.invite(groupId, [cleo.userNumber])).toEqual([cleo.userNumber]);
  await eventually(() => eventsOn(cleo, groupId)).toEqual([
    [Type.REQUEST_TO_JOIN_GROUP, ada.userNumber, cleo.userNumber],
  ]);
  await cleo.groupActions.decline(groupId);
  const declined = { isListed: false, rejectedUsers: [cleo.userNumber] };
  for (const phone of [ada, ben]) await eventually(standing(phone)).toMatchObject(declined);
  // Cleo isn't a member, so this doesn't put her out but clears her refusal. The refresh that
  // follows fetches the server's view, which is why the state can be read directly, without
  // polling.
  await ada.groupActions.removeMember(groupId, cleo.userNumber);
  await ada.groupActions.refresh(groupId);
  expect(await standing(ada)()).toMatchObject({ isListed: false, rejectedUsers: [] });

  await ada.groupActions.invite(groupId, [cleo.userNumber]);
  for (const phone of [ada, ben])
    await eventually(standing(phone)).toMatchObject({ isListed: true });
  await ada.groupActions.cancelInvitation(groupId, cleo.userNumber);
  for (const phone of [ada, ben]) {
    await eventually(standing(phone)).toMatchObject({ isListed: false });
  }
  // The invitation was cancelled, so accepting it has to reject. Accepting may already have
  // changed Cleo's own record by then, and that has to be taken back: she is neither listed nor
  // has an ADD_USER line.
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

test("who becomes an admin learns who asks to join, and what another answers", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const dan = await openMember(server, "Dan");
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  await ada.groupActions.inviteAdmin(groupId, ben.userNumber);
  // Ben is asked to be an admin but isn't one yet, so his record shows no request although Dan's
  // is waiting. The number appears with his acceptance, and it is Dan's request from before that
  // time.
  const asked = { invitedAdmins: [ben.userNumber], pendingRequests: [] };
  await eventually(() => groupOn(ben, groupId)).toMatchObject(asked);
  await ben.groupActions.answerAdminInvitation(groupId, true);
  const pendingRequests = [dan.userNumber];
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ pendingRequests });
  // Ada answers and Ben's record follows: Dan moves to rejectedRequests there, and leaves it again
  // when she forgives him. Otherwise two admins could decide on the same request from different
  // lists.
  await ada.groupActions.refuse(groupId, pendingRequests);
  await eventually(() => groupOn(ben, groupId)).toMatchObject({
    rejectedRequests: pendingRequests,
  });
  await ada.groupActions.forgive(groupId, dan.userNumber);
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ rejectedRequests: [] });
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
  // Waits for both devices, so the rounds below start from the same state. The one that then goes
  // offline knows of the invitation and misses just its end.
  async function inviteDan(): Promise<void> {
    await ada.groupActions.invite(groupId, [dan.userNumber]);
    for (const phone of [dan, tablet]) await eventually(standingOn(phone)).toBe("invited");
  }

  await inviteDan();
  // Four endings follow, with one of Dan's devices away each time: the invitation is cancelled,
  // declined on the other phone, his request is refused, and he deletes the group. The first three
  // leave him as "left", the last leaves no record.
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

  // Dan was refused a moment ago, yet an invitation works without forgiving him first. He then has
  // to be a member on the tablet before it goes away, so that the deletion meets a full membership
  // there.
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
  // The link is read and not reset, so the one from before stays in force. Dan has deleted the
  // group and asks anew, all while the tablet still shows his old membership and the text.
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.getLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  await tablet.goOnline();
  // The tablet hears of the deletion together with the newer request. The old text has to go, but
  // the record must stay as "asking": a deletion that took the new request along would be as wrong
  // as one that was skipped.
  await eventually(() => wordsOn(tablet, groupId)).toEqual([]);
  expect(await standingOn(tablet)()).toBe("asking");
});

test.each(["a member", "somebody who has left", "somebody who came by the link"])(
  "a group that %s deletes stays away, whatever was asked about it before",
  async (who) => {
    const { server, members, groupId } = await joinedGroup("Ada", "Ben");
    const [ada, ben] = members;
    // Three kinds of people outside or inside: Ben as a member, Ben after leaving, and Dan, who
    // has just looked at the link. For the member, deleteForMe first waits for what he still has
    // to send; for the other two it goes straight to the server.
    let leaver: Member = ben;
    if (who.endsWith("link")) {
      leaver = await openMember(server, "Dan");
      await leaver.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
    }
    if (who.endsWith("left")) await ben.groupActions.leave(groupId);
    // The server's answer about the group is caught on its way to the phone. It was given before
    // the deletion, so it still describes a group that this phone is about to drop.
    const answer = holdAnswer(leaver, EGroupEvents.GET_GROUP_DETAIL_BY_ID);
    const reading = leaver.groupActions.refresh(groupId);
    await answer.isGiven;
    await leaver.groupActions.deleteForMe(groupId);
    // The old answer arrives after the record is gone. It must not be stored as if it were news,
    // or the deleted group would appear again.
    answer.letThrough();
    await reading;
    expect(await groupOn(leaver, groupId)).toBeNull();
  },
);

test.each([
  {
    what: "withdraws the request that has just been granted",
    isAsking: true,
    // The two functions are what Dan does and what Ada does at the same time. She wins, because
    // his request reaches the server after hers: a late withdrawal doesn't end the membership, and
    // a late leave doesn't touch the new invitation.
    his: (dan: Member, groupId: string) => dan.groupActions.withdrawRequest(groupId),
    hers: (ada: Member, groupId: string, dan: string) => ada.groupActions.grant(groupId, [dan]),
    standing: "member",
  },
  {
    what: "leaves when he has just been put out and invited again",
    isAsking: false,
    his: (dan: Member, groupId: string) => dan.groupActions.leave(groupId),
    async hers(ada: Member, groupId: string, dan: string) {
      await ada.groupActions.removeMember(groupId, dan);
      await ada.groupActions.invite(groupId, [dan]);
    },
    standing: "invited",
  },
])("whoever $what is $standing on his phone too", async ({ isAsking, his, hers, standing }) => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const dan = await openMember(server, "Dan");
  const { userNumber } = dan;
  await befriend(ada, dan);
  if (isAsking) {
    await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
    await dan.groupActions.askToJoin(groupId);
  } else {
    await ada.groupActions.invite(groupId, [userNumber]);
    await joinWhenInvited(dan, groupId);
  }
  const standingOn = (phone: Member) => async () => {
    const group = await groupOn(phone, groupId);
    return group && groupStanding(group, userNumber);
  };
  // Ada has to know of the request or the membership before the lines are held, or her own action
  // could fail for a reason that has nothing to do with the race.
  await eventually(standingOn(ada)).toBe(isAsking ? "asking" : "member");

  // Both directions of Dan's line are stopped. He acts without having heard of Ada's step, and
  // what he sends waits in the line until hers is done.
  const letOut = dan.line.hold("up");
  const letIn = dan.line.hold("down");
  const done = his(dan, groupId);
  await delay(100);
  await hers(ada, groupId, userNumber);
  letOut();
  // His request is let out while the answers are still held back. When they are let in as well, he
  // gets the news of her step and the outcome of his own close together, which is where a wrong
  // order would show.
  await eventually(() => dan.line.isCarrying("up")).toBe(false);
  await delay(200);
  letIn();
  await done;
  for (const phone of [ada, dan]) await allTold(phone);
  for (const phone of [ada, dan]) await caughtUp(server, phone);
  // The standing is read once at the end, without polling, so a late change that turns it over
  // must have time to happen first. Polling would stop at the first moment that looked right.
  await delay(500);
  for (const phone of [ada, dan]) expect(await standingOn(phone)()).toBe(standing);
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
  // Being caught up before going away means that these phones lack just what follows: Ben's
  // removal, the end of Cleo's invitation, and the refusal that Dan gives on his other phone.
  for (const phone of away) {
    await caughtUp(server, phone);
    await phone.goOffline();
  }

  await ada.groupActions.removeMember(groupId, ben.userNumber);
  await ada.groupActions.cancelInvitation(groupId, cleo.userNumber);
  await dan.groupActions.decline(groupId);
  // Ending the group comes last, so when the phones return there is no group to ask about. They
  // still have to learn that they were out before, and keep the record as "left" and without its
  // key.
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
  // The group changes between invitation and acceptance: Ben goes and the name becomes "Runners".
  // What came with the invitation is out of date by then, so neither the old name nor Ben may be
  // left after accepting, on either device.
  await ben.groupActions.leave(groupId);
  await ada.groupActions.setProfile(groupId, { name: "Runners" });

  await dan.groupActions.accept(groupId);
  const now = { groupName: "Runners", chatContainIDs: [ada.userNumber, dan.userNumber] };
  for (const phone of [dan, tablet])
    await eventually(() => groupOn(phone, groupId)).toMatchObject(now);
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

  // Cleo accepted while offline, before this message and the erasure. Her acceptance thus reaches
  // Ben's phone as something older than what he has erased.
  await sayIn(groupId, ben, "Is she coming?");
  await ben.groupActions.eraseAllForMe(groupId);
  await cleo.goOnline();
  const membersOn = async (phone: Member) => (await rowOn(phone, groupId)).chatContainIDs;
  for (const phone of [ada, ben]) {
    await eventually(() => membersOn(phone)).toContain(cleo.userNumber);
  }
  // Membership and history part ways here: Cleo is listed on Ben's phone, but her line belongs to
  // the erased time and must not show up in the empty chat.
  expect(await eventsOn(ben, groupId)).toEqual([]);
});

test("an app that is killed as it leaves a group keeps none of its keys", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [, ben] = members;
  await ben.goOffline();
  // A promise that never settles stops the departure at the removal of the keys, as if the app had
  // died there. The call to leave can't finish either, so it isn't awaited.
  vi.spyOn(ben.dbService, "removeGroupKeys").mockReturnValue(new Promise(() => {}));
  void ben.groupActions.leave(groupId);
  // An acknowledgement that the cut has lost may wait beside it.
  await eventually(() => ben.dbService.getPendingSocketEvents(ben.userNumber)).toContainEqual(
    expect.objectContaining({ eventName: EGroupEvents.GROUP_CONFIG }),
  );
  // The restarted phone still has the key, since the request to leave hasn't gone out yet and what
  // waits may need it. Coming online sends the stored request, and after that the key has to go
  // without leave being called again.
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
  // Keeps the deletion from finishing on Ada's phone while the server has already agreed. That
  // Ben's record vanishes is the sign that the group has ended, and so the moment to restart.
  vi.spyOn(ada.corvelService, "deleteSingleChat").mockReturnValue(new Promise(() => {}));
  // The deletion rejects once Ada's phone is switched off.
  ada.groupActions.deleteForEveryone(groupId).catch(() => {});
  await eventually(() => groupOn(ben, groupId)).toBeNull();

  const restarted = await ada.restart();
  await eventually(() => groupOn(restarted, groupId)).toBeNull();
});

test("a phone that was away as its account left a group keeps no key, though the chat was emptied since", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ben.openSecondDevice();
  const withKey = { sharedKey: expect.stringMatching(/./) };
  // The tablet must hold the key at first. Otherwise its absence at the end would prove nothing.
  await eventually(() => groupOn(tablet, groupId)).toMatchObject(withKey);
  await ben.goOffline();
  await ben.groupActions.leave(groupId);
  // A few milliseconds put the erasure after the leave in time. Once the tablet has taken the
  // erasure, the leave that it hears of later is older than the point up to which the chat was
  // emptied.
  await delay(5);
  await ada.groupActions.eraseAllForEveryone(groupId);
  await caughtUp(server, tablet);
  await tablet.goOffline();
  await ben.goOnline();
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(1);
  await tablet.goOnline();
  // The line about leaving is too old to be shown, but its effects still count: Ben is off the
  // list and the key is gone. Skipping the old line altogether would leave the key on the tablet.
  await eventually(() => groupOn(tablet, groupId)).toMatchObject({
    chatContainIDs: [ada.userNumber],
    sharedKey: "",
  });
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
  // The tablet shares Dan's number, so it is told apart by its device id. As long as the server
  // still lists posts for it, an invitation could be yet to come, and its absence below would mean
  // nothing.
  await eventually(() => server.store.groupPosts.placesOf({ account, udid }, 0, 1e9)).toEqual([]);
  expect(await groupOn(tablet, groupId)).toMatchObject({ leftUsers: [dan.userNumber] });
  expect(await tablet.dbService.getGroupInviteMessage(groupId)).toBeNull();
});

test("a removed member hears that, and nothing more", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  await ada.groupActions.removeMember(groupId, cleo.userNumber);
  const line = [Type.REMOVE_USER, ada.userNumber, cleo.userNumber];
  // Cleo is among the phones that are checked: she hears of her own removal, and that is the last
  // thing the group tells her.
  for (const phone of members) {
    await eventually(() => eventsOn(phone, groupId)).toContainEqual(line);
  }
  await sayIn(groupId, ben, "is she gone?");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["is she gone?"]);
  // Writing doesn't throw for somebody who is out. The message is kept on her phone and its sent
  // promise gives false, for the text as for the picture.
  expect(await (await cleo.groupActions.write({ groupId, text: "let me in" })).sent).toBe(false);
  const picture = {
    chatId: groupId,
    type: EMsgTypes.image,
    paths: [new Blob(["a hill"])],
  } as const;
  expect(await (await cleo.sendMedia(picture)).sent).toBe(false);
  const history = await historyOn(cleo, groupId);
  // Her two attempts are the only undelivered entries, and they come in the order in which she
  // made them. Both stay visible in her history as failed.
  const refused = history.filter(({ isMessageDelivered }) => !isMessageDelivered);
  expect(refused.map(({ type }) => type)).toEqual([EMsgTypes.text, EMsgTypes.image]);
  expect(cleo.secrets.groupKeys.of(groupId, cleo.userNumber).isStored()).toBe(false);

  server.store.accounts.update(cleo.userNumber, { allowGroupsInvitation: "DISABLED" });
  expect(await ada.groupActions.invite(groupId, [cleo.userNumber])).toEqual([]);
});

test("anybody joins a public group by its link, and reads what is written from then on", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const group = server.store.groups.find(groupId);
  if (!group) throw new Error("The server has lost the group");
  // The group is made public directly in the server's store, which tells no phone of it. The
  // refresh after it makes both members read the new setting.
  server.store.groups.setDetails(group, { isPublicGroup: true });
  for (const phone of members) await phone.groupActions.refresh(groupId);

  const dan = await openMember(server, "Dan");
  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  // Dan can accept without invitation, request or grant, since the group is public. The three
  // phones then have to agree on three members before anything is sent.
  await dan.groupActions.accept(groupId);
  for (const phone of [ada, ben, dan]) {
    await eventually(async () => (await groupOn(phone, groupId))?.chatContainIDs).toHaveLength(3);
  }
  const view = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  const { message, sent } = await dan.sendMedia(view);
  expect(await sent).toBe(true);
  const written = await sayIn(groupId, ben, "hello, all");
  // The edit has to reach Dan, who has just joined, as well as Ada. Comparing the whole list of
  // texts also shows that the new wording replaces the old one and doesn't stand beside it.
  await ben.groupActions.edit(written, "hello, everybody");
  for (const phone of [ada, dan]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["hello, everybody"]);
  }
  await ada.downloadMedia(message);
});

/** Has them do it while they hear of nothing, and tells the server once the others have settled it otherwise. */
async function late(phone: Member, act: () => Promise<unknown>, meanwhile: () => Promise<unknown>) {
  // The order is the point: the act is stored while the phone is cut off, the others settle things
  // differently, and then the stored request goes out late. Waiting with allTold lets the server's
  // answer to it take effect before anything is checked.
  await phone.goOffline();
  await act();
  await meanwhile();
  await phone.goOnline();
  await allTold(phone);
}

test("an old removal, and an old wish to leave, end no newer membership", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Eve");
  const [ada, ben, eve] = members;
  const tablet = await ben.openSecondDevice();
  await ada.groupActions.inviteAdmin(groupId, eve.userNumber);
  await eventually(async () => (await groupOn(eve, groupId))?.invitedAdmins).toHaveLength(1);
  await eve.groupActions.answerAdminInvitation(groupId, true);
  await eventually(() => groupOn(tablet, groupId)).toBeTruthy();
  // Gives Ben a new membership: Eve removes him, his phone learns of it, and he joins again by a
  // new invitation. Eve has to be an admin for this, since Ada is offline in the first round.
  const comeBack = async () => {
    await eve.groupActions.removeMember(groupId, ben.userNumber);
    await eventually(async () => (await groupOn(ben, groupId))?.leftUsers).toHaveLength(1);
    await eve.groupActions.invite(groupId, [ben.userNumber]);
    await joinWhenInvited(ben, groupId);
  };

  await late(ada, () => ada.groupActions.removeMember(groupId, ben.userNumber), comeBack);
  await late(tablet, () => tablet.groupActions.leave(groupId), comeBack);
  await sayIn(groupId, ben, "still here");
  for (const phone of [ada, eve, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["still here"]);
    expect((await rowOn(phone, groupId)).chatContainIDs).toContain(ben.userNumber);
  }
  // Eve's own removals are real and may stay in the history. What must be gone are the lines of
  // the two late requests: Ada's, and Ben's own from his tablet, where he is both author and the
  // one who goes.
  const removedBy = (who: Member) => [Type.REMOVE_USER, who.userNumber, ben.userNumber];
  expect(await eventsOn(ada, groupId)).not.toContainEqual(removedBy(ada));
  expect(await eventsOn(tablet, groupId)).not.toContainEqual(removedBy(ben));
});

test("what is done without a line and taken back there stays so", async () => {
  const { server, members, groupId } = await joinedGroup("Ada");
  const [ada] = members;
  const [cleo, dan] = [await openMember(server, "Cleo"), await openMember(server, "Dan")];
  await befriend(ada, cleo);
  await ada.groupActions.invite(groupId, [cleo.userNumber]);
  await eventually(() => groupOn(cleo, groupId)).toBeTruthy();
  await cleo.goOffline();
  // Two pairs of opposite steps wait to be sent: Cleo accepts and leaves, and Ada grants and
  // removes. Sent in the wrong order, either pair would end with somebody in the group.
  await cleo.groupActions.accept(groupId);
  await cleo.groupActions.leave(groupId);

  await dan.checkGroupLinkValidOrNot(await ada.groupActions.resetLink(groupId));
  await dan.groupActions.askToJoin(groupId);
  await eventually(async () => (await groupOn(ada, groupId))?.pendingRequests).toHaveLength(1);
  await ada.goOffline();
  await ada.groupActions.grant(groupId, [dan.userNumber]);
  await ada.groupActions.removeMember(groupId, dan.userNumber);
  for (const phone of [ada, cleo]) {
    await phone.goOnline();
    await allTold(phone);
  }
  const places = server.store.groups.membersOf(groupId);
  // Read from the server's store and not from a phone, since the server's view is what all will be
  // told in the end: Ada is in, the other two are out.
  expect(places.map(({ standing }) => standing)).toEqual(["joined", "left", "left"]);
});

test("a group that couldn't be deleted isn't deleted later", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ben.openSecondDevice();
  await eventually(() => groupOn(tablet, groupId)).toBeTruthy();
  // What Ben's phone sends from here on is lost on the way, so the request to delete gets no
  // answer.
  ben.line.swallow("up");
  const deleted = ben.groupActions.deleteForMe(groupId);
  // The expectation is attached before the line is cut, so the rejection already has a handler
  // when it comes and doesn't count as unhandled.
  const failed = expect(deleted).rejects.toThrow();
  await delay(100);
  await ben.goOffline();
  await failed;
  await sayIn(groupId, ada, "since then");
  await ben.goOnline();
  await allTold(ben);
  // Unlike leave, deleteForMe leaves nothing behind to be sent later. After the reconnection Ben
  // is still a member on both devices, and they hold what Ada wrote in the meantime, which a late
  // deletion would have taken away.
  for (const phone of [ben, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["since then"]);
    expect((await rowOn(phone, groupId)).chatContainIDs).toContain(ben.userNumber);
  }
});

test.each([
  { fate: "has gone up", isTaken: true, meanwhile: async () => {} },
  {
    fate: "is refused",
    isTaken: false,
    meanwhile: ({ groupActions }: Member, groupId: string) =>
      groupActions.setWhoCanPost(groupId, WHOCANPOSTINGROUP.ADMIN_ONLY),
  },
  {
    fate: "can't go up",
    isTaken: false,
    meanwhile: async () => {},
    failure: new TransferError("missing"),
  },
])("whoever leaves a group behind a picture is gone once that $fate", async (picture) => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const upload = ben.apiService.uploadMediaFile;
  let goOn = () => {};
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  vi.spyOn(ben.apiService, "uploadMediaFile").mockImplementationOnce(async (...file) => {
    await held;
    if (picture.failure) throw picture.failure;
    return upload(...file);
  });
  const hill = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  const { sent } = await ben.sendMedia(hill);

  // Longer than he waits for the server's answer.
  onTestFinished(() => void vi.useRealTimers());
  // Only the two timer functions are replaced, so promises and the rest go on as usual, and the
  // wait can be skipped by moving the clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  let hasLeft = false;
  const leaving = ben.groupActions.leave(groupId).then(() => {
    hasLeft = true;
  });
  // Every poll moves the clock on by 15 seconds, and the call returns something truthy, so the
  // whole expression gives hasLeft. The departure thus returns at its deadline while the picture
  // is still held back.
  await eventually(() => vi.advanceTimersByTime(15_000) && hasLeft).toBe(true);
  await leaving;
  vi.useRealTimers();
  // Done after Ben has left on his own phone but before the picture moves. In the second case
  // posting is now for admins only, so the server turns his picture down.
  await picture.meanwhile(ada, groupId);
  goOn();
  expect(await sent).toBe(picture.isTaken);
  // Ada's list goes from two to one in all three cases, because the request to leave follows the
  // picture whatever becomes of it. The key lasts until then and is gone afterwards.
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(1);
  const isHere = (await historyOn(ada, groupId)).some(({ type }) => type === EMsgTypes.image);
  expect(isHere).toBe(picture.isTaken);
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ sharedKey: "" });
});

test.each([true, false])("a failed picture keeps nobody in a group, online: %s", async (online) => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  // The upload fails at every try, so the picture can never go. If leaving waited for it as for
  // one under way, Ben would stay in the group for good.
  vi.spyOn(ben.apiService, "uploadMediaFile").mockRejectedValue(new TransferError("missing"));
  const hill = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  expect(await (await ben.sendMedia(hill)).sent).toBe(false);
  // Offline, the request to leave is just stored, and the failed picture may be tried again once
  // there is a line. Neither may hold the other up when the phone comes back.
  if (!online) await ben.goOffline();
  await ben.groupActions.leave(groupId);
  if (!online) await ben.goOnline();
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(1);
});

test("somebody for whose words the server has no space leaves all the same", async () => {
  const { server, members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  // The store claims that a huge amount has been written already, so the server finds no space for
  // the text. The request to leave must get through all the same.
  vi.spyOn(server.store.groupPosts, "bytesFrom").mockReturnValue(Number.MAX_SAFE_INTEGER);
  const { message, sent } = await ben.groupActions.write({ groupId, text: "Bye" });
  expect(await sent).toBe(false);
  await ben.groupActions.leave(groupId);
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(1);
  // The words aren't lost by leaving: they stay in Ben's database, with both flags false, as
  // something that wasn't sent.
  const kept = await ben.dbService.getMessagebyCreated(message);
  expect(kept).toMatchObject({ content: "Bye", isMsgSent: false, isMessageDelivered: false });
});

test("all that somebody wrote without a line reaches the group that he left then", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ben.goOffline();
  const hill = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  await ben.sendMedia(hill);
  await ben.groupActions.write({ groupId, text: "Bye" });
  // Three things wait now: the picture, the text and the departure. The last has to go out last,
  // since the members take nothing from somebody who has left.
  await ben.groupActions.leave(groupId);
  await ben.goOnline();
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(1);
  const types = (await historyOn(ada, groupId)).map(({ type }) => type);
  // The history also holds the line about Ben's leaving, so it is checked for containing both
  // types and not for being equal to them.
  expect(types).toEqual(expect.arrayContaining([EMsgTypes.image, EMsgTypes.text]));
  await eventually(async () => (await groupOn(ben, groupId))?.chatContainIDs).toEqual([
    ada.userNumber,
  ]);
});

test("a picture still reaches a group that its author left while his phone was catching up", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  await ben.goOffline();
  await sayIn(groupId, ada, "hello");
  let catchUp = () => {};
  const held = new Promise<void>((resolve) => {
    catchUp = resolve;
  });
  const { getKeysByGroupId } = ben.dbService;
  const opening = vi.spyOn(ben.dbService, "getKeysByGroupId");
  // Stops the catching up where it reads the group's keys. The original was taken out before the
  // spy was set, so the real reading follows once catchUp is called.
  opening.mockImplementation((...group) => held.then(() => getKeysByGroupId(...group)));
  await ben.goOnline();
  await eventually(() => opening.mock.calls.length).toBeGreaterThan(0);

  const upload = ben.apiService.uploadMediaFile;
  let goUp = () => {};
  const sending = new Promise<void>((resolve) => {
    goUp = resolve;
  });
  vi.spyOn(ben.apiService, "uploadMediaFile").mockImplementationOnce(async (...file) => {
    await sending;
    return upload(...file);
  });
  const hill = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  const { sent } = await ben.sendMedia(hill);
  // Not awaited, because the picture is held and the request to leave goes behind it. Ben's own
  // record says "left" at once nevertheless, which is the state that the catching up then meets.
  const leaving = ben.groupActions.leave(groupId);
  await eventually(() => standingOn(ben, groupId)).toBe("left");
  // This spy changes nothing and just shows how far the catching up has come. The upload is let go
  // only after that call, so the key has to have outlived the tidying of a group that Ben has
  // already left on his phone.
  const tidied = vi.spyOn(ben.dbService, "getDecryptionFailureMessages");
  catchUp();
  await eventually(() => tidied.mock.calls.length).toBeGreaterThan(0);
  goUp();
  expect(await sent).toBe(true);
  await leaving;
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(1);
  expect((await historyOn(ada, groupId)).map(({ type }) => type)).toContain(EMsgTypes.image);
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ sharedKey: "" });
});

test("a picture that is going up still reaches a group that its author deletes", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const hill = { chatId: groupId, type: EMsgTypes.image, paths: [new Blob(["a hill"])] } as const;
  const { sent } = await ben.sendMedia(hill);
  // The picture may still be on its way here, as its promise hasn't been awaited. Since Ben is a
  // member, deleteForMe waits for what he has to send, up to a deadline, before it asks the server
  // to take him out. In the other order the picture would come from somebody who has left.
  await ben.groupActions.deleteForMe(groupId);
  expect(await sent).toBe(true);
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(1);
  expect((await historyOn(ada, groupId)).map(({ type }) => type)).toContain(EMsgTypes.image);
});
