import { createStore } from "@/core/createStore";

/** The messages that are being sent again, by their creation times: the old one and the new. */
export const activeResendMessages = createStore<ReadonlySet<string>>(new Set());

export function markResending(times: readonly string[], isResending: boolean): void {
  const others = [...activeResendMessages.get()].filter((time) => !times.includes(time));
  activeResendMessages.set(new Set(isResending ? [...others, ...times] : others));
}
