/*
 * Obeys the socket commands that arrive as local events, one channel for the connection and one
 * for single events, and passes them to the modules that do the work. An `initSocket` command is
 * dropped during the hold or while the decoy is open. For as long as the decoy is open, an
 * imitation stands in for the real connection. The hold and the functions that end the
 * subscriptions are shared module state.
 */
import { currentUserNumber } from "@/core/account";
import { isDecoyOpen, subscribeToLock } from "@/core/appLock";
import { EListners } from "@/core/channels";
import type { SocketConnectionCommand, SocketEventCommand } from "@/core/channels/socket";
import { ownRecord } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { allOf, emitLocalEvent, subscribeTo } from "@/core/events";
import { isSocketConnected } from "@/core/state/socket";
import { isOn } from "@/wire/json";
import { imitateConnection } from "./connection/decoyLine";
import { closeSocket, disconnectSocket, initSocket } from "./connection/owner";
import { startWatchdog, updateSocket } from "./connection/status";
import { addSubscriber, removeSocketEvent } from "./incoming/subscriptions";
import { emitSocketEvent } from "./outgoing/emit";

let isHeldOffline = false;

/** Until `endHold` no command connects, whoever has something to send. */
export function holdOffline(): void {
  // Keeps new connections from starting; one that is already open isn't closed here.
  isHeldOffline = true;
}

/** Ends the hold, and tells whether there was one. */
export function endHold(): boolean {
  // Read before it is cleared, so a second call in a row returns false.
  const wasHeld = isHeldOffline;
  isHeldOffline = false;
  return wasHeld;
}

function runConnectionCommand(command: SocketConnectionCommand): void {
  switch (command.type) {
    case "initSocket": {
      // Leaves before the status, the watchdog and the callback are touched, so a dropped command
      // has no effect and its sender isn't told.
      if (isHeldOffline || isDecoyOpen()) break;
      const { payload } = command;
      updateSocket();
      // Without a current number the watchdog is left out, but the connection is still begun
      // below.
      if (payload.checkForConnection && currentUserNumber()) {
        if (isOn(ownRecord.get().stealthWipeout)) emitLocalEvent(EListners.stealthWipeout, true);
        startWatchdog();
      }
      // The callback waits until `initSocket` resolves, and isn't called if that rejects.
      inBackground("Connecting", initSocket(payload.initSocket).then(payload.callback));
      break;
    }
    case "closeSocket":
      closeSocket();
      command.payload?.callback?.();
      break;
    case "disconnectSocket":
      disconnectSocket();
      break;
    case "updateSocket":
      updateSocket(command.payload.isConnected);
      break;
  }
}

function runEventCommand(command: SocketEventCommand): void {
  switch (command.type) {
    case "on":
      addSubscriber(command.payload.eventName, command.payload.callback);
      break;
    // Takes just the event's name, so it can't single out one callback among those added by `on`.
    case "off":
      removeSocketEvent(command.payload.eventName);
      break;
    case "emit": {
      const { eventName, data, callback } = command.payload;
      emitSocketEvent(eventName, data, callback);
      break;
    }
    case "disconnect":
      disconnectSocket();
      break;
  }
}

/** At its lock the phone is online, and nothing shows that the decoy has ended that. */
function followDecoy(): () => void {
  let endImitation: (() => void) | undefined;
  function follow(): void {
    // `endImitation` doubles as the state: while it is set, the imitation runs. If that already
    // agrees with the lock, a repeated notice starts no second one.
    if (isDecoyOpen() === (endImitation !== undefined)) return;
    endImitation?.();
    endImitation = undefined;
    if (!isDecoyOpen()) return;
    // Read before the real line is cut and written back last, so the status stays as it was:
    // online before the decoy opened, online after.
    const wasOnline = isSocketConnected();
    endImitation = imitateConnection();
    disconnectSocket();
    updateSocket(wasOnline);
  }
  // At a start it may be open already.
  follow();
  // The arrow looks up `endImitation` when the following stops, since its value changes with the
  // lock.
  return allOf(subscribeToLock(follow), () => endImitation?.());
}

let stopFollowingDecoy: (() => void) | undefined;
let stopConnectionCommands: (() => void) | undefined;
let stopEventCommands: (() => void) | undefined;

/** From now on `socketEmitter` is obeyed, once however often this is called. */
export function startSocketListner(): void {
  // The old follower ends its imitation before the new one looks at the lock; in the other order
  // two could run at once.
  stopFollowingDecoy?.();
  stopFollowingDecoy = followDecoy();
  stopConnectionCommands?.();
  stopConnectionCommands = subscribeTo(EListners.socketBridgListner, runConnectionCommand);
}

/** The same for `socketEventEmiiter`. */
export function startSocketEventListner(): void {
  stopEventCommands?.();
  stopEventCommands = subscribeTo(EListners.socketEventEmiiter, runEventCommand);
}
