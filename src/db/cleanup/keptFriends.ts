/*
 * Decides in SQL which friends an account keeps: its contacts, those it has a one-to-one chat
 * with, and those named in its groups, including people who left or were rejected.
 */
import { currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";
import { chatIdOf } from "../messages/filter";

/** Conditions on a row `f` of `friends`. */
export const HAS_DIRECT_CHAT = `EXISTS (SELECT 1 FROM conversations c WHERE c.isChatFor = f.friendOf
  AND c.chatId = ${chatIdOf("f.friendOf", "f.userNumber")})`;

/**
 * The quotes around the number stop a short number from matching inside a longer one. `concat`
 * treats a NULL list as empty, where `||` would make the whole text NULL.
 */
export const IS_IN_A_GROUP = `EXISTS (SELECT 1 FROM conversations c
  WHERE c.isChatFor = f.friendOf AND c.isGroup = 1
    AND instr(concat(c.users, c.leftUsers, c.rejectedUsers), '"' || f.userNumber || '"'))`;

/**
 * `IS 1` gives 0 for NULL, so the condition can also be negated without losing rows.
 */
export const IS_KEPT_FRIEND = `(f.isInMyContacts IS 1 OR ${HAS_DIRECT_CHAT} OR ${IS_IN_A_GROUP})`;

/** The friends that are contacts or appear in a chat. */
export async function getContactNumbersInConversations(
  account = currentAccount(),
): Promise<string[]> {
  const rows = await readRows<{ userNumber: string }>(
    `SELECT DISTINCT userNumber FROM friends f WHERE friendOf = ? AND ${IS_KEPT_FRIEND}`,
    [account],
  );
  return rows.map(({ userNumber }) => userNumber);
}
