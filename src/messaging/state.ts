/** Remembers which calls this device logs by itself. */
import { currentUserNumber } from "@/core/account";

const CALL_ID_MEMORY_MS = 120_000;

/** Calls that this device logs by itself; their messages are not stored again. */
const nativeProcessedCalls = new Set<string>();

/** Two accounts of one phone may have called each other, and each has a log of its own. */
const nameOf = (callId: string, account: string) => `${account} ${callId}`;

export function markCallIdAsNativeProcessed(callId?: string, account = currentUserNumber()): void {
  if (!callId) return;
  const name = nameOf(callId, account);
  nativeProcessedCalls.add(name);
  setTimeout(() => nativeProcessedCalls.delete(name), CALL_ID_MEMORY_MS);
}

export const isNativeProcessed = (callId: string, account: string) =>
  nativeProcessedCalls.has(nameOf(callId, account));
