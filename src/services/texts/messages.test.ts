/*
 * Follows mentions from a stored friend to the words a person reads: in a shown text, in one that
 * leaves the phone, and in the search. The tests store the friends they need themselves. The last
 * cases compare two states of a message row instead.
 */
import { FRIEND, OTHER, withFreshDatabase } from "@testing/database";
import { GROUP, moments, received, store } from "@testing/messages";
import { expect, test } from "vitest";
import { dbService } from "@/db";
import { messageFrom } from "@/wire/records/message";
import { filterMentionDataFromTextContent, mentionNames } from "./mentions";
import type { MessageRow } from "./messageRows";
import { areMessageEqual } from "./uncalled";

withFreshDatabase();

// A lone "@" and the one in a mail address stay, as a mention needs braces around nine digits.
// `OTHER` isn't stored as a friend, so the spaced number stands in. In the one-to-one chat nothing
// is replaced.
test.each([
  ["group", `@{${FRIEND}}, mail a@b.org`, "@Ben, mail a@b.org"],
  ["group", `ask @{${OTHER}} or @ @{${FRIEND}}!`, "ask @333 333 333 or @ @Ben!"],
  ["chat_room_1_2", `@{${FRIEND}}`, `@{${FRIEND}}`],
])("in %s, %j reads %j", async (conversationId, content, expected) => {
  await dbService.addFriend({
    userNumber: FRIEND,
    userName: "Mine",
    userAlias: "Ben",
    secretKey: "k",
  });
  const message = messageFrom({ conversationId, content, metaData: { isMentioned: true } });
  expect(await filterMentionDataFromTextContent(message)).toBe(expected);
});

test("more mentions than anybody can write stay as they came", async () => {
  // Ten thousand is above the limit of 1000 in `mentionsIn`, which then gives `undefined`, so the
  // content comes back untouched.
  const content = `@{${FRIEND}}`.repeat(10_000);
  const message = messageFrom({
    conversationId: "group",
    content,
    metaData: { isMentioned: true },
  });
  expect(await filterMentionDataFromTextContent(message)).toBe(content);
});

test("a text that is sent on names nobody as this phone has saved them", async () => {
  // With both flags set, this phone shows the saved name. The alias is what `forOthers` must give
  // instead.
  const mutual = { isInMyContacts: true, imHisFriend: true };
  const names = { userName: "Ben who snores", userAlias: "Ben" };
  await dbService.addFriend({ ...mutual, ...names, userNumber: FRIEND, secretKey: "k" });
  const metaData = { isMentioned: true };
  const message = messageFrom({ conversationId: "group", content: `@{${FRIEND}}`, metaData });
  expect(await filterMentionDataFromTextContent(message)).toBe("@Ben who snores");
  expect(await filterMentionDataFromTextContent(message, { forOthers: true })).toBe("@Ben");
});

// Case and accents don't matter, while the quote mark is matched as typed. "333 333" finds the
// second message because an unnamed number is searched in its spaced form; "@{12}" is too short
// for a mention and is found literally.
test.each([
  ['thanks" @bén, you', [1]],
  ["222", []],
  ["333 333", [2]],
  ["@{12}", [3]],
])("a group is searched for %j in its texts as they are read", async (typed, expected) => {
  await dbService.addFriend({ userNumber: FRIEND, userAlias: "Ben", secretKey: "k" });
  await store(
    received(1, { conversationId: GROUP, content: `"thanks" @{${FRIEND}}, you` }),
    received(2, { conversationId: GROUP, content: `ask @{${OTHER}}` }),
    received(3, { conversationId: GROUP, content: `a {b} @{12}\\n` }),
  );
  expect(moments(await dbService.findTextMatches(GROUP, typed, await mentionNames()))).toEqual(
    expected,
  );
});

/**
 * Each call builds new objects, so two rows can only be equal by their content, not by reference.
 */
const row = (fields = {}, rest = {}): MessageRow => ({
  index: 3,
  message: messageFrom({ metaData: '{"viewOnce":true}', reactions: { like: [FRIEND] }, ...fields }),
  ...rest,
});

// The first case also holds that `showArrow: false` equals a missing one. The highlighted index is
// 3 because that is the row's own.
test.each([
  ["read anew", row({}, { showArrow: false }), true],
  ["reacted to", row({ reactions: { like: [FRIEND, OTHER] } }), false],
  ["sent", row({ isMsgSent: true }), false],
  ["highlighted", row({}, { highlightedMsgIndex: { index: 3 } }), false],
  ["selectable", row({}, { isCheckBoxShow: true }), false],
])("a row that is %s", (_, next, isEqual) => expect(areMessageEqual(row(), next)).toBe(isEqual));
