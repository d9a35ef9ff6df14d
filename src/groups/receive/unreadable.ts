/** What no key opens is kept as it came, shows as on its way, and is asked for again. */
import { apiService } from "@/api";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { draftOf } from "@/messaging/arrivals/draft";
import type { ContentRule, Incoming } from "@/messaging/arrivals/incoming";
import { EClienLogTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { askAgain } from "../send/resending";

const unread = new WeakSet<WireMessage>();

/** Whether this very copy came in unread. */
export const isUnread = (message: WireMessage) => unread.has(message);

/** Content that was opened and then refused is dropped, and not asked for. */
function watched({ source, ...incoming }: Incoming): Incoming {
  const decrypt = async (message: WireMessage) => {
    const opened = await source.decrypt(message);
    if (!opened) unread.add(message);
    return opened;
  };
  return { ...incoming, source: { ...source, decrypt } };
}

/**
 * When a report was last sent, by account and group. Otherwise one member could have every other
 * phone send one for each of his messages.
 */
const reportedAt = new Map<string, number>();
const REPORTED_EVERY_MS = 60_000;

function report(stored: MessageRecord, account: string): void {
  const { created, type, user, conversationId } = stored;
  const name = `${account}:${conversationId}`;
  const age = performance.now() - (reportedAt.get(name) ?? Number.NEGATIVE_INFINITY);
  if (age < REPORTED_EVERY_MS) return;
  reportedAt.set(name, performance.now());
  const text = `${created} group message with type ${type} Message decryption failed at ${account} end, sent by ${user}`;
  const sending = apiService.addClientLog(stored, EClienLogTypes.MESSAGE_DECRYPTION, text);
  inBackground("Reporting an unreadable message", sending);
}

export function keptUnread({ decode }: ContentRule): ContentRule {
  return {
    async decode(incoming) {
      const { message } = incoming;
      const decoded = await decode(watched(incoming));
      if (decoded !== "unreadable" || !isUnread(message)) return decoded;
      return { ...draftOf(incoming, message.content), isDecryptionFailed: true };
    },
    async afterStoring({ message, account }) {
      if (!isUnread(message)) return;
      const stored = await dbService.getMessagebyCreated(message, account);
      if (!stored?.isDecryptionFailed) return;
      report(stored, account);
      await askAgain([stored], account);
    },
  };
}
