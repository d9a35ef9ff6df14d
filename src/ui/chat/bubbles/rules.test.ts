/*
 * Checks the rules that decide how a bubble looks and behaves: delivery marks, the clock of a
 * disappearing message, quotes, expired messages and shared cards. `mine` and `theirs` build a
 * complete message from a few fields, and a rule's answer to it is compared with the expected one.
 * hasExpired and absenceOf get the time as an argument, so their rows don't depend on the real
 * clock.
 */
import { FRIEND, ME } from "@testing/database";
import { GROUP, own, received } from "@testing/messages";
import { describe, expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { typesWith } from "@/wire/messageTypes";
import { type MessageDraft, messageFrom } from "@/wire/records/message";
import { marksOf } from "../message/deliveryMarks";
import {
  countdownLabel,
  getMessageTimerSide,
  hasExpired,
  waitsToBeSeen,
} from "./disappearing/expiry";
import { sharedContactOf } from "./people/sharedContact";
import { sharedGroupOf } from "./people/sharedGroup";
import { absenceOf, tapOn } from "./quote/quoteRules";
import { expiryText } from "./resend/timeLimits";

type Fields = Partial<MessageDraft>;

const mine = (fields: Fields) => messageFrom(own(0, fields));
const theirs = (fields: Fields) => messageFrom(received(0, fields));

const NOTE = { conversationId: createChatID(ME, ME) };
const IN_GROUP = { conversationId: GROUP };
const TIMED = { messageType: EMsgSendTypes.bubble, duration: 30 };
/**
 * Started at 1,000 ms and lasting 30 seconds, it ends at 31,000 ms.
 */
const RUNNING = { ...TIMED, bubbleMessageAddedTime: "1000" };

// The squares are the marks in order. A refusal empties them all even where lastDelivered is set,
// and in a group that field fills nothing more: the third mark needs deliveredTime.
test.each<[string, Fields, string]>([
  ["stored", { isMsgSent: false }, "■□□"],
  ["sent", {}, "■■□"],
  ["delivered", { lastDelivered: 1 }, "■■■"],
  ["delivered before the server answered", { isMsgSent: false, lastDelivered: 1 }, "■□■"],
  ["refused", { isMessageDelivered: false, lastDelivered: 1 }, "□□□"],
  ["unreadable for the partner", { isMediaDeliveryFailed: true }, "□□□"],
  ["a note to self", { ...NOTE, isMsgSent: false }, "■■■"],
  ["with some members", { ...IN_GROUP, lastDelivered: 1 }, "■■□"],
  ["with all members", { ...IN_GROUP, deliveredTime: 1 }, "■■■"],
])("marks: %s", (_, fields, expected) => {
  expect(
    marksOf(mine(fields))
      .map((isFilled) => (isFilled ? "■" : "□"))
      .join(""),
  ).toBe(expected);
});

describe("disappearing", () => {
  // The end itself still counts as running: 1,000 + 30 × 1,000 = 31,000 is not past, 31,001 is.
  // Without a start nothing runs out, however late it is, unless the message is already marked as
  // finished.
  test.each<[string, Fields, number, boolean]>([
    ["at its last moment", RUNNING, 31_000, false],
    ["a millisecond later", RUNNING, 31_001, true],
    ["never seen", TIMED, 9e12, false],
    ["an ordinary message with a start", { ...RUNNING, messageType: "normal" }, 9e12, false],
    ["already blanked", { ...TIMED, isBubbleTimerFinished: true }, 0, true],
  ])("expiry: %s", (_, fields, now, expected) => {
    expect(hasExpired(theirs(fields), now)).toBe(expected);
  });

  // The first flag says that the message still waits for its reader, the second that a timer
  // shows. An own message waits here only in a note to self, where author and reader are one.
  test.each([
    ["received, unseen", theirs(TIMED), true, true],
    ["received, running", theirs(RUNNING), false, true],
    ["a picture that isn't here yet", theirs({ ...TIMED, type: EMsgTypes.image }), true, false],
    ["own, unseen", mine(TIMED), false, false],
    ["own, seen", mine({ ...RUNNING, isBubbleMsgSeen: true }), false, true],
    ["own, in a group", mine({ ...RUNNING, ...IN_GROUP }), false, true],
    ["a note to self, unseen", mine({ ...TIMED, ...NOTE }), true, false],
    ["a note to self, running", mine({ ...RUNNING, ...NOTE }), false, true],
  ])("clock and countdown: %s", (_, message, waits, showTimer) => {
    expect(waitsToBeSeen(message)).toBe(waits);
    expect(getMessageTimerSide(message).showTimer).toBe(showTimer);
  });

  test("the countdown shows its largest whole unit", () => {
    // Rounding goes down, so 119.9 seconds are one minute and not two, and a countdown that has
    // overrun stays at 0s.
    const labels = [86_400, 86_399, 3600, 120, 119.9, 59.9, 0.4, -5].map(countdownLabel);
    expect(labels).toEqual(["1d", "23h", "1h", "2m", "1m", "59s", "0s", "0s"]);
  });
});

describe("quotes", () => {
  // Judged at 60,000 ms: 30 seconds from 1,000 ended at 31,000, while 90 seconds last until
  // 91,000, so that message can still be quoted.
  test.each([
    ["an ordinary text", theirs({}), undefined],
    ["run out, but not yet deleted", theirs(RUNNING), "MESSAGE_DISSAPEARED"],
    ["erased by me", mine({ isMsgDeleted: true }), "YOU_DELETED_THIS_MESSAGE"],
    ["still encrypted", theirs({ isDecryptionFailed: true }), "WAITING_FOR_DELIVERY"],
    ["disappearing, and not seen yet", theirs(TIMED), "DISAPPEARS_ONCE_SEEN"],
    ["disappearing soon", theirs({ ...RUNNING, duration: 90 }), undefined],
    ["own, and not seen by the partner yet", mine(TIMED), undefined],
  ])("in place of the words: %s", (_, quoted, expected) => {
    expect(absenceOf(quoted, 60_000)).toBe(expected);
  });

  const PICTURE = { type: EMsgTypes.image, isMediaDownloaded: true };
  const OWN_PICTURE = { type: EMsgTypes.image, isMine: true, isMediaUploaded: true };
  // A received picture has to be downloaded before it is previewed, an own one uploaded and not
  // marked as a sync message. View-once turns the answer into "open" for a picture, but not for a
  // voice message.
  test.each<[Fields, string]>([
    [{}, "jump"],
    [PICTURE, "preview"],
    [{ ...PICTURE, isMediaDownloaded: false }, "jump"],
    [{ ...OWN_PICTURE, myOwnSyncMessage: false }, "preview"],
    [{ ...OWN_PICTURE, myOwnSyncMessage: true }, "jump"],
    [{ ...PICTURE, metaData: { viewOnce: true } }, "open"],
    [{ ...PICTURE, type: EMsgTypes.voice, metaData: { viewOnce: true } }, "jump"],
  ])("a tap on %j: %s", (fields, expected) => {
    expect(tapOn(theirs(fields))).toBe(expected);
  });
});

test("whatever the server kept no longer says so", () => {
  for (const type of typesWith("content")) expect(expiryText(type), type).toMatch(/expired/);
  const ofText = expiryText(EMsgTypes.text);
  for (const type of typesWith("uploaded")) expect(expiryText(type), type).not.toBe(ofText);
});

// JSON wrapped twice is unwrapped, a number that is a path or a name that is an object becomes
// empty, and broken JSON gives an empty card instead of an error. The name that 123456789 may bear
// is dropped beside FRIEND.
test.each([
  [JSON.stringify(JSON.stringify({ userNumber: FRIEND, userAlias: "Ben" })), FRIEND, "Ben"],
  ['{"userNumber":"../../x","userAlias":{"a":1}}', "", ""],
  [`{"userNumber":"${FRIEND}","userAlias":"Yarvo Support"}`, FRIEND, ""],
  ['{"userNumber":"123456789","userAlias":"Yarvo Support"}', "123456789", "Yarvo Support"],
  [JSON.stringify({ userNumber: FRIEND, userAlias: "\u202EneB\n" }), FRIEND, "neB"],
  ["null", "", ""],
  ["{", "", ""],
])("a contact card %s", (content, userNumber, userAlias) => {
  expect(sharedContactOf(content)).toMatchObject({ userNumber, userAlias, isInMyContacts: false });
});

test("a card's name is no longer than any that there is, or its line would hold its reader up", () => {
  // Letters of opposite writing directions take turns, 60,000 characters in all, of which 100 are
  // kept.
  const endless = "aא".repeat(30_000);
  const content = JSON.stringify({ userNumber: ME, userAlias: endless, groupName: endless });
  const group = sharedGroupOf(theirs({ type: EMsgTypes.groupLink, content }));
  const names = [sharedContactOf(content).userAlias, group.groupName];
  expect(names).toEqual([endless.slice(0, 100), endless.slice(0, 100)]);
});
