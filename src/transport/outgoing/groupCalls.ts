import { mediasoupSocketEventEmiiter } from "@/core/commands";

// The group-call socket has an owner of its own, no transport envelope and no offline queue.

export function emitMediasoupSocketEvent(
  eventName: string,
  data?: unknown,
  callback?: (reply: unknown) => void,
): void {
  mediasoupSocketEventEmiiter({ type: "emit", payload: { eventName, data, callback } });
}

export function mediasoupListenSocketEvent(
  eventName: string,
  callback: (data: unknown) => void,
): void {
  mediasoupRemoveSocketEvent(eventName);
  mediasoupSocketEventEmiiter({ type: "on", payload: { eventName, callback } });
}

export function mediasoupRemoveSocketEvent(eventName: string): void {
  mediasoupSocketEventEmiiter({ type: "off", payload: { eventName } });
}
