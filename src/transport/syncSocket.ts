import { globalState } from "@/core/globalState";
import { LINKING_PATH } from "@/wire/socket/linking";
import { SocketDownError } from "./link/link";

const RETRY_MS = 500;

export interface SyncSocketListener {
  /** The server knows the socket by `id` until it drops. */
  onConnect(id: string): void;
  onEvent(eventName: string, payload: unknown): void;
  /** The connection ended, and not by `close`. There will be no other on this socket. */
  onDrop(reason: string): void;
}

/** The way between two devices that are being linked. It carries nobody's token. */
export interface SyncSocket {
  /** Resolves with the server's answer; without one, in time or at all, it rejects. */
  ask(eventName: string, payload: object): Promise<unknown>;
  close(): void;
}

const ANSWER_WITHIN_MS = 10_000;

/** Tries until it is connected. */
export async function openSyncSocket(listener: SyncSocketListener): Promise<SyncSocket> {
  const { io } = await import("socket.io-client");
  const socket = io(globalState.apiUrls.socket, {
    path: LINKING_PATH,
    transports: ["websocket", "polling"],
    tryAllTransports: true,
    reconnectionDelay: RETRY_MS,
    reconnectionDelayMax: RETRY_MS,
    forceNew: true,
  });
  function close(): void {
    socket.off().offAny().disconnect();
  }
  socket.on("connect", () => listener.onConnect(String(socket.id)));
  socket.on("disconnect", (reason) => {
    close();
    listener.onDrop(reason);
  });
  socket.onAny((eventName: string, payload: unknown) => listener.onEvent(eventName, payload));
  return {
    ask: (eventName, payload) =>
      socket
        .timeout(ANSWER_WITHIN_MS)
        .emitWithAck(eventName, payload)
        .catch((error: Error) => Promise.reject(new SocketDownError(error.message))),
    close,
  };
}
