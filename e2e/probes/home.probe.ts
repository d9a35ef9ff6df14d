/*
 * Puts chats and settings into the running app and reads its unread count back. Seeding writes
 * straight into the local database, while the other functions go through messaging, the API and
 * the store. Each function imports what it needs when called, and the import here is a type only.
 */
import type { MessageDraft } from "@/wire/records/message";

export interface SeededChat {
  name: string;
  message?: Partial<MessageDraft>;
  unread?: number;
  chat?: Record<string, unknown>;
}

const HOUR_MS = 3_600_000;

/** Stores contacts who aren't on the server, each with a chat; the first one is the latest. */
export async function seedChats(chats: readonly SeededChat[]): Promise<void> {
  const { dbService } = await import("@/db");
  const { requireCurrentUser } = await import("@/core/account");
  const { createChatID } = await import("@/wire/chatId");
  const me = requireCurrentUser();

  for (const [index, { name, message, unread = 0, chat }] of chats.entries()) {
    const userNumber = String(700_000_000 + index);
    const chatId = createChatID(me, userNumber);
    // Each chat is five hours older than the one before: index 2 lies ten hours back.
    const at = Date.now() - index * 5 * HOUR_MS;
    const names = { userName: name, userAlias: name };
    const flags = { isInMyContacts: true, imHisFriend: true };
    await dbService.addFriend({ userNumber, secretKey: "00", ...names, ...flags }, true);
    const members = { chatContainIDs: [me, userNumber], creator: me };
    await dbService.addConversation({ chatId, created: at, updated: at, ...members, ...chat });
    // Even `unread` 0 stores one message. With 3, `earlier` runs 2, 1, 0, so the times rise by a
    // millisecond up to `at`, unless `message` sets its own.
    for (let earlier = Math.max(unread, 1) - 1; earlier >= 0; earlier--) {
      const time = String(at - earlier);
      await dbService.addMessage({
        conversationId: chatId,
        created: time,
        time,
        type: "text",
        messageType: "normal",
        content: `Hello from ${name}`,
        user: userNumber,
        ...message,
      });
    }
    // A chat without unread messages still got one message above, so its count is set to zero.
    if (unread === 0) await dbService.updateConversationCountToZero(chatId);
  }
}

export async function sendText(to: string, text: string): Promise<void> {
  const { messagesService } = await import("@/messaging");
  await (await messagesService.sendText({ to, text })).sent;
}

export async function takeStrangersAsRequests(): Promise<void> {
  const { apiService } = await import("@/api");
  await apiService.updateUser({ allowMessages: "ALLOW_CONTACT_REQ" });
}

export async function unreadChats(): Promise<number> {
  const { appStore } = await import("@/core/store");
  return appStore.getState().unreadChatCount;
}
