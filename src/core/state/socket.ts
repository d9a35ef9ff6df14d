import { createStore, useStore } from "../createStore";

/** `idle` is no more connected than `connecting`, but nobody is kept waiting: no screen says so. */
export type SocketState = "idle" | "connecting" | "connected";

/** Set by `transport/connection/status.ts` alone. */
export const socketState = createStore<SocketState>("idle");

export function isSocketConnected(): boolean {
  return socketState.get() === "connected";
}

export function useIsSocketConnected(): boolean {
  return useStore(socketState, isSocketConnected);
}

/** Whether a header says "Connecting". */
export function useIsConnecting(): boolean {
  return useStore(socketState, (state) => state === "connecting");
}
