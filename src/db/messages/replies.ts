import { getUniqueMessageTime } from "@/core/time/clock";
import type { MessageKey } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import type { Values } from "../engine/statements";
import { REPLY } from "../schema/tables/messageIndexes";
import { and, type Filter, inChat, oneOf, where } from "./filter";
import { setColumnsQuietly } from "./rows";

/** The id that a JSON column quotes. `->> '$'` undoes a second encoding and leaves a single one. */
function quotedBy(column: string): string {
  const decoded = `(${column} ->> '$')`;
  return `CASE WHEN NOT json_valid(${column}) THEN NULL
    WHEN json_valid(${decoded}) THEN ${decoded} ->> 'replyingTo' END`;
}

/** Changes the chat's replies to the listed messages. A failure here never fails the operation before it. */
export async function markReplies(
  chat: Filter,
  createds: readonly string[],
  marks: Values<"messages">,
): Promise<void> {
  if (createds.length === 0) return;
  const inText = oneOf(quotedBy("metaData"), createds);
  const inMedia = oneOf(quotedBy("imageMetaData"), createds);
  const quoting = where(`(${inText.sql} OR ${inMedia.sql})`, ...inText.params, ...inMedia.params);
  await setColumnsQuietly(marks, and(chat, REPLY, quoting), "replies");
}

export function markRepliesToDeleted(chat: Filter, createds: readonly string[]): Promise<void> {
  const marks = { isRepliedMessageDeleted: true, forceCalculateMessageHeightFlag: true };
  return markReplies(chat, createds, marks);
}

/** Stamps the replies with the time, so that their quotes are drawn again after every edit. */
export function editRepliedMessagesByCreated({
  conversationId,
  created,
}: MessageKey): Promise<void> {
  return markReplies(inChat(currentAccount(), conversationId), [created], {
    isRepliedMessageEdited: String(getUniqueMessageTime()),
    forceCalculateMessageHeightFlag: true,
  });
}
