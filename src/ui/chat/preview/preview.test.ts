/*
 * Checks the rules of a preview without drawing one, in three tables. The first covers what is
 * offered to whom, the second how presses change the choices, and the third how photos are divided
 * into messages. The functions under test get all they need as arguments, so plain values are
 * enough and no account or chat has to be set up.
 */
import { expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { type Features, offerFor, type Recipients } from "./offer";
import type { ImagePreviewResult } from "./open";
import { afterPress, outcomeOf, type Press, type SendChoices } from "./sendChoices";
import { messagesOf } from "./sendToChat";

const [ME, FRIEND] = ["111111111", "222222222"];
/**
 * Everything is on by default, so a row names only the features that it turns off.
 */
const ALL_ON: Features = { viewOnce: true, groupTimer: true, allowMediaDownload: true };

const person = (appVersion: string, userNumber = FRIEND): Recipients => ({
  kind: "person",
  name: "Sam",
  user: { userNumber, appVersion },
});
const group: Recipients = { kind: "group", name: "Choir" };
const chats = (...selectedItems: string[]): Recipients => ({
  kind: "chats",
  selectedItems,
  selectedContactNames: [],
});

// 6.2.7 and 6.2.6 stand on both sides of the limit for view once, and 4.2.0 lies below those for
// captions and quality. A single shared group has no partner to be found in its id: view once is
// still "unknown" there, but no timer is offered.
test.each<[string, Recipients, Partial<Features>, object]>([
  ["a friend", person("6.2.7"), {}, { viewOnce: "yes", timers: true, quality: true }],
  ["an older app", person("6.2.6"), {}, { viewOnce: "tooOld", caption: true }],
  ["a far older app", person("4.2.0"), {}, { caption: false, quality: false }],
  ["oneself", person("", ME), {}, { viewOnce: "no", timers: false, downloadChoiceOf: undefined }],
  ["a group", group, { groupTimer: false }, { viewOnce: "yes", timers: false, quality: false }],
  ["one chat", chats(createChatID(ME, FRIEND)), {}, { viewOnce: "unknown", timers: true }],
  ["one group", chats("group-1"), {}, { viewOnce: "unknown", timers: false }],
  ["the own chat", chats(createChatID(ME, ME)), {}, { viewOnce: "no", timers: false }],
  ["two chats", chats(createChatID(ME, FRIEND), "g"), {}, { viewOnce: "no", timers: false }],
  [
    "a friend, with the features off",
    person("7"),
    { viewOnce: false, allowMediaDownload: false },
    { viewOnce: "no", downloadChoiceOf: undefined },
  ],
])("what is offered for %s", (_, to, features, offer) => {
  // Only the fields named in a row are compared. One given as `undefined` is compared too.
  expect(offerFor(to, ME, { ...ALL_ON, ...features })).toMatchObject(offer);
});

const OPENED: SendChoices = {
  viewOnce: false,
  bubbleDuration: 60,
  allowDownload: true,
  compressionQuality: "COMPRESSED",
};
const badge: Press = { on: "badge" };
const download = (isAllowed: boolean): Press => ({ on: "download", isAllowed });

// Take the second row: the first press sets view once and ends downloads, while the 60 seconds
// stay in the choices. The second press clears view once, so 60 counts again, but downloads stay
// off.
test.each<[string, Press[], [viewOnce: boolean, timer: number, allowDownload: boolean]]>([
  ["view once ends timer and download", [badge], [true, 0, false]],
  ["turned off, it brings back the timer alone", [badge, badge], [false, 60, false]],
  ["allowing downloads ends it", [badge, download(true)], [false, 60, true]],
  ["a timer ends it", [badge, { on: "timerRow", seconds: 30 }], [false, 30, false]],
  [
    "chosen by its row, it brings the timer back",
    [{ on: "viewOnceRow" }, badge],
    [false, 60, false],
  ],
  [
    "so it does where saving was off",
    [download(false), { on: "viewOnceRow" }, badge],
    [false, 60, false],
  ],
  ["its row never turns it off", [badge, { on: "viewOnceRow" }], [true, 0, false]],
])("%s", (_, presses, outcome) => {
  // `outcomeOf` comes once, after the last press. Applied after each one, it would overwrite the
  // waiting timer with 0, and nothing could bring it back.
  const { viewOnce, bubbleDuration, allowDownload } = outcomeOf(presses.reduce(afterPress, OPENED));
  expect([viewOnce, bubbleDuration, allowDownload]).toEqual(outcome);
});

// Ten photos are the most that go singly without a look at the album. Eleven plain ones become one
// album, but view once, a timer or a caption keeps them apart, and 101 are too many for one.
test.each<[number, Partial<ImagePreviewResult>, string, number]>([
  [10, {}, "", 10],
  [11, {}, "", 1],
  [11, { viewOnce: true }, "", 11],
  [11, { bubbleDuration: 30 }, "", 11],
  [11, {}, "a caption", 11],
  [101, {}, "", 101],
])("%i photos with %j and %j make %i messages", (count, chosen, text, messages) => {
  const image = Array(count).fill({ file: new Blob(), width: 1, height: 1, text });
  // The timer of 60 in `OPENED` would rule out every album, so it is set to 0 first. `chosen`
  // comes last, so that a row can override it.
  const sent = messagesOf({
    ...OPENED,
    bubbleDuration: 0,
    metaCompression: null,
    image,
    ...chosen,
  });
  expect(sent).toHaveLength(messages);
  // This holds in the view once row as well: `messagesOf` passes the choices on as they are, and
  // it is `afterPress` that sets one against the other.
  expect(sent.every(({ allowDownload }) => allowDownload)).toBe(true);
  // A file that names no timer would take the chat's.
  expect(sent.map(({ disappearsAfter }) => disappearsAfter)).not.toContain(undefined);
  // An album of 11 is one message with 11 paths, so counting paths shows that no photo was lost or
  // doubled.
  expect(sent.flatMap(({ paths }) => paths)).toHaveLength(count);
});
