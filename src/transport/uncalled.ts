/** Nothing in the app calls these. They are part of what this room offers. */

import { EListners } from "@/core/channels";
import type { SocketConnectionCommand, SocketEventCommand } from "@/core/channels/socket";
import { emitLocalEvent } from "@/core/events";
import { bytesToUtf8, fromBase64, toBase64, utf8ToBytes } from "@/wire/bytes";
import { closeSocket, InitSocket } from "./connection/owner";
import { generateRandomBytes } from "./crypto/keys";

const KEY_BYTES = 32;

export const generatRandomSecretKey = (): Promise<string> => generateRandomBytes(KEY_BYTES);

const withoutPadding = (base64: string) => base64.replace(/=+$/, "");

/** The text that `text` is the Base64 of, else `text` itself. */
export function decodeIfBase64(text: string): string {
  if (!/^[A-Za-z0-9+/]+={0,2}$/.test(text)) return text;
  const digits = withoutPadding(text);
  // One digit left over holds no whole byte.
  if (digits.length % 4 === 1) return text;
  const decoded = bytesToUtf8(fromBase64(digits));
  return withoutPadding(toBase64(utf8ToBytes(decoded))) === digits ? decoded : text;
}

export function mediasoupSocketEmitter(command: SocketConnectionCommand): void {
  emitLocalEvent(EListners.socket2BridgListner, command);
}

export function mediasoupSocketEventEmiiter(command: SocketEventCommand): void {
  emitLocalEvent(EListners.socket2EventEmiiter, command);
}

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

export function ReconnectSocket(): Promise<boolean> {
  closeSocket();
  return InitSocket();
}
