import { useEffect, useEffectEvent } from "react";
import { onLongAbsence } from "@/core/state/away";

/** For a field that takes a secret: whoever comes back after long may be somebody else, and mustn't read it or go on with it. */
export function useForgetting(empty: () => void): void {
  const forget = useEffectEvent(empty);
  useEffect(() => onLongAbsence(() => forget()), []);
}
