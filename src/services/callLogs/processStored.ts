import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { getUniqueMessageTime } from "@/core/clock";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { readCalls } from "@/db/callLogs/callMessages";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { markCallIdAsNativeProcessed } from "@/messaging/state";
import { createChatID } from "@/wire/chatId";
import { ECallType, EMsgTypes } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageDraft } from "@/wire/records/message";
import { addCallLog } from "./logs";
import {
  type NativeCallRecord,
  readStoredCalls,
  removeStoredCallLogs,
  resolveStoredCallLogFriendId,
} from "./storedCalls";

const CALL_NOTICE_DURATION = 30;

const inTurn = createKeyedQueue();

function logOf(call: NativeCallRecord, friend: FriendProfile, account: string) {
  const myName = friend.imHisFriend ? friend.whatsMyName : formatNumber(account);
  const me = { userNumber: account, userName: myName };
  const [caller, receiver] = call.isOutgoing ? [me, friend] : [friend, me];
  return {
    callContainIDs: JSON.stringify([account, friend.userNumber]),
    callerName: caller.userName,
    callerProfileImage: corvelService.get().thumbLocalUrl ?? "",
    dateAdded: call.startTime || String(getUniqueMessageTime()),
    from: caller.userNumber,
    id: call.id,
    isAudioCall: call.isAudioCall,
    receiver: receiver.userNumber,
    receiverName: receiver.userName,
    status: call.status,
  };
}

function noticeOf(call: NativeCallRecord, logData: ReturnType<typeof logOf>): MessageDraft {
  const missed = call.status !== ECallType.COMPLETE;
  const callType = `${missed ? "Missed " : ""}${call.isAudioCall ? "Audio" : "Video"} Call`;
  const callDuration = { secs: 0, mins: 0, hours: 0, ...call.duration };
  return {
    conversationId: createChatID(logData.from, logData.receiver),
    created: logData.dateAdded,
    time: logData.dateAdded,
    type: EMsgTypes.acceptedCall,
    messageType: missed ? EMsgTypes.missedCall : EMsgTypes.acceptedCall,
    content: JSON.stringify({ callType, callDuration, logData, missed }),
    user: call.isOutgoing ? logData.receiver : logData.from,
    isMine: call.isOutgoing,
    duration: CALL_NOTICE_DURATION,
    renderTime: true,
    isMessageDelivered: true,
    isMsgSent: true,
  };
}

/** The call screen and the other party report the same call, and it gets one notice. */
async function hasNotice({ id }: NativeCallRecord, account: string): Promise<boolean> {
  return id !== "" && (await readCalls(account)).some(({ call }) => call.id === id);
}

async function logStoredCall(call: NativeCallRecord, other: string, account: string) {
  if (await hasNotice(call, account)) return removeStoredCallLogs([call.id]);
  const friend = await getFriendFromNativeSettings(other);
  if (account !== currentUserNumber()) return;

  const log = logOf(call, friend, account);
  const notice = noticeOf(call, log);
  const callNotMissed = call.isOutgoing || call.status === ECallType.COMPLETE;
  // The notice first: only a call that has one counts towards the badge.
  await dbService.addMessage(notice, { callNotMissed, account });
  await addCallLog(log, account);
  removeStoredCallLogs([call.id]);
}

/** Turns the account's ended calls into logs and chat notices. One that fails stays for the next run. */
export async function processStoredCallLogs(): Promise<void> {
  const account = requireCurrentUser();
  const runs = readStoredCalls().map(async (call) => {
    const hasEnded = call.status === ECallType.MISSED || call.status === ECallType.COMPLETE;
    const other = resolveStoredCallLogFriendId(call, account);
    if (!hasEnded || !other) return;
    markCallIdAsNativeProcessed(call.id);
    await inTurn(other, () => logStoredCall(call, other, account)).catch((error) =>
      logFailure("Logging a call", error),
    );
  });
  await Promise.all(runs);
}
