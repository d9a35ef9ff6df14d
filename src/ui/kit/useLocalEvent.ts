import { useEffect, useEffectEvent } from "react";
import { type Channel, subscribeTo } from "@/core/events";

/** Listens on the event bus for as long as the component is mounted, always with its latest state. */
export function useLocalEvent<Payload>(
  channel: Channel<Payload>,
  listener: (payload: Payload) => void,
): void {
  const onEvent = useEffectEvent(listener);
  useEffect(() => subscribeTo(channel, (payload) => onEvent(payload)), [channel]);
}
