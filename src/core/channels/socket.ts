import { channel } from "../events";

export type SocketConnectionCommand =
  | {
      type: "initSocket";
      payload: {
        initSocket: boolean;
        checkForConnection?: boolean;
        callback?(result?: unknown): void;
      };
    }
  | { type: "closeSocket"; payload?: { callback?(): void } }
  | { type: "disconnectSocket" }
  | { type: "updateSocket"; payload: { isConnected: boolean } };

export type SocketEventCommand =
  | { type: "on"; payload: { eventName: string; callback(data: unknown): void } }
  | { type: "off"; payload: { eventName: string } }
  | {
      type: "emit";
      payload: { eventName: string; data?: unknown; callback?(reply: unknown): void };
    }
  | { type: "disconnect" };

export const socketChannels = {
  socketBridgListner: channel<SocketConnectionCommand>("socketBridgListner"),
  socketEventEmiiter: channel<SocketEventCommand>("socketEventEmiiter"),
  socket2BridgListner: channel<SocketConnectionCommand>("socket2BridgListner"),
  socket2EventEmiiter: channel<SocketEventCommand>("socket2EventEmiiter"),
};
