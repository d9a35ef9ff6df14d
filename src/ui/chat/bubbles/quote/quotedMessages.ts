import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";
import { keepIfSame } from "../../session/keepIfSame";

type Held = readonly MessageRecord[];

// What was read, by the replying record, which the store replaces when the quoted message is
// edited, seen or erased.
const reads = new WeakMap<MessageRecord, Promise<MessageRecord | null>>();
const found = new WeakMap<MessageRecord, MessageRecord | null>();
const indexes = new WeakMap<Held, Map<string, MessageRecord>>();

/** `created` of the message that this one quotes; empty when it shows no quote. */
export function replyingToOf(message: MessageRecord): string {
  if (message.isRepliedMessageDeleted) return "";
  return message.metaData.replyingTo ?? message.imageMetaData.replyingTo ?? "";
}

function byCreated(held: Held): Map<string, MessageRecord> {
  const index = indexes.get(held) ?? new Map(held.map((message) => [message.created, message]));
  indexes.set(held, index);
  return index;
}

/** Without waiting: null when there is no such message, undefined until it has been read. */
export function quotedAtOnce(reply: MessageRecord, held: Held): MessageRecord | null | undefined {
  return byCreated(held).get(replyingToOf(reply)) ?? found.get(reply);
}

export const isHeld = (reply: MessageRecord, held: Held): boolean =>
  byCreated(held).has(replyingToOf(reply));

/** The sender names the quoted message, so it is looked for in the reply's own chat only. */
export function readQuoted(reply: MessageRecord): Promise<MessageRecord | null> {
  const key = { conversationId: reply.conversationId, created: replyingToOf(reply) };
  const read =
    reads.get(reply) ??
    dbService.getMessagebyCreated(key, reply.isMessageFor).then((quoted) => {
      const current = keepIfSame(found.get(reply), quoted);
      found.set(reply, current);
      return current;
    });
  reads.set(reply, read);
  return read;
}

/**
 * Reads the quoted message once more: a file that has come, or a photo that was opened once, leaves
 * no mark on the reply.
 */
export function readQuotedAgain(reply: MessageRecord): Promise<MessageRecord | null> {
  reads.delete(reply);
  return readQuoted(reply);
}

/** Reads quotes ahead, so that a reply has its full height before it scrolls into view. */
export function readQuotesAhead(held: Held): void {
  for (const reply of held) {
    if (!replyingToOf(reply)) continue;
    const quoted = quotedAtOnce(reply, held);
    // A quoted message that is held is remembered too: it may slide out of the stretch while its
    // reply is on screen.
    if (quoted === undefined) inBackground("Reading a quoted message", readQuoted(reply));
    else found.set(reply, quoted);
  }
}
