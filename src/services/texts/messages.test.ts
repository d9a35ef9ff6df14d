import { FRIEND, OTHER, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { dbService } from "@/db";
import { messageFrom } from "@/wire/records/message";
import { filterMentionDataFromTextContent } from "./mentions";
import { areMessageEqual, type MessageRow } from "./messageRows";

withFreshDatabase();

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

const row = (fields = {}, rest = {}): MessageRow => ({
  index: 3,
  message: messageFrom({ metaData: '{"viewOnce":true}', reactions: { like: [FRIEND] }, ...fields }),
  ...rest,
});

test.each([
  ["read anew", row({}, { showArrow: false }), true],
  ["reacted to", row({ reactions: { like: [FRIEND, OTHER] } }), false],
  ["sent", row({ isMsgSent: true }), false],
  ["highlighted", row({}, { highlightedMsgIndex: { index: 3 } }), false],
  ["selectable", row({}, { isCheckBoxShow: true }), false],
])("a row that is %s", (_, next, isEqual) => expect(areMessageEqual(row(), next)).toBe(isEqual));
