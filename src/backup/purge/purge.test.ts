/*
 * Runs purges that fail because the phone's line is cut, and follows what becomes of them on
 * simulated phones and a test server. A failed purge resolves with false and leaves an entry in
 * pendingPurges, which a retry, a new backup or the next sign-in then settles. The tests check
 * both sides, the entries on the phone and the objects in the account's folder, since an entry
 * settled wrongly could cost a backup that was made later.
 */
import {
  backUp,
  backupFriends,
  reaching,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import { signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";

test("a purge that had to wait spares the backup that was made since, on whichever phone", async () => {
  const { server, ada, ben } = await backupFriends();
  const { userNumber } = ada;
  const inFolder = (path: string) =>
    server.store.backupObjects.list(userNumber, `${userNumber}/${path}`);
  const stored = () => inFolder("atlas.db");
  const owed = () => ada.backupPrefs.pendingPurges.get();
  const purge = () => ada.purgeBackupForAccount(userNumber, "test", { keepSettings: true });
  // A failed purge is put off to a later time, and the retry takes up only entries whose nextAt
  // has come. Setting it to 0 makes them due at once.
  const retryAll = () => {
    ada.backupPrefs.pendingPurges.set(
      owed().map((entry) => Object.assign({}, entry, { nextAt: 0 })),
    );
    return ada.retryPendingPurges();
  };
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);

  ada.line.cut();
  expect(await purge()).toBe(false);
  ada.line.restore();
  // One entry is owed and one database is still stored. The entry was noted before anything was
  // waited for, so the failure can't lose it.
  expect([owed().length, stored().length]).toEqual([1, 1]);
  await retryAll();
  expect([owed().length, stored().length]).toEqual([0, 0]);

  const { message } = await ada.sendMedia({
    chatId: chatOf(ada, ben),
    type: "image",
    paths: [new Blob(["hill"])],
  });
  await backUp(ada);
  expect(inFolder("tiles/")).toHaveLength(1);
  ada.line.cut();
  expect(await purge()).toBe(false);
  ada.line.restore();
  // With its message gone, the image isn't part of the next backup. Its tile can therefore
  // disappear only through the owed purge, which endPurgesOf carries out just before the new
  // database is stored: no entry, one database, no tile.
  await ada.dbService.deleteMessagebyCreated(message);
  await backUp(ada);
  expect([owed().length, stored().length, inFolder("tiles/").length]).toEqual([0, 1, 0]);

  ada.line.cut();
  expect(await purge()).toBe(false);
  ada.line.restore();
  const second = await signInOnNewPhone(server, ada, ada.pin);
  // The second phone's clock lags until it connects: the backup seems to be stored an hour from
  // now.
  second.globalState.timeOffsetInMiliSeconds = -3_600_000;
  expect(await second.restoreFromActiveSource()).toBe(true);
  await eventually(() => second.isRestoreInFlight()).toBe(false);
  await backUp(second);
  const newer = stored();
  await signInOn(ada, ada);
  // Whatever is still owed after the sign-in is kept, to be put back further down. The retry has
  // to drop it without deleting, as the second phone's backup is newer than the purge's `at`.
  const overtaken = owed();
  await retryAll();
  expect(owed()).toEqual([]);
  expect(stored()).toEqual(newer);

  // What is given up later is meant whole, whatever an earlier purge had to spare.
  ada.backupPrefs.pendingPurges.set(overtaken);
  ada.line.cut();
  expect(await purge()).toBe(false);
  ada.line.restore();
  // This purge reaches at least as far as othersBackupAt. The retry's test for a newer backup is a
  // strict "greater than", so it no longer spares what the second phone stored.
  await retryAll();
  expect([owed().length, stored().length]).toEqual([0, 0]);
});

test("a purge that is taken up while a new backup is being stored spares it", async () => {
  const { server, ada, ben } = await backupFriends();
  const { userNumber, apiService } = ada;
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);
  ada.line.cut();
  expect(await ada.purgeBackupForAccount(userNumber, "test", { keepSettings: true })).toBe(false);
  ada.line.restore();
  const [owed] = ada.backupPrefs.pendingPurges.get();
  ada.backupPrefs.pendingPurges.set([Object.assign({}, owed, { nextAt: 0 })]);

  let answer = () => {};
  const mayAnswer = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const ask = apiService.ybGetSettings;
  // Holds back one settings answer, so that the retry stands still after it has picked its entry
  // and before it deletes anything.
  const asking = vi.spyOn(apiService, "ybGetSettings").mockImplementationOnce(async () => {
    const settings = await ask();
    await mayAnswer;
    return settings;
  });
  const retrying = ada.retryPendingPurges();
  await eventually(() => asking.mock.calls.length).toBe(1);
  const files = ada.device.backupFiles;
  const upload = files.uploadBackupFile;
  // The retry is let go only once the new database is on the server, and runs to its end before
  // the backup hears of its upload. If it didn't look again whether the purge is still owed, it
  // would delete that database.
  vi.spyOn(files, "uploadBackupFile").mockImplementationOnce(async (...given) => {
    const reply = await upload(...given);
    answer();
    await retrying;
    return reply;
  });
  await backUp(ada);
  expect(server.store.backupObjects.list(userNumber, `${userNumber}/atlas.db`)).toHaveLength(1);
});

test("a purge that ends a backup under way is still owed when it fails", async () => {
  const { ada, ben } = await backupFriends();
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);
  const purging = reaching(ada, "database").then(() => {
    ada.line.cut();
    return ada.purgeBackupForAccount(ada.userNumber, "test", { keepSettings: true });
  });
  // The purge aborts the signal that the run goes by, so the run fails. Since endPurgesOf leaves
  // the entry alone once that signal is aborted, one is still owed afterwards.
  expect(await ada.runBackupNow()).toMatchObject({ ok: false });
  expect(await purging).toBe(false);
  expect(ada.backupPrefs.pendingPurges.get()).toHaveLength(1);
});

test("a purge that is repeated while a new backup ends it leaves that one its list", async () => {
  const { ada, ben } = await backupFriends();
  const { backupPrefs, device } = ada;
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);
  ada.line.cut();
  await ada.purgeBackupForAccount(ada.userNumber, "test", { keepSettings: true });
  ada.line.restore();
  const [owed] = backupPrefs.pendingPurges.get();
  const { readText } = device.files;
  // Starts the retry at the first reading of the deletion list, so that two deletions overlap. It
  // starts once only, as the retry may read the list too. The wait is limited to a second because
  // the retry may have to queue behind the very deletion that is held up here, and waiting for it
  // without limit would block both.
  vi.spyOn(device.files, "readText").mockImplementation(async (path) => {
    if (path.includes("tiles_delete_") && !retrying) {
      backupPrefs.pendingPurges.set([Object.assign({}, owed, { nextAt: 0 })]);
      retrying = ada.retryPendingPurges();
      await Promise.race([retrying, delay(1000)]);
    }
    return readText(path);
  });
  let retrying: Promise<void> | undefined;
  await ada.runBackupNow();
  await retrying;
  // Shows that the list was read and the overlap took place; otherwise the test would pass without
  // having tried anything.
  expect(retrying).toBeDefined();
  expect(backupPrefs.pendingPurges.get()).toEqual([]);
});

test("whoever thinks better of giving a backup up, and goes on with the old phone, keeps it at the next move", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);
  const next = await signInOnNewPhone(server, ada, ada.pin);
  next.line.cut();
  expect(await next.discardBackupAfterSkip(ada.userNumber)).toBe(false);
  next.line.restore();

  await signInOn(ada, ada);
  await ada.goOnline();
  await signInOn(next, ada, true);
  // Being led to this screen means that the purge owed since the skip wasn't taken as due. In that
  // case the backup would be deleted and not offered.
  expect(next.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  expect(await next.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(next, ben)).toEqual(["hello"]);
});
