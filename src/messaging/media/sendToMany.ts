/** Shared and forwarded files: one message for each chat and file, each with a copy of its own. */
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { inBackground, logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { partnerInChat } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { formatNumber } from "@/wire/numbers";
import { isBlocked } from "@/wire/records/friend";
import { controlPorts } from "../control/ports";
import type { CompanionFile, MediaToShare } from "../engines";
import { getFreindFromServerAndUpdateToDB } from "../friends/lookup";
import { assertSignedIn } from "../friends/store";
import { type MediaToSend, sendAllMedia } from "./send";

async function openChat(chatId: string, account: string): Promise<unknown> {
  const partner = partnerInChat(chatId, account);
  if (!partner) return controlPorts.openQuickGroupChat(chatId);
  return controlPorts.openQuickChat(chatId, await getFreindFromServerAndUpdateToDB(partner));
}

/** The chat's own timer; null when nothing may be sent there. */
async function admit(chatId: string, account: string): Promise<number | null> {
  const partner = partnerInChat(chatId, account);
  if (!partner) return 0;
  const chat = await dbService.getConversationsbyId(chatId, account);
  if (chat?.chatLockedFor[account]) return null;
  const friend = await getFreindFromServerAndUpdateToDB(partner);
  if (friend.isBlockedByFriend) {
    alertService.show(translateText("NOT_ACCEPTING_MESSAGES", formatNumber(partner)));
  }
  return isBlocked(friend) ? null : (chat?.bubbleMessageTimer ?? 0);
}

/**
 * All messages are stored together, so that no kill leaves some chats without theirs. A chat that
 * can't be asked about stops no other. Rejects afterwards, with the first failure.
 */
async function sendToEach(
  chatIds: readonly string[],
  mediaFor: (chatId: string, timer: number) => readonly MediaToSend[],
): Promise<void> {
  const account = requireCurrentUser();
  const media: MediaToSend[] = [];
  const failures: unknown[] = [];
  for (const chatId of chatIds) {
    assertSignedIn(account);
    try {
      const timer = await admit(chatId, account);
      if (timer !== null) media.push(...mediaFor(chatId, timer));
    } catch (error) {
      logFailure("Sending a file to a chat", error);
      failures.push(error);
    }
  }
  assertSignedIn(account);
  await sendAllMedia(media);
  if (failures.length > 0) throw failures[0];
}

export function sendMediaMessageToMultipleUsers(
  chatIds: readonly string[],
  { files, bubbleDuration, viewOnce = false, ...media }: MediaToShare,
): Promise<void> {
  const account = requireCurrentUser();
  const only = chatIds.length === 1 ? chatIds[0] : undefined;
  if (only && only !== globalState.currentChat) {
    inBackground("Opening a chat", openChat(only, account));
  }
  const isVisual = hasTrait(media.type, "captioned");

  return sendToEach(chatIds, (chatId, timer) => {
    const isTimed = isVisual && !viewOnce && partnerInChat(chatId, account);
    const disappearsAfter = isTimed ? ((only ? bubbleDuration : undefined) ?? timer) : 0;
    return files.map(({ path, text, width, height }) => ({
      ...media,
      ...(isVisual && { viewOnce, text, imageMetaData: { width, height, viewOnce } }),
      chatId,
      paths: [path],
      isShared: true,
      disappearsAfter,
    }));
  });
}

export function sendVemmoFileToMultipleUsers(
  chatIds: readonly string[],
  { path, key: vemmoMeta, ...metaData }: CompanionFile,
): Promise<void> {
  const file = { type: EMsgTypes.vemmoMediaFile, paths: [path], isShared: true };
  return sendToEach(chatIds, (chatId) => [{ ...file, chatId, vemmoMeta, metaData }]);
}
