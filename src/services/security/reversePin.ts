import { apiService } from "@/api";
import { ApiError, isWrongSecret } from "@/api/errors";
import { limitText, refusalText } from "@/api/refusalText";
import { notePurge } from "@/backup/state/pendingPurges";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { createSharedRuns } from "@/core/async/serial";
import { isHeldForPin } from "@/core/changedPin";
import { corvelService } from "@/core/corvel";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { noteErasure } from "@/core/erasedSince";
import { Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { isSocketConnected } from "@/core/state/socket";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { friendNumbersInLots } from "@/messaging/friends/sync";
import { reconnect, socketService } from "@/transport";
import { EGroupEvents, EGroupTypes, EMsgSendTypes, EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { Refusal } from "@/wire/records/account";
import { forgetTyped, forgetTypedOnceDone, reverseCutShortAt } from "../erasing/cutShort";
import { eraseOwed, noteErasureOwed, purgeBackupsOf } from "../erasing/erase";
import { openEmptyApp, reportPin, setReversePinApplied, type UnlockTarget } from "./concealment";
import { ownPin } from "./ownPin";
import { sendUnsentProtections, unsentProtections } from "./protections";
import { dateOf, dateOfEarlierRun, noteClock, shownInEarlierRun } from "./reversePinDate";
import { callOffReversePin } from "./untoldReversePin";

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

/** Takes the account out of the groups that it was in by `upTo`. */
export function emitGroupReversePinTrigger(upTo?: number): void {
  const me = currentUserNumber();
  socketService.emitSocketEvent(EGroupEvents.GROUP_REVERSE_PIN_TRGIGGERED, {
    userNumber: me,
    from: me,
    message: {
      ...noticeFields(me, upTo),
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

/** While the password is made from the PIN, another password means another PIN. */
function isPinRefused(error: unknown): boolean {
  const isRefused = error instanceof ApiError && isWrongSecret(error.cause);
  return isRefused && !corvelService.get().isPsdChange;
}

/**
 * What the server has against the reverse PIN: it was switched off on another device, or the PIN changed. Neither silence
 * nor a limit is a refusal: the wipe must work without a connection, and after guesses. Never rejects.
 */
async function refusalOfReport(account: string): Promise<Refusal | undefined> {
  await ensureServerKnows(account);
  try {
    const { status, data } = await withDeadline(reportPin(true), SERVER_WAIT_MS, "The report");
    if (status === "error") return limitText(data) ? undefined : data;
    // To the server, what was typed is the PIN itself.
    return data.rpin ? undefined : "";
  } catch (error) {
    logFailure("Reporting the PIN", error);
    return isPinRefused(error) ? "" : undefined;
  }
}

/** Notes all that a reverse PIN erases, in one write. What a kill leaves undone, later starts and sign-ins finish. */
async function noteWipe(account: string, upTo: number, shown = Date.now()): Promise<void> {
  const noted = Promise.all([
    noteErasureOwed(account),
    noteClock(account, upTo, shown),
    prefs.REVERSE_PIN_AT.of(account).save(upTo),
    notePurge(account, upTo),
  ]).then(() => true);
  if (await tolerate("Noting the reverse PIN", noted, false)) void forgetTyped(account);
}

/** Asks the server, and unless it refuses, has it erase what it holds itself. */
async function eraseAtServer(account: string, isReported = false): Promise<Refusal | undefined> {
  const refusal = isReported ? undefined : await refusalOfReport(account);
  if (refusal === undefined && currentUserNumber() === account) {
    void purgeBackupsOf(account, "reverse pin");
    inBackground("Clearing the missed calls", apiService.clearMissedCount());
    inBackground("Deleting the server's call records", apiService.deleteMyCallLogs());
  }
  return refusal;
}

/** The server has refused it. If the account was left, that is asked anew once it is back. */
function callOff(account: string): void {
  if (currentUserNumber() === account) {
    inBackground("Calling off a reverse PIN", spareOthers(account));
  }
}

async function spareOthers(account: string): Promise<void> {
  await callOffReversePin(account);
  // The friends keep their chats with the account, so the account lists them again, with nothing in them.
  if (currentUserNumber() === account) await reconnect();
}

/** Has groups and friends follow. False if the account was left: then that waits until it is back. */
async function tellOthers(account: string, upTo: number): Promise<boolean> {
  if (currentUserNumber() !== account) return false;
  emitGroupReversePinTrigger(dateOf(upTo));
  await tolerate("Telling the friends", emitMessageReversePinTriggered(dateOf(upTo)));
  return currentUserNumber() === account;
}

/** Others know of it, so nothing calls it off any more, and the next start only goes on with the chats here. */
async function settle(account: string, upTo: number): Promise<void> {
  const enteredAt = prefs.REVERSE_PIN_AT.of(account);
  // Another may have been entered meanwhile.
  const isLatest = () => enteredAt.get() === dateOf(upTo);
  if (!isLatest()) return;
  await dbService.recordErasureOfAll({ upTo: dateOf(upTo) }, account);
  if (!isLatest()) return;
  enteredAt.remove();
  await forgetTypedOnceDone(account);
}

/**
 * At a start, ahead of any other PIN: judges an entry whose verdict a kill has cut short. The server is asked before
 * anything goes, since it may know of another PIN. What this notes, the start erases next.
 */
export async function judgeCutShort(): Promise<void> {
  const account = currentUserNumber();
  const typedAt = reverseCutShortAt(account);
  if (!typedAt) return;
  const stands = () => Boolean(corvelService.get().isReversePinEnabled) && !isHeldForPin();
  // What it erases may have been noted just before the kill.
  const isJudged = prefs.REVERSE_PIN_AT.of(account).get() >= typedAt;
  if (!isJudged && stands() && (await refusalOfReport(account)) === undefined && stands()) {
    // Not up to now: elsewhere the chats may have gone on for days. Nor sooner than what this phone has had, whatever its
    // clock says.
    const lastExchange = await dbService.getLastExchange(account);
    const servedAt = prefs.servedAt.of(account).get();
    const upTo = Math.max(dateOfEarlierRun(typedAt), lastExchange + 1, servedAt);
    await noteWipe(account, upTo, shownInEarlierRun(typedAt));
  } else await forgetTyped(account);
}

async function finish(account: string): Promise<void> {
  const upTo = prefs.REVERSE_PIN_AT.of(account).get();
  // While concealing, the reverse PIN has just been entered, and its work goes on by itself.
  if (!upTo || isConcealing() || isHeldForPin()) return;
  // After a quick login the PIN has yet to be typed, and the server is told of it by its digits.
  if (!ownPin()) return;
  if ((await refusalOfReport(account)) !== undefined) callOff(account);
  else if (await tellOthers(account, upTo)) await settle(account, upTo);
  // Its purge was noted with it, and has waited for this.
  backupEngine.tell("Purging the backup", (backup) => backup.catchUp("app-active"));
}

const finishing = createSharedRuns<void>();

/**
 * For a start or a sign-in: does elsewhere what a reverse PIN has still to do there, since the app was killed or the
 * account left. Its data here is gone by then.
 */
export function finishReversePin(): Promise<void> {
  const account = currentUserNumber();
  return finishing(account, () => finish(account));
}

export interface ReversePinOptions {
  target?: UnlockTarget;
  /** It was the server that recognised the reverse PIN. */
  isReported?: boolean;
}

/**
 * Erases the account's chats and calls, here and at its friends', and opens an empty chat list. Those here may be years of
 * chats, and go last, behind that list: whoever looks on mustn't notice, and the next start would go on with them. Others
 * hear of it from this run alone if nobody opens the app again.
 */
export async function applyRversePin({
  target = Screens.messages,
  isReported,
}: ReversePinOptions = {}): Promise<PinCheckResult> {
  const account = requireCurrentUser();
  // From here on, the chats are given up for certain, though they may go only once others have been told.
  noteErasure(Promise.resolve(true), account);
  const upTo = await dbService.stampErasure(account);
  await noteWipe(account, upTo);
  // What is noted is erased all the same, by the next start at the latest.
  if (currentUserNumber() !== account) return { code: "undecided" };
  await setReversePinApplied();
  // Without a line nobody else can hear of it yet, and nothing here has to wait.
  const early = isSocketConnected() ? undefined : eraseOwed(account);
  const refusal = await eraseAtServer(account, isReported);
  // Waited for, since the empty chat list closes the connection.
  const isTold = refusal === undefined && (await tellOthers(account, upTo));
  const close = async () => {
    if (isTold) await tolerate("Closing the chats", settle(account, upTo));
  };
  if (!early) await close();
  // Once more, since a full disk may have had no room for that before.
  const erased = (early ?? eraseOwed(account)).then(close);
  if (refusal !== undefined) {
    await erased;
    if (currentUserNumber() !== account) return { code: "undecided" };
    callOff(account);
    plainAlerts.show(refusalText(refusal));
    return { code: "undecided" };
  }
  if (currentUserNumber() !== account) return { code: "undecided" };
  await openEmptyApp(target);
  return { code: "empty_app" };
}
