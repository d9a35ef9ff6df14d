/** A chat begins as a row on this phone. The server and the friend learn of it at the first send. */

import { apiService } from "@/api";
import { requireCurrentUser } from "@/core/account";
import { createSharedRuns } from "@/core/async/serial";
import { inBackground, logFailure } from "@/core/debugLog";
import { type ErasedSince, hasGone, unlessErased, watchErasures } from "@/core/erasedSince";
import { isSpecialNumber } from "@/core/helpers/people";
import { dbService } from "@/db";
import type { Filter } from "@/db/messages/filter";
import { socketService } from "@/transport";
import { createChatID, partnerInChat } from "@/wire/chatId";
import { EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { type ConversationRecord, memberFlagsFrom } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import {
  type ChatConfigReply,
  conversationExistsReplyShape,
  isAccepted,
} from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import { APP_VERSION } from "@/wire/version";
import { isMuteOn } from "../chats/muted";
import { readServerChat, type ServerChat } from "../chats/serverChat";
import { emitOfflineLockEvent, repeatMute } from "../chats/settings";
import { updateChat } from "../chats/updateChat";
import { creator, getFriendFromServer, settleFriend } from "../friends/lookup";
import { assertSignedIn } from "../friends/store";
import { messagingPorts } from "../ports";
import { controlMessage } from "../telling/controlMessage";
import { landsInRequests, newConversation } from "./conversations";
import { controlEnvelope } from "./envelope";
import { MessageRefusedError, sendEventually } from "./handOver";
import { validateConversationToken } from "./push";

/** Chats that the server is known to hold. A deleted chat gets a new record, and is asked anew. */
const established = new WeakSet<ConversationRecord>();
const inProgress = createSharedRuns<ConversationRecord>();

function draftFor(account: string, to: string, friend: FriendProfile | null, isRequest?: boolean) {
  const isExempt = to === account || isSpecialNumber(account, true);
  return newConversation(account, to, {
    creatorHasOther: friend?.isInMyContacts ?? false,
    otherHasCreator: friend?.imHisFriend ?? false,
    isRequest: isRequest ?? (!isExempt && friend !== null && landsInRequests(friend)),
  });
}

/** Null if the chat isn't here and stays away, since `unless` holds or `isErased` says so. */
export async function listLocally(
  to: string,
  account: string,
  unless?: Filter,
  isErased?: ErasedSince,
): Promise<ConversationRecord | null> {
  const chatId = createChatID(account, to);
  const stored = await dbService.getConversationsbyId(chatId, account);
  if (stored) return stored;

  const draft = draftFor(account, to, await dbService.getFriendByNumber(to, account));
  // Without a push id: should the server know the chat, the first message hands one to the friend.
  const row = { ...draft, pushId: "", isSpam: false, isInFriendsSpam: draft.isSpam[to] };
  await unlessErased(isErased, () => dbService.addConversation(row, false, account, unless));
  return dbService.getConversationsbyId(chatId, account);
}

/**
 * Needs no connection, so that a first message is listed as soon as it is written. Rejects once `isErased`, or that message
 * would bring the chat back.
 */
export async function ensureLocalConversation(
  to: string,
  account = requireCurrentUser(),
  isErased?: ErasedSince,
): Promise<ConversationRecord> {
  const listed = await listLocally(to, account, undefined, isErased);
  if (!listed) throw new MessageRefusedError("The chat was erased meanwhile");
  return listed;
}

/** Null when the server doesn't know the chat, and nothing when it refuses to say. */
export async function askAbout(conversationId: string, account: string) {
  const event = EScoketEvents.checkConversationExists;
  const answer = await socketService.askServer(event, { conversationId });
  const held = checked(conversationExistsReplyShape, answer)?.message;
  return held && (held.isExist ? readServerChat(held, account) : null);
}

/** Tells somebody to whom the account writes for the first time how it may be reached. */
export async function addUserPrivacyToSpecificFriend(
  chatId: string,
  to: string,
): Promise<ChatConfigReply> {
  const me = creator();
  const content = JSON.stringify({
    allowMessages: me.allowMessages,
    allowCalls: me.allowCalls,
    allowVideoCalls: me.allowVideoCalls,
    allowGroupsInvitation: me.allowGroupsInvitation,
    allowVoiceNotes: me.allowVoiceNotes,
    publicKey: me.publicKey,
    appVersion: APP_VERSION,
  });
  const message = controlMessage({ type: EMsgTypes.userPrivacy, chatId, content });
  return sendEventually({ ...controlEnvelope(to, message), isNotificationEnabled: true });
}

/**
 * If the chat was erased meanwhile, the server alone would have it, and the friend's messages would
 * show in no list.
 */
async function assertNotErased(
  chatId: string,
  account: string,
  isErased?: ErasedSince,
): Promise<void> {
  const isGone = await hasGone(isErased);
  if (!isGone && (await dbService.getConversationsbyId(chatId, account))) return;
  throw new MessageRefusedError("The chat was erased before its first message left");
}

/** Creates the chat on the server or, given its former state, brings a deleted one back. */
async function announce(
  { chatId, isChatFor: from, bubbleMessageTimer }: ConversationRecord,
  to: string,
  deleted: ServerChat | null | undefined,
): Promise<boolean> {
  // A chat that was erased by itself may have been begun anew meanwhile.
  const isErased = watchErasures(from);
  const friend = await getFriendFromServer(to, from);
  const locks = await messagingPorts.getMyScreenshotLocksForFriend(to);
  // Stored before the server is asked: the person may choose anew until it answers.
  const enableChatLockObj = memberFlagsFrom(locks.enableChatLock);
  await dbService.updateConversationChatLockOnSS(chatId, { enableChatLockObj }, from);
  const { pushToken: pushId } = await validateConversationToken(chatId, from);
  const draft = draftFor(from, to, friend, deleted?.fields.isInFriendsSpam);
  const event = { to, from, conversation: { ...draft, bubbleMessageTimer, pushId, ...locks } };

  await assertNotErased(chatId, from, isErased);
  assertSignedIn(from);
  const creation = { ...event, type: EConvoType.CREATE };
  if (!isAccepted(await socketService.askServer(EScoketEvents.convoConfig, creation))) {
    throw new ExpectedError("The server refused the conversation");
  }
  await assertNotErased(chatId, from, isErased);
  if (deleted) await restore(chatId, event);
  else await repeatSettings(chatId, to, from);
  assertSignedIn(from);
  inBackground("Sending my permissions", addUserPrivacyToSpecificFriend(chatId, to));
  inBackground(
    "Applying the screenshot locks",
    messagingPorts.applyBlockUponSsToConversation(chatId, to),
  );
  return draft.isSpam[to] ?? false;
}

/** Repeats the locks and the mute, as the server has kept none of a chat that it didn't know. */
async function repeatSettings(chatId: string, to: string, account: string): Promise<void> {
  const chat = await dbService.getConversationsbyId(chatId, account);
  assertSignedIn(account);
  if (!chat) return;
  const { offlineLocked, offlineLockedBy } = chat;
  if (offlineLocked && offlineLockedBy === account) emitOfflineLockEvent({ chatId }, to, true);
  if (isMuteOn(chat)) repeatMute(chat);
}

async function restore(chatId: string, event: { from: string }): Promise<void> {
  try {
    await apiService.updateisDeletedInConversations(chatId);
    await assertNotErased(chatId, event.from);
    socketService.emitSocketEvent(EScoketEvents.convoConfig, {
      ...event,
      type: EConvoType.FETCH_ALL_CHATS,
    });
  } catch (error) {
    logFailure("Restoring a conversation", error);
  }
}

/** Resolves once the chat exists here and on the server. Callers of one chat share one creation. */
export async function ensureConversation(
  to: string,
  account = requireCurrentUser(),
): Promise<ConversationRecord> {
  return inProgress(`${account}:${to}`, async () => {
    const chat = await ensureLocalConversation(to, account);
    if (to === account || established.has(chat)) return chat;

    assertSignedIn(account);
    const asked = { ...chat };
    const held = await askAbout(chat.chatId, account);
    const isDeleted = held?.fields.isDeleted?.[account] === true;
    // A chat that was begun again on this device, or left out of the server's lists, lacks what was set in it.
    if (held && (isDeleted || held.fields.created !== asked.created)) {
      // Whether the chat is a request for the account is decided where that request is answered.
      const fields = { ...held.fields, isSpam: chat.isSpam };
      await updateChat(chat, { ...held, fields }, account, asked);
    }
    const isInFriendsSpam =
      held && !isDeleted ? held.fields.isInFriendsSpam : await announce(chat, to, held);
    if (isInFriendsSpam !== chat.isInFriendsSpam) {
      await dbService.updateConversationsbyId(chat.chatId, { isInFriendsSpam }, account);
    }
    established.add(chat);
    return chat;
  });
}

/** The chat, if the server is known to hold it. It creates nothing, and asks nobody. */
export async function getEstablishedConversation(
  chatId: string,
  account: string,
): Promise<ConversationRecord | null> {
  const chat = await dbService.getConversationsbyId(chatId, account);
  return chat && established.has(chat) ? chat : null;
}

/**
 * Creates the chat only if the server has never known it. For a call's notice, which brings a
 * deleted chat back by itself, unless the call was erased with it.
 */
export async function introduceChat(to: string, account: string): Promise<void> {
  const chatId = createChatID(account, to);
  const chat = await dbService.getConversationsbyId(chatId, account);
  if (!chat || established.has(chat) || (await askAbout(chatId, account))) return;
  await assertNotErased(chatId, account);
  await ensureConversation(to, account);
}

/**
 * Asks the server how the chat stands. Another device may have deleted it, so the next send asks
 * again. The stored chat takes over its timer, its offline lock and how much may still be written.
 * Its other fields may be newer here: a screenshot locks the chat before the friend says so, and
 * erased messages no longer count for its place in the list.
 */
export async function recheckConversation(chatId: string, account = requireCurrentUser()) {
  const partner = partnerInChat(chatId, account);
  // While somebody still reads and types, so that his message needn't wait for it.
  if (partner && partner !== account) void settleFriend(partner, account);
  const chat = await dbService.getConversationsbyId(chatId, account);
  if (chat) established.delete(chat);
  // Settings that are still to leave reach the server after this question.
  const hasUntold = await dbService.hasUntoldSettings(chatId, account);
  const asked = chat && { ...chat };
  const held = await askAbout(chatId, account);
  if (asked && held && !hasUntold) {
    const { bubbleMessageTimer = 0, offlineLockedBy = "", leftUntilAnswer } = held.fields;
    const fields = { ...asked, bubbleMessageTimer, offlineLockedBy, leftUntilAnswer };
    await updateChat(chat, { ...held, fields }, account, asked);
  }
  return held;
}
