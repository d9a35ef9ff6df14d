import { currentUserNumber } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { isOneToOne, partnerInChat } from "@/wire/chatId";
import { controlPorts } from "../../control/ports";
import { groupEngine } from "../../engines";
import { getFriendFromNativeSettings } from "../../friends/lookup";
import { processAllMessages } from "./offlineBatch";

async function takeInHeldMessages(): Promise<void> {
  const rows = await dbService.getUnProcessedMessages();
  await processAllMessages(rows);
  await dbService.deleteServerMessages({ messageIds: rows.map(({ id }) => Number(id)) });
}

async function takeInHeldGroupMessages(): Promise<void> {
  const rows = await dbService.getGroupUnProcessedMessages();
  if (rows.length === 0) return;
  // The rest waits on the server.
  const page = { data: rows, status: "ok", hasMore: true };
  await (await groupEngine.load()).processGroupMessages(page);
  await dbService.deleteServerMessages({ groupMessageIds: rows.map(({ id }) => Number(id)) });
}

async function openTappedChat(): Promise<void> {
  const chatId = prefs.notificationClickedId.get();
  if (!chatId) return;
  prefs.notificationClickedId.remove();
  if (!isOneToOne(chatId)) {
    await controlPorts.openQuickGroupChat(chatId);
    return;
  }
  const partner = partnerInChat(chatId, currentUserNumber());
  if (partner) await controlPorts.openQuickChat(chatId, await getFriendFromNativeSettings(partner));
}

/**
 * Takes in what the phone held while the app was closed, and opens the chat of a tapped notification.
 * A step that fails stops no other, and rows go only once they have been handed on.
 */
export async function startProcessingMessagesFromBackground(): Promise<void> {
  if (!currentUserNumber()) return;
  const steps = [takeInHeldMessages(), takeInHeldGroupMessages(), openTappedChat()];
  await Promise.all(steps.map((step) => tolerate("Catching up", step)));
}
