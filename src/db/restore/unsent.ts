/**
 * Own messages that hadn't left when another phone, or an earlier state of this one, was copied. Whether they have since,
 * nobody here can tell. If they left from here by themselves, they would be read as new, weeks later, and in a group by
 * people who weren't in it.
 */
import type { SqlStatement } from "@/device";
import { partnerInChat } from "@/wire/chatId";
import { hasTrait } from "@/wire/messageTypes";
import type { Values } from "../engine/statements";
import { ABOUT_TO_LEAVE, chatIdOf, typeHas } from "../messages/filter";

/**
 * Whether a row of another device counts as sent. That device still has its unsent rows, and sends them itself.
 * In the note to self only a file waits to be sent: a text there goes to nobody, and never counts
 * as sent.
 */
export function isSent(
  { isMine, isMsgSent, conversationId, type }: Values<"messages">,
  account: string,
): boolean {
  const isNote = partnerInChat(String(conversationId), account) === account;
  return !isMine || Boolean(isMsgSent) || (isNote && !hasTrait(String(type), "uploaded"));
}

/** Earlier releases have stored some numbers with a ".0". */
const IS_OWN = "CAST(user AS INTEGER) = CAST(isMessageFor AS INTEGER)";
const OWN_ABOUT_TO_LEAVE = `${ABOUT_TO_LEAVE} AND ${IS_OWN}`;
/** With an address in place of its path, a photo or video has gone up, and counts as sent on every phone. */
const IS_ON_SERVER = `${typeHas("captioned")}
  AND iif(json_valid(content), content ->> '$.path', content) GLOB 'https:*'`;
/** What a person has said to somebody else. With a time, the server had it before it was put back to an earlier copy. */
const IS_SAID = `${typeHas("content")} AND sentTime IS NULL AND (${IS_ON_SERVER}) IS NOT TRUE
  AND conversationId <> ${chatIdOf("isMessageFor", "isMessageFor")}`;

/**
 * What such a row has instead. Its author is asked about what he has said, as after a refusal. Any other row is the notice
 * of a setting or a capture, and counts as sent: by now it may say what no longer holds.
 */
export const UNSENT_ELSEWHERE = {
  isMsgSent: `iif(${OWN_ABOUT_TO_LEAVE} AND NOT (${IS_SAID}), 1, isMsgSent)`,
  isMessageDelivered: `iif(${OWN_ABOUT_TO_LEAVE} AND ${IS_SAID}, 0, isMessageDelivered)`,
  dotBadge: `iif(${OWN_ABOUT_TO_LEAVE} AND ${IS_SAID}, 1, dotBadge)`,
};

/** For a copy that is open by itself. */
export const settleUnsent: SqlStatement = {
  sql: `UPDATE messages SET ${Object.entries(UNSENT_ELSEWHERE)
    .map(([column, value]) => `${column} = ${value}`)
    .join(", ")} WHERE ${OWN_ABOUT_TO_LEAVE}`,
};

/** Once it has turned out, after the restore, that some of these had left. What a friend couldn't read says so by itself. */
export const clearLeft = (account: string): SqlStatement => ({
  sql: `UPDATE messages SET isMessageDelivered = 1, dotBadge = 0
    WHERE isMessageFor = ? AND isMine = 1 AND isMsgSent = 1 AND sentTime IS NULL
      AND isMessageDelivered = 0 AND isMediaDeliveryFailed IS NOT 1`,
  params: [account],
});
