import { createBurstCollector } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import type { WireMessage } from "@/wire/socket/chatConfig";
import type { GroupAcknowledgement } from "@/wire/socket/groups";

const MOST_AT_ONCE = 500;

const release = createBurstCollector<GroupAcknowledgement["messages"][number]>(
  EScoketEvents.GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID,
  (messages, userNumber): GroupAcknowledgement => ({ userNumber, messages }),
  { delay: 100, maxItems: MOST_AT_ONCE },
);

/**
 * Lets the server drop this device's copy of a message. To be called only once its content is
 * safely stored.
 */
export function emitRemoveMessage(
  { created, conversationId, user }: Pick<WireMessage, "created" | "conversationId" | "user">,
  account?: string,
): void {
  release({ messageId: created, chatId: conversationId, sender: user }, account);
}
