/** The one way in which an own change to a message is stored and told. */
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { Amendment } from "@/db/messages/ifRefused";
import type { Amended } from "@/wire/messageTypes";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { amendInTurn } from "../arrivals/order";
import { AMENDING } from "../chats/amendments";
import { assertSignedIn } from "../friends/store";
import { emitSealed } from "../outbox/handOver";
import { commitAndTellChat } from "../outbox/queue";
import type { Sealed } from "../outbox/sealer";

export interface OutgoingChange {
  sealed: Sealed;
  /** The id under which the change travels, which is its time. */
  created: string;
}

interface OwnChange {
  type: Amended;
  /** Null when nobody else is told. */
  outgoing: OutgoingChange | null;
  /** Begins all writes at once, for one commit. */
  store(): Promise<unknown>[];
}

/** An own message that hasn't left yet will bring the others what it shows by then. */
async function amendmentOf(
  row: MessageRecord,
  { type, created }: { type: Amended; created: string },
  account: string,
): Promise<Amendment | undefined> {
  if (row.isMine && !row.isMsgSent) return undefined;
  const { conversationId, created: about, user } = row;
  const at = await dbService.getNotedTime({ conversationId, type, user: account }, about, account);
  const before = { at, ...AMENDING[type].read(row, account) };
  return { conversationId, created: about, user, type, at: Number(created), before };
}

/**
 * Changes a stored message, behind earlier changes in its chat. `decide` is given the message as it is by then, and gives
 * null to leave it so. One that is gone stays gone.
 */
export function amend(
  key: MessageKey,
  account: string,
  decide: (row: MessageRecord) => OwnChange | null | Promise<OwnChange | null>,
): Promise<void> {
  const { conversationId: chatId } = key;
  return amendInTurn(chatId, async () => {
    const row = await dbService.getMessagebyCreated(key, account);
    if (!row) return;
    assertSignedIn(account);
    const change = await decide(row);
    if (!change) return;
    const { type, outgoing, store } = change;
    const { created: about } = row;
    const created = outgoing?.created ?? String(getUniqueMessageTime());
    const note = { conversationId: chatId, user: account, type, created, time: created };
    const ifRefused = outgoing ? await amendmentOf(row, { type, created }, account) : undefined;
    await commitAndTellChat(
      { account, chatId },
      {
        // An earlier one from the account's other device may still be on its way, or lie on an earlier phone.
        change: () => Promise.all([...store(), dbService.noteIfLatest(note, about, account)]),
        tell: () => outgoing && emitSealed(outgoing.sealed, account),
        about,
        ifRefused,
      },
    );
  });
}
