import { createStore, useStore } from "../createStore";

/**
 * `idle` is no more connected than `connecting`, but nobody is kept waiting, so no screen mentions
 * it. `turnedAway` goes on trying too, and tells the person why it takes long.
 */
export type SocketState = "idle" | "connecting" | "turnedAway" | "connected";

/** Set by `transport/connection/status.ts` alone. */
export const socketState = createStore<SocketState>("idle");

export function isSocketConnected(): boolean {
  return socketState.get() === "connected";
}

/**
 * Whether this connection has told what became of the chats. Until then one may still be here that was erased for
 * everyone while the phone was offline. Set by `transport/incoming/conversations.ts` alone.
 */
export const chatsHeard = createStore(false);
socketState.subscribe(() => isSocketConnected() || chatsHeard.set(false));

/** Resolves at once while there is a connection, and also when `signal` ends the waiting. */
export function untilConnected(signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (!isSocketConnected() && !signal?.aborted) return;
      stop();
      signal?.removeEventListener("abort", look);
      resolve();
    };
    const stop = socketState.subscribe(look);
    signal?.addEventListener("abort", look);
    look();
  });
}

export function useIsSocketConnected(): boolean {
  return useStore(socketState, isSocketConnected);
}
