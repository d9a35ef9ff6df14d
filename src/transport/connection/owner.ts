import { currentUserNumber } from "@/core/account";
import { isDecoyOpen } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { logFailure, writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { isLineTaken } from "@/core/state/calls";
import { device } from "@/device";
import { stopHeartbeat } from "../incoming/heartbeat";
import { SocketDownError } from "../link/link";
import { type Attempt, type AttemptOptions, type Failure, startAttempt } from "./attempt";
import { stopWatchdog } from "./status";
import { refreshToken } from "./token";

const RECONNECT_MS = 2500;
/** The server greets one phone after the other, and at its return all phones have lost their connections. */
const SERVER_RETURNS_WITHIN_MS = 10_000;
/**
 * The pause while nobody looks. In a pocket without a line, each try wakes the radio. Opening the
 * app connects at once.
 */
const RECONNECT_HIDDEN_MS = 60_000;
const TOKEN_RETRY_MS = 10_000;

let attempt: Attempt | null = null;
let retry: ReturnType<typeof setTimeout> | null = null;
/** Counts `closeSocket` calls, so that a token refresh which outlives one starts no reconnect. */
let closings = 0;

/** Each phone varies the pause, so that not all come back at once. */
const around = (ms: number) => ms * (0.5 + Math.random());

function cancelRetry(): void {
  if (retry) clearTimeout(retry);
  retry = null;
}

function retryIn(ms: number): void {
  if (retry || !currentUserNumber()) return;
  retry = setTimeout(() => {
    retry = null;
    // Its failure is logged where it happens, and schedules the next try.
    InitSocket().catch(() => {});
  }, ms);
}

async function replaceRefusedToken(): Promise<void> {
  if (globalState.isInvalidToken) return;
  globalState.isInvalidToken = true;
  cancelRetry();
  const closingsBefore = closings;
  let wait = RECONNECT_MS;
  try {
    await refreshToken();
  } catch (error) {
    logFailure("Replacing the refused token", error);
    wait += TOKEN_RETRY_MS;
  }
  // A newer connection, perhaps another account's, has a refusal of its own to deal with.
  if (closings !== closingsBefore) return;
  globalState.isInvalidToken = false;
  retryIn(wait);
}

/** While a call rings behind the lock, only the server can say that the caller has given up. */
const isUnseen = () => device.appState.current() === "background" && !isLineTaken();

function recoverFrom(failure: Failure): void {
  attempt = null;
  if (failure === "tokenRefused") void replaceRefusedToken();
  else if (failure === "refreshFailed") retryIn(TOKEN_RETRY_MS);
  else if (globalState.isInvalidToken) return;
  else if (isUnseen()) retryIn(around(RECONNECT_HIDDEN_MS));
  else if (failure === "serverLeft") retryIn(Math.random() * SERVER_RETURNS_WITHIN_MS);
  else retryIn(around(RECONNECT_MS));
}

/**
 * Connects the signed-in account; callers share the connection that stands or is on its way.
 * Resolves once `INIT` has come, with whether the account has more than a few chats. Rejects with a
 * `SocketDownError` when this try fails, and goes on trying.
 */
export async function InitSocket(options?: AttemptOptions): Promise<boolean> {
  const account = currentUserNumber();
  if (!account) throw new SocketDownError("Nobody is signed in");
  if (isDecoyOpen() && !options?.isFarewell) throw new SocketDownError("A decoy stays offline");
  if (attempt?.account !== account) {
    disconnectSocket();
    cancelRetry();
    attempt = startAttempt(account, recoverFrom, options);
  }
  return attempt.online;
}

/** Ends the connection. A reconnect that was already scheduled still happens. */
export function disconnectSocket(): void {
  const ending = attempt;
  attempt = null;
  ending?.end();
}

/** The server hands over what waits, and its list of chats, at the start of a connection only. */
export async function reconnect(): Promise<void> {
  disconnectSocket();
  await InitSocket();
}

/** Ends the connection and every plan to make another. */
export function closeSocket(): void {
  closings++;
  globalState.isInvalidToken = false;
  disconnectSocket();
  cancelRetry();
  stopWatchdog();
  stopHeartbeat();
  emitLocalEvent(EListners.stealthWipeout);
}

/** Connects as `InitSocket` does, or goes down and resolves with nothing. */
export async function initSocket(shouldConnect: boolean): Promise<boolean | undefined> {
  writeLogToFile("Client connecting...");
  if (!currentUserNumber()) return void closeSocket();
  if (shouldConnect) return InitSocket();
  stopHeartbeat();
  return void disconnectSocket();
}
