/*
 * Draws the current call over the app: the full layer, and for a minimised video call also a small
 * picture that brings the layer back. The call comes from `currentCall`, the minimised state from
 * a flag in the store that the banner handler and the picture both set. While a call runs, screen
 * capture stays locked, and `callState` tells other code whether the call is in front. A tapped
 * message banner minimises the call first and opens the chat after it.
 */
import { useEffect, useSyncExternalStore } from "react";
import { LockedCall } from "@/account/lock/LockedCall";
import { type Call, currentCall, mayMinimise } from "@/calls/currentCall";
import { isAppLocked, isProofOwed, subscribeToLock } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { callState } from "@/core/state/calls";
import { chatInFront } from "@/core/state/chatInFront";
import { setCallBackButtonClicked, useAppDispatch, useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { openQuickChat, openQuickGroupChat } from "@/services/chat/opening";
import { lockCaptureForCall, unlockCaptureAfterCall } from "@/services/security/screenCapture";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { showBanner } from "@/ui/shell/banner/banners";
import { isOneToOne } from "@/wire/chatId";
import { messageFrom } from "@/wire/records/message";
import { CallBox } from "./box/CallBox";
import { CallLayer } from "./CallLayer";
import { TheirPicture } from "./call/Pictures";
import { useCameraBreak } from "./call/useCameraBreak";

const BANNER_MS = 4000;
const SLIDE_IN_MS = 500;
/** The call leaves the screen before the chat comes. */
const CHAT_AFTER_MS = 150;

/** A message that comes meanwhile can be read without hanging up. */
function useMessageBanner(): void {
  const dispatch = useAppDispatch();
  useLocalEvent(EListners.inCallMessageNotification, ({ message, friend }) => {
    const { conversationId } = messageFrom(message);
    const banner = showBanner({
      sender: friend,
      message,
      image: friend.imageUrl,
      durationMs: BANNER_MS,
      animationMs: SLIDE_IN_MS,
    });
    const opened = banner.then(async (wasTapped) => {
      // Read only after the banner has gone, because the call may have ended or changed meanwhile.
      // With no call left, a tap still opens the chat.
      const call = currentCall.get();
      // One that rings, or asks what to leave, stays in front.
      if (!wasTapped || (call && !mayMinimise(call))) return;
      dispatch(setCallBackButtonClicked(true));
      await delay(CHAT_AFTER_MS);
      // Checked after the wait, so that a chat which is in front by now isn't opened a second
      // time.
      if (chatInFront.get() === conversationId) return;
      const way = { isFromBanner: true };
      await (isOneToOne(conversationId)
        ? openQuickChat(conversationId, friend, way)
        : openQuickGroupChat(conversationId, way));
    });
    inBackground("Opening a chat during a call", opened);
  });
}

/** The other person, over the app's screens. */
function MinimisedPicture({ call }: { call: Call }) {
  const dispatch = useAppDispatch();
  const restore = () => dispatch(setCallBackButtonClicked(false));
  return (
    <CallBox top={76} bottom={86} label={translateText("RETURN_TO_CALL")} onPress={restore}>
      <TheirPicture participant={call.participants[0]} isAudio={false} />
    </CallBox>
  );
}

/** The call that there is: over the screens, or small among them. */
export function CallView() {
  const call = useStore(currentCall);
  const isMinimised = useAppSelector((state) => state.callBackButtonClicked);
  // An ended call no longer runs, but `CallLayer` still gets it, to show how it ended and ask what
  // to leave.
  const isRunning = call !== null && call.phase !== "ended";
  const isInFront = isRunning && !isMinimised;
  const isLocked = useSyncExternalStore(subscribeToLock, isAppLocked);
  const isOwed = useSyncExternalStore(subscribeToLock, isProofOwed);
  useMessageBanner();
  useCameraBreak(call);
  useEffect(() => {
    callState.set({ isCallLayerVisible: isInFront });
    return () => callState.set({ isCallLayerVisible: false });
  }, [isInFront]);

  useEffect(() => {
    // Depends on running alone, so minimising the call doesn't release the lock on capture. The
    // cleanup does, once the phase turns to "ended" or the view goes.
    if (!isRunning) return;
    lockCaptureForCall();
    return unlockCaptureAfterCall;
  }, [isRunning]);

  // Has to come after the hooks above, which React expects in the same order at each render.
  if (!call) return null;
  // No lock covers the call where a page stands in its place, such as that of a forced update.
  if (isOwed && !isLocked) return <LockedCall />;
  // The key gives a new call a fresh layer, so that a lingering end or a closed follow-up of the
  // last one isn't carried over.
  return (
    <>
      <CallLayer key={call.key} call={call} />
      {isRunning && isMinimised && !call.isAudio && <MinimisedPicture call={call} />}
    </>
  );
}
