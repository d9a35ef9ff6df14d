import { useEffect } from "react";
import type { ModalName, Spared } from "@/core/modals";

const filled = new Set<ModalName>();

/**
 * Once the modal is filled, neither a lock nor a tapped message closes it. A person who goes back isn't asked: this is
 * for what is chosen again with a few taps. A modal with more than that calls `useFilled`.
 */
export function useSpared(name: ModalName, isFilled = true): void {
  useEffect(() => {
    if (!isFilled) return;
    filled.add(name);
    return () => void filled.delete(name);
  }, [name, isFilled]);
}

export function isSpared(name: ModalName, spared: Spared | undefined): boolean {
  return name === spared || (spared === "filled" && filled.has(name));
}
