import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import type { MessageDraft, MessageKey, MessageRecord } from "@/wire/records/message";
import { FRIEND, ME, OTHER } from "./database";

export const CHAT = createChatID(ME, FRIEND);
export const OTHER_CHAT = createChatID(ME, OTHER);
export const GROUP = "group-1";

const NOON = new Date(2024, 4, 15, 12).getTime();

/** A message id and time, `ms` after noon of a day in the past. */
export function at(ms: number): string {
  return String(NOON + ms);
}

/** A text from `FRIEND` in `CHAT`, unless `fields` say otherwise. */
export function received(ms: number, fields: Partial<MessageDraft> = {}): MessageDraft {
  return {
    conversationId: CHAT,
    created: at(ms),
    time: at(ms),
    type: "text",
    messageType: "normal",
    content: `message ${ms}`,
    user: FRIEND,
    ...fields,
  };
}

/** The same from `ME`, accepted by the server. */
export function own(ms: number, fields: Partial<MessageDraft> = {}): MessageDraft {
  return received(ms, { user: ME, isMine: true, isMsgSent: true, ...fields });
}

export async function store(...drafts: MessageDraft[]): Promise<void> {
  for (const draft of drafts) await dbService.addMessage(draft);
}

/** Somebody's reaction in `CHAT`, as the database lists it beside the message's own map. */
export function listReaction(messageId: string, emoji: string, sender = FRIEND): Promise<void> {
  return dbService.addOrUpdateReaction({
    conversationId: CHAT,
    messageId,
    sender,
    receiver: undefined,
    emoji,
    messageReactions: undefined,
    created: undefined,
    time: undefined,
    reactionFor: undefined,
  });
}

export async function read(key: MessageKey): Promise<MessageRecord> {
  const message = await dbService.getMessagebyCreated(key);
  if (!message) throw new Error(`No message ${key.created} is stored in ${key.conversationId}`);
  return message;
}

/** The `ms` that each message was made with. */
export function moments(messages: readonly { created: string | null }[] | null): number[] {
  return (messages ?? []).map(({ created }) => Number(created) - NOON);
}
