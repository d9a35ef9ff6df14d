import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { inBackground, writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { EClienLogTypes } from "@/wire/enums";

const WATCHDOG_MS = 15_000;

let watchdog: ReturnType<typeof setTimeout> | undefined;

/** While there is no connection: whether the screens say so, or look as if there were one. */
export function updateSocket(isConnected = false): void {
  if (!isSocketConnected()) socketState.set(isConnected ? "idle" : "connecting");
}

export function markConnected(): void {
  writeLogToFile("Client connected");
  stopWatchdog();
  socketState.set("connected");
  emitLocalEvent(EListners.socketConnectionSuccessListner);
}

export function markDown(state: "connecting" | "turnedAway" = "connecting"): void {
  socketState.set(state);
}

/** Tells the server's log when a connection that somebody is waiting for doesn't come. */
export function startWatchdog(): void {
  stopWatchdog();
  if (isSocketConnected()) return;
  watchdog = setTimeout(() => {
    const report = apiService.addClientLog(
      {},
      EClienLogTypes.SOCKET_CONNECTION,
      currentUserNumber(),
    );
    inBackground("Reporting a slow connection", report);
  }, WATCHDOG_MS);
}

export function stopWatchdog(): void {
  clearTimeout(watchdog);
}
