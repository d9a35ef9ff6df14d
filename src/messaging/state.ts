const CALL_ID_MEMORY_MS = 120_000;

/** Calls that the device's call service has logged already; their messages are not stored again. */
export const nativeProcessedCallIds = new Set<string>();

export function markCallIdAsNativeProcessed(callId?: string): void {
  if (!callId) return;
  nativeProcessedCallIds.add(callId);
  setTimeout(() => nativeProcessedCallIds.delete(callId), CALL_ID_MEMORY_MS);
}
