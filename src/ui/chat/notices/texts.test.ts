/*
 * Compares the wording of notices and calls with whole translated sentences. In the first table a
 * row names the sentence, the function and the fields that set its message apart, and one viewer
 * reads them all. Calls have a table of their own, since callLineOf takes raw content and the
 * reader's number instead of a message and a viewer.
 */
import { FRIEND, ME, OTHER } from "@testing/database";
import { GROUP, received } from "@testing/messages";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import { type MessageDraft, messageFrom } from "@/wire/records/message";
import { callLineOf, missedCallLineOf } from "./callTexts";
import { captureText, deletedText, inviteText, lockText, timerText } from "./noticeTexts";

/**
 * The name is one letter over the limit of eight, so the capture texts that mention it must
 * shorten it.
 */
const viewer = { me: ME, name: "Benedikta" };
/**
 * Both fields are needed: captureText compares user with me, while timerText goes by isMine.
 */
const MINE = { user: ME, isMine: true };
const IN_GROUP = { conversationId: GROUP };
const SHOT = { type: EMsgTypes.screenShot };
const RECORDING = { type: EMsgTypes.screenRecording };

const by = (deletedBy: string) => ({ metaData: { deletedBy } });
const of = (type: string) => ({ metaData: { type } });
/**
 * Takes unknown, so that rows can pass the string "60" or an object that can't be converted to a
 * number.
 */
const timer = (bubbleDuration: unknown) => ({ metaData: { bubbleDuration } });
/**
 * The lock's state travels as JSON in the content, whereas the timer and the eraser are read from
 * metaData.
 */
const lock = (type: string, content: unknown) => ({ type, content: JSON.stringify(content) });
const { offlineLock, chatLockOnSSMsg } = EMsgTypes;

// The type of timerText stands for all the functions listed, as their signatures fit it. In the
// row where ME has "true" and FRIEND has true, the lock is off: only the author's entry counts,
// and a string isn't true.
test.each<[string, typeof timerText, Partial<MessageDraft>]>([
  ["You erased this message", deletedText, by(ME)],
  ["This message was erased", deletedText, by(FRIEND)],
  ["Erased by Benedikta", deletedText, { ...MINE, ...by(FRIEND) }],
  ["This message was erased", deletedText, { ...IN_GROUP, ...by(FRIEND) }],
  ["Erased by an admin", deletedText, { ...IN_GROUP, ...by(OTHER) }],

  ["You took a screenshot", captureText, { ...SHOT, ...MINE, ...of("chat") }],
  ["A screenshot was taken of your profile", captureText, { ...SHOT, ...of("profile") }],
  ["A screenshot was taken of this chat", captureText, { ...SHOT, ...MINE }],
  ["Benedikt... started recording the screen", captureText, { ...RECORDING, ...of("chat") }],
  ["You started recording the screen", captureText, { ...RECORDING, ...MINE }],
  ["You started recording the screen", captureText, { ...RECORDING, ...MINE, ...IN_GROUP }],

  [
    "Benedikta added you through your invite link",
    inviteText,
    { type: EMsgTypes.addedByInviteLink },
  ],
  [
    "You added Benedikta through an invite link",
    inviteText,
    { type: EMsgTypes.sentYouInvitationLink },
  ],

  ["Benedikta set messages to disappear: 1 minute", timerText, timer("60")],
  ["You set messages to disappear: 45s", timerText, { ...MINE, ...timer(45) }],
  ["Benedikta turned off disappearing messages", timerText, { ...IN_GROUP, ...timer(0) }],
  ["", timerText, { ...IN_GROUP, ...timer(60) }],
  ["", timerText, timer({ valueOf: 1, toString: 1 })],

  ["You turned on the offline lock", lockText, lock(offlineLock, { user: ME, isLocked: true })],
  ["Benedikta turned off the offline lock", lockText, lock(offlineLock, { user: FRIEND })],
  [
    "Benedikta turned on screenshot protection",
    lockText,
    lock(chatLockOnSSMsg, { enableChatLockObj: { [FRIEND]: true } }),
  ],
  [
    "You turned off screenshot protection",
    lockText,
    { ...MINE, ...lock(chatLockOnSSMsg, { enableChatLockObj: { [ME]: "true", [FRIEND]: true } }) },
  ],
  ["", lockText, { type: offlineLock, content: "{" }],
])("%j", (expected, textOf, fields) => {
  expect(textOf(messageFrom(received(0, fields)), viewer)).toBe(expected);
});

// Without hours only minutes and seconds are shown, so "5" and 7 give 05:07, while 100 hours keep
// all three digits. Negative or unreadable parts become 00.
test.each<[string | undefined, Record<string, unknown>]>([
  ["Missed voice call", { missed: true, callType: "Missed Audio Call" }],
  ["Outgoing video call", { missed: true, logData: { from: ME } }],
  ["Call lasted 05:07", { callType: "Missed Video Call", callDuration: { mins: "5", secs: 7 } }],
  ["Call lasted 100:00:00", { callDuration: { hours: 100, mins: 0, secs: 0 } }],
  ["Call lasted 00:00", { callType: [], callDuration: { hours: {}, mins: -4, secs: "x" } }],
  [undefined, { logData: {} }],
])("a call: %s", (expected, banner) => {
  // The banner is spread last: rows without logData are calls from FRIEND, and a row's own logData
  // replaces that default, even when empty.
  const content = JSON.stringify({ logData: { from: FRIEND }, ...banner });
  // A banner without its call gives null, which the optional chaining turns into the expected
  // undefined.
  expect(callLineOf(content, ME)?.text).toBe(expected);
});

test("an old missed call is a video call only when it says so", () => {
  // The first two say video, as plain text and as JSON. The third says audio and the last can't be
  // read, so both count as audio.
  const contents = ["Missed Video Call", '{"isAudioCall":false}', "Missed Audio Call", "?"];
  expect(contents.map((text) => missedCallLineOf(text).isAudio)).toEqual([
    false,
    false,
    true,
    true,
  ]);
});
