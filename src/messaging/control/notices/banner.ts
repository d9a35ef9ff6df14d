/** The banner for a message in a chat that isn't open. Whether one is due is the caller's decision. */

import { currentUserNumber } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { pathFinder } from "@/core/media/mediaPaths";
import { isInCall } from "@/core/state/calls";
import { defaultImage } from "@/core/theme/pictures";
import { dbService } from "@/db";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { userNumbersFrom } from "@/wire/fields";
import { type FriendRecord, friendProfileFrom } from "@/wire/records/friend";
import type { MessageDraft } from "@/wire/records/message";
import { checkIfFriends } from "../../friends/lookup";
import { type BannerSender, controlPorts } from "../ports";

const SHOWN_MS = 4000;
const SLIDE_IN_MS = 500;

/** A person's picture is for those whom they keep as a contact. */
function pictureOf({ groupName, imHisFriend, thumbBase64, imageUrl }: BannerSender): string {
  if (groupName !== undefined) return imageUrl || defaultImage;
  return (imHisFriend && (thumbBase64 || imageUrl)) || defaultImage;
}

/** Of a text or a file, the open chat tells by a sound of its own. */
export function playSoundFor(type: string, isInChat = false): void {
  if (isInCall()) return;
  if (type === EMsgTypes.screenShot) controlPorts.playIncomingInAppScreenShotSound();
  else if (type === EMsgTypes.reaction) controlPorts.playIncomingInAppReactionSound();
  else if (isInChat) controlPorts.playIncomingSound();
  else controlPorts.playIncomingInAppSound();
}

/**
 * Resolves when the banner has gone. During a call, the call's screen shows the message instead. Who
 * wants no banners hears the sound alone, and nothing during a call.
 */
export async function showInAppNotification(
  message: MessageDraft,
  sender: BannerSender,
): Promise<{ pressed: boolean }> {
  if (!mayShowChats()) return { pressed: false };
  if (corvelService.get().messageNotificationAlertType === "sound_only") {
    playSoundFor(message.type);
    return { pressed: false };
  }
  if (isInCall()) {
    emitLocalEvent(EListners.inCallMessageNotification, { message, friend: sender });
    return { pressed: false };
  }
  const isSameAccount = watchAccount();
  const image = pictureOf(sender);
  const request = { sender, message, image, durationMs: SHOWN_MS, animationMs: SLIDE_IN_MS };
  const tapped = controlPorts.showBanner(request);
  playSoundFor(message.type);
  return { pressed: (await tapped) && isSameAccount() };
}

async function announceInChat(chatId: string, friend: FriendRecord, message: MessageDraft) {
  const { pressed } = await showInAppNotification(message, friendProfileFrom(friend));
  if (pressed) await controlPorts.openQuickChat(chatId, friend, { isFromBanner: true });
}

type GroupMessage = MessageDraft & { mentionUsers?: unknown };

async function announceInGroup(chatId: string, message: GroupMessage) {
  const isSameAccount = watchAccount();
  const { user } = await checkIfFriends(message.user ?? "");
  const group = await dbService.getConversationsbyId(chatId);
  if (!isSameAccount()) return;
  const sender: BannerSender = {
    ...friendProfileFrom(user),
    ...(group?.isGroup && {
      groupName: group.groupName,
      imageUrl: pathFinder(group.thumbLocalUrl) || group.imageUrl,
      thumbBase64: "",
      imHisFriend: false,
    }),
    isMentioned: userNumbersFrom(message.mentionUsers).includes(currentUserNumber()),
  };
  const { pressed } = await showInAppNotification(message, sender);
  if (pressed) {
    await controlPorts.openQuickGroupChat(message.conversationId, { isFromBanner: true });
  }
}

export function showMessageBanner(banner: {
  chatId: string;
  friend: FriendRecord;
  message: MessageDraft;
}): void {
  inBackground("Showing a banner", announceInChat(banner.chatId, banner.friend, banner.message));
}

/** For a message of either kind of chat; `friend` is needed for a one-to-one chat only. */
export function initInAppNotification(
  message: GroupMessage,
  friend: FriendRecord | null | undefined,
  details: { chatId: string },
): void {
  const { conversationId: chatId } = message;
  if (!isOneToOne(chatId)) {
    inBackground("Showing a banner", announceInGroup(details.chatId, message));
  } else if (friend) {
    showMessageBanner({ chatId, friend, message });
  }
}
