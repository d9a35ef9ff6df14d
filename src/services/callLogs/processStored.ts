import { logOf, mayOpenChat, noticeOf, sendNotice, storeNotice } from "@/calls/records";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { inBackground, tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import { hasCallNotice } from "@/db/messages/callMessages";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { markCallIdAsNativeProcessed } from "@/messaging/state";
import { ECallType } from "@/wire/enums";
import { addCallLog } from "./logs";
import {
  type NativeCallRecord,
  readStoredCalls,
  removeStoredCallLogs,
  resolveStoredCallLogFriendId,
} from "./storedCalls";

const inTurn = createKeyedQueue();

async function logStoredCall(call: NativeCallRecord, other: string, account: string) {
  const hasNotice = await hasCallNotice(call.id, account);
  // A full disk may have taken the notice and not the log.
  const isLogged = hasNotice && (await dbService.getCallLogById(call.id)) !== null;
  if (isLogged) return removeStoredCallLogs([call.id]);
  const friend = await getFriendFromNativeSettings(other);
  if (account !== currentUserNumber()) return;

  const log = logOf(call, friend, account);
  const notice = noticeOf(call, log);
  // The notice is stored first: only a call that has one counts towards the badge.
  if (!hasNotice) await storeNotice(call, notice, friend, account);
  await addCallLog(log, account);
  if ((call.isOutgoing || call.isLost) && mayOpenChat(call, friend)) {
    inBackground("Telling of a call", sendNotice(notice, other, account));
  }
  removeStoredCallLogs([call.id]);
}

/** Turns the account's ended calls into logs and chat notices. One that fails stays for the next run. */
export async function processStoredCallLogs(): Promise<void> {
  const account = requireCurrentUser();
  const runs = readStoredCalls().map(async (call) => {
    const hasEnded = call.status === ECallType.MISSED || call.status === ECallType.COMPLETE;
    const other = resolveStoredCallLogFriendId(call, account);
    if (!hasEnded || !other) return;
    markCallIdAsNativeProcessed(call.id, account);
    await tolerate(
      "Logging a call",
      inTurn(other, () => logStoredCall(call, other, account)),
    );
  });
  await Promise.all(runs);
}
