/** A call's entry in the log and its notice in the chat, in the one form that both phones store. */

import { isFaultOfLine } from "@/api/errors";
import { corvelService } from "@/core/corvel";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { deletedCall } from "@/db/messages/callMessages";
import { wasErased } from "@/db/messages/delete/markers";
import { assertSignedIn } from "@/messaging/friends/store";
import { introduceChat, listLocally } from "@/messaging/outbox/establish";
import { addMessage } from "@/messaging/send/send";
import { emitCallLogsDeletedSync } from "@/messaging/telling/ownDevices";
import { createChatID } from "@/wire/chatId";
import { ECallType, EMsgTypes } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import { type MessageDraft, messageFrom } from "@/wire/records/message";
import { idOfNote } from "@/wire/time";

const CALL_NOTICE_DURATION = 30;

export interface EndedCall {
  /** The server's id, the same on both phones. */
  id: string;
  /** "completed" when the two have talked. */
  status: string;
  isOutgoing: boolean;
  isAudioCall: boolean;
  /** Server time at which it began, as text. */
  startTime: string;
  duration: Record<string, unknown>;
}

export function logOf(call: EndedCall, friend: FriendProfile, account: string) {
  const { userName, imageUrl } = corvelService.get();
  const me = { userNumber: account, userName: userName ?? "", imageUrl: imageUrl ?? "" };
  const [caller, receiver] = call.isOutgoing ? [me, friend] : [friend, me];
  return {
    callContainIDs: JSON.stringify([account, friend.userNumber]),
    callerName: caller.userName,
    callerProfileImage: caller.imageUrl,
    dateAdded: call.startTime || String(getUniqueMessageTime()),
    from: caller.userNumber,
    id: call.id,
    isAudioCall: call.isAudioCall,
    receiver: receiver.userNumber,
    receiverName: receiver.userName,
    status: call.status,
  };
}

export function noticeOf(call: EndedCall, logData: ReturnType<typeof logOf>): MessageDraft {
  const missed = call.status !== ECallType.COMPLETE;
  const callType = `${missed ? "Missed " : ""}${call.isAudioCall ? "Audio" : "Video"} Call`;
  // The other phone gets it too, and mustn't learn under which name its owner is kept here. Lists look that up.
  const told = { ...logData, [call.isOutgoing ? "receiverName" : "callerName"]: "" };
  const callDuration = { secs: 0, mins: 0, hours: 0, ...call.duration };
  return {
    conversationId: createChatID(logData.from, logData.receiver),
    created: logData.dateAdded,
    time: logData.dateAdded,
    type: EMsgTypes.acceptedCall,
    messageType: missed ? EMsgTypes.missedCall : EMsgTypes.acceptedCall,
    content: JSON.stringify({ callType, callDuration, logData: told, missed }),
    user: call.isOutgoing ? logData.receiver : logData.from,
    isMine: call.isOutgoing,
    duration: CALL_NOTICE_DURATION,
    renderTime: true,
    isMessageDelivered: true,
    isMsgSent: true,
  };
}

/** A stranger's chat may have to wait among the requests, so the caller's phone opens it for both. */
export const mayOpenChat = (call: EndedCall, friend: FriendProfile) =>
  call.isOutgoing || friend.isInMyContacts;

/**
 * This phone was in the call, so an erasure made since then takes the notice too, whatever else the
 * erasure lets in.
 */
async function wasErasedSince(notice: MessageDraft, account: string): Promise<boolean> {
  const erasures = await dbService.getErasuresOf(notice.conversationId, account);
  return erasures.some(({ upTo }) => Number(upTo) >= Number(notice.time));
}

/** The notice stands where the call began: whatever was written meanwhile stays the chat's newest. */
export async function storeNotice(
  call: EndedCall,
  told: MessageDraft,
  friend: FriendProfile,
  account: string,
): Promise<void> {
  const notice = { ...told, created: idOfNote(told.created) };
  const isGone = await dbService.isMessageMarked(deletedCall(call.id, account), account);
  if (isGone || (await dbService.isMessageKnown(messageFrom(notice), account))) return;
  // A person who erased the chat during the call would get it back, and mostly empty.
  if (await wasErasedSince(notice, account)) {
    return emitCallLogsDeletedSync([notice.created], [call.id]);
  }
  const unless = wasErased(messageFrom(notice), account);
  if (mayOpenChat(call, friend)) await listLocally(friend.userNumber, account, unless);
  const callNotMissed = call.isOutgoing || call.status === ECallType.COMPLETE;
  await dbService.addMessage(notice, { callNotMissed, account, unless });
  await dbService.setLastMessageOnMessageDelete(notice.conversationId, account);
}

/**
 * Without a line the notice waits in the socket's queue. The server makes a chat for it if there is
 * none.
 */
export async function sendNotice(notice: MessageDraft, to: string, account: string): Promise<void> {
  await introduceChat(to, account).catch((error: unknown) => {
    if (!isFaultOfLine(error)) throw error;
  });
  assertSignedIn(account);
  await addMessage(messageFrom(notice), { to });
}
