/*
 * Drives the change journal on a simulated phone: statements go in at savePendingChange, and what
 * comes out is read back as opened lines or as the file that reaches a fake uploader. The
 * journal's numbering and its waiting changes live in module state, so the setup before each test
 * clears the journal of ME. The upload tests move performance.now by hand, because the spacing of
 * uploads depends on elapsed time.
 */
import { FRIEND, ME, OTHER, phone, withFreshDatabase } from "@testing/database";
import { at, received, store } from "@testing/messages";
import { beforeEach, expect, test, vi } from "vitest";
import { prefs } from "@/core/prefs";
import { backupPrefs, backupSecrets } from "@/core/prefs/backupPrefs";
import { dbService } from "@/db";
import { wipeAllTraces } from "@/db/engine/traces";
import { BACKUP_TRAIL_OBJECT } from "../names";
import { applyMissedPendingChanges } from "../restore/replay";
import { setRestoreSource } from "../state/restore";
import { beginRun, endRun, setRunPhase } from "../state/runs";
import {
  clearPendingChanges,
  countJournalLines,
  getPendingChangesFilePath,
  savePendingChange,
  setFullBackupRequester,
  setPendingChangesUploader,
  uploadAsAppIsLeft,
  uploadPendingChangesNow,
} from ".";
import { dropChangesAlreadyInBackup, readPendingChanges } from "./file";

withFreshDatabase();

beforeEach(async () => {
  // The hook returns early without a key or a successful backup, so both are set here.
  // lastSuccessAt is also the limit against which a departed message's time is compared.
  await backupSecrets.secretKey.of(ME).save("ab".repeat(32));
  backupPrefs.destination.of(ME).set("cloud");
  backupPrefs.lastSuccessAt.of(ME).set(1_700_000_000_000);
  await clearPendingChanges(ME);
});

const DELETION = "DELETE FROM messages WHERE isMessageFor = ? AND created = ?";
const erase = (created: string) => savePendingChange(DELETION, [ME, created]);
const erased = async () =>
  (await readPendingChanges(ME)).map(({ seq, params }) => [seq, params[1]]);

test("changes are kept in order, sealed, and through a restart of their numbering", async () => {
  // The three calls start without waiting for one another. Each puts its change in the waiting
  // list before its first await, so the order of the calls decides the numbers.
  await Promise.all(["1", "2", "3"].map(erase));
  // Neither the values nor the text name ME here, so the hook counts the change as skipped and
  // writes no line.
  await savePendingChange(DELETION, [OTHER, "4"]);
  expect(await erased()).toEqual([
    [1, "1"],
    [2, "2"],
    [3, "3"],
  ]);
  const path = getPendingChangesFilePath(ME);
  expect(await phone.files.readText(path)).not.toContain("messages");
  // A line that doesn't decrypt is left out on reading, though countJournalLines would count it.
  await phone.files.append(path, "damaged\n");
  expect(await erased()).toHaveLength(3);
});

test("a change made while the journal is being shortened is still there", async () => {
  // 25 lines are more than the 20 that are opened at once, so reading takes two batches and must
  // keep their order.
  await Promise.all(Array.from({ length: 25 }, (_, n) => erase(String(n))));
  await Promise.all([dropChangesAlreadyInBackup(ME, 10), erase("late")]);
  expect(await erased()).toEqual([
    ...Array.from({ length: 15 }, (_, n) => [n + 11, String(n + 10)]),
    [26, "late"],
  ]);
  // Dropping more than the 16 lines there removes the file, and numbering begins again at 1.
  await dropChangesAlreadyInBackup(ME, 100);
  expect(await countJournalLines(ME)).toBe(0);
  await erase("next");
  expect(await erased()).toEqual([[1, "next"]]);
});

test("a change that finds the phone full goes along with the next", async () => {
  await erase("1");
  phone.setDiskFull(true);
  // The failed append puts the change back at the head of the waiting ones and leaves the last
  // number at 1, so the next write gives 2 and 3 to both.
  await expect(erase("2")).rejects.toThrow("full");
  phone.setDiskFull(false);
  await erase("3");
  expect(await erased()).toEqual([
    [1, "1"],
    [2, "2"],
    [3, "3"],
  ]);
});

test("changes that a restore still owes stay owed while there is no space for them", async () => {
  await store(received(1));
  await erase(at(1));
  const dir = "/documents/handed";
  await phone.files.copy(getPendingChangesFilePath(ME), `${dir}/${BACKUP_TRAIL_OBJECT}`);
  await setRestoreSource(ME, "vemmo", dir);
  const owed = backupPrefs.replayOwedSince.of(ME);
  owed.set(1);

  await wipeAllTraces();
  phone.setDatabaseSpace(0);
  await applyMissedPendingChanges(ME);
  expect(owed.isStored()).toBe(true);

  phone.setDatabaseSpace(1_000_000);
  await applyMissedPendingChanges(ME);
  expect([await dbService.getAllMessages(), owed.isStored()]).toEqual([[], false]);
});

test("backup switched on anew begins another journal", async () => {
  await erase("1");
  backupPrefs.enabledAt.of(ME).set(1_700_000_500_000);
  await erase("2");
  expect(await erased()).toEqual([[1, "2"]]);
  // With no successful backup and no run in progress there is nothing to bring up to date, and the
  // third erasure isn't written.
  backupPrefs.lastSuccessAt.of(ME).remove();
  await erase("3");
  expect(await erased()).toHaveLength(1);
});

test("fifteen changes go up, never onto another phone's backup or as the chats go from this one, and too many ask for a new one", async () => {
  const upload = vi.fn(async (_account: string, path: string) => phone.files.exists(path));
  const requestFullBackup = vi.fn();
  setPendingChangesUploader(upload);
  setFullBackupRequester(requestFullBackup);
  backupPrefs.othersBackupAt.of(ME).set(1_700_000_600_000);
  await Promise.all(Array.from({ length: 15 }, (_, n) => erase(String(n))));
  await uploadPendingChangesNow(ME, "test");
  backupPrefs.othersBackupAt.of(ME).set(0);
  prefs.ERASURE_OWED.of(ME).set(true);
  await uploadAsAppIsLeft(ME);
  expect(upload).not.toHaveBeenCalled();

  prefs.ERASURE_OWED.of(ME).remove();
  await phone.files.append(getPendingChangesFilePath(ME), "x".repeat(5 * 1024 * 1024));
  await erase("16");
  await vi.waitFor(() => expect(upload).toHaveResolvedWith(true), 20_000);
  expect(requestFullBackup).toHaveBeenCalledOnce();
});

test("of many erasures the first goes up at once, and the others together as the app is left", async () => {
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now() + 3_600_000);
  const sent: number[] = [];
  setPendingChangesUploader(async (_account, path) => {
    sent.push((await phone.files.readText(path)).trim().split("\n").length);
    return true;
  });
  await erase("0");
  await vi.waitFor(() => expect(sent).toEqual([1]));
  await Promise.all([erase("1"), uploadAsAppIsLeft(ME)]);
  expect(sent).toEqual([1, 2]);
  for (let n = 2; n < 20; n++) await erase(String(n));
  expect(sent).toEqual([1, 2]);
  await uploadAsAppIsLeft(ME);
  expect(sent).toEqual([1, 2, 20]);
  clock.mockRestore();
});

test("that a message has left goes up at once only if a snapshot may have it as unsent", async () => {
  const clock = vi.spyOn(performance, "now");
  const sent: number[] = [];
  setPendingChangesUploader(async (_account, path) => {
    sent.push((await phone.files.readText(path)).trim().split("\n").length);
    return true;
  });
  // Matches neither an erasure nor an edit, so only the time in the last value decides whether it
  // is pressing.
  const leaving = `UPDATE messages SET isMsgSent = ?, isLastMessageSent = ?
    WHERE isMessageFor = ? AND created = ?`;
  async function leave(writtenAt: number): Promise<void> {
    clock.mockReturnValue(performance.now() + 7_200_000);
    await savePendingChange(leaving, [1, 1, ME, String(writtenAt)]);
  }
  // One millisecond before the last success: the snapshot may have the message as unsent.
  await leave(1_699_999_999_999);
  await vi.waitFor(() => expect(sent).toEqual([1]));
  await leave(Date.now());
  beginRun(ME);
  await leave(Date.now());
  await vi.waitFor(() => expect(sent).toEqual([1, 3]));
  setRunPhase(ME, "uploading");
  // Written a second after now, while the run is already uploading, so this fourth line waits for
  // the fifth.
  await leave(Date.now() + 1000);
  endRun(ME);
  await leave(1_699_999_999_999);
  await vi.waitFor(() => expect(sent).toEqual([1, 3, 5]));
  clock.mockRestore();
});

test("a clock that is set back by a month puts the next changes off no longer", async () => {
  const upload = vi.fn(async () => true);
  setPendingChangesUploader(upload);
  await phone.files.append(getPendingChangesFilePath("555555555"), "a change\n");
  await uploadPendingChangesNow("555555555", "test");
  expect(upload).toHaveBeenCalledOnce();

  await phone.files.append(getPendingChangesFilePath("555555555"), "another\n");
  const waits = vi.spyOn(globalThis, "setTimeout");
  // The clock goes back 31 days, 2,678,400,000 ms. A wait reckoned from it would be far longer
  // than the 30 seconds allowed below.
  const now = vi.spyOn(Date, "now").mockReturnValue(Date.now() - 31 * 86_400_000);
  await uploadPendingChangesNow("555555555", "test");
  const longest = Math.max(...waits.mock.calls.map(([, ms = 0]) => ms));
  for (const spy of [waits, now]) spy.mockRestore();
  expect(longest).toBeGreaterThan(20_000);
  expect(longest).toBeLessThanOrEqual(30_000);
});

test("the app may be opened again and again, and only a journal that has changed goes up", async () => {
  const upload = vi.fn(async () => true);
  setPendingChangesUploader(upload);
  const clock = vi.spyOn(performance, "now");
  async function openLater(change = ""): Promise<number> {
    clock.mockReturnValue(performance.now() + 3_600_000);
    if (change) await phone.files.append(getPendingChangesFilePath("666666666"), change);
    await uploadPendingChangesNow("666666666", "test");
    return upload.mock.calls.length;
  }
  expect([await openLater("a change\n"), await openLater()]).toEqual([1, 1]);
  expect(await openLater("another\n")).toBe(2);
  clock.mockRestore();
});

test("an account's changes go up though another's have just gone, or are on their way", async () => {
  const upload = vi.fn((account: string) =>
    account === OTHER ? new Promise<boolean>(() => {}) : Promise.resolve(true),
  );
  setPendingChangesUploader(upload);
  const accounts = [FRIEND, OTHER, "444444444"];
  for (const account of accounts) {
    await phone.files.append(getPendingChangesFilePath(account), "a change\n");
    const uploading = uploadPendingChangesNow(account, "test");
    // OTHER's upload never settles, so awaiting it would hang the test. FRIEND's is awaited to
    // make it one that has just gone.
    if (account === FRIEND) await uploading;
  }
  const uploaded = () => upload.mock.calls.map(([account]) => account);
  await vi.waitFor(() => expect(uploaded()).toEqual(accounts), 20_000);
});
