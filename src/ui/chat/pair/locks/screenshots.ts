/** What follows when the person captures the screen with a chat in front. */
import { EListners } from "@/core/channels";
import { checkIfScreenShotMessageDisabled } from "@/core/corvel/featureAccess";
import { inBackground } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { mergeChatLocks, NO_LOCKS } from "@/messaging/chats/storedLocks";
import { ensureLocalConversation } from "@/messaging/outbox/establish";
import { ownMessage } from "@/messaging/send/ownMessage";
import { addMessage } from "@/messaging/send/send";
import { CaptureProtection, isCaptureExempt } from "@/services/security/screenCapture";
import { EMsgTypes } from "@/wire/enums";
import type { TypeWith } from "@/wire/messageTypes";
import { isLockedForMe } from "../../session/state";
import { hasBegun, type PairSession, type PairState } from "../state";

/**
 * How long to wait after a lock is lifted before looking whether a recording still runs.
 */
const RECORDING_CHECK_MS = 2000;

type Capture = TypeWith<"capture">;

async function sendNotice({ chatId, me, peer, bubbleDuration }: PairState, type: Capture) {
  const created = String(getUniqueMessageTime());
  const notice = ownMessage({
    account: me,
    chatId,
    created,
    content: created,
    bubbleMessageAddedTime: created,
    type,
    duration: bubbleDuration,
    metaData: { type: globalState.activeProfile ? "profile" : "chat" },
  });
  // The order matters: the chat's row has to be there before the notice is stored, and the notice
  // is stored before it is sent, so one taken offline shows at once.
  await ensureLocalConversation(peer.person.userNumber, me);
  await dbService.addMessage(notice, { account: me });
  await Promise.all([
    dbService.setMyLastMessageLocal({ created, type, user: me }, chatId),
    addMessage(notice, { to: peer.person.userNumber }),
  ]);
}

/**
 * Locks the chat on this phone alone and at once: the partner's phone does the same when the notice
 * gets there.
 */
async function applyLocalChatLockOnScreenShot({ chatId, me, peer }: PairState) {
  const chat = await dbService.getConversationsbyId(chatId, me);
  if (!chat?.blockUponSsFor[peer.person.userNumber] || chat.chatLockedFor[me]) return;
  await mergeChatLocks(chatId, { ...NO_LOCKS, chatLockedForObj: { [me]: true } }, me);
}

/**
 * A capture for which this is true gets neither notice nor lock, since sendSSmsg returns before
 * both.
 */
function goesUnreported({ me, peer, isNoteToSelf }: PairState): boolean {
  const isExempt = isCaptureExempt() || checkIfScreenShotMessageDisabled(me);
  return isExempt || isNoteToSelf || isSpecialNumber(peer.person.userNumber);
}

function sendSSmsg(state: PairState, type: Capture): void {
  if (!state.isInFront || goesUnreported(state)) return;
  // The two run side by side, so a slow or failing notice doesn't hold up the lock.
  inBackground("Reporting a screen capture", sendNotice(state, type));
  inBackground("Locking a captured chat", applyLocalChatLockOnScreenShot(state));
}

/** A recording that got the person locked out may still run when they are let back in. */
function checkRecordingAfterUnblock(session: PairSession): () => void {
  let wasLocked = isLockedForMe(session.get());
  let timer: ReturnType<typeof setTimeout> | undefined;
  function check(): void {
    // Reads the session when the timer fires, so it counts whether the chat is in front then. If
    // the recording still runs and the partner's wish stands, the chat is locked again.
    if (CaptureProtection.isScreenRecording()) sendSSmsg(session.get(), EMsgTypes.screenRecording);
  }
  const unsubscribe = session.subscribe(() => {
    // The session tells of other changes too, so only a flip of the lock goes on. Unlocking starts
    // the timer; a new lock within 2000 ms clears it before check runs.
    if (isLockedForMe(session.get()) === wasLocked) return;
    wasLocked = !wasLocked;
    clearTimeout(timer);
    if (!wasLocked) timer = setTimeout(check, RECORDING_CHECK_MS);
  });
  return () => {
    clearTimeout(timer);
    unsubscribe();
  };
}

/** For the chat in front. Returns the function that ends it. */
export function reportCaptures(session: PairSession): () => void {
  const stopChecking = checkRecordingAfterUnblock(session);
  const stopListening = subscribeTo(EListners.ScreenshotTaken, () => {
    // In a chat not yet begun, a notice would be the first thing in it, so nothing is reported.
    if (hasBegun(session.get())) sendSSmsg(session.get(), EMsgTypes.screenShot);
  });
  return () => {
    stopChecking();
    stopListening();
  };
}
