/*
 * Drives the debug log against a fresh in-memory device, with the account and the switch reset in
 * the shared `globalState` before each test. Logging only queues its write and returns, so the
 * tests await `flushLog`, directly or through `logFiles`, before they judge what the files hold.
 * Failures that should surface are collected with `takeFaults`.
 */
import { takeFaults } from "@testing/faults";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { device, installDevice } from "@/device";
import { SqlError, SqlErrorCode } from "@/device/errors";
import { createMemoryDevice, type MemoryDevice } from "@/device/memory";
import { DeadlineError } from "./async/deadline";
import { deleteOldLogs, flushLog, logFailure, watchOldLogs, writeLogToFile } from "./debugLog";
import { globalState } from "./globalState";
import { checkAndTrimLogFile } from "./uncalled";

const { documents } = device.files.folders;
let phone: MemoryDevice;

beforeEach(() => {
  phone = createMemoryDevice();
  installDevice(phone);
  // One second before a new year in UTC, so a single step of the clock changes the file's date.
  // Only `Date` is faked; real timers still run.
  vi.useFakeTimers({ now: Date.UTC(2030, 11, 31, 23, 59, 59), toFake: ["Date"] });
  Object.assign(globalState, { currentUser: "111111111", currentUserDebugLogsEnabled: true });
});
afterEach(() => vi.useRealTimers());

async function logFiles() {
  await flushLog();
  const files = await device.files.list(documents);
  return Object.fromEntries(
    await Promise.all(
      files.map(async ({ name, path }) => [name, await device.files.readText(path)]),
    ),
  );
}

test("lines go in order into the file of the account and the UTC day they were logged in", async () => {
  writeLogToFile("one");
  writeLogToFile("");
  writeLogToFile("two");
  // The first lines are still unflushed here. They stay in the old file because name and stamp are
  // fixed when a line is logged, not when it is written.
  vi.setSystemTime(Date.now() + 1000);
  globalState.currentUser = "222222222";
  writeLogToFile("three");
  const [eve, newYear] = ["Tue, 31 Dec 2030 23:59:59 GMT", "Wed, 01 Jan 2031 00:00:00 GMT"];
  expect(await logFiles()).toEqual({
    "DEBUG_LOGS_111111111_20301231.txt": `${eve} ==> Log file created\n${eve} ==> "one"\n${eve} ==> "two"\n`,
    "DEBUG_LOGS_222222222_20310101.txt": `${newYear} ==> Log file created\n${newYear} ==> "three"\n`,
  });
});

test("logs go after twelve hours, whoever's they are, and nothing else does", async () => {
  await device.files.write(`${documents}/other.txt`, "kept");
  writeLogToFile("old");
  globalState.currentUser = "222222222";
  writeLogToFile("old");
  await flushLog();
  // The cut-off becomes 00:59:59 on 1 January, an hour after the old files were written.
  // `other.txt` is just as old but lacks the prefix.
  vi.setSystemTime(Date.now() + 13 * 60 * 60 * 1000);
  writeLogToFile("new");
  await flushLog();
  await deleteOldLogs();
  expect(Object.keys(await logFiles())).toEqual(["DEBUG_LOGS_222222222_20310101.txt", "other.txt"]);
});

test("an app that stays open removes the old logs too", async () => {
  writeLogToFile("old");
  await flushLog();
  // `setInterval` has to be faked before `watchOldLogs` calls it, or the hourly timer would be a
  // real one.
  vi.useFakeTimers({ now: Date.now(), toFake: ["Date", "setInterval"] });
  watchOldLogs();
  await vi.advanceTimersByTimeAsync(14 * 60 * 60 * 1000);
  expect(await logFiles()).toEqual({});
});

test("a full disk loses the line quietly, and nothing is written while logs are off", async () => {
  phone.setDiskFull(true);
  writeLogToFile("lost");
  await flushLog();
  // With room again, only the switch can keep the next line out.
  phone.setDiskFull(false);
  globalState.currentUserDebugLogsEnabled = false;
  writeLogToFile("private");
  expect(await logFiles()).toEqual({});
});

test("a file over its limit keeps as many of its newest lines as fit into five megabytes", async () => {
  const path = `${documents}/111111111.txt`;
  // `é` takes two bytes in UTF-8, so each line is 2,400,001 bytes: three make about 7.2 MB, two
  // about 4.8 MB. Counting characters would let all three pass.
  const lines = ["a", "b", "c"].map((letter) => letter + "é".repeat(1_200_000));
  await device.files.write(path, lines.join("\n"));
  const firstLetters = async () =>
    (await device.files.readText(path)).split("\n").map((line) => line[0]);
  await checkAndTrimLogFile();
  expect(await firstLetters()).toEqual(["a", "b", "c"]);
  await checkAndTrimLogFile(6);
  expect(await firstLetters()).toEqual(["b", "c"]);
});

test.each([
  [new DeadlineError("No answer"), false],
  [new DOMException("No room", "QuotaExceededError"), false],
  [new SqlError(SqlErrorCode.quota, "No room"), false],
  [new SqlError(SqlErrorCode.statement, "No such column"), true],
  [new DOMException("Not plain data", "DataCloneError"), true],
  [new TypeError("Not a function"), true],
  ["A bare text", true],
])("with the log switched off, is %s reported? %s", (error, isReported) => {
  globalState.currentUserDebugLogsEnabled = false;
  logFailure("Some work", error);
  // The original error is the `cause`, as `logFailure` wraps it in a new one.
  expect(takeFaults()).toMatchObject(isReported ? [{ cause: error }] : []);
});
