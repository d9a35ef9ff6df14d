/*
 * Pins the verdict that the journal rules give for a statement's text. Each row holds a mode, a
 * statement and the expected verdict, and the first rule that applies decides.
 */
import { expect, test } from "vitest";
import { shouldSaveThisChange } from "./journalRules";

const DELETION = "DELETE FROM messages WHERE isMessageFor = ? AND created = ?";

// Only assigned columns count as device columns: `isMsgSent = 1, content = ?` is saved because of
// `content`, and the `isMsgSent = 0` behind WHERE is not looked at. `isLastMessageSent` is no
// device column, so one such assignment is enough to save.
test.each([
  ["READ", DELETION, "not a write"],
  ["WRITE", "INSERT INTO messages (isMessageFor) VALUES (?)", "not an update or delete"],
  ["WRITE", "SELECT * FROM messages WHERE isMessageFor = ?", "not an update or delete"],
  ["WRITE", "UPDATE conversations SET title = ? WHERE isChatFor = ?", "table not in backup"],
  ["WRITE", "update Messages set content = ? where isMessageFor = ?", "saved"],
  ["WRITE", "UPDATE OR IGNORE messages SET conversationId = ? WHERE isMessageFor = ?", "saved"],
  [
    "WRITE",
    "UPDATE messages INDEXED BY messages_unread SET isMsgSent = 1, mediaProgress = ? WHERE isMessageFor = ?",
    "only device columns",
  ],
  [
    "WRITE",
    "UPDATE messages SET isMsgSent = 1, content = ? WHERE isMessageFor = ? AND isMsgSent = 0",
    "saved",
  ],
  [
    "WRITE",
    "UPDATE messages SET isMsgSent = ?, isLastMessageSent = ? WHERE isMessageFor = ? AND created = ?",
    "saved",
  ],
  ["WRITE", "DELETE FROM messages WHERE created = ?", "no account in query"],
])("%s %s: %s", (mode, sql, verdict) => {
  expect(shouldSaveThisChange(mode, sql)).toBe(verdict);
});
