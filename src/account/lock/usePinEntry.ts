import { useEffect, useEffectEvent, useRef, useState } from "react";
import { alertRequests, readable } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { type Typed, typed } from "@/core/typed";
import { useWhenLeft } from "./useWhenLeft";

/** The digits of one entry. Only their number is state, so nothing that is drawn can hold them. */
export function usePinEntry(length: number, onComplete: (pin: Typed) => unknown) {
  const digits = useRef("");
  const [filled, setFilled] = useState(0);
  const [isChecking, setChecking] = useState(false);
  const [lengthInUse, setLengthInUse] = useState(length);

  function setDigits(next: string): void {
    digits.current = next;
    setFilled(next.length);
  }

  useWhenLeft(() => setDigits(""));

  // The word on a wrong PIN comes a moment after the keys are free. A digit typed on by then belongs to no other PIN.
  const dropTypedOn = useEffectEvent(() => {
    if (!isChecking && readable(alertRequests.get()).length > 0) setDigits("");
  });
  useEffect(() => alertRequests.subscribe(() => dropTypedOn()), []);

  // Digits that were typed for one length mean nothing for the other.
  if (lengthInUse !== length) {
    setLengthInUse(length);
    setDigits("");
  }

  async function handOver(pin: Typed): Promise<void> {
    setChecking(true);
    try {
      await onComplete(pin);
    } catch (error) {
      logFailure("Handing the PIN over", error);
    } finally {
      setChecking(false);
    }
  }

  return {
    filled,
    isChecking,
    add(digit: number): void {
      if (digits.current.length >= length) return;
      setDigits(digits.current + digit);
      if (digits.current.length === length) void handOver(typed(digits.current));
    },
    removeLast: () => setDigits(digits.current.slice(0, -1)),
    clear: () => setDigits(""),
  };
}
