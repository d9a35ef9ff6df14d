/*
 * Feeds hand-written batches to the chat intake and checks both what it stores and what it tells
 * its source. `crowd` builds that source from the common rules and a few recording lists, and its
 * `takeIn` turns tuples into arrivals, hands them over as one batch and gives back the stored rows
 * with the recorded ids. The lists are shared by all batches of one crowd.
 */
import { expectFaults } from "@testing/faults";
import { twoFriends } from "@testing/phones/chatting";
import { expect, test } from "vitest";
import { EMsgTypes as Type } from "@/wire/enums";
import { wireMessageShape } from "@/wire/socket/chatConfig";
import type { Rule, Source } from "../arrivals/incoming";

const CHAT = "walkers";
const [ANN, BOB] = ["111111111", "222222222"];

/** A chat of several people who are nobody's friends, each with a key of his own. */
async function crowd(ownRules: Record<string, Rule> = {}) {
  const { ben } = await twoFriends();
  const { takeInChat } = await import("./chatIntake");
  const { arrivalOf } = await import("../arrivals/arrival");
  const { COMMON_RULES } = await import("./handlers");
  const rules: Record<string, Rule> = { ...COMMON_RULES, ...ownRules };
  // The empty strings only give the lists their type: `takeIn` clears them before its batch
  // begins.
  const told = { acknowledged: [""], delivered: [""], unreadable: [""] };
  const source: Source = {
    ruleFor: (type) => rules[type],
    async decrypt({ user, content }) {
      // Content counts as sealed by its author if it begins with his number. `111111111typo` from
      // ANN gives "typo" under her key, but from BOB it gives null, as a key that doesn't fit
      // would.
      return content.startsWith(user) ? { text: content.slice(user.length), key: user } : null;
    },
    acknowledge: ({ id }) => told.acknowledged.push(id),
    reportDelivered: (messages) => told.delivered.push(...messages.map(({ id }) => id)),
    reportUnreadable: ({ id }) => told.unreadable.push(id),
    showBanner() {},
  };

  const account = ben.userNumber;
  async function takeIn(sent: [author: string, type: string, created: string, content: string][]) {
    // The lists are emptied in place, so those that an earlier call returned are emptied too.
    for (const list of Object.values(told)) list.length = 0;
    // The id is the place in the batch, so "3" in what was told means the fourth message.
    const arrivals = sent.flatMap(([author, type, created, content], id) => {
      const message = wireMessageShape.parse({ id, type, created, content });
      return arrivalOf(message, { author, chatId: CHAT, account }) ?? [];
    });
    await takeInChat({ chatId: CHAT, account, arrivals, findSource: async () => source }, "batch");
    const rows = await ben.dbService.getMessagebyChatId(CHAT);
    return { ...told, rows: rows.toSorted((one, other) => one.id - other.id) };
  }
  return { ben, account, takeIn };
}

// Message 4 mends ANN's text and not BOB's of the same `created`, so author and time together must
// find a message. Message 5 names a text that isn't BOB's and changes nothing, yet is
// acknowledged.
test("the intake serves a chat of several authors through its source alone", async () => {
  const { ben, account, takeIn } = await crowd();
  const edit = (created: string, content: string) => JSON.stringify({ created, content });
  // biome-ignore format: one message a line
  const taken = await takeIn([
    [ANN, Type.text, "1700000000000", `${ANN}typo`],
    [BOB, Type.text, "1700000000000", `${BOB}in the same millisecond`],
    [account, Type.text, "1700000000001", `${account}from my tablet`],
    [BOB, Type.text, "1700000000002", `${ANN}under another's key`],
    [ANN, Type.editMessage, "1700000000003", ANN + edit("1700000000000", "mended")],
    [BOB, Type.editMessage, "1700000000004", BOB + edit("1700000000001", "not his to edit")],
    [ANN, Type.reaction, "1700000000005", JSON.stringify({ created: "1700000000001", emoji: "heart" })],
    [BOB, Type.reaction, "1700000000006", JSON.stringify({ created: "1700000000001", emoji: "heart" })],
    [BOB, Type.conversationDeleted, "1700000000007", "true"],
  ]);

  expect(taken).toMatchObject({
    rows: [
      { user: ANN, content: "mended", isMine: false },
      { user: BOB, content: "in the same millisecond", isMine: false },
      { user: account, content: "from my tablet", isMine: true, reactions: { heart: [ANN, BOB] } },
    ],
    acknowledged: [..."012345678"],
    delivered: ["0", "1"],
    unreadable: ["3", "8"],
  });
  expect(await ben.dbService.getFriendByNumber(ANN)).toBeNull();
});

test("a message that trips our own code is given up, and its neighbours are not", async () => {
  expectFaults(/tripped/);
  const trip = () => Promise.reject(new TypeError("tripped"));
  // The two failures end differently: both messages are acknowledged, but only the one whose
  // `decode` fails is reported unreadable.
  const { takeIn } = await crowd({ content: { decode: trip }, control: { handle: trip } });
  expect(
    await takeIn([
      [ANN, Type.text, "1700000000000", `${ANN}before`],
      [BOB, "content", "1700000000001", ""],
      [ANN, Type.text, "1700000000002", `${ANN}after`],
      [BOB, "control", "1700000000003", ""],
    ]),
  ).toMatchObject({
    rows: [{ content: "before" }, { content: "after" }],
    acknowledged: [..."0123"],
    unreadable: ["1"],
  });
});
