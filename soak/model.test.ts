/*
 * Checks differences with short lists of deeds and what two phones, ada's and ben's, hold
 * afterwards. The deeds change the expected message as real ones would, and each row of the table
 * pairs them with two histories. A row with a pattern must give exactly one entry that matches it,
 * and a row without one must give none.
 */
import { expect, test } from "vitest";
import { type Deed, differences, type Held } from "./model";

const WRITE: Deed = {
  says: "writes",
  label: "m1",
  apply: (message) => Object.assign(message, { text: "m1", on: { ada: "there", ben: "there" } }),
};
const EDIT: Deed = { ...WRITE, apply: (message) => Object.assign(message, { text: "m1 new" }) };
/**
 * Without a label it touches the messages written before it, so in "written after an erasure" it
 * doesn't count for m1.
 */
const ERASE_CHAT: Deed = { says: "erases", apply: (message) => Object.assign(message, { on: {} }) };
const ERASE_FOR_BEN: Deed = { ...WRITE, apply: ({ on }) => Object.assign(on, { ben: "gone" }) };
const ANSWER: Deed = {
  ...WRITE,
  label: "m2",
  apply(message, label) {
    WRITE.apply(message, label);
    Object.assign(message, { text: "m2", quotes: "m1" });
  },
};
/**
 * Both outcomes are tried. When ada has the edit and ben hasn't, each leaves one fault, and the
 * first one tried, with the edit, is reported: ben is "m1".
 */
const IN_DOUBT = { ...EDIT, isInDoubt: true };

const OLD: Held = {
  chatId: "",
  created: "1",
  author: "ada",
  text: "m1",
  hasText: true,
  isEdited: false,
  reactions: {},
  isSent: true,
};
const NEW = { ...OLD, text: "m1 new" };
const REPLY = { ...OLD, text: "m2", quotes: "m1" };
/**
 * This is right only on a phone that no longer holds m1.
 */
const BARE_REPLY = { ...REPLY, quotes: undefined };

test.each<[string, Deed[], ada: Held[], ben: Held[], found?: RegExp]>([
  ["lost", [WRITE], [OLD], [], /ben is lost/],
  ["doubled", [WRITE], [OLD], [OLD, OLD], /ben is there 2 times/],
  ["stale", [WRITE, EDIT], [NEW], [OLD], /ben is "m1", not "m1 new"/],
  ["with a stray reaction", [WRITE], [OLD], [{ ...OLD, reactions: { ada: "sad" } }], /sad of ada/],
  ["marked as edited", [WRITE], [OLD], [{ ...OLD, isEdited: true }], /ben is "m1" \(edited\)/],
  ["never marked", [WRITE], [{ ...OLD, isSent: false }], [OLD], /ada shows as not sent/],
  ["back from an erasure", [WRITE, ERASE_CHAT], [], [OLD], /ben should be gone/],
  ["never written", [], [], [OLD], /ben should be gone/],
  ["written after an erasure", [ERASE_CHAT, WRITE], [OLD], [OLD]],
  ["answered without a quote", [WRITE, ANSWER], [OLD, REPLY], [OLD, BARE_REPLY], /"m2" to m1/],
  ["erased behind a quote", [WRITE, ANSWER, ERASE_FOR_BEN], [OLD, REPLY], [BARE_REPLY]],
  ["edited in doubt, for both", [WRITE, IN_DOUBT], [NEW], [NEW]],
  ["edited in doubt, for neither", [WRITE, IN_DOUBT], [OLD], [OLD]],
  ["edited in doubt, for one", [WRITE, IN_DOUBT], [NEW], [OLD], /ben is "m1"/],
])("a message that is %s", (_, deeds, ada, ben, found) => {
  const histories = {
    ada: { messages: ada, isListed: true },
    ben: { messages: ben, isListed: true },
  };
  expect(differences(deeds, histories)).toEqual(found ? [expect.stringMatching(found)] : []);
});
