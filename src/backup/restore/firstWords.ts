/** What was written in a group before anybody had joined it goes on waiting for the first who does. */
import { currentUserNumber } from "@/core/account";
import { until } from "@/core/async/until";
import { chatsHeard } from "@/core/state/socket";
import { dbService } from "@/db";
import { IN_GROUP, WAITS } from "@/db/messages/filter";
import type { SqlRow, SqlStatement } from "@/device";
import { isListedByServer } from "@/groups/record/groups";
import { awaitsFirst } from "@/groups/standing";
import { userNumbersFrom } from "@/wire/fields";
import { listFrom, parseJson } from "@/wire/json";
import { type ConversationRecord, usersOf } from "@/wire/records/conversation";

/** After that, their author is asked. */
const LISTS_COME_WITHIN_MS = 600_000;

export interface FirstWords extends SqlRow {
  groupId: string;
  createds: string;
  /** Who was invited then, and who asked to join. */
  awaited: string | null;
}

/** What the restored phone was about to send in groups, and this one asks its author about. `schema` has the snapshot. */
export const unsentInGroups = (schema: string, account: string): SqlStatement => ({
  sql: `SELECT here.conversationId AS groupId, json_group_array(here.created) AS createds,
      (SELECT json_array(users, pendingRequests) FROM ${schema}.conversations
        WHERE isChatFor = ?1 AND chatId = here.conversationId) AS awaited
    FROM main.messages here CROSS JOIN ${schema}.messages there
    WHERE here.id IN (SELECT id FROM main.messages
        WHERE isMessageFor = ?1 AND user = ?1 AND ${WAITS} AND isMessageDelivered = 0 AND ${IN_GROUP})
      AND there.isMessageFor = ?1 AND there.conversationId = here.conversationId
      AND there.created = here.created AND there.user = ?1 AND there.isMessageDelivered IS NOT 0
    GROUP BY here.conversationId`,
  params: [account],
});

/** Whoever was invited since isn't meant: the others may have declined, and their words have been given up with that. */
function awaitsOnly(awaited: string | null, group: ConversationRecord, account: string): boolean {
  const before = [account, ...listFrom(parseJson(awaited ?? "")).flatMap(userNumbersFrom)];
  return [...usersOf(group), ...group.pendingRequests].every((number) => before.includes(number));
}

/**
 * Only the server knows who has joined since. Where nobody ever has, nothing can have left, and its author needn't be asked.
 */
export async function letFirstWordsWait(
  unsent: readonly FirstWords[],
  account: string,
): Promise<void> {
  if (unsent.length === 0 || !(await until(chatsHeard, Boolean, LISTS_COME_WITHIN_MS))) return;
  // The lists that have come may be another account's.
  if (account !== currentUserNumber()) return;
  for (const { groupId, createds, awaited } of unsent) {
    // The row of a group that has ended is as old as the backup.
    if (!isListedByServer(groupId)) continue;
    const group = await dbService.getConversationsbyId(groupId, account);
    if (!group || !awaitsFirst(group, account) || group.leftUsers.length > 0) continue;
    if (!awaitsOnly(awaited, group, account)) continue;
    for (const created of listFrom(parseJson(createds)).map(String)) {
      const key = { conversationId: groupId, created, user: account };
      await dbService.updateIsMessageDeliveredOnResend(key, account);
    }
  }
}
