import { useState } from "react";
import { useIsConcealing } from "@/core/appLock";
import type { Channel } from "@/core/events";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";

/** The period that is in force, read again after each change, also one from another device. */
export function useStoredPeriod<Payload>(read: () => string, changes: Channel<Payload>) {
  const [chosen, setChosen] = useState(read);
  const refresh = () => setChosen(read());
  useLocalEvent(changes, refresh);
  return { chosen: useIsConcealing() ? "" : chosen, refresh };
}
