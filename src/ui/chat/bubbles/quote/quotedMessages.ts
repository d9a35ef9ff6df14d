import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";

type Held = readonly MessageRecord[];

// By the replying record, which the store replaces when the quoted message is edited, seen or erased.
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

/** The sender names the quoted message, so it is looked for in the reply's own chat only. */
export function readQuoted(reply: MessageRecord): Promise<MessageRecord | null> {
  const key = { conversationId: reply.conversationId, created: replyingToOf(reply) };
  const read =
    reads.get(reply) ??
    dbService.getMessagebyCreated(key, reply.isMessageFor).then((quoted) => {
      found.set(reply, quoted);
      return quoted;
    });
  reads.set(reply, read);
  return read;
}

/** So that a reply has its quote, and with it its height, before it scrolls into view. */
export function readQuotesAhead(held: Held): void {
  for (const reply of held) {
    if (!replyingToOf(reply)) continue;
    const quoted = quotedAtOnce(reply, held);
    // A held one is remembered too: it may slide out of the stretch while its reply is on screen.
    if (quoted === undefined) inBackground("Reading a quoted message", readQuoted(reply));
    else found.set(reply, quoted);
  }
}
