/** What no key opens is kept as it came, shows as on its way, and is asked for again. */
import { apiService } from "@/api";
import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { draftOf } from "@/messaging/receive/content/draft";
import type { ContentRule, Incoming } from "@/messaging/receive/incoming";
import { EClienLogTypes } from "@/wire/enums";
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
      const { created, type, user } = stored;
      const text = `${created} group message with type ${type} Message decryption failed at ${account} end, sent by ${user}`;
      const report = apiService.addClientLog(stored, EClienLogTypes.MESSAGE_DECRYPTION, text);
      inBackground("Reporting an unreadable message", report);
      await askAgain([stored], account);
    },
  };
}
