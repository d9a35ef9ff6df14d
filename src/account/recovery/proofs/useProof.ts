import { useRef } from "react";
import { plainAlerts } from "@/core/alerts";
import { useBusy } from "@/ui/kit/useBusy";
import { useLeave } from "@/ui/shell/navigation/place";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import type { Verdict } from "./prove";

/**
 * Takes one proof at a time. The page closes when it was judged, and stays with what was typed when
 * it wasn't. A verdict that comes after the page has gone moves nobody.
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
    if (verdict.kind !== "failed") leave?.();
    if (verdict.kind === "proven") callback(verdict.won);
    else plainAlerts.show(verdict.text);
  }

  return { isBusy, submit, leave };
}
