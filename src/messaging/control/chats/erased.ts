/** Chats that are erased, here or on somebody's word. An erasure takes what was written up to its stamp. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { chatDeletedChannel } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { sayNews } from "@/core/store";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { ALL_CHATS } from "@/db/messages/delete/markers";
import type { Erasure } from "@/db/messages/delete/upTo";
import { createChatID, partnerInChat } from "@/wire/chatId";
import { numberFrom } from "@/wire/fields";
import type { FriendProfile } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { CALL_TIMES_DIFFER_BY_MS, writtenAt } from "@/wire/time";
import { refreshCallLogs } from "../../chats/callHistory";
import { deleteChatFromMessage } from "../../chats/housekeeping";
import { ensureLocalConversation } from "../../outbox/establish";
import type { ServerChat } from "./serverChat";

/** An event from before erasures were stamped means all that is here. */
export function stampOf(event: Record<string, unknown>): number {
  return numberFrom(event.upTo) || getAccurateTime();
}

async function listAgain(chatId: string, account: string): Promise<void> {
  const partner = partnerInChat(chatId, account);
  if (!partner) return;
  await ensureLocalConversation(partner, account);
  await dbService.setLastMessageOnMessageDelete(chatId, account);
}

/** A chat with nothing newer in it goes too, with its drafts. It writes before it waits. */
export async function applyErasure(
  chatId: string,
  erasure: Erasure,
  account: string,
): Promise<void> {
  const outcome = await dbService.eraseChatUpTo(chatId, erasure, account);
  if (outcome === "unlisted") await listAgain(chatId, account);
  if (outcome === "repeated" || account !== currentUserNumber()) return;
  inBackground("Counting missed calls", refreshCallLogs());
  if (outcome !== "removed") return;
  globalState.deletedChat = chatId;
  globalState.spamMessages = globalState.spamMessages.filter((chat) => chat.chatId !== chatId);
  emitLocalEvent(chatDeletedChannel(chatId));
}

/** A connection lists the server's chats before an erasure that waits here has reached it. */
export async function isAboutToBeErased(listed: ServerChat, account: string): Promise<boolean> {
  const { chatId, lastWritten, erasedUpTo, fields } = listed;
  const stored = await dbService.getErasuresOf(chatId, account);
  const untold = stored.filter(({ upTo }) => upTo > erasedUpTo);
  if (untold.length === 0) return false;
  // The newest may have been erased by itself before the chat was.
  const lastMarked = await dbService.getLastMarked(chatId, account);
  return untold.some(({ chatId: erasedChat, keptOutUpTo }) => {
    // The erasure of all never meant a chat that was opened since, in which nobody has written yet.
    const isMeant = erasedChat !== "" || keptOutUpTo >= Number(fields.created);
    // Its last message may be a call. For what is newer all the same, the server brings the chat back.
    const lastKnown = Math.max(keptOutUpTo, lastMarked) + CALL_TIMES_DIFFER_BY_MS;
    return isMeant && lastKnown >= lastWritten;
  });
}

/**
 * By a reverse PIN alone. Where the last message comes from a clock that runs ahead, the server takes the
 * chat's own erasure for the earlier of the two: the chat goes on there, and isn't announced again.
 */
export const isAboutToBeWiped = (listed: ServerChat, account: string): Promise<boolean> =>
  isAboutToBeErased({ ...listed, chatId: ALL_CHATS }, account);

/** Deletes a chat, and leaves it if it is on screen. */
export async function deleteChat(chat?: { chatId: string } | null): Promise<void> {
  if (chat) await deleteChatFromMessage(chat.chatId);
}

export function showChatErasedToast(friend: FriendProfile): void {
  if (!mayShowChats()) return;
  const isContact = friend.isInMyContacts && !friend.isBlockedByFriend;
  // One word of the sentence is bold: the name, whose blanks mustn't divide it.
  const name = (isContact ? friend.userName : friend.userAlias).replaceAll(" ", "\u00a0");
  const number = friend.userNumber.slice(6);
  const toastMessage = translateText("HAS_DELETED_THEIR_CHATS", number, name);
  const boldIndex = toastMessage.split(" ").findIndex((word) => word.includes(name));
  sayNews(toastMessage, { boldIndex });
}

/** Empties the chat with `friend`, whichever chat the message names, up to the message's own time. */
export async function processConversationDeletedMessage(
  message: Pick<WireMessage, "sender" | "user" | "created" | "time">,
  friend: FriendProfile,
  { account = requireCurrentUser(), keepsChat = true } = {},
): Promise<void> {
  const chatId = createChatID(account, friend.userNumber);
  await applyErasure(chatId, { upTo: writtenAt(message), keepsChat }, account);
  const isFromFriend = (message.sender ?? message.user) !== account;
  if (isFromFriend && account === currentUserNumber()) showChatErasedToast(friend);
}
