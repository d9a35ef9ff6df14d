import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { inBackground, writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { appStore, socketConnectivity } from "@/core/store";
import { EClienLogTypes } from "@/wire/enums";

const WATCHDOG_MS = 15_000;

let watchdog: ReturnType<typeof setTimeout> | undefined;

/** The store's `isSocketConnected` holds the opposite of its name: true while the socket is down. */
export function updateSocket(isConnected = false): void {
  appStore.dispatch(socketConnectivity(!isConnected && globalState.isSocketNotConnected));
}

export function markConnected(): void {
  writeLogToFile("Client connected");
  stopWatchdog();
  globalState.isSocketConnected = true;
  globalState.isSocketNotConnected = false;
  updateSocket(true);
  emitLocalEvent(EListners.socketConnectionSuccessListner);
}

export function markDown(): void {
  globalState.isSocketConnected = false;
  globalState.isSocketNotConnected = true;
  updateSocket();
}

/** Tells the server's log when a connection that somebody is waiting for doesn't come. */
export function startWatchdog(): void {
  stopWatchdog();
  if (globalState.isSocketConnected) return;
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
