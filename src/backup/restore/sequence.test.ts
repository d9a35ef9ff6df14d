/*
 * Tests file transfers to the backup bucket and the restore from it, on a phone whose line and
 * disk can be made to fail. openPhone gives a phone with a saved key and a bucket session; backUp
 * uploads a snapshot and then empties the phone, so that history shows what a restore has brought.
 * The cases go from single transfers to restores that are killed, fail, break off or take hours.
 */
import { eventually } from "@testing/phones/chatting";
import { type Messenger, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, onTestFinished, test, vi } from "vitest";

/**
 * Imported on call and not at the top, so openMessenger decides when these modules are loaded.
 */
async function load() {
  const { backupPrefs, backupSecrets } = await import("@/core/prefs/backupPrefs");
  const { backupState } = await import("@/backup/backupState");
  return {
    backupPrefs,
    backupSecrets,
    backupState,
    ...(await import("@/backup/names")),
    ...(await import("@/backup/bucket/session")),
    ...(await import("@/backup/bucket/transfer")),
    ...(await import("@/backup/bucket/deletion")),
    ...(await import("@/backup/snapshot/build")),
    ...(await import("@/backup/restore/sequence")),
    ...(await import("../state/restore")),
    ...(await import("@/backup/restore/failure")),
  };
}

type Phone = Messenger<Awaited<ReturnType<typeof load>>>;

const KEY = "5e".repeat(32);
const CHAT = "chat_room_1_2";

async function openPhone(limits = {}): Promise<Phone> {
  const phone = await openMessenger(await openServer({ limits }), "Ada", { load, connect: false });
  // With the key at hand a restore has no need to open it first, which it would do before fetching
  // anything.
  await phone.backupSecrets.secretKey.of(phone.userNumber).save(KEY);
  expect(await phone.ensureBucketSession("test")).toBe(true);
  return phone;
}

const folderOf = (phone: Phone) => phone.getBackupBucketFolder() ?? "";
const written = async (phone: Phone, name: string, content: string) => {
  const path = `${phone.getBackupDir()}/${name}`;
  await phone.device.files.write(path, content);
  return path;
};

test("a file goes to the server and comes back, also after a session has ended there", async () => {
  const phone = await openPhone();
  const sent = await written(phone, "sent", "some words");
  // The space, "#" and "?" would break a URL if the key were not escaped.
  const key = `${folderOf(phone)}/tiles/a b#c?.jpg`;
  // Spoils the session's secret, so the upload succeeds only if it gets a new session by itself.
  await phone.backupSecrets.bucketSecretKey.of(phone.userNumber).save("ended");
  expect(await phone.putToBackupBucket(sent, key, "test")).toBe(key);

  const path = `${phone.getBackupDir()}/received`;
  expect(await phone.downloadBackupObject(key, path)).toBe(path);
  expect(await phone.device.files.readText(path)).toBe("some words");

  const manifest = {
    quon: phone.userNumber,
    keys: [{ key, name: "" }],
    prefix: `${folderOf(phone)}/`,
  };
  // The manifest doesn't list this object by key; only the prefix covers it. That makes two
  // deleted: one listed, one found.
  await phone.putToBackupBucket(sent, `${folderOf(phone)}/unnamed`, "test");
  const list = await written(phone, "manifest", JSON.stringify(manifest));
  expect(await phone.deleteBackupObjects(phone.userNumber, list)).toMatchObject({
    status: "ok",
    deleted: 2,
  });
  expect(await phone.downloadBackupObject(key, path)).toBe("missing");
  // The first download left a file at this path, so a "missing" answer has to clear it away.
  expect(await phone.device.files.exists(path)).toBe(false);
});

test("each failure of a transfer has its own words, and a late upload replaces nothing", async () => {
  const phone = await openPhone();
  const [old, young] = [await written(phone, "old", "old"), await written(phone, "young", "young")];
  const key = `${folderOf(phone)}/file`;
  const path = `${phone.getBackupDir()}/received`;
  await phone.putToBackupBucket(old, key, "test");

  // The reply never arrives, so only the limit of 50 ms ends the download.
  phone.line.swallow("down");
  expect(await phone.downloadBackupObject(key, path, 50)).toBeNull();
  expect(phone.getLastDownloadError()).toBe("timed out after 50 ms");
  phone.line.cut();
  expect(await phone.downloadBackupObject(key, path)).toBeNull();
  expect(phone.getLastDownloadError()).toBe("no connection");
  expect(await phone.putToBackupBucket(young, key, "test")).toBeUndefined();
  phone.line.restore();
  // The same key in another account's folder, which the server has to refuse.
  const othersKey = key.replace(phone.userNumber, "9");
  // The first request may still meet a connection that was cut.
  await expect
    .poll(() => phone.downloadBackupObject(othersKey, path).then(phone.getLastDownloadError))
    .toBe("access denied");
  phone.device.setDiskFull(true);
  expect(await phone.downloadBackupObject(key, path)).toBeNull();
  expect(phone.getLastDownloadError()).toBe("disk full");
  phone.device.setDiskFull(false);
  await phone.downloadBackupObject(key, path);
  // The upload that failed on the cut line must not get through later, once the line is back.
  expect(await phone.device.files.readText(path)).toBe("old");
});

async function backUp(phone: Phone): Promise<void> {
  const message = { conversationId: CHAT, created: "1", time: "1", type: "text", user: "2" };
  await phone.dbService.addMessage({ ...message, content: "hello" });
  const snapshot = await phone.buildBackupDatabase(phone.userNumber);
  if (typeof snapshot !== "object") throw new Error("There is no snapshot");
  expect(await phone.uploadBackupFile(snapshot.path, phone.userNumber)).toBeDefined();
  // Emptied after the upload, so a message seen later can only come from the backup.
  await phone.dbService.deleteAllMessage();
}

const history = async (phone: Phone) =>
  (await phone.dbService.getMessagebyChatId(CHAT)).map(({ content }) => content);

test.each(["fetching", "db"] as const)(
  "a restore killed in %j is taken up again",
  async (state) => {
    const phone = await openPhone();
    await backUp(phone);
    // The leftover of the killed run is no database, so success shows that the snapshot was
    // fetched anew.
    await written(phone, `atlas_restore_${phone.userNumber}_1.sqlite`, "half a file");
    await phone.setRestoreState(phone.userNumber, state);

    const next = await phone.restart();
    // Not awaited, so that the next two calls meet it under way: the second resume yields false,
    // and a restore of its own gets "busy".
    const resumed = next.resumeRestoreIfIncomplete();
    expect(await next.resumeRestoreIfIncomplete()).toBe(false);
    expect(await next.restoreFromBackup()).toBe("busy");
    expect(await resumed).toBe(true);
    expect(await history(next)).toEqual(["hello"]);
    expect(next.isDbRestoreDone()).toBe(true);
    const left = await next.device.files.list(next.getBackupDir());
    expect(left.filter(({ name }) => name.includes("restore_"))).toEqual([]);
  },
);

test("a restore that fails says why, leaves nothing owed and changes nothing", async () => {
  const phone = await openPhone();
  const restore = () => phone.restoreFromActiveSource();
  // Nothing has been uploaded yet, which has to be told apart from a failed download.
  expect(await restore()).toBe(false);
  expect(phone.didRestoreFindNothing()).toBe(true);

  await backUp(phone);
  const message = { conversationId: CHAT, created: "2", time: "2", type: "text", user: "2" };
  // Stands for what arrived after the sign-in. It is in no backup, so neither a failed restore nor
  // the merge may lose it.
  await phone.dbService.addMessage({ ...message, content: "here" });
  phone.device.setDiskFull(true);
  expect(await restore()).toBe(false);
  expect(phone.getLastRestoreFailure()).toMatch(/^no-space: /);
  phone.device.setDiskFull(false);
  phone.line.cut();
  // As a kill amid the merge leaves it.
  await phone.setRestoreState(phone.userNumber, "db");
  expect(await restore()).toBe(false);
  expect(phone.getLastRestoreFailure()).toMatch("download-failed: no connection");
  // A failed restore clears its state, even the "db" set above, or the next start would take it up
  // again.
  expect(phone.isRestoreInFlight()).toBe(false);
  expect(await history(phone)).toEqual(["here"]);

  phone.line.restore();
  expect(await restore()).toBe(true);
  // What has come since the sign-in is nowhere else any more.
  expect(await history(phone)).toEqual(["hello", "here"]);
});

test("a download goes on where the line has broken it", async () => {
  const phone = await openPhone();
  const sent = await written(phone, "sent", "a".repeat(4_000_000));
  const key = `${folderOf(phone)}/atlas.db`;
  await phone.putToBackupBucket(sent, key, "test");
  const before = phone.line.bytesReceived();
  const received = () => phone.line.bytesReceived() - before;
  // Slowed so that the cut falls in the middle of the transfer.
  phone.line.slowTo(2_000_000);
  const path = `${phone.getBackupDir()}/received`;
  const download = phone.downloadBackupObject(key, path);
  await eventually(received).toBeGreaterThan(3_000_000);
  phone.line.cut();
  phone.line.restore();
  expect(await download).toBe(path);
  expect((await phone.device.files.read(path)).size).toBe(4_000_000);
  // Starting over after the cut would bring more than 3,000,000 + 4,000,000 bytes; going on from
  // the break stays near 4,000,000.
  expect(received()).toBeLessThan(6_000_000);
});

test("a backup that takes hours to arrive is restored", async () => {
  const phone = await openPhone();
  await backUp(phone);
  const { backupFiles } = phone.device;
  // Kept before the spy takes its place, since the mock calls the real download.
  const { downloadBackupFile } = backupFiles;
  vi.spyOn(backupFiles, "downloadBackupFile").mockImplementationOnce(async (from, path, signal) => {
    const reply = await downloadBackupFile(from, path, signal);
    // Three hours, 10,800,000 ms, pass before the download answers. A shorter time limit would
    // have aborted the signal by then, and the restore would fail.
    vi.advanceTimersByTime(3 * 3_600_000);
    return signal.aborted ? { status: "failed", data: "stopped" } : reply;
  });
  // Only these two timers are faked, and they keep moving with real time, so that other waits in
  // the restore don't hang.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  expect(await phone.restoreFromActiveSource()).toBe(true);
  expect(await history(phone)).toEqual(["hello"]);
});

test("a full account is told apart from other failures", async () => {
  const phone = await openPhone({ backupBytes: 3 });
  const file = await written(phone, "file", "too much");
  // The file's 8 bytes exceed the limit of 3. The upload gives undefined, just as on a cut line,
  // so only serverFullFor tells the reason.
  expect(await phone.putToBackupBucket(file, `${folderOf(phone)}/file`, "test")).toBeUndefined();
  expect(phone.backupState.get().serverFullFor).toBe(phone.userNumber);
});
