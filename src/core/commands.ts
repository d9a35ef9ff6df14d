import { EListners } from "./channels";
import type { ActionSheetRequest } from "./channels/app";
import type { SocketConnectionCommand, SocketEventCommand } from "./channels/socket";
import { emitLocalEvent } from "./events";

// The sockets and the action sheet each have one owner, and everybody else drives them from here.

export function socketEmitter(command: SocketConnectionCommand): void {
  emitLocalEvent(EListners.socketBridgListner, command);
}

export function socketEventEmiiter(command: SocketEventCommand): void {
  emitLocalEvent(EListners.socketEventEmiiter, command);
}

export function actionSheetshow(request: ActionSheetRequest): void {
  emitLocalEvent(EListners.actionSheetShowHide, request);
}
