/** What a server that was put back to an earlier copy may have forgotten. */
import { getAccurateTime } from "@/core/time/clock";
import type { Absence } from "@/wire/socket/init";
import { HAS_MISSING_RECIPIENTS } from "./groups/reports";
import { MARKER_LIFE_MS } from "./messages/delete/markers";
import {
  ALIVE,
  and,
  chatIdOf,
  HAS_CONTENT,
  IN_GROUP,
  ofAccount,
  oneOf,
  typeHas,
  where,
} from "./messages/filter";
import { setColumns } from "./messages/rows";
import { AWAITING_REPORT } from "./schema/tables/messageIndexes";

/** With whom nobody writes any more. */
const CLOSED_CHATS = `SELECT ${chatIdOf("friendOf", "userNumber")} FROM friends
  WHERE friendOf = ? AND (isBlockedByMe = 1 OR isBlockedByFriend = 1)`;

/**
 * Has own messages that left then sent once more, unless their readers have reported them, or their group isn't among the
 * `listed` chats any more. They keep `sentTime`, which says that they leave as before, and that nobody is notified: whoever
 * wasn't there was notified then. What is older than the markers could come back to somebody who has erased it.
 */
export function queueUnconfirmed(
  { since, until }: Absence,
  listed: readonly string[],
  account: string,
): Promise<void> {
  const earliest = Math.max(since, getAccurateTime() - MARKER_LIFE_MS);
  const isListed = oneOf("conversationId", listed);
  const unconfirmed = and(
    ofAccount(account),
    AWAITING_REPORT,
    typeHas("content"),
    ALIVE,
    HAS_CONTENT,
    where("user = ? AND sentTime BETWEEN ? AND ?", account, earliest, until),
    "isMsgSent = 1 AND myOwnSyncMessage IS NOT 1 AND isMessageDelivered IS NOT 0",
    "deliveredTime IS NULL AND lastDelivered IS NULL AND isMediaAvailable IS NOT 0",
    where(
      `(NOT (${IN_GROUP}) OR ${isListed.sql} AND ${HAS_MISSING_RECIPIENTS})`,
      ...isListed.params,
    ),
    where(`conversationId NOT IN (${CLOSED_CHATS})`, account),
  );
  return setColumns({ isMsgSent: false }, unconfirmed, "awaitingReport");
}
