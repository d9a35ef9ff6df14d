import type { KeyboardEvent } from "react";

const STEPS: Record<"x" | "y", Record<string, number | undefined>> = {
  x: { ArrowLeft: -1, ArrowRight: 1 },
  y: { ArrowUp: -1, ArrowDown: 1 },
};

/** For `onKeyDown` of a tab row or menu: arrows, Home and End move the focus between its buttons. */
export function moveFocusByArrows(event: KeyboardEvent, axis: "x" | "y"): void {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>("button:enabled")];
  const step = STEPS[axis][event.key];
  const current = buttons.findIndex((button) => button.matches(":focus"));
  const ends: Record<string, number | undefined> = { Home: 0, End: -1 };
  const next = step === undefined ? ends[event.key] : (current + step) % buttons.length;
  if (next === undefined) return;
  event.preventDefault();
  buttons.at(next)?.focus();
}
