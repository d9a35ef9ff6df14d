import { delay } from "@/core/async/deadline";
import { logFailure, writeLogToFile } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { initDb } from "@/db/engine/lifecycle";
import { isUpgrading } from "@/db/schema/install";
import { device } from "@/device";
import { DatabaseOpenError } from "@/device/errors";
import { setSlowNotice } from "./boot/splash";
import { isFirstVisit } from "./startup/firstVisit";

/** Each attempt waits and retries for some seconds itself. After the last the person is told. */
const ATTEMPTS = 3;
const NEWCOMERS_PAUSE_MS = 10_000;

function whenActive(): Promise<void> {
  return new Promise((resolve) => {
    if (device.appState.current() === "active") return resolve();
    const stop = device.appState.onChange(() => {
      stop();
      resolve();
    });
  });
}

let letSleep = () => {};

/** A reload would only put the update off, and so would a phone that goes to sleep. */
function followUpgrade(): void {
  letSleep();
  letSleep = isUpgrading.get() ? device.screen.keepAwake() : () => {};
  if (isUpgrading.get()) setSlowNotice(translateText("BEING_UPDATED"));
  else setSlowNotice(translateText("STILL_LOADING"), translateText("TRY_AGAIN"));
}

let markOpen = () => {};
/** Stays pending while the database can't be opened: the splash says why. */
export const databaseOpened = new Promise<void>((resolve) => {
  markOpen = resolve;
});

/** Only ever in the foreground, and safe to repeat. */
export async function openDatabase(attemptsLeft = ATTEMPTS): Promise<void> {
  await whenActive();
  writeLogToFile("Database Opening from start");
  const stopTelling = isUpgrading.subscribe(followUpgrade);
  try {
    await initDb();
  } catch (error) {
    logFailure("Opening the database", error);
    const reason = error instanceof DatabaseOpenError ? error.reason : undefined;
    if (reason === "not-fetched" && isFirstVisit()) {
      // Whoever signs up needs it last, and is told there if it still hasn't come.
      await delay(NEWCOMERS_PAUSE_MS);
      return openDatabase();
    }
    if (reason === "another-tab" || attemptsLeft === 1) throw error;
    return openDatabase(attemptsLeft - 1);
  } finally {
    stopTelling();
  }
  writeLogToFile("Database status connected");
  prefs.WHATS_NEW_VERSION.set(0);
  markOpen();
}
