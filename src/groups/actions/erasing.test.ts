/*
 * Plays out erasures between simulated phones that share a group, and checks which words are left
 * on each. A test gathers its own members with `joinedGroup`, some with a second device on the
 * same account, then takes phones offline and back to fix the order in which messages and erasures
 * meet. News travels between phones in its own time, so their screens are polled with
 * `eventually`. What goes depends on whose messages were meant, whose phones they go from, and in
 * some cases on what the erasing phone had already had.
 */
import { setTimeout as delay } from "node:timers/promises";
import { allTold, eventually } from "@testing/phones/chatting";
import {
  groupOn,
  historyOn,
  joinedGroup,
  joinWhenInvited,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";

test("what a member wrote in a tunnel comes though the group has been erased for oneself since", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  await ben.goOffline();
  await ben.groupActions.write({ groupId, text: "from a tunnel" });
  // The pause moves the clock on, so Ben's text is stamped earlier than Cleo's although it reaches
  // Ada after it.
  await delay(5);
  await sayIn(groupId, cleo, "later");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["later"]);
  // By time alone this covers Ben's text too: say he wrote at 100, Cleo at 105, and the erasure is
  // stamped 110. Only the marks of what Ada's phone has had let his text through when it comes at
  // last.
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

  // The tablet has had "old" alone. "news" has reached only Ben's phone and "from a tunnel" hasn't
  // left it, so both are older than this erasure and both must outlive it.
  await tablet.groupActions.eraseAllForMe(groupId);
  await tablet.goOnline();
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["news"]);
  await ben.goOnline();
  for (const phone of [ben, tablet]) {
    // The tablet's erasure takes "old" from Ben's phone too. "news" stays there although that
    // phone had it in time, because the marks of the erasing device count.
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
  // "from a tunnel" has been sent, so it goes. "from another" is older than this erasure too, but
  // is still waiting on Ben's phone, and so it stays.
  await tablet.groupActions.eraseOwnForMe(groupId);
  // His phone has to hear of it while the text waits. What has been sent by then is meant too.
  await allTold(tablet);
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
  // The tablet now runs five seconds behind. A message stamped 10000 by the phone may reach it
  // when its own clock says 5100, so an erasure stamped by that clock alone would miss the
  // message.
  tablet.globalState.timeOffsetInMiliSeconds -= 5000;
  await sayIn(groupId, ada, "mine");
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["mine"]);
  await tablet.groupActions.eraseOwnForEveryone(groupId);
  for (const phone of members) await eventually(() => wordsOn(phone, groupId)).toEqual([]);

  await sayIn(groupId, ben, "his");
  await eventually(() => wordsOn(tablet, groupId)).toEqual(["his"]);
  // This takes only what Ada wrote, so "his" is left for the next call, whose stamp must again
  // reach past a message from a faster clock.
  await tablet.groupActions.eraseOwnForMe(groupId);
  await tablet.groupActions.eraseAllForEveryone(groupId);
  for (const phone of members) await eventually(() => wordsOn(phone, groupId)).toEqual([]);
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
  // The rows come two to a speaker, so places 0, 2, 3 and 4 are picked and Ada's second is passed
  // over.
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
  // One message of somebody else's spoils the whole list for Ben, who is no admin. The check comes
  // before any change, so his own is still there for the next call.
  await expect(ben.groupActions.eraseForEveryone(groupId, [ben1, cleo1])).rejects.toThrow();
  await ben.groupActions.eraseForEveryone(groupId, [ben1]);
  await ada.groupActions.eraseForEveryone(groupId, [cleo1]);
  // A tombstone keeps its place with an empty text, so there are still six entries, the third and
  // fifth blank. Ada's first is among them, since Ben erased it only for himself.
  const left = all.map((text) => ([ben1.content, cleo1.content].includes(text) ? "" : text));
  for (const phone of [ada, cleo]) await eventually(() => wordsOn(phone, groupId)).toEqual(left);

  // A screenshot isn't hushed up by taking back one's messages.
  await cleo.goOffline();
  // Cleo is away for this and for the erasure after it, so she catches up on both at once. The
  // notice carries Ben's number as its user, and still must not go with his messages.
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
  // This alert of Ben's own closes the list, so the exact match below shows that three erasures
  // left one notice.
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
  // "once more" was sent after the erasure, so once it shows, the erasure has been dealt with too,
  // and the empty list means that the lock holds the notice back.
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
  // The tablet has never had "a slip". Erasing one's own goes by the stamp without marks of what
  // was had, so it reaches that text, unlike erasing everything for oneself.
  await tablet.groupActions.eraseOwnForMe(groupId);
  await sayIn(groupId, ben, "much better");
  await tablet.goOnline();
  for (const phone of [ben, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["much better"]);
  }
  expect(await wordsOn(ada, groupId)).toEqual(["a slip", "much better"]);
});

test("whoever comes back to a group loses what its people have taken back meanwhile, and no more", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
  const [ada, ben, cleo] = members;
  const tablet = await ben.openSecondDevice();
  const slip = await sayIn(groupId, ada, "a slip");
  await sayIn(groupId, cleo, "Cleo's");
  await sayIn(groupId, ada, "a song");
  const his = [ben, tablet];
  for (const phone of his) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["a slip", "Cleo's", "a song"]);
  }
  await ben.groupActions.leave(groupId);
  await ada.groupActions.eraseForEveryone(groupId, [slip]);
  await cleo.groupActions.eraseOwnForEveryone(groupId);
  await ada.groupActions.eraseAllForEveryone(groupId);
  await ada.groupActions.invite(groupId, [ben.userNumber]);
  await joinWhenInvited(ben, groupId);
  // A single erased message leaves a blank, and Cleo's goes altogether. "a song" stays, because an
  // admin's emptying of the group while Ben was out doesn't touch his copy.
  for (const phone of his) await eventually(() => wordsOn(phone, groupId)).toEqual(["", "a song"]);
});

test("whoever is put out as he erases for everyone isn't told that it was done", async () => {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const row = await sayIn(groupId, ben, "still there");
  await eventually(() => wordsOn(ada, groupId)).toEqual(["still there"]);
  // Ben's phone mustn't hear of his removal before he erases, or the attempt wouldn't get as far
  // as the server.
  const letIn = ben.line.hold("down");
  await ada.groupActions.removeMember(groupId, ben.userNumber);
  // The expectation is attached before the line is let go, so the rejection finds a handler, and
  // it is awaited only afterwards because the answer is held back until then.
  const erasing = expect(ben.groupActions.eraseForEveryone(groupId, [row])).rejects.toThrow();
  letIn();
  await erasing;
  expect(await wordsOn(ada, groupId)).toEqual(["still there"]);
});
