/*
 * Backs media up from a test phone to a test server, then checks which objects remain there as
 * messages are erased or media is switched off and on. The clock is left alone: `letPass` moves
 * back the times that the ledger gives its orphans, so a sweep must have noted a file before it
 * can age. The first test lets messages vanish, while the later ones share `withFilesStored` and
 * turn on the setting. Each test counts the server's own objects, not just what a report says.
 */
import { type BackupPhone, backUp, openBackupPhone, switchOn } from "@testing/phones/backup";
import { openServer } from "@testing/phones/messenger";
import { adaWhoKeeps, type Drafts, keep } from "@testing/phones/ownFiles";
import { expect, test, vi } from "vitest";

const DAY_MS = 24 * 60 * 60 * 1000;
const NAMES = ["a", "b", "c", "d", "e", "f"];

/**
 * A message's `created` is its name's index in `NAMES`, so erasing "c" deletes the row with "2".
 * This fits only the messages of the first test.
 */
async function erase(phone: BackupPhone, ...names: string[]) {
  for (const name of names) {
    const erased = "DELETE FROM messages WHERE created = ?";
    await phone.dbService.ExecuteQuery("WRITE", erased, [String(NAMES.indexOf(name))]);
  }
}

/** As if the orphans had been found that long ago. */
async function letPass(days: number, { userNumber, device }: BackupPhone) {
  const path = `/documents/yarvobackup/tiles_ledger_${userNumber}.jsonl`;
  // Only orphan entries grow older, and calls add up: 6 days and then 1 make the 7 of the grace.
  const earlier = (_: string, time: string) => `"orphan","t":${Number(time) - days * DAY_MS}`;
  const ledger = await device.files.readText(path);
  await device.files.write(path, ledger.replace(/"orphan","t":(\d+)/g, earlier));
}

test("what was erased leaves the server after a week, but not when nearly all is gone at once", async () => {
  const server = await openServer();
  const ada = await openBackupPhone(server);
  const { userNumber: account } = ada;
  for (const [created, name] of NAMES.entries()) {
    await ada.device.files.write(`/documents/Yarvo/${name}.jpg`, name);
    const time = String(created);
    const message = { conversationId: "c", created: time, time, user: account, isMine: true };
    await ada.dbService.addMessage({
      ...message,
      type: "image",
      content: { path: `Yarvo/${name}.jpg` },
    });
  }
  await switchOn(ada);
  await backUp(ada);
  // The keys end in the bare letter, though the ledger's names have an extension.
  const stored = () =>
    server.store.backupObjects.list(account, `${account}/tiles/`).map(({ key }) => key.slice(-1));
  const sweep = () => ada.runRetentionIfDue(account, true);

  expect(await sweep()).toMatchObject({ ran: true, everUploaded: 6, orphans: 0 });
  expect(await ada.runRetentionIfDue(account)).toMatchObject({ reason: "not due yet" });

  await erase(ada, "a");
  // One of six is about 0.17, below the 0.7 cap for fewer than 20 files, so the sweep goes through
  // and starts the grace.
  expect(await sweep()).toMatchObject({ newlySeen: 1, dueForDeletion: [] });
  await letPass(6, ada);
  expect(await sweep()).toMatchObject({ newlySeen: 0, dueForDeletion: [] });
  expect(stored()).toEqual(NAMES);
  await letPass(1, ada);
  expect(await sweep()).toMatchObject({ dueForDeletion: ["a.jpg"] });
  expect(stored()).toEqual(["b", "c", "d", "e", "f"]);
  expect(await sweep()).toMatchObject({ everUploaded: 5, orphans: 0 });

  await erase(ada, "b", "c", "d", "e");
  // Four of five is 0.8, over the cap. The sweep returns before it notes an orphan.
  expect(await sweep()).toMatchObject({ ran: false, reason: "orphan fraction over the cap" });
  await erase(ada, "f");
  expect(await sweep()).toMatchObject({ ran: false, reason: "no live media rows" });
  // The refused sweeps gave these five no orphan time, so there is nothing to move back, and no
  // wait makes them due.
  await letPass(30, ada);
  await sweep();
  expect(stored()).toEqual(["b", "c", "d", "e", "f"]);
});

const VOICES: Drafts = Object.fromEntries(
  NAMES.map((name, index) => [1001 + index, { type: "voice", content: `Yarvo/${name}.m4a` }]),
);

async function withFilesStored(limits = {}) {
  const { server, ada } = await adaWhoKeeps(VOICES, { limits });
  const { userNumber: account } = ada;
  await switchOn(ada);
  await backUp(ada);
  const stored = () => server.store.backupObjects.list(account, `${account}/tiles/`).length;
  expect(stored()).toBe(NAMES.length);
  // Time passes before the sweep, so `sweepAfter(0)` on fresh files merely notes them as orphans.
  async function sweepAfter(days: number): Promise<number> {
    await letPass(days, ada);
    await ada.runRetentionIfDue(account, true);
    return stored();
  }
  const include = async (includeMedia: boolean) =>
    expect(await ada.saveBackupSettings({ includeMedia })).toBe(true);
  return { ada, account, stored, sweepAfter, include };
}

test("files that are left out leave the server after a week, and a short flick of the switch costs none", async () => {
  const { ada, account, sweepAfter, include } = await withFilesStored();
  const sending = vi.spyOn(ada.device.backupFiles, "uploadBackupFile");
  await include(false);
  expect([await sweepAfter(0), await sweepAfter(6)]).toEqual([6, 6]);

  await include(true);
  await ada.uploadIncludedMedia(account);
  await include(false);
  // Taking the files back at six days marked them "done", so the grace begins again: the first
  // sweep notes them, the second finds them 6 days old, the third 7.
  expect([await sweepAfter(1), await sweepAfter(6), await sweepAfter(1)]).toEqual([6, 6, 0]);
  expect(sending).not.toHaveBeenCalled();
});

test("a deletion that broke off is made good once the files belong to the backup again", async () => {
  const { ada, account, stored, sweepAfter, include } = await withFilesStored();
  const { backupFiles } = ada.device;
  // Kept before the spy takes its place, or the mock would call itself.
  const { deleteBackupObject } = backupFiles;
  vi.spyOn(backupFiles, "deleteBackupObject").mockImplementation(async (place, signal) =>
    place.key.endsWith("/f")
      ? { status: "failed", data: "status 500" }
      : deleteBackupObject(place, signal),
  );
  await include(false);
  // One failure leaves all six as orphans in the ledger, though five are gone. As they are due,
  // including them again marks them "deleted", and all are sent anew.
  expect([await sweepAfter(0), await sweepAfter(7)]).toEqual([6, 1]);
  await include(true);
  await ada.uploadIncludedMedia(account);
  expect(stored()).toBe(6);
});

test("files that are included again while they are about to be deleted stay", async () => {
  const { ada, account, stored, include, sweepAfter } = await withFilesStored();
  const { getUserDetail } = ada.apiService;
  const asking = vi.spyOn(ada.apiService, "getUserDetail");
  const includeMeanwhile = () =>
    asking.mockImplementationOnce(() => {
      ada.setBackupMediaIncluded(true);
      return getUserDetail();
    });
  await include(false);
  await sweepAfter(0);
  includeMeanwhile();
  expect(await sweepAfter(7)).toBe(6);
  await include(false);
  includeMeanwhile();
  await ada.deleteLeftOutMedia(account);
  // The setting was off before the call, so `true` shows that the request was made and flipped it
  // midway.
  expect([stored(), ada.isBackupMediaIncluded()]).toEqual([6, true]);
});

test("on a full server, files that are left out make room for the messages at once", async () => {
  const { ada, account, stored, include } = await withFilesStored({ backupBytes: 1_430_000 });
  await keep(ada, { 2001: { type: "text", content: "long".repeat(50_000) } });
  expect(await ada.runBackupNow()).toEqual({ ok: false, outcome: "server-full" });
  // While media is included, nothing counts as left out, so this deletes nothing.
  await ada.deleteLeftOutMedia(account);
  expect(stored()).toBe(6);
  await include(false);
  // No sweep has to come first: the files are noted as orphans of 14 days ago and deleted in the
  // same call, which then clears the mark of a full server.
  await ada.deleteLeftOutMedia(account);
  expect([stored(), ada.backupState.get().serverFullFor]).toEqual([0, ""]);
  expect(await ada.runBackupNow()).toEqual({ ok: true, outcome: "done" });
});
