/** Own messages that are on their way to the server. It may take one that is erased here meanwhile. */
import { tolerate } from "@/core/debugLog";
import type { SqlStatement } from "@/device";
import type { MessageKey } from "@/wire/records/message";
import { write } from "../engine/execute";
import { UNSENT } from "../schema/tables/messageIndexes";
import { AMENDS_MESSAGE } from "../schema/tables/queuedEvents";
import { ALIVE, and, byKey, type Filter, isWithout, noneOf, where } from "./filter";

/** By id, which no other own message has. */
const leaving = new Set<string>();
/** Those of them that an erasure may have taken. */
const perhapsErased = new Set<string>();

/** What has been changed of messages that never left: else an edit would bring the others the words alone. */
export function heldChangesOf(rows: Filter): SqlStatement {
  for (const created of leaving) perhapsErased.add(created);
  const { sql, params } = and(rows, UNSENT, "sentTime IS NULL", noneOf("created", [...leaving]));
  return {
    sql: `DELETE FROM pendingSocketEvents WHERE ${AMENDS_MESSAGE}
      AND (eventFor, heldInChat, heldForMessage) IN
        (SELECT isMessageFor, conversationId, created FROM messages WHERE ${sql})`,
    params,
  };
}

/** The same for a message that was erased on its way, and hasn't left after all. */
async function dropHeldChanges(key: MessageKey, account: string): Promise<void> {
  const { conversationId, created } = key;
  const held = where(
    "eventFor = ? AND heldInChat = ? AND heldForMessage = ?",
    ...[account, conversationId, created],
  );
  const { sql, params } = and(held, AMENDS_MESSAGE, isWithout(byKey(account, key), ALIVE));
  await write(`DELETE FROM pendingSocketEvents WHERE ${sql}`, params);
}

/** Until the server has answered, what has been changed of the message outlasts it here, and follows if that has left. */
export async function whileLeaving<Answer>(
  key: MessageKey,
  account: string,
  send: () => Promise<Answer>,
): Promise<Answer> {
  const { created } = key;
  leaving.add(created);
  try {
    return await send();
  } catch (error) {
    if (perhapsErased.has(created)) {
      await tolerate("Dropping the changes of an erased message", dropHeldChanges(key, account));
    }
    throw error;
  } finally {
    leaving.delete(created);
    perhapsErased.delete(created);
  }
}
