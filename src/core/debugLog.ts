import { device } from "@/device";
import { isExpected } from "@/wire/expected";
import { currentUserNumber } from "./account";
import { createKeyedQueue } from "./async/serial";
import { globalState } from "./globalState";
import { formatUTCYYYYMMDD, getAccurateTime } from "./time/clock";

const inTurn = createKeyedQueue();
let lastWrite: Promise<void> = Promise.resolve();

/** The folder of the logs that the phone's side keeps, whoever is signed in. */
export const DEVICE_LOGS = "/library/logs";

const LOG_PREFIX = "DEBUG_LOGS_";
const HOUR_MS = 60 * 60 * 1000;
const KEPT_FOR_MS = 12 * HOUR_MS;

/** How the names of an account's logs begin. */
export const logPrefix = (account: string) => `${LOG_PREFIX}${account}_`;

export function changeLogFile(
  name: string,
  change: (path: string) => Promise<void>,
): Promise<void> {
  // A log that can't be written has nowhere to say so, and must never fail the work it describes.
  lastWrite = inTurn("log", () => change(`${device.files.folders.documents}/${name}`)).catch(
    () => {},
  );
  return lastWrite;
}

/** Adds a line to the account's log of the day, if debug logs are on. Never pass it a secret. */
export function writeLogToFile(text: string): void {
  if (!globalState.currentUserDebugLogsEnabled || !text) return;
  const now = getAccurateTime();
  const stamp = new Date(now).toUTCString();
  const name = `${logPrefix(currentUserNumber())}${formatUTCYYYYMMDD(now)}.txt`;
  void changeLogFile(name, async (path) => {
    const heading = (await device.files.exists(path)) ? "" : `${stamp} ==> Log file created\n`;
    await device.files.append(path, `${heading}${stamp} ==> "${text}"\n`);
  });
}

/**
 * Where a caught error ends. What was to be expected only goes to the log; anything else is also
 * raised as an uncaught error would be, so it makes a crash report and fails a test.
 */
export function logFailure(what: string, error: unknown): void {
  const line = `${what} failed: ${String(error)}`;
  writeLogToFile(line);
  if (isExpected(error)) return;
  const fault = new Error(line, { cause: error });
  if (error instanceof Error && error.stack) fault.stack = `${what} failed: ${error.stack}`;
  reportError(fault);
}

/** For work that nobody waits for: its failure ends in `logFailure`. */
export function inBackground(what: string, work: Promise<unknown>): void {
  work.catch((error: unknown) => logFailure(what, error));
}

/** For work that is waited for, and must not stop what comes after: a failure gives `fallback`. */
export function tolerate<Result>(what: string, work: Promise<Result>): Promise<Result | undefined>;
export function tolerate<Result, Fallback>(
  what: string,
  work: Promise<Result>,
  fallback: Fallback,
): Promise<Result | Fallback>;
export function tolerate(what: string, work: Promise<unknown>, fallback?: unknown) {
  return work.catch((error: unknown) => {
    logFailure(what, error);
    return fallback;
  });
}

/** Resolves once every line logged so far is in its file. */
export function flushLog(): Promise<void> {
  return lastWrite;
}

/** Every account's, as the page of the logs promises. Whoever has turned them on may never open the list. */
export function deleteOldLogs(): Promise<void> {
  return inTurn("log", async () => {
    const oldest = Date.now() - KEPT_FOR_MS;
    for (const { name, path, modified } of await device.files.list(
      device.files.folders.documents,
    )) {
      if (name.startsWith(LOG_PREFIX) && modified < oldest) await device.files.remove(path);
    }
  });
}

/** An app may stay open for days. */
export function watchOldLogs(): void {
  setInterval(() => inBackground("Removing old logs", deleteOldLogs()), HOUR_MS);
}

export function deleteLogsOf(account: string): Promise<void> {
  return inTurn("log", async () => {
    for (const { name, path } of await device.files.list(device.files.folders.documents)) {
      if (name.startsWith(logPrefix(account))) await device.files.remove(path);
    }
    await device.files.remove(DEVICE_LOGS);
  });
}
