import { useEffect, useState } from "react";
import { closeCall } from "@/calls/controls";
import { type Call, mayMinimise } from "@/calls/currentCall";
import { emitModalData } from "@/core/modals";
import { setCallBackButtonClicked, useAppDispatch, useAppSelector } from "@/core/store";
import { createBackHandlers } from "@/device/shared/backHandlers";
import { takeHandedIn } from "@/services/links/intents";
import { Cover } from "@/ui/kit/layers/Cover";
import { dismissKeyboard } from "@/ui/shell/keyboard";
import { isSpared } from "@/ui/shell/modals/filled";
import { type Place, PlaceContext, useStanding } from "@/ui/shell/views/placeContext";
import { CallScreen } from "./call/CallScreen";
import { isFollowedUp, lingerOf, nameOf, statusOf } from "./call/phrases";
import { CallNotAnswered } from "./followUp/CallNotAnswered";
import { useCallStage } from "./useCallStage";

/** True once the end of the call has been shown long enough. */
function useHasLingered(call: Call): boolean {
  const [hasLingered, setLingered] = useState(false);
  const isOver = call.phase === "ended";
  const linger = lingerOf(call);
  useEffect(() => {
    if (!isOver) return;
    const timer = setTimeout(() => setLingered(true), linger);
    return () => clearTimeout(timer);
  }, [isOver, linger]);
  return hasLingered;
}

/** Whether the person had left the call to go on behind the screens when it ended. */
function useWasMinimised(call: Call, isMinimised: boolean): boolean {
  const [wasMinimised, setWas] = useState(false);
  if (call.phase !== "ended" && wasMinimised !== isMinimised) setWas(isMinimised);
  return call.phase === "ended" && wasMinimised;
}

/** One call over everything else, from its first ring to the question what to leave. */
export function CallLayer({ call }: { call: Call }) {
  const dispatch = useAppDispatch();
  const isMinimised = useAppSelector((state) => state.callBackButtonClicked);
  const hasLingered = useHasLingered(call);
  const wasMinimised = useWasMinimised(call, isMinimised);
  const [{ person }] = call.participants;

  const isAsking = hasLingered && isFollowedUp(call);
  const [isLeft, setLeft] = useState(false);
  const isGone =
    isLeft || (call.phase === "ended" && !isFollowedUp(call) && (hasLingered || wasMinimised));
  const isOpen = !isGone && !isMinimised;

  // Behind the screens there is nothing that has to leave first.
  useEffect(() => {
    if (isGone && wasMinimised) closeCall();
  }, [isGone, wasMinimised]);
  useEffect(() => {
    if (isOpen) dismissKeyboard();
  }, [isOpen]);

  useCallStage(call.phase);

  // These sheets would wait under the call, and be in the way after it. One in which somebody has chosen goes on then.
  useEffect(() => {
    if (!isSpared("ShareMediaModal", "filled")) emitModalData("ShareMediaModal", false);
    emitModalData("GroupMemberInfoModal", false);
    // What another app had shared is offered again.
    return () => void takeHandedIn();
  }, []);

  const minimise = () => dispatch(setCallBackButtonClicked(true));

  const [backHandlers] = useState(createBackHandlers);
  const followUp: Place = { ...useStanding(isOpen, isLeft), kind: "cover", backHandlers };
  const goBack = () => backHandlers.press() || setLeft(true);

  return (
    <Cover
      open={isOpen}
      onClosed={() => isGone && closeCall()}
      onClose={(mayMinimise(call) && minimise) || (isAsking && goBack) || undefined}
      // The call stands over all that is open when it comes, and under what is said meanwhile.
      rank="call"
      animation="fade"
      wide
      label={[nameOf(person), statusOf(call)].filter(Boolean).join(", ")}
      data-testid="callLayer"
    >
      {isAsking ? (
        <PlaceContext value={followUp}>
          <CallNotAnswered
            otherUser={person}
            isAudio={call.isAudio}
            notAnsweredText={statusOf(call)}
            onClose={(isFinished) => isFinished && setLeft(true)}
          />
        </PlaceContext>
      ) : (
        <CallScreen call={call} onMinimise={mayMinimise(call) ? minimise : undefined} />
      )}
    </Cover>
  );
}
