/** The changes that an event which had waited for a connection still makes here, once the server has accepted it. */
import { requireCurrentUser } from "@/core/account";
import { dbService } from "@/db";
import { locksUnder } from "@/db/screenshots/policy";
import { EConvoType, EGroupEvents, EScoketEvents } from "@/wire/enums";
import { numberFrom, textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { conversationChanges } from "@/wire/records/conversation";
import { locksSetBy } from "@/wire/socket/chatLocks";
import { inChatOrder } from "../../arrivals/order";
import { storeMute } from "../../chats/settings";
import { groupEngine } from "../../engines";
import { markSent } from "../../outbox/handOver";

const LOCK_EVENTS = new Set<unknown>([EConvoType.OFFLINELOCK, EConvoType.OFFLINEUNLOCK]);
const MUTE_EVENTS = new Set<unknown>([EConvoType.MUTE, EConvoType.UNMUTE]);

async function repeatLocks({ chatId, to, ...maps }: Record<string, unknown>): Promise<void> {
  const account = requireCurrentUser();
  const partner = textFrom(to);
  const { chatLockedForObj } = locksSetBy(account, partner, {
    chatLockedForObj: maps.chatLockedFor,
  });
  await inChatOrder(textFrom(chatId), async () => {
    const chat = await dbService.getConversationsbyId(textFrom(chatId), account);
    if (!chat) return;
    // The settings may have changed since, on another device too.
    const settings = await dbService.getScreenshotSettings(account);
    const locks = { ...locksUnder(settings, partner, account), chatLockedForObj };
    await dbService.updateConversationChatLockOnSS(chat.chatId, locks, account);
  });
}

/** A notice has a row of its own, and the work that waited to mark it may have been killed since. */
async function markNoticeSent({ message }: Record<string, unknown>): Promise<void> {
  const account = requireCurrentUser();
  const { conversationId, created } = recordFrom(message);
  const key = {
    conversationId: textFrom(conversationId),
    created: textFrom(created),
    user: account,
  };
  const row = await dbService.getMessagebyCreated(key, account);
  if (row?.isMine && !row.isMsgSent) await markSent(key, account);
}

/**
 * A connection begins with the server's list of chats, which undoes what was set while offline. Which
 * timer holds is the server's to tell: another may have been chosen since.
 */
export async function processReplayedEvent(eventName: string, data: unknown): Promise<void> {
  if (eventName === EGroupEvents.GROUP_CONFIG) {
    return groupEngine.tell("Following a group's change", (groups) =>
      groups.followAcceptedRequest(data),
    );
  }
  if (eventName === EScoketEvents.chatConfig) return markNoticeSent(recordFrom(data));
  if (eventName !== EScoketEvents.convoConfig) return;
  const { type, conversation, from, chatId: mutedChat, muteFor, chosenAt } = recordFrom(data);
  // The work that waited for the server's answer may have been killed since.
  if (MUTE_EVENTS.has(type)) {
    const choice = { chosenAt: textFrom(chosenAt), account: requireCurrentUser() };
    return storeMute(textFrom(mutedChat), numberFrom(muteFor), choice);
  }
  if (type === EConvoType.UPDATE_CHAT_LOCK) return repeatLocks(recordFrom(data));
  if (!LOCK_EVENTS.has(type)) return;
  const { chatId = "", ...setting } = conversationChanges(recordFrom(conversation));
  const account = textFrom(from);
  await inChatOrder(chatId, async () => {
    if (!(await dbService.getConversationsbyId(chatId, account))) return;
    await dbService.updateConversationsbyId(chatId, setting, account);
  });
}
