import { apiService } from "@/api";
import { limitText, refusalText } from "@/api/refusalText";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { isHeldForPin } from "@/core/changedPin";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { friendNumbersInLots } from "@/messaging/friends/sync";
import { reconnect, socketService } from "@/transport";
import { EGroupEvents, EGroupTypes, EMsgSendTypes, EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { Refusal } from "@/wire/records/account";
import { eraseChatsOf, noteErasureOwed, purgeBackupsOf } from "../erasing/erase";
import { openEmptyApp, reportPin, setReversePinApplied, type UnlockTarget } from "./concealment";
import { sendUnsentProtections, unsentProtections } from "./protections";

/** Whoever is watching must not be kept waiting by a poor connection. */
const SERVER_WAIT_MS = 3000;

export interface PinCheckResult {
  /**
   * "empty_app": it was a decoy, whatever happens before the lock lifts. "undecided": nothing opens and no attempt
   * is counted; the person has been told why.
   */
  code: "move_forward" | "empty_app" | "invalid_pin" | "undecided";
}

function noticeFields(account: string, stamp = getUniqueMessageTime()) {
  const created = String(stamp);
  return {
    created,
    time: created,
    user: account,
    messageType: EMsgSendTypes.normal,
    imageMetaData: "",
    bubbleMessageAddedTime: "",
    duration: 0,
  };
}

export function emitGroupReversePinTrigger(): void {
  const me = currentUserNumber();
  socketService.emitSocketEvent(EGroupEvents.GROUP_REVERSE_PIN_TRGIGGERED, {
    userNumber: me,
    from: me,
    message: {
      ...noticeFields(me),
      content: me,
      type: EGroupTypes.DELETE_GROUP,
      renderTime: true,
      isMine: true,
      metaData: { to: me, from: me, sender: me, receiver: me },
      isMessageDelivered: true,
      lastDelivered: null,
      isMsgSent: false,
      remainingDeliveredTo: null,
      groupId: null,
      conversationId: null,
    },
  });
}

/** Has every friend's app erase the chat up to `upTo`. Rejects if there is no answer; the event then stays queued. */
export async function emitMessageReversePinTriggered(upTo?: number): Promise<void> {
  const me = requireCurrentUser();
  const lots = await friendNumbersInLots(me);
  if (currentUserNumber() !== me) return;
  const fields = noticeFields(me, upTo);
  const message = {
    ...fields,
    id: fields.created,
    conversationId: "",
    content: "",
    type: EMsgTypes.reversePinTriggered,
  };
  const event = EScoketEvents.REVERSE_PIN_TRIGGERED;
  const told = lots.map((friends) =>
    socketService.emitAndWait(event, { friends, message }, { deadlineMs: SERVER_WAIT_MS }),
  );
  await Promise.all(told);
}

/**
 * If the reverse PIN was switched on without a connection, the server may not know of it yet, and
 * would refuse the report.
 */
async function ensureServerKnows(account: string): Promise<void> {
  if (!("isReversePinEnabled" in unsentProtections(account))) return;
  const sent = withDeadline(sendUnsentProtections(), SERVER_WAIT_MS, "The reverse PIN's switch");
  await tolerate("Sending the reverse PIN's switch", sent);
}

/** Neither silence nor a limit is a refusal: the wipe must work without a connection, and after guesses. */
async function refusalOfReport(): Promise<Refusal | undefined> {
  try {
    const reply = await withDeadline(reportPin(true), SERVER_WAIT_MS, "The report");
    return reply.status === "error" && !limitText(reply.data) ? reply.data : undefined;
  } catch (error) {
    logFailure("Reporting the PIN", error);
    return undefined;
  }
}

/** Tells the friends of a reverse PIN, whose note goes unless another has been entered meanwhile. */
async function tellOf(upTo: number, account: string): Promise<void> {
  await tolerate("Telling the friends", emitMessageReversePinTriggered(upTo));
  const enteredAt = prefs.REVERSE_PIN_AT.of(account);
  if (enteredAt.get() === upTo) enteredAt.remove();
}

/** Runs at a start, for an app that was killed during a reverse PIN. The account's data here is gone by then. */
export async function finishReversePin(): Promise<void> {
  const account = currentUserNumber();
  const upTo = prefs.REVERSE_PIN_AT.of(account).get();
  // While concealing, the reverse PIN has just been entered, and its work goes on by itself.
  if (upTo && !isConcealing() && !isHeldForPin()) await tellOf(upTo, account);
}

/** The friends keep their chats with the account, so the account lists them again, with nothing in them. */
async function listChatsAgain(account: string): Promise<void> {
  await dbService.reopenAll(account);
  if (currentUserNumber() !== account) return;
  await reconnect();
}

export interface ReversePinOptions {
  target?: UnlockTarget;
  /** It was the server that recognised the reverse PIN. */
  isReported?: boolean;
}

/** Erases the account's chats and calls, here and at its friends', and opens an empty chat list. */
export async function applyRversePin({
  target = Screens.messages,
  isReported,
}: ReversePinOptions = {}): Promise<PinCheckResult> {
  const account = requireCurrentUser();
  void purgeBackupsOf(account, "reverse pin");
  emitGroupReversePinTrigger();
  const isKnown = ensureServerKnows(account);
  const upTo = await dbService.stampErasure(account);
  const enteredAt = prefs.REVERSE_PIN_AT.of(account);
  await Promise.all([
    noteErasureOwed(account),
    tolerate("Noting the reverse PIN", enteredAt.save(upTo)),
  ]);
  // What is noted is erased all the same, by the next start at the latest.
  if (currentUserNumber() !== account) return { code: "undecided" };
  await setReversePinApplied();
  inBackground("Clearing the missed calls", apiService.clearMissedCount());
  inBackground("Deleting the server's call records", apiService.deleteMyCallLogs());
  // What a failure leaves behind is still concealed.
  await tolerate("Erasing the chats", eraseChatsOf(account));

  await isKnown;
  const refusal = isReported ? undefined : await refusalOfReport();
  if (currentUserNumber() !== account) return { code: "undecided" };
  if (refusal !== undefined) {
    enteredAt.remove();
    inBackground("Listing the chats again", listChatsAgain(account));
    plainAlerts.show(refusalText(refusal));
    return { code: "undecided" };
  }
  // Waited for, since the empty chat list closes the connection.
  await tellOf(upTo, account);
  if (currentUserNumber() !== account) return { code: "undecided" };
  await openEmptyApp(target);
  return { code: "empty_app" };
}
