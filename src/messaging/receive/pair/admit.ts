import { createChatID, partnerInChat } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { arrivalOf } from "../../arrivals/arrival";
import type { Arrival } from "../../arrivals/incoming";

/** Stands for the chat with the message's author. */
const UNNAMED_CHAT = "chat_room";

/** The other member of `chatId`, if that is a chat of `account` in which `sender` may act. */
export function partnerFor(chatId: string, sender: string, account: string): string | undefined {
  const partner = partnerInChat(chatId, account);
  return sender === partner || sender === account ? partner : undefined;
}

/** Null for a message that has no business in the chat it names. The server's stamps outrank `user`. */
export function admit(
  message: WireMessage,
  account: string,
): (Arrival & { partner: string }) | null {
  const { sender, receiver = account, conversationId } = message;
  const author = sender ?? message.user;
  const chatId = conversationId === UNNAMED_CHAT ? createChatID(author, account) : conversationId;
  const partner = partnerFor(chatId, author, account);
  if (!partner || receiver !== account) return null;
  const arrival = arrivalOf(message, { author, chatId, account });
  return arrival && { ...arrival, partner };
}

/** Nobody but the server can write to a chat of one member. */
export function isAdminNotice({ type, conversationId }: WireMessage, account: string): boolean {
  return type === EMsgTypes.adminAction && conversationId === `${UNNAMED_CHAT}_${account}`;
}
