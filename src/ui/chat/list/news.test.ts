/*
 * Follows what an open chat tells a screen reader, in two halves: which changes of the message
 * window count as news, and which words a message is read out with. The first half feeds a series
 * of windows to `newsAfter`, each with the result of the one before, since that result carries the
 * memory of what has been told.
 */
import { FRIEND, ME } from "@testing/database";
import { own, received } from "@testing/messages";
import { expect, test } from "vitest";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { type MessageDraft, messageFrom } from "@/wire/records/message";
import { newsAfter, noNewsIn } from "./news";
import { spokenLine } from "./spoken";

const theirs = (id: number) => ({ ...messageFrom(received(id)), id });
const mine = (id: number, fields?: Partial<MessageDraft>) => ({
  ...messageFrom(own(id, fields)),
  id,
});

type Messages = ReturnType<typeof theirs>[];
/**
 * Windows are written newest first, as `newsAfter` expects them.
 */
const asWindow = (messages: Messages) => ({ newest: messages[0] ?? null, messages });

/** What each state of a chat tells after the one before. */
function toldOf(first: Messages, ...later: Messages[]) {
  // The same object back means that nothing is to be told, which gives "". An empty list instead
  // means that the state moved on without an arrival, as after an own message. Cutting off the
  // earlier arrivals works only while the list stays within the ten that `newsAfter` keeps.
  let news = noNewsIn(asWindow(first));
  return later.map((messages) => {
    const last = news;
    news = newsAfter(last, asWindow(messages));
    if (news === last) return "";
    return news.isRefused ? "refused" : news.arrived.slice(last.arrived.length);
  });
}

test("each arrival and each refusal is told once, also when what came after it has gone", () => {
  // The same id with another delivery state is a change of its own: refused is told, and the way
  // back gives an empty list.
  const refused = mine(4, { isMessageDelivered: false });
  const told = toldOf(
    [theirs(1)],
    [theirs(1)],
    [theirs(3), theirs(2), theirs(1)],
    [theirs(2), theirs(1)],
    [],
    [mine(4), theirs(2)],
    [refused, theirs(2)],
    [mine(4), theirs(2)],
    [theirs(5), mine(4), theirs(2)],
  );
  expect(told).toEqual(["", [2, 3], "", "", [], "refused", [], [5]]);
});

// Message 1 is the newest, yet `upTo` starts at 8, the highest id held. So 8 is no news when it
// becomes the newest, and 9 is.
test("what a restore has put behind the newest message is no news once that has gone", () => {
  const restored = [theirs(8), theirs(7)];
  expect(toldOf([theirs(1), ...restored], restored, [theirs(9), ...restored])).toEqual(["", [9]]);
});

const viewer = { me: ME, name: "Ada" };
const { image, missedCall, screenShot, bubbleMessageSetting } = EMsgTypes;
const photo = { type: image, content: JSON.stringify({ path: "a.jpg", text: "The lake" }) };
const fading = { messageType: EMsgSendTypes.bubble, duration: 60 };

test.each<[string, Partial<MessageDraft>]>([
  ["Ada: See you at six", { content: "See you at six" }],
  ["Ada: Sent a message", { content: "%§", isDecryptionFailed: true }],
  ["Ada: Sent a disappearing message", { ...fading, content: "4071" }],
  ["Ada: 4071", { ...fading, content: "4071", bubbleMessageAddedTime: "1" }],
  ["Ada: Photo · The lake", photo],
  ["Ada: Photo", { ...photo, metaData: { viewOnce: true } }],
  ["This message was erased", { isMsgDeleted: true, metaData: { deletedBy: FRIEND } }],
  ["A screenshot was taken of this chat", { type: screenShot, metaData: { type: "chat" } }],
  [
    "Ada turned off disappearing messages",
    { type: bubbleMessageSetting, metaData: { bubbleDuration: 0 } },
  ],
  ["Missed voice call", { type: missedCall, content: "Missed Audio Call" }],
])("%s is read out", (line, fields) => {
  const spoken = spokenLine(messageFrom(received(1, fields)), viewer);
  // Takes out the invisible Unicode marks that isolate the direction of inserted text, which would
  // make equal-looking lines differ.
  expect(spoken.replace(/[\u2066-\u2069]/g, "")).toBe(line);
});
