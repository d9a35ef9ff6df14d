/** From a call button to a call, or to the reason why there is none. */
import { isRefused } from "@/api/errors";
import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { alertService, showMessage } from "@/core/alerts";
import { mayShowChats } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { inBackground, logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { emitModalData } from "@/core/modals";
import { handleCallPermissions } from "@/core/permissions";
import { callState } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { getChangedFriend } from "@/messaging/friends/lookup";
import { ECALLSTATES } from "@/wire/enums";
import { padNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { startNewCall } from "./device";
import { runningCall } from "./lifecycle";
import { callPorts } from "./ports";
import { placeScriptCall } from "./script";

/** Two presses within this time are one impatient press. */
const ATTEMPT_MS = 2000;
/** Longer would feel like a button that does nothing. */
const ANSWER_MS = 4000;
/** Older apps know only calls that they run themselves. */
const CALL_SERVICE_SINCE = 5.16;

let lastAttempt = { at: Number.NEGATIVE_INFINITY, ended: "" };

function obstacleTo(number: string): TextKey | undefined {
  if (globalState.isRecordingVoice) return "CANT_PLACE_A_CALL_DURING_VOICE_RECORDING";
  if (padNumber(number) === currentUserNumber()) {
    return "YOU_CAN_NOT_PLACE_A_CALL_TO_YOUR_OWN_NUMBER";
  }
  const isTaken = runningCall() || callState.get().isIncomingCallData;
  return isTaken ? "CANT_PLACE_ANOTHRE_CALL" : undefined;
}

/** What stands between a caller and somebody's phone. */
export function rightToCall(
  friend: Pick<FriendProfile, "allowCalls" | "allowVideoCalls" | "imHisFriend"> &
    Partial<Pick<FriendProfile, "isBlockedByMe" | "isBlockedByFriend">>,
  isAudio: boolean,
): "may" | "blockedByMe" | "blockedByFriend" | "takesNone" | "contactsOnly" {
  if (friend.isBlockedByMe) return "blockedByMe";
  if (friend.isBlockedByFriend) return "blockedByFriend";
  const allowed = isAudio ? friend.allowCalls : friend.allowVideoCalls;
  if (allowed === ECALLSTATES.DISABLED) return "takesNone";
  return allowed === ECALLSTATES.ALLOW_EVERYONE || friend.imHisFriend ? "may" : "contactsOnly";
}

/** Whether both phones have a call service, and the server wants it used. */
function takesCallService(friend: Pick<FriendProfile, "callingMedium" | "appVersion">): boolean {
  return (
    checkFeatureAccess("newCall") &&
    corvelService.get().callingMedium !== "old" &&
    friend.callingMedium !== "old" &&
    callPorts.getFloatedAppVersion(friend.appVersion || undefined) >= CALL_SERVICE_SINCE
  );
}

/** Offers to ask somebody, who takes calls from his contacts alone, to become one. */
async function offerRequest(friend: FriendProfile, isAudio: boolean): Promise<void> {
  const account = requireCurrentUser();
  const wantsToAsk = await alertService.ask({
    message: translateText(isAudio ? "UNSOLICITED_CALLS_TEXT" : "UNSOLICITED_VIDEO_CALLS_TEXT"),
    confirmText: translateText("SEND_REQUEST"),
    cancelText: translateText("CLOSE"),
    noTitle: true,
  });
  if (!wantsToAsk) return;
  if (friend.allowMessages === ECALLSTATES.FRIENDS) {
    alertService.show(translateText("USER_MESSAGE_PRIVACY_ONLY_FRIENDS"), {
      buttonText: translateText("CLOSE"),
      noTitle: true,
    });
    return;
  }
  await callPorts.askToBeAdded(friend, account);
}

function explainClosedLine(friend: FriendProfile, isAudio: boolean): void {
  const closeCallback = () => emitModalData("CallNotAnsweredModal", false);
  emitModalData("CallNotAnsweredModal", true, { isAudio, otherUser: friend, closeCallback });
}

/**
 * Whom a person lets call is what his phone has told, and it tells contacts alone. For anybody
 * else, and before a call is refused, the server is asked. Without an answer the last word holds;
 * the server judges each call anyway.
 */
async function findCallee(number: string, isAudio: boolean): Promise<FriendProfile> {
  const known = await dbService.getFriendByNumber(number);
  const asking = getChangedFriend(number);
  if (!known?.publicKey) return asking;
  if (known.isInMyContacts && rightToCall(known, isAudio) === "may") {
    inBackground("Renewing the key of somebody called", asking);
    return known;
  }
  try {
    return await withDeadline(asking, ANSWER_MS, "Asking who may be called");
  } catch (error) {
    if (isRefused(error)) throw error;
    logFailure("Asking who may be called", error);
    return known;
  }
}

async function place(
  friend: FriendProfile,
  isAudio: boolean,
  isWanted: () => boolean,
): Promise<void> {
  if (!isWanted()) return;
  const right = rightToCall(friend, isAudio);
  if (right === "blockedByMe") return alertService.show(translateText("ALERT34"));
  if (right === "blockedByFriend") return alertService.show(translateText("ALERT35"));
  if (right === "takesNone") return explainClosedLine(friend, isAudio);
  if (right === "contactsOnly") return offerRequest(friend, isAudio);
  if ((await handleCallPermissions(isAudio)) !== "ok") return;
  if (!isWanted() || obstacleTo(friend.userNumber)) return;

  if (takesCallService(friend)) startNewCall(friend, isAudio);
  else inBackground("Placing a call", placeScriptCall(friend, isAudio));
}

/** Places a call, or says why not. A second press within two seconds belongs to the first. */
export async function newInitCall(
  friend: FriendProfile | null,
  number: string,
  isAudio: boolean,
): Promise<void> {
  const attempt = { at: performance.now(), ended: callState.get().endedCallId };
  const isSameAccount = watchAccount();
  // By the time of an answer, the phone may be locked, or another account signed in.
  const isWanted = () => isSameAccount() && mayShowChats();
  // Whoever has hung up since means another call.
  const isSecondPress =
    attempt.at - lastAttempt.at < ATTEMPT_MS && attempt.ended === lastAttempt.ended;
  if (!isWanted() || runningCall() || isSecondPress) return;
  lastAttempt = attempt;
  const obstacle = obstacleTo(friend?.userNumber ?? number);
  if (obstacle) return showMessage(translateText(obstacle));

  callState.set({ isRequestingCall: true });
  try {
    await place(await findCallee(friend?.userNumber ?? number, isAudio), isAudio, isWanted);
  } catch (error) {
    const isUnknown = isRefused(error);
    const text = isUnknown ? "ALERT35" : "ERROR_CONNECTING_CALL_PLEASE_TRY_AGAIN_LATER";
    alertFailure("Placing a call", error, translateText(text));
  } finally {
    callState.set({ isRequestingCall: false });
  }
}
