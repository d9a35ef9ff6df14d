/*
 * Feeds a chat by writing rows straight into the messages table, and plays the partner's typing
 * through local events. Storing and deleting find the chat through the same ID, made from the
 * phone's own number and the partner's.
 */
import { stopTypingChannel, typingChannel } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { createChatID } from "@/wire/chatId";

export { openChatWith, seed } from "../../bench/groups/chat/probe";

/**
 * With 11 pauses and 13 line counts, which share no factor, a pairing comes back only after 143
 * messages.
 */
const PAUSES_MS = [0, 4, 0, 30, 9, 0, 0, 17, 2, 45, 0];
const LINES = [1, 1, 4, 1, 1, 1, 2, 1, 12, 1, 1, 3, 1];

async function chatWith(partner: string) {
  const me = (await import("@/core/account")).currentUserNumber();
  const connection = await (await import("@/db/engine/connection")).getDB();
  return { me, chatId: createChatID(me, partner), connection };
}

/** Texts of mixed heights in bursts. Later ones come just as the list rests and lets old rows go. */
export async function receive(partner: string, label: string, count: number): Promise<void> {
  const { me, chatId, connection } = await chatWith(partner);
  for (let n = 1, moment = 0; n <= count; n++) {
    // Strictly increasing even within one millisecond, so two rows of one call never share a
    // created value.
    moment = Math.max(moment + 1, Date.now());
    const text = `${label} ${n}.${"\nand more".repeat((LINES[n % LINES.length] ?? 1) - 1)}`;
    await connection.execute({
      sql: `INSERT INTO messages (isMessageFor, conversationId, created, time, type, messageType,
        content, user, isMine, renderTime) VALUES (?, ?, ?, ?, 'text', 'normal', ?, ?, 0, 1)`,
      params: [me, chatId, String(moment), String(moment), text, partner],
    });
    // From 208 to 376 every eighth message is followed by a longer rest: 208 waits 150 + 68 = 218
    // ms.
    const pause =
      n > 200 && n < 380 && n % 8 === 0 ? 150 + (n % 70) : PAUSES_MS[n % PAUSES_MS.length];
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

export async function remove(partner: string, created: string): Promise<void> {
  const { chatId, connection } = await chatWith(partner);
  await connection.execute({
    sql: "DELETE FROM messages WHERE conversationId = ? AND created = ?",
    params: [chatId, created],
  });
}

export function type(partner: string, isTyping: boolean): void {
  if (isTyping) emitLocalEvent(typingChannel(partner), { from: partner });
  else emitLocalEvent(stopTypingChannel(partner), { from: partner });
}
