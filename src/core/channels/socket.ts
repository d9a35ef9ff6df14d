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

export interface DeviceChange {
  clearData: boolean;
  /** The account that has moved, and the device it has moved to. */
  to: string;
  udid: string;
}

export const socketChannels = {
  socketBridgListner: channel<SocketConnectionCommand>("socketBridgListner"),
  socketEventEmiiter: channel<SocketEventCommand>("socketEventEmiiter"),
  socket2BridgListner: channel<SocketConnectionCommand>("socket2BridgListner"),
  socket2EventEmiiter: channel<SocketEventCommand>("socket2EventEmiiter"),
  socketConnectionSuccessListner: channel("socketConnectionSuccessListner"),
  /** The clock has just been set by the server's. */
  serverTimeTold: channel("serverTimeTold"),
  /** The call settings have come. */
  isSocketConnected: channel<null>("isSocketConnected"),
  /** True when the account has the wipe from afar switched on; nothing when the socket was closed. */
  stealthWipeout: channel<true | undefined>("stealthWipeout"),
  groupTimerAccessChanged: channel("groupTimerAccessChanged"),
  /** A signalling message of the running call. */
  call: channel<unknown>("call"),
  /** The account has moved to another device. */
  DEVICE_CHANGE_EVENT: channel<DeviceChange>("DEVICE_CHANGE_EVENT"),
  /** Another device of the account was signed out. */
  UPDATE_SYNCED_DEVICE: channel<{ deviceUdid: string }>("UPDATE_SYNCED_DEVICE"),
};
