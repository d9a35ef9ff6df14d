import { killApp, ME, phone, restartDatabase, withFreshDatabase } from "@testing/database";
import { afterEach, expect, test, vi } from "vitest";
import { setPinLockShown } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { MEGABYTE } from "@/core/helpers/files";
import { prefService, prefs } from "@/core/prefs";
import { IDLE_MS, noteActivity } from "@/core/time/idle";
import { DatabaseOpenError } from "@/device/errors";
import { ExpectedError } from "@/wire/expected";
import { readSetting, writeSetting } from "../settings/settings";
import { closeDB, getDB } from "./connection";
import { discardCopies, writeRotatingCopy } from "./copies";
import { ALL_COPIES, DATABASE_FILE, getBackupSlotPath, SINGLE_COPY } from "./files";
import { backupDatabase, deleteDatabase, initDb, setDbJournalMode } from "./lifecycle";

vi.mock("@/core/async/deadline", async (original) => ({
  ...(await original<typeof import("@/core/async/deadline")>()),
  delay: vi.fn(async () => {}),
}));

withFreshDatabase();
afterEach(() => {
  vi.useRealTimers();
  vi.mocked(delay).mockClear();
});

const PATIENTLY = { timeout: 20_000 };

const save = (note: string) => writeSetting(ME, "note", note);
const saved = () => readSetting(ME, "note");
const DB_PASSWORD_NAME = "Yarvo_privacy_access_key";
const password = () => phone.credentials.getEncryptedTokenSync(DB_PASSWORD_NAME) ?? "";
const storePassword = (value: string) =>
  phone.credentials.setInternetCredentialsForServer(DB_PASSWORD_NAME, value);
const fileAsHex = () => Buffer.from(phone.databaseBytes().get(DATABASE_FILE) ?? []).toString("hex");

/** No copies, and the timer that follows the next open under the test's control. */
async function holdTimers(): Promise<void> {
  await closeDB();
  await discardCopies();
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
}

test("what was committed survives a kill, and is unreadable in the files", async () => {
  await save("meet me at the harbour");
  await killApp();
  expect(await saved()).toBe("meet me at the harbour");
  for (const bytes of phone.databaseBytes().values()) {
    expect(Buffer.from(bytes).includes("harbour")).toBe(false);
  }
});

test("a database whose engine stops is opened anew, and only a write that was under way fails", async () => {
  await save("first");
  await (await getDB()).close();
  await save("second");

  const stopped = new DatabaseOpenError("storage", "stopped");
  vi.spyOn(await getDB(), "execute").mockRejectedValue(stopped);
  expect(await Promise.all([saved(), saved()])).toEqual(["second", "second"]);

  const lost = await getDB();
  vi.spyOn(lost, "execute").mockRejectedValue(stopped);
  vi.spyOn(lost, "transaction").mockRejectedValue(stopped);
  await expect(save("third")).rejects.toThrow("stopped");
  expect(await saved()).toBe("second");
});

test.each([
  ["wrong", () => storePassword("another password"), "another password"],
  ["missing", () => phone.credentials.deleteInternetCredentialsForServer(DB_PASSWORD_NAME), ""],
])("a %s key fails every caller and leaves file and key alone", async (_, spoil, spoiled) => {
  await save("kept");
  await closeDB();
  const [rightPassword, before] = [password(), fileAsHex()];
  await spoil();

  const outcomes = await Promise.allSettled([initDb(), saved(), save("lost")]);
  for (const outcome of outcomes)
    expect(outcome).toMatchObject({ reason: { reason: "unreadable" } });
  expect(vi.mocked(delay).mock.calls.flat()).toEqual([300, 600, 900, 1200, 1500]);
  expect(fileAsHex() === before).toBe(true);
  expect(password()).toBe(spoiled);

  await storePassword(rightPassword);
  expect(await saved()).toBe("kept");
});

test("no file is made under a password that could not be stored", async () => {
  await deleteDatabase();
  await phone.credentials.deleteAllInternetCredentials();
  vi.spyOn(phone.credentials, "setInternetCredentialsForServer").mockRejectedValue(
    new ExpectedError("full"),
  );
  await expect(initDb()).rejects.toThrow("full");
  expect(await phone.database.size(DATABASE_FILE)).toBeUndefined();
});

test("a password under its earlier name is taken over", async () => {
  await save("kept");
  const earlierName = `Yarvo_privacy_${phone.settings.getSetting("first_install")}`;
  const known = password();
  await phone.credentials.setInternetCredentialsForServer(earlierName, known);
  await phone.credentials.deleteInternetCredentialsForServer(DB_PASSWORD_NAME);
  await restartDatabase();
  expect([await saved(), password()]).toEqual(["kept", known]);
});

test("a second tab is told at once", async () => {
  await closeDB();
  const open = vi.spyOn(phone.database, "open");
  open.mockRejectedValue(new DatabaseOpenError("another-tab", "held"));
  await expect(initDb()).rejects.toMatchObject({ reason: "another-tab" });
  expect(open).toHaveBeenCalledOnce();
});

test("a lost file is replaced by the newest copy that opens, and the user is told, if only after a kill", async () => {
  await holdTimers();
  for (const note of ["first", "second", "third", "fourth", "fifth"]) {
    await save(note);
    await writeRotatingCopy(await getDB());
  }
  await closeDB();
  await phone.database.remove(DATABASE_FILE);
  // The fifth copy went round to the first slot.
  phone.databaseBytes().get(getBackupSlotPath(0))?.fill(7, 0, 4096);
  const shown = vi.fn();
  const unsubscribe = subscribeTo(EListners.modalUpdates, shown);
  prefs.STICKERS_UPDATE_DATE.set("1");
  setPinLockShown(true);

  expect(await saved()).toBe("fourth");
  // The copy's stickers may be older than those of this date.
  expect(prefs.STICKERS_UPDATE_DATE.get()).toBe("");
  await closeDB();
  await getDB();
  await vi.advanceTimersByTimeAsync(1000);
  expect(shown).not.toHaveBeenCalled();
  setPinLockShown(false);
  await vi.advanceTimersByTimeAsync(0);
  unsubscribe();
  expect(shown.mock.calls).toMatchObject([[{ modalName: "BackedupDbModal", showHide: true }]]);
});

test("a restore that lacks space is tried again later, not replaced by an empty file", async () => {
  await save("kept");
  await writeRotatingCopy(await getDB());
  await closeDB();
  await phone.database.remove(DATABASE_FILE);
  const copy = vi.spyOn(phone.database, "copy").mockRejectedValue(new ExpectedError("full"));
  await expect(initDb()).rejects.toThrow("full");
  copy.mockRestore();
  expect(await saved()).toBe("kept");
});

test("a copy that is due waits for the lock and the fingers, and postpones the next", async () => {
  await holdTimers();
  const copyTo = vi.spyOn(await getDB(), "copyTo");
  setPinLockShown(true);
  await vi.advanceTimersByTimeAsync(3 * IDLE_MS);
  setPinLockShown(false);
  for (let touches = 0; touches < 3; touches++) {
    noteActivity();
    await vi.advanceTimersByTimeAsync(IDLE_MS - 1);
  }
  expect(copyTo).not.toHaveBeenCalled();

  await vi.advanceTimersByTimeAsync(1);
  await vi.waitFor(() => expect(phone.settings.getSetting("DB_BACKUP_SLOT")).toBe("0"), PATIENTLY);
  backupDatabase();
  await vi.advanceTimersByTimeAsync(IDLE_MS);
  await saved();
  expect(copyTo.mock.calls.map(([name]) => name)).toEqual([getBackupSlotPath(0)]);

  // The last copy was made while the clock ran a day ahead.
  phone.settings.setSetting("LAST_DB_BACKUP_TIME", String(Date.now() + 86_400_000));
  backupDatabase();
  phone.setAppState("background");
  await vi.advanceTimersByTimeAsync(1000);
  await vi.waitFor(() => expect(copyTo.mock.lastCall?.[0]).toBe(SINGLE_COPY), PATIENTLY);
});

const keptCopies = async () => {
  const sizes = await Promise.all(ALL_COPIES.map((name) => phone.database.size(name)));
  return ALL_COPIES.filter((_, index) => sizes[index]);
};

test("on a full disk the oldest copies make way for words, and no more of them than need be", async () => {
  await holdTimers();
  for (let copies = 0; copies < 3; copies++) await writeRotatingCopy(await getDB());
  phone.setDatabaseSpace(0);
  await save("words");
  expect(await saved()).toBe("words");
  expect(await keptCopies()).toEqual([1, 2].map(getBackupSlotPath));
});

test("a copy that would fill the disk replaces the older ones, or isn't made, nor tried again at once", async () => {
  await holdTimers();
  for (let copies = 0; copies < 3; copies++) await writeRotatingCopy(await getDB());
  const copyTo = vi.spyOn(await getDB(), "copyTo");
  phone.setDatabaseSpace(19 * MEGABYTE);
  await writeRotatingCopy(await getDB());
  expect(await keptCopies()).toEqual([2, 3].map(getBackupSlotPath));

  phone.setDatabaseSpace(MEGABYTE);
  await expect(writeRotatingCopy(await getDB())).rejects.toMatchObject({ code: 4 });
  expect(await keptCopies()).toEqual([getBackupSlotPath(3)]);
  copyTo.mockClear();
  backupDatabase();
  await vi.advanceTimersByTimeAsync(IDLE_MS);
  expect(copyTo).not.toHaveBeenCalled();
});

test("deleting the database takes its copies too", async () => {
  await writeRotatingCopy(await getDB());
  await deleteDatabase();
  for (const name of [DATABASE_FILE, ...ALL_COPIES]) {
    expect(await phone.database.size(name)).toBeUndefined();
  }
});

test("a statement that strays into a reset of the device leaves a file that opens", async () => {
  await save("gone");
  const [, stray] = await Promise.all([prefService.deleteEverythingAndRestart(), saved()]);
  expect(stray).toBeNull();
  await killApp();
  expect(await saved()).toBeNull();
});

test("no journal mode displaces the write-ahead log", async () => {
  expect(await setDbJournalMode("TRUNCATE")).toBe("WAL");
  await expect(setDbJournalMode("wal; DROP TABLE user")).rejects.toThrow("no such journal mode");
});
