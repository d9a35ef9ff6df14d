/** What somebody changes ahead of the server's answer, such as without a line, while he loses the right to it. */
import { allTold, eventually, say, textsOf } from "@testing/phones/chatting";
import {
  groupOn,
  historyOn,
  joinedGroup,
  type Member,
  sayIn,
  wordsOn,
} from "@testing/phones/grouping";
import { expect, test } from "vitest";
import { EGroupTypes, WHOCANPOSTINGROUP } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";

/**
 * Ben writes the message and owns two of the three phones, so each test can set his phone against
 * his tablet as well as against Ada. The text starts as "Helo", and any test that expects "Helo"
 * again means that a change has been taken back.
 */
async function groupWithText() {
  const { members, groupId } = await joinedGroup("Ada", "Ben");
  const [ada, ben] = members;
  const tablet = await ben.openSecondDevice();
  const text = await sayIn(groupId, ben, "Helo");
  // Both other phones must have the message first. Otherwise a later check for "Helo" could pass
  // or fail by the message's own arrival, not by what became of an edit.
  for (const phone of [ada, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["Helo"]);
  }
  // Ada sets this for the whole group. Under ADMIN_ONLY Ben's edits are refused, and EVERYONE lets
  // them through again.
  const limitWriting = (to: WHOCANPOSTINGROUP) => ada.groupActions.setWhoCanPost(groupId, to);
  return { ada, ben, tablet, groupId, text, limitWriting };
}

/**
 * Looks the message up by its date, since its words are what the edits change. A phone without the
 * message gives undefined, which matches none of the expected values.
 */
async function seenOn(phone: Member, { conversationId, created }: MessageRecord) {
  const row = (await historyOn(phone, conversationId)).find((one) => one.created === created);
  return row && { text: row.content, edited: row.edited, reactions: row.reactions };
}

/** The words that show as not delivered. */
async function undeliveredOn(phone: Member, groupId: string) {
  const rows = await historyOn(phone, groupId);
  return rows.flatMap(({ content, isMessageDelivered }) => (isMessageDelivered ? [] : [content]));
}

/** Comes online, and has told the server all that waited. */
async function back(phone: Member, way: string): Promise<Member> {
  // A restart gives another phone object, so callers go on with the one returned here and not with
  // the one they passed in.
  const same = way === "was killed" ? await phone.restart() : phone;
  await same.goOnline();
  await allTold(same);
  return same;
}

/** The server has answered once others see the last thing done, but the phone hears of nothing until its next connection. */
async function afterLostAnswers(
  phone: Member,
  act: () => Promise<unknown>,
  othersSeeIt: () => Promise<unknown>,
): Promise<void> {
  // Only the way down to the phone is held. What it sends still reaches the server.
  const letIn = phone.line.hold("down");
  await act();
  // The phone itself can't tell that the server has answered, so the sign has to come from
  // somebody else's phone. The held answers are let go only after the connection is closed. The
  // other way round, the phone would hear them.
  await othersSeeIt();
  await phone.goOffline();
  letIn();
}

// In the first two ways Ben changes the message offline and is put out before he returns. In the
// third he is put out first, but goes on changing it because the news is held back.
test.each(["comes back", "was killed", "had no answer"])(
  "whoever is put out of a group keeps no edit and no reaction that nobody else has, once his phone %s",
  async (way) => {
    const { ada, ben, tablet, groupId, text } = await groupWithText();
    const change = async () => {
      await ben.groupActions.edit(text, "Hello");
      await ben.setOwnReaction(text, "like");
    };
    const putOut = () => ada.groupActions.removeMember(groupId, ben.userNumber);
    if (way === "had no answer") {
      // Ada can't see in the group that a refused change has been dealt with, so their own chat
      // serves as the sign. "Bye" leaves after the edit and the reaction, and its arrival shows
      // that the server has got that far.
      await say(ben, ada, "Hi");
      const act = async () => {
        await putOut();
        await change();
        await ben.sendText({ to: ada.userNumber, text: "Bye" });
      };
      await afterLostAnswers(ben, act, () =>
        eventually(() => textsOf(ada, ben)).toEqual(["Hi", "Bye"]),
      );
    } else {
      await ben.goOffline();
      await change();
      await putOut();
    }
    const phone = await back(ben, way);
    // Ben's own phone has to go back as well, though it had shown "Hello" and the reaction ahead
    // of the answer.
    for (const one of [ada, phone, tablet]) {
      expect(await seenOn(one, text)).toEqual({ text: "Helo", edited: false, reactions: {} });
    }
    // The refused words aren't lost. They stay on the phone that wrote them as an undelivered
    // message, while the reaction leaves nothing behind.
    expect(await undeliveredOn(phone, groupId)).toEqual(["Hello"]);
  },
);

test("a reaction that crosses with its author's departure is no failure, and reaches nobody", async () => {
  const { ada, ben, groupId, text } = await groupWithText();
  await ben.groupActions.leave(groupId);
  await eventually(() => groupOn(ben, groupId)).toMatchObject({ sharedKey: "" });
  await ben.setOwnReaction(text, "like");
  // The next line looks only once, so the reaction must have left Ben's phone before its absence
  // on Ada's can mean anything.
  await allTold(ben);
  expect((await seenOn(ada, text))?.reactions).toEqual({});
});

// The rounds build on each other: each starts from the words that the one before left standing,
// and Ben's undelivered words pile up from round to round.
test("of several edits, the last that the server has taken holds, whichever device it came from", async () => {
  const { ada, ben, tablet, groupId, text, limitWriting } = await groupWithText();
  const seenBy = (phone: Member, words: string) =>
    eventually(async () => (await seenOn(phone, text))?.text).toBe(words);
  const everywhere = async (words: string) => {
    for (const phone of [ada, ben, tablet]) await seenBy(phone, words);
  };
  // Both are refused.
  await ben.goOffline();
  await ben.groupActions.edit(text, "one");
  // Of two edits refused together only the later is kept as undelivered, so "one" doesn't appear
  // in the list below.
  await ben.groupActions.edit(text, "two");
  await limitWriting(WHOCANPOSTINGROUP.ADMIN_ONLY);
  await back(ben, "");
  await everywhere("Helo");
  expect(await undeliveredOn(ben, groupId)).toEqual(["two"]);

  // The first is taken, the second refused.
  await limitWriting(WHOCANPOSTINGROUP.EVERYONE);
  await afterLostAnswers(
    ben,
    () => ben.groupActions.edit(text, "three"),
    () => seenBy(ada, "three"),
  );
  // Ben is still offline here, as afterLostAnswers leaves him, and doesn't know that "three" was
  // taken. When "four" is refused, his phone must fall back to "three" and not to "Helo".
  await ben.groupActions.edit(text, "four");
  await limitWriting(WHOCANPOSTINGROUP.ADMIN_ONLY);
  await back(ben, "");
  await everywhere("three");

  // The tablet's is taken, the phone's later one refused.
  await limitWriting(WHOCANPOSTINGROUP.EVERYONE);
  await ben.goOffline();
  await tablet.groupActions.edit(text, "five");
  // The tablet's edit has to be with the server before writing is limited, or it would be refused
  // too.
  await allTold(tablet);
  await ben.groupActions.edit(text, "six");
  await limitWriting(WHOCANPOSTINGROUP.ADMIN_ONLY);
  await back(ben, "");
  await everywhere("five");
  expect(await undeliveredOn(ben, groupId)).toEqual(["two", "four", "six"]);

  // The tablet's is older and leaves last. The phone takes it all the same, since its own has been refused.
  await limitWriting(WHOCANPOSTINGROUP.EVERYONE);
  await tablet.goOffline();
  await tablet.groupActions.edit(text, "eight");
  await ben.goOffline();
  await ben.groupActions.edit(text, "nine");
  await limitWriting(WHOCANPOSTINGROUP.ADMIN_ONLY);
  // Ben returns while writing is limited and the tablet only after it is open again, so "nine" is
  // refused and "eight" is taken.
  await back(ben, "");
  await limitWriting(WHOCANPOSTINGROUP.EVERYONE);
  await back(tablet, "");
  await everywhere("eight");

  // An edit of the same words finds its message as if nothing had been refused.
  await tablet.groupActions.edit(text, "seven");
  await everywhere("seven");

  const refused = (await historyOn(ben, groupId)).find(({ content }) => content === "six");
  // Sent again, a refused edit goes out as a message of its own and leaves the edited one at
  // "seven". If the row weren't found, nothing would be sent and the check below would fail.
  if (refused) await ben.messageGroupSrv.emitResendMessage(refused);
  for (const phone of [ada, tablet]) {
    await eventually(() => wordsOn(phone, groupId)).toEqual(["seven", "six"]);
  }
});

test.each(["comes back", "was killed"])(
  "whoever is an admin no more hears that what he did as one hasn't happened, once his phone %s",
  async (way) => {
    const { members, groupId } = await joinedGroup("Ada", "Ben", "Cleo");
    const [ada, ben, cleo] = members;
    await ada.groupActions.inviteAdmin(groupId, ben.userNumber);
    const isAsked = async () => (await groupOn(ben, groupId))?.invitedAdmins.length;
    await eventually(isAsked).toBe(1);
    await ben.groupActions.answerAdminInvitation(groupId, true);
    const hers = await sayIn(groupId, cleo, "hers");
    await eventually(() => wordsOn(ben, groupId)).toEqual(["hers"]);

    // Both of Ben's acts wait on his phone until Ada has taken his right away, so the server gets
    // them from somebody who is no longer an admin.
    await ben.goOffline();
    await ben.groupActions.removeMember(groupId, cleo.userNumber);
    await ben.groupActions.eraseForEveryone(groupId, [hers]);
    await ada.groupActions.removeAdmin(groupId, ben.userNumber);
    const phone = await back(ben, way);
    // Each refused act has its own notice. They are sorted because their order doesn't matter
    // here.
    await eventually(() => phone.newsShown().toSorted()).toEqual([
      "Walkers: a change of yours wasn’t accepted and has been undone",
      "Walkers: what you erased for everyone is still there for the others",
    ]);
    // Cleo is a member again on Ben's phone, and the line about her removal is gone from the chat
    // too. Both are looked up once, after the notices have shown.
    expect((await groupOn(phone, groupId))?.chatContainIDs).toContain(cleo.userNumber);
    const lines = (await historyOn(phone, groupId)).map(({ type }) => type);
    expect(lines).not.toContain(EGroupTypes.REMOVE_USER);
  },
);
