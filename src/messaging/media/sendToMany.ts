/** Shared and forwarded files: one message for each chat and file, each with a copy of its own. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { hasGone } from "@/core/erasedSince";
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
import { checkIfFriends } from "../friends/lookup";
import { assertSignedIn } from "../friends/store";
import { type MediaToSend, sendAllMedia } from "./send";

async function openChat(chatId: string, account: string): Promise<unknown> {
  const partner = partnerInChat(chatId, account);
  if (!partner) return controlPorts.openQuickGroupChat(chatId);
  return controlPorts.openQuickChat(chatId, (await checkIfFriends(partner)).user);
}

/**
 * The chat's own timer; null when nothing may be sent there. The server isn't asked, so that a file can wait for a
 * connection as a text does.
 */
async function admit(chatId: string, account: string): Promise<number | null> {
  const partner = partnerInChat(chatId, account);
  if (!partner) return 0;
  const chat = await dbService.getConversationsbyId(chatId, account);
  if (chat?.chatLockedFor[account]) return null;
  const friend = await dbService.getFriendByNumber(partner, account);
  if (friend?.isBlockedByFriend) {
    alertService.show(translateText("NOT_ACCEPTING_MESSAGES", formatNumber(partner)));
  }
  return friend && isBlocked(friend) ? null : (chat?.bubbleMessageTimer ?? 0);
}

/**
 * All messages are stored together or none, so that no kill leaves some chats without theirs, and whoever tries again
 * sends nothing twice. Resolves with the chats that have got them.
 */
async function sendToEach(
  chatIds: readonly string[],
  mediaFor: (chatId: string, timer: number) => readonly MediaToSend[],
): Promise<string[]> {
  const account = requireCurrentUser();
  const media: MediaToSend[] = [];
  for (const chatId of chatIds) {
    const timer = await admit(chatId, account);
    if (timer !== null) media.push(...mediaFor(chatId, timer));
  }
  assertSignedIn(account);
  await sendAllMedia(media);
  return chatIds.filter((chatId) => media.some((one) => one.chatId === chatId));
}

export async function sendMediaMessageToMultipleUsers(
  chatIds: readonly string[],
  { files, bubbleDuration, viewOnce = false, ...media }: MediaToShare,
): Promise<string[]> {
  const account = requireCurrentUser();
  const isOnly = chatIds.length === 1;
  const isVisual = hasTrait(media.type, "captioned");

  const reached = await sendToEach(chatIds, (chatId, timer) => {
    const isTimed = isVisual && !viewOnce && partnerInChat(chatId, account);
    const disappearsAfter = isTimed ? ((isOnly ? bubbleDuration : undefined) ?? timer) : 0;
    return files.map(({ path, text, width, height }) => ({
      ...media,
      ...(isVisual && { viewOnce, text, imageMetaData: { width, height, viewOnce } }),
      chatId,
      paths: [path],
      isShared: true,
      disappearsAfter,
    }));
  });
  const [only] = reached;
  const isHere = only === globalState.currentChat || account !== currentUserNumber();
  if (isOnly && only && !isHere && !(await hasGone(media.isErased))) {
    inBackground("Opening a chat", openChat(only, account));
  }
  return reached;
}

export function sendVemmoFileToMultipleUsers(
  chatIds: readonly string[],
  { path, key: vemmoMeta, ...metaData }: CompanionFile,
): Promise<string[]> {
  const file = { type: EMsgTypes.vemmoMediaFile, paths: [path], isShared: true };
  return sendToEach(chatIds, (chatId) => [{ ...file, chatId, vemmoMeta, metaData }]);
}
