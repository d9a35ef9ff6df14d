import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import type { SocketConnectionCommand, SocketEventCommand } from "@/core/channels/socket";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent, subscribeTo } from "@/core/events";
import { dbService } from "@/db";
import { isOn } from "@/wire/json";
import { closeSocket, disconnectSocket, initSocket } from "./connection/owner";
import { startWatchdog, updateSocket } from "./connection/status";
import { addSubscriber, removeSocketEvent } from "./incoming/subscriptions";
import { emitSocketEvent } from "./outgoing/emit";

let isHeldOffline = false;

/** Until `endHold` no command connects, whoever has something to send. */
export function holdOffline(): void {
  isHeldOffline = true;
}

/** Ends the hold, and tells whether there was one. */
export function endHold(): boolean {
  const wasHeld = isHeldOffline;
  isHeldOffline = false;
  return wasHeld;
}

async function checkStealthWipeout(): Promise<void> {
  const { userNumber, stealthWipeout } = corvelService.get();
  // At a start, an account that can't be wiped from afar has better questions for the database.
  if (userNumber === currentUserNumber() && !isOn(stealthWipeout)) return;
  const user = await dbService.getUserByYarvoNumber(currentUserNumber());
  if (isOn(user?.stealthWipeout)) emitLocalEvent(EListners.stealthWipeout, true);
}

function runConnectionCommand(command: SocketConnectionCommand): void {
  switch (command.type) {
    case "initSocket": {
      if (isHeldOffline) break;
      const { payload } = command;
      updateSocket();
      if (payload.checkForConnection && currentUserNumber()) {
        inBackground("Checking for a stealth wipe-out", checkStealthWipeout());
        startWatchdog();
      }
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

let stopConnectionCommands: (() => void) | undefined;
let stopEventCommands: (() => void) | undefined;

/** From now on `socketEmitter` is obeyed, once however often this is called. */
export function startSocketListner(): void {
  stopConnectionCommands?.();
  stopConnectionCommands = subscribeTo(EListners.socketBridgListner, runConnectionCommand);
}

/** The same for `socketEventEmiiter`. */
export function startSocketEventListner(): void {
  stopEventCommands?.();
  stopEventCommands = subscribeTo(EListners.socketEventEmiiter, runEventCommand);
}
