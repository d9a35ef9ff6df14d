import { createStore } from "@/core/createStore";

/** The messages that are being sent again, by their creation times. */
export const activeResendMessages = createStore<ReadonlySet<string>>(new Set());

export function markResending(created: string, isResending: boolean): void {
  const others = [...activeResendMessages.get()].filter((time) => time !== created);
  activeResendMessages.set(new Set(isResending ? [...others, created] : others));
}
