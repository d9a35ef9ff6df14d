/*
 * Follows one start's log and the database's log through a whole life: switched off, filling,
 * damaged and deleted. Reading a log waits in the same queue as the notes of that file, so nothing
 * has to be flushed first.
 */
import { expect, test, vi } from "vitest";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { deleteLogsOf } from "./debugLog";
import { getAllLogFiles, getLogFileAllData, keepDeviceLogs } from "./deviceLogs";
import { globalState } from "./globalState";
import { prefs } from "./prefs";

test("states and the database's failures are kept while debug logs are on, each at its time", async () => {
  const phone = createMemoryDevice();
  installDevice(phone);
  vi.useFakeTimers({ now: 1_709_651_045_000, toFake: ["Date"] });
  prefs.STARTUP_LOG_FILENAME.set("YARVO_STARTUP_1709651045000");
  // The app has started over since, as after a sign-out.
  for (const _start of [1, 2]) keepDeviceLogs();
  phone.setAppState("background");
  expect(await getAllLogFiles()).toEqual([]);

  globalState.currentUserDebugLogsEnabled = true;
  // The listeners were there already, as the switch is checked at each note. The clock stands
  // still, so the second entry moves on by one millisecond to keep its own key.
  phone.setAppState("active");
  phone.setConnected(false);
  const wrongKey = phone.database.open("some.sqlite", "no key");
  await expect(wrongKey).rejects.toThrow();
  expect(await getLogFileAllData("YARVO_STARTUP_1709651045000")).toEqual({
    1709651045000: "The app is active.",
    1709651045001: "The line is none.",
  });
  expect(Object.values((await getLogFileAllData("YARVO_DATABASE")) ?? {})).toEqual([
    expect.stringContaining("Error"),
  ]);

  // A line without a leading time is dropped at the next note, so the stamp starts from the clock
  // again.
  await phone.files.write("/library/logs/YARVO_STARTUP_1709651045000", "cut off");
  phone.setAppState("background");
  expect(await getLogFileAllData("YARVO_STARTUP_1709651045000")).toEqual({
    1709651045000: "The app is background.",
  });

  await deleteLogsOf("111111111");
  expect(await getAllLogFiles()).toEqual([]);
  expect(await getLogFileAllData("YARVO_DATABASE")).toBeUndefined();
});
