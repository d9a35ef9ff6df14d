/*
 * Gathers app state, lock and call events into one listener, and uses that to pause a media
 * element. The returned function ends all four subscriptions together.
 */
import { type RefObject, useEffect } from "react";
import { mayShowChats, subscribeToLock } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { incomingCallChannel } from "@/core/channels/calls";
import { allOf, subscribeTo } from "@/core/events";
import { device } from "@/device";

/**
 * Typed as `unknown` so that `includes` takes an event's type whatever its own type is.
 */
const CALL_BEGINNINGS: readonly unknown[] = [
  "incomingCall",
  "incomingCallAndroid",
  "outgoingCall",
  "accepted",
  "acceptedByReceiver",
];

/** What silences a player and a microphone alike: the app hides or locks, or a call begins. */
export function onInterruption(listener: () => void): () => void {
  return allOf(
    device.appState.onChange((state) => state !== "active" && listener()),
    subscribeToLock(() => !mayShowChats() && listener()),
    subscribeTo(incomingCallChannel, listener),
    subscribeTo(EListners.callListners, ({ type }) => CALL_BEGINNINGS.includes(type) && listener()),
  );
}

export function usePauseOnInterruption(player: RefObject<HTMLMediaElement | null>): void {
  // The ref is read at the interruption, so the element mounted at that moment is paused.
  useEffect(() => onInterruption(() => player.current?.pause()), [player]);
}
