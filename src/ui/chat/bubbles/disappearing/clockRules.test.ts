/*
 * Checks the two rules for the clock of a received disappearing message: which types start it on
 * being seen, and when a clock that already runs may start again for this reader. Each table row
 * is a message built by `received` plus the expected answer.
 */
import { expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { messageFrom } from "@/wire/records/message";
import { isClockWaiting, startsWhenShown } from "./clockRules";

const [ME, FRIEND] = ["100000001", "100000002"];
/**
 * `more` is spread last, so a row can override any default, such as the file being there.
 */
const received = (type: string, more: object = {}) =>
  messageFrom({
    type,
    user: FRIEND,
    conversationId: createChatID(ME, FRIEND),
    messageType: "bubble",
    isMediaDownloaded: true,
    ...more,
  });

// The text row lacks a file and still expects true, because a text has none to wait for.
test.each([
  ["a text", EMsgTypes.text, { isMediaDownloaded: false }, true],
  ["a photo", EMsgTypes.image, {}, true],
  ["a photo that isn't here", EMsgTypes.image, { isMediaDownloaded: false }, false],
  ["a view-once photo", EMsgTypes.image, { metaData: { viewOnce: true } }, false],
  ["an album", EMsgTypes.multiImages, {}, true],
  ["a video", EMsgTypes.video, {}, false],
  ["a voice note", EMsgTypes.voice, {}, false],
  ["a document", EMsgTypes.file, {}, false],
])("seeing the bubble of %s", (_, type, more, starts) => {
  expect(startsWhenShown(received(type, more))).toBe(starts);
});

/**
 * A start time that isn't empty rules out the plain case of a clock not yet started, so the
 * answers below rest on the group rules.
 */
const RUNNING = { bubbleMessageAddedTime: "1700000000000" };
/**
 * This id is not a pair's, which makes the message count as a group's.
 */
const IN_GROUP = { ...RUNNING, conversationId: "a-group" };

// Only the group's voice note passes every condition: received, not played before, outside a
// pair's chat, and of a type that restarts. The other rows each break one of them.
test.each([
  ["a pair's voice note", EMsgTypes.voice, RUNNING, false],
  ["a group's photo", EMsgTypes.image, IN_GROUP, false],
  ["a group's video", EMsgTypes.video, IN_GROUP, false],
  ["a group's voice note", EMsgTypes.voice, IN_GROUP, true],
  ["one that was played before", EMsgTypes.voice, { ...IN_GROUP, isBubbleMsgSeen: true }, false],
  ["an own one", EMsgTypes.voice, { ...IN_GROUP, isMine: true }, false],
])("the running clock of %s", (_, type, more, startsAgain) => {
  expect(isClockWaiting(received(type, more))).toBe(startsAgain);
});
