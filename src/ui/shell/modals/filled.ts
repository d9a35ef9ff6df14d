import { useEffect } from "react";
import type { ModalName, Spared } from "@/core/modals";

const filled = new Set<ModalName>();

/**
 * For a modal in which somebody writes, chooses or records what is stored nowhere else. Once it is filled, neither a
 * lock nor a tapped message closes it.
 */
export function useFilled(name: ModalName, isFilled = true): void {
  useEffect(() => {
    if (!isFilled) return;
    filled.add(name);
    return () => void filled.delete(name);
  }, [name, isFilled]);
}

export function isSpared(name: ModalName, spared: Spared | undefined): boolean {
  return name === spared || (spared === "filled" && filled.has(name));
}
