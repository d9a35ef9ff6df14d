import { createChatID, partnerInChat } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import type { WireMessage } from "@/wire/socket/chatConfig";

/** A message whose author is known to be in its chat, before his record has been looked up. */
export interface Arrival {
  readonly message: WireMessage;
  readonly chatId: string;
  readonly partner: string;
  readonly account: string;
  readonly isOwnCopy: boolean;
}

const MOMENT = /^\d{1,16}$/;

/** Stands for the chat with the message's author. */
const UNNAMED_CHAT = "chat_room";

/** The other member of `chatId`, if that is a chat of `account` in which `sender` may act. */
export function partnerFor(chatId: string, sender: string, account: string): string | undefined {
  const partner = partnerInChat(chatId, account);
  return sender === partner || sender === account ? partner : undefined;
}

/** Null for a message that has no business in the chat it names. The server's stamps outrank `user`. */
export function admit(message: WireMessage, account: string): Arrival | null {
  const { sender, receiver = account, conversationId, created, time } = message;
  const author = sender ?? message.user;
  const chatId = conversationId === UNNAMED_CHAT ? createChatID(author, account) : conversationId;
  const partner = partnerFor(chatId, author, account);
  if (!partner || receiver !== account || !MOMENT.test(created)) return null;
  return {
    message: {
      ...message,
      user: author,
      conversationId: chatId,
      time: MOMENT.test(time) ? time : created,
    },
    chatId,
    partner,
    account,
    isOwnCopy: author === account,
  };
}

/** Nobody but the server can write to a chat of one member. */
export function isAdminNotice({ type, conversationId }: WireMessage, account: string): boolean {
  return type === EMsgTypes.adminAction && conversationId === `${UNNAMED_CHAT}_${account}`;
}
