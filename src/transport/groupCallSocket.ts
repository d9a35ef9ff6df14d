/**
 * The connection to a server for group calls, beside the main one and without its envelope. Nothing
 * starts it yet, since there is no such server here.
 */
import type { Socket } from "socket.io-client";
import { currentUserNumber } from "@/core/account";
import { withDeadline } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import type { SocketConnectionCommand, SocketEventCommand } from "@/core/channels/socket";
import { inBackground } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { secrets } from "@/core/prefs";

const PATH = "/mediasoup";
const RESTART_MS = 3000;
const CONNECTS_WITHIN_MS = 15_000;

export type GroupCallListener = (eventName: string, payload: unknown) => void;

/** Obeys the two command channels from now on. The result ends that, and the connection. */
export function openGroupCallSocket(onEvent: GroupCallListener): () => void {
  let socket: Socket | undefined;
  let restart: ReturnType<typeof setTimeout> | undefined;
  const subscribers = new Map<string, ((data: unknown) => void)[]>();

  function close(): void {
    clearTimeout(restart);
    socket?.off().offAny().disconnect();
    socket = undefined;
  }

  /** Whatever ends the connection but ourselves, a new one follows while somebody is signed in. */
  function startAgain(): void {
    close();
    if (!currentUserNumber()) return;
    restart = setTimeout(() => inBackground("Connecting for group calls", start()), RESTART_MS);
  }

  /** Resolves, once the connection stands, with the time at which it was begun. */
  async function start(): Promise<number> {
    const startedAt = Date.now();
    const { io } = await import("socket.io-client");
    close();
    const opened = io(globalState.mediaSoupUrls.socket, {
      path: PATH,
      transports: ["websocket", "polling"],
      reconnection: false,
      forceNew: true,
      // In the handshake alone: an address ends up in logs.
      auth: { token: secrets.x_access_token.get(), userNumber: currentUserNumber() },
    });
    socket = opened;
    opened.onAny((eventName: string, payload: unknown) => {
      onEvent(eventName, payload);
      for (const subscriber of subscribers.get(eventName) ?? []) subscriber(payload);
    });
    const connected = new Promise<number>((resolve) => {
      opened.on("connect", () => resolve(startedAt));
    });
    opened.on("connect_error", startAgain).on("disconnect", startAgain);
    return withDeadline(connected, CONNECTS_WITHIN_MS, "Connecting for group calls");
  }

  function runConnectionCommand(command: SocketConnectionCommand): void {
    if (command.type === "initSocket") {
      inBackground("Connecting for group calls", start().then(command.payload.callback));
    }
    if (command.type === "disconnectSocket" || command.type === "closeSocket") close();
    if (command.type === "closeSocket") command.payload?.callback?.();
  }

  function runEventCommand(command: SocketEventCommand): void {
    switch (command.type) {
      case "on": {
        const { eventName, callback } = command.payload;
        subscribers.set(eventName, [...(subscribers.get(eventName) ?? []), callback]);
        break;
      }
      case "off":
        subscribers.delete(command.payload.eventName);
        break;
      case "emit": {
        const { eventName, data, callback } = command.payload;
        socket?.emit(eventName, data, (reply: unknown) => callback?.(reply));
        break;
      }
      case "disconnect":
        socket?.disconnect();
        break;
    }
  }

  const stopConnectionCommands = subscribeTo(EListners.socket2BridgListner, runConnectionCommand);
  const stopEventCommands = subscribeTo(EListners.socket2EventEmiiter, runEventCommand);
  return () => {
    stopConnectionCommands();
    stopEventCommands();
    close();
  };
}
