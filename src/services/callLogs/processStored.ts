import { isRefused } from "@/api/errors";
import { logOf, mayOpenChat, noticeOf, sendNotice, storeNotice } from "@/calls/records";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createKeyedQueue, createSharedRuns } from "@/core/async/serial";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { hasCallNotice } from "@/db/messages/callMessages";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { MessageRefusedError } from "@/messaging/outbox/handOver";
import { markCallIdAsNativeProcessed } from "@/messaging/state";
import { NEWS_LIFE_MS } from "@/transport";
import { ECallType } from "@/wire/enums";
import type { MessageDraft } from "@/wire/records/message";
import { addCallLog } from "./logs";
import {
  type NativeCallRecord,
  readStoredCalls,
  removeStoredCallLogs,
  resolveStoredCallLogFriendId,
} from "./storedCalls";

const inTurn = createKeyedQueue();
const telling = createSharedRuns<void>();

/** Its note goes last, as the app may be closed before the call is told. What isn't refused is told again by the next run. */
async function tell(id: string, notice: MessageDraft, other: string, account: string) {
  try {
    await sendNotice(notice, other, account);
  } catch (error) {
    const isOld = getAccurateTime() - Number(notice.created) > NEWS_LIFE_MS;
    if (!(isOld || error instanceof MessageRefusedError || isRefused(error))) throw error;
    logFailure("Telling of a call", error);
  }
  removeStoredCallLogs([id]);
}

async function logStoredCall(call: NativeCallRecord, other: string, account: string) {
  const hasNotice = await hasCallNotice(call.id, account);
  // A full disk may have taken the notice and not the log.
  const isLogged = hasNotice && (await dbService.getCallLogById(call.id)) !== null;
  const friend = await getFriendFromNativeSettings(other);
  if (account !== currentUserNumber()) return;

  const log = logOf(call, friend, account);
  const notice = noticeOf(call, log);
  // The notice is stored first: only a call that has one counts towards the badge.
  if (!hasNotice) await storeNotice(call, notice, friend, account);
  if (!isLogged) await addCallLog(log, account);
  if ((call.isOutgoing || call.isLost) && mayOpenChat(call, friend)) {
    const told = telling(`${account} ${call.id}`, () => tell(call.id, notice, other, account));
    inBackground("Telling of a call", told);
  } else removeStoredCallLogs([call.id]);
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
