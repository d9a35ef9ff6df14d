import { type FocusEvent, type RefObject, useLayoutEffect, useRef } from "react";
import { hasLostFocus } from "@/ui/kit/layers/focus";
import type { Row } from "./rows";

interface Held {
  element: HTMLElement;
  created: string | undefined;
  /** The place of the row that has the focus, which the next row takes. */
  index: number;
}

/**
 * An erased message drops the focus, also when a mark is left of it: whatever stands in its place
 * now gets the focus.
 */
export function useKeptFocus(rows: readonly Row[], list: RefObject<HTMLElement | null>) {
  const held = useRef<Held>(undefined);
  const indexOf = (created?: string) =>
    rows.findIndex(({ message }) => message.created === created);

  useLayoutEffect(() => {
    const last = held.current;
    if (!last) return;
    const index = indexOf(last.created);
    if (index >= 0) last.index = index;
    if (last.element.isConnected || !hasLostFocus()) return;
    const { created } = (rows[last.index] ?? rows.at(-1))?.message ?? {};
    const row = list.current?.querySelector(`[data-created="${created}"]`);
    (row?.querySelector<HTMLElement>("[role=group]") ?? list.current)?.focus({
      preventScroll: true,
    });
  });

  return ({ target, currentTarget }: FocusEvent<HTMLElement>): void => {
    // A sheet that a bubble has opened tells us of its focus too.
    if (!currentTarget.contains(target)) return;
    const created = target.closest<HTMLElement>("[data-created]")?.dataset.created;
    held.current = { element: target, created, index: indexOf(created) };
  };
}
