import { useRef } from "react";
import { plainAlerts } from "@/core/alerts";
import { useBusy } from "@/ui/kit/useBusy";
import { useLeave } from "@/ui/shell/navigation/place";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import type { Verdict } from "./prove";

/**
 * Takes one proof at a time. The page closes once that has won, and else stays with what was typed, which may be
 * corrected or sent again. A verdict that comes after the page has gone moves nobody.
 */
export function useProof<Won>(callback: (won: Won) => void) {
  const leave = useLeave();
  const [isBusy, whileBusy] = useBusy();
  const isTaken = useRef(false);
  const isStillHere = useStillHere();

  async function submit(prove: () => Promise<Verdict<Won>>): Promise<void> {
    if (isTaken.current) return;
    isTaken.current = true;
    const verdict = await whileBusy(prove);
    isTaken.current = false;
    if (!isStillHere()) return;
    if (verdict.kind !== "proven") return plainAlerts.show(verdict.text);
    leave?.();
    callback(verdict.won);
  }

  return { isBusy, submit, leave };
}
