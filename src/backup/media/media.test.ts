/*
 * Moves media files between simulated phones by way of one test server, and checks what lies in
 * the bucket and on each phone afterwards. Most tests follow one course: a phone keeps files,
 * switches backup on and backs up, then another phone signs in and restores. Messages come back
 * first and files follow in a run of their own, so the tests poll the pending and running states
 * instead of trusting the restore's return. Failures are staged through the device: its network,
 * its disk, or spies on its file transfers.
 */
import { readFile, writeFile } from "node:fs/promises";
import type { TestServer } from "@testing/network/server";
import {
  type BackupPhone,
  backUp,
  backupFriends,
  openBackupPhone,
  openBlankBackupPhone,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { chatOf, eventually } from "@testing/phones/chatting";
import { adaWhoKeeps, filesOn, keep, ownChatOf } from "@testing/phones/ownFiles";
import { signInOn } from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { isMediaMissingFromBackup } from "@/core/helpers/content";
import { mediaStateOf } from "@/messaging/media";
import { ExpectedError } from "@/wire/expected";
import { visualContentOf } from "@/wire/records/message";

/**
 * The account's folder also holds atlas.db, so the prefix narrows the list to media containers.
 */
const objectsOf = (server: TestServer, { userNumber }: BackupPhone) =>
  server.store.backupObjects.list(userNumber, `${userNumber}/tiles/`);

test("every kind of file comes back, and what was to be seen once or not for long stays away", async () => {
  const { server, ada } = await adaWhoKeeps({
    1001: { content: { path: "Yarvo/empty.jpg", text: "It's" } },
    1002: { type: "video", content: { path: "Yarvo/video.mp4" } },
    1003: { type: "multiImages", content: ["Yarvo/first.jpg", "Yarvo/second.jpg"] },
    1004: { type: "voice", content: "Yarvo/voice.m4a" },
    1005: { type: "document", content: "Yarvo/letter.txt" },
    1006: { content: { path: "https://files.test/files/1" } },
  });
  // Both files lie on the phone when the backup runs, so their absence from the bucket has to come
  // from the kind of their messages: one is view-once, the other a bubble with a duration.
  await keep(ada, {
    1007: { content: { path: "Yarvo/once.jpg" }, metaData: { viewOnce: true } },
    1008: { content: { path: "Yarvo/soon.jpg" }, messageType: "bubble", duration: 5 },
  });
  await switchOn(ada);
  await backUp(ada);
  const { "once.jpg": _once, "soon.jpg": _soon, ...lasting } = await filesOn(ada);
  // The count follows files and not messages: the multiImages message adds two, and the one with a
  // web address has nothing on this phone to add.
  expect(objectsOf(server, ada)).toHaveLength(Object.keys(lasting).length);

  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(await phone.restoreFromActiveSource()).toBe(true);
  // The restore resolves while files may still be on their way, so looking at them at once could
  // find too few.
  await eventually(phone.isMediaRestorePending).toBe(false);
  expect(await filesOn(phone)).toEqual(lasting);
});

test("files that are included later join the backup at once", async () => {
  const { server, ada } = await adaWhoKeeps({
    1001: { type: "voice", content: "Yarvo/voice.m4a" },
  });
  await switchOn(ada);
  expect(await ada.saveBackupSettings({ includeMedia: false })).toBe(true);
  expect(await ada.runBackupNow()).toMatchObject({ ok: true });
  // The backup itself has succeeded, so the empty list shows that leaving media out holds back the
  // files alone.
  expect(objectsOf(server, ada)).toEqual([]);
  expect(await ada.saveBackupSettings({ includeMedia: true })).toBe(true);
  await ada.uploadIncludedMedia(ada.userNumber);
  expect(objectsOf(server, ada)).toHaveLength(1);
});

test("what a killed app left on its way out, and still holds, keeps no file out of the backup", async () => {
  const { server, ada } = await adaWhoKeeps({
    1001: { type: "voice", content: "Yarvo/voice.m4a" },
  });
  await switchOn(ada);
  const { files } = ada.device;
  // Taken before the spy replaces it. Calling files.remove inside the mock would call the mock
  // again without end.
  const { remove } = files;
  // Fails the sweep of the whole folder, while the removal of single containers, whose paths end
  // in ".ybkm", still works. withContainer keeps the sweep's promise for later uploads, so a
  // rejection that wasn't tolerated would fail them, too.
  vi.spyOn(files, "remove").mockImplementation((path) =>
    path.endsWith("/tiles_sending") ? Promise.reject(new ExpectedError("In use")) : remove(path),
  );
  await backUp(ada);
  expect(objectsOf(server, ada)).toHaveLength(1);
});

test("whoever turns backup off before all files are back is told that the others are lost", async () => {
  const { server, ada } = await adaWhoKeeps({
    1001: { type: "voice", content: "Yarvo/voice.m4a" },
  });
  await switchOn(ada);
  await backUp(ada);
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  const { disableBackup } = await import("@/backup/screens/settings/changes");
  async function turnOff(): Promise<string> {
    // Awaited only after the button is pressed, because disableBackup waits for the person's
    // answer. "Cancel" leaves backup on, so the same question can be asked again later in the
    // test.
    const disabling = disableBackup(phone.userNumber);
    const [warning = ""] = phone.alerts();
    phone.press("Cancel");
    await disabling;
    return warning;
  }
  // Mobile data lets the messages through and holds the files back, which keeps the phone in the
  // half-restored state for as long as the test needs it.
  phone.device.setNetwork({ type: "cellular" });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  await eventually(phone.isMediaRestoreRunning).toBe(false);
  expect(await turnOff()).toMatch(/files .* are lost/);

  // Back on the default network the owed files arrive. The question must then stop mentioning
  // them, or it would warn of a loss that can't happen.
  phone.device.setNetwork({});
  await eventually(phone.isMediaRestorePending).toBe(false);
  expect(await turnOff()).not.toMatch(/files/);
});

test("what was given up on another phone is backed up anew, once the account is back", async () => {
  const { server, ada } = await adaWhoKeeps({
    1001: { type: "voice", content: "Yarvo/voice.m4a" },
  });
  await switchOn(ada);
  await backUp(ada);
  const next = await signInOnNewPhone(server, ada, ada.pin);
  // This empties the bucket without the first phone taking part. That phone has uploaded its voice
  // file once already, and must not take this for proof that the container still exists.
  expect(await next.discardBackupAfterSkip(ada.userNumber)).toBe(true);
  expect(objectsOf(server, ada)).toEqual([]);
  await signInOn(ada, ada);
  await ada.backup.catchUp("app-active");
  // The catch-up may return before the file is up, so the bucket is polled.
  await eventually(() => objectsOf(server, ada)).toHaveLength(1);
});

test("what another phone has stored since doesn't stand for what it had given up", async () => {
  const { server, ada } = await adaWhoKeeps({
    1001: { type: "voice", content: "Yarvo/voice.m4a" },
  });
  const { userNumber } = ada;
  await switchOn(ada);
  await backUp(ada);
  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.discardBackupAfterSkip(userNumber)).toBe(true);
  // Gives the second phone something to store that has no file. The bucket then holds a backup
  // again, but not the container of the voice message.
  await next.dbService.addConversation({ chatId: "walkers", isGroup: true });
  await backUp(next);

  await signInOn(ada, ada);
  // Kept to show at the end that the backup before the move has really replaced the snapshot, and
  // didn't just report success.
  const before = server.store.backupObjects.find(userNumber, `${userNumber}/atlas.db`);
  expect(await ada.restoreFromActiveSource()).toBe(true);
  await eventually(ada.isMediaRestorePending).toBe(false);
  expect(await ada.backup.backUpBeforeMove()).toBe(true);
  // The old phone had sent this file before the bucket was emptied. One container proves that it
  // went up again, although a newer backup by the other phone lay there.
  expect(objectsOf(server, ada)).toHaveLength(1);
  expect(server.store.backupObjects.find(userNumber, `${userNumber}/atlas.db`)).not.toEqual(before);
});

test("what is written while files are sent is stored ahead of them before the account moves", async () => {
  const { server, ada } = await adaWhoKeeps({
    1001: { type: "voice", content: "Yarvo/voice.m4a" },
  });
  await switchOn(ada);
  const { backupFiles } = ada.device;
  const { uploadBackupFile } = backupFiles;
  // Resolves when the first container is about to be sent. That upload then hangs until its signal
  // is aborted and answers "stopped", so the backup gets past it only if somebody calls the
  // transfer off. Other uploads, such as atlas.db, go through.
  const isStuck = new Promise<void>((resolve) => {
    vi.spyOn(backupFiles, "uploadBackupFile").mockImplementation(async (path, place, signal) => {
      if (!place.key.includes("/tiles/")) return uploadBackupFile(path, place, signal);
      resolve();
      await new Promise((end) => signal.addEventListener("abort", end, { once: true }));
      return { status: "failed", data: "stopped" };
    });
  });
  const running = ada.runBackupNow();
  await isStuck;
  const stored = () =>
    server.store.backupObjects.find(ada.userNumber, `${ada.userNumber}/atlas.db`);
  // The first round interrupts a run that is stuck on a file. The second shows that a later
  // message gets ahead in the same way. The calls aren't awaited, since what counts is that
  // atlas.db changes on the server.
  for (const created of ["1002", "1003"]) {
    const before = stored();
    await keep(ada, { [created]: { type: "text", content: "later" } });
    void ada.backup.backUpBeforeMove();
    await eventually(stored).not.toEqual(before);
  }
  // A file that was called off doesn't turn the run into a failure: its messages are stored.
  expect(await running).toMatchObject({ ok: true });

  // From here on containers really go up, so the file that was stopped before can reach the bucket
  // through the queue.
  vi.mocked(backupFiles.uploadBackupFile).mockImplementation(uploadBackupFile);
  ada.leaveFilesToQueue();
  await eventually(() => objectsOf(server, ada)).toHaveLength(1);
});

test("a file for which no answer comes holds up no later backup", async () => {
  const { ada } = await adaWhoKeeps({ 1001: { type: "voice", content: "Yarvo/voice.m4a" } });
  await switchOn(ada);
  // Only these two functions are faked, so that an hour can be skipped. shouldAdvanceTime lets
  // them move along with the real clock as well, or ordinary waits would stand still.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const { backupFiles } = ada.device;
  const { uploadBackupFile } = backupFiles;
  const sending = vi.spyOn(backupFiles, "uploadBackupFile");
  // With the first container the spy takes itself away and the clock jumps 3,600,000 ms, one hour.
  // If a deadline has aborted the signal by then, the upload ends as "stopped". If not, its
  // promise stays open, and runBackupNow below would hang until the test times out.
  sending.mockImplementation(async (path, place, signal) => {
    if (!place.key.includes("/tiles/")) return uploadBackupFile(path, place, signal);
    sending.mockRestore();
    vi.advanceTimersByTime(3_600_000);
    return signal.aborted ? { status: "failed", data: "stopped" } : new Promise(() => {});
  });
  expect(await ada.runBackupNow()).toMatchObject({ ok: true });
  await backUp(ada);
});

/**
 * Gives the messages whose file was given up for good, by their created value. A file that is
 * merely still owed doesn't appear here.
 */
async function givenUpOn(phone: BackupPhone): Promise<string[]> {
  const rows = await phone.dbService.getMessagebyChatId(ownChatOf(phone));
  return rows.filter(isMediaMissingFromBackup).map(({ created }) => created);
}

test("whoever takes the old phone again for its files has them on the next one after that", async () => {
  const { server, ada, ben } = await backupFriends();
  const chatId = chatOf(ada, ben);
  const send = async (from: BackupPhone, file: string) => {
    const paths = [new Blob([file])];
    // The bytes of an image equal its caption, so the end of the test can tell whether a message
    // got its own file back or another's.
    const { message, sent } = await from.sendMedia({ chatId, type: "image", paths, text: file });
    expect(await sent).toBe(true);
    // With the sender's number added, the sent message serves as the key that finds it on the
    // other phone.
    return { ...message, user: from.userNumber };
  };
  const own = await send(ada, "hill");
  const theirs = [await send(ben, "never fetched"), await send(ben, "never opened")] as const;
  for (const key of theirs) {
    await eventually(() => ada.dbService.getMessagebyCreated(key)).not.toBeNull();
  }
  // Just one of the two photos gets this call, so they differ in state when the backup is made.
  await ada.onDownload(theirs[1]);
  await switchOn(ada);
  // Leaves the next phone with messages but no files, which is the reason to go back to the old
  // one.
  expect(await ada.saveBackupSettings({ includeMedia: false })).toBe(true);
  expect(await ada.runBackupNow()).toMatchObject({ ok: true });

  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await eventually(next.isMediaRestorePending).toBe(false);
  expect(await filesOn(next)).toEqual({});
  const restored = await next.dbService.getMessagebyCreated(own);
  // The edit is made on the phone without files, while the old phone holds the photo. The end
  // expects both together, "my hill" beside the bytes "hill", so fetching the files must not cost
  // the newer text.
  if (restored) await next.dbService.storeEditedText(restored, "my hill", ada.userNumber);

  await signInOn(ada, ada);
  await ada.goOnline();
  for (const key of theirs) await ada.downloadMedia(key);
  await ada.backup.catchUp("app-active");
  expect(await ada.saveBackupSettings({ includeMedia: true })).toBe(true);
  await ada.uploadIncludedMedia(ada.userNumber);
  // Going offline before this reaches zero could leave a file out of the backup that the next
  // phone is about to restore.
  await eventually(async () => (await ada.countPendingMediaUpload()).remaining).toBe(0);
  await ada.goOffline();

  await signInOn(next, ada, true);
  expect(next.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  expect(await next.restoreFromActiveSource()).toBe(true);
  await eventually(next.isMediaRestorePending).toBe(false);
  const rows = await next.dbService.getMessagebyChatId(chatId);
  // An absent file gives false in place of its content, so a failed comparison shows which photo
  // is lacking.
  const shown = rows.map(async (row) => {
    const { path, text } = visualContentOf(row.content);
    const isHere = await next.device.files.exists(`/documents/${path}`);
    return [text, isHere && (await next.device.files.readText(`/documents/${path}`))];
  });
  expect(await Promise.all(shown)).toEqual([
    ["my hill", "hill"],
    ["never fetched", "never fetched"],
    ["never opened", "never opened"],
  ]);
  // The rows have to agree with the disk: a file that is there but not marked "ready" would still
  // count as wrong.
  expect(rows.map(mediaStateOf)).toEqual(["ready", "ready", "ready"]);
});

test("a photo that was opened since the last snapshot comes back from the backup", async () => {
  const { server, ada, ben } = await backupFriends();
  const paths = [new Blob(["hill"])];
  const { message, sent } = await ben.sendMedia({ chatId: chatOf(ada, ben), type: "image", paths });
  expect(await sent).toBe(true);
  const key = { ...message, user: ben.userNumber };
  await eventually(() => ada.dbService.getMessagebyCreated(key)).not.toBeNull();
  await switchOn(ada);
  await backUp(ada);
  // Comes after the snapshot, which therefore knows the photo as not yet opened. The container
  // goes up by itself, and the news that the file is here has to travel in the change journal.
  await ada.downloadMedia(key);
  await ada.uploadIncludedMedia(ada.userNumber);
  await eventually(() => objectsOf(server, ada)).toHaveLength(1);
  // The journal may be written a little later than the download ends. Uploading before it has a
  // line would send nothing and leave the restored message in its old state.
  await eventually(() => ada.countJournalLines(ada.userNumber)).toBeGreaterThan(0);
  await ada.backup.uploadPendingChangesNow(ada.userNumber, "test");
  await ada.goOffline();

  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await eventually(next.isMediaRestorePending).toBe(false);
  expect(Object.values(await filesOn(next))).toHaveLength(1);
  const restored = await next.dbService.getMessagebyCreated(key);
  expect(restored && mediaStateOf(restored)).toBe("ready");
});

test("a photo that no backup holds is fetched again, as long as the server has it", async () => {
  const { server, ada, ben } = await backupFriends();
  const paths = [new Blob(["hill"])];
  const photo = { chatId: chatOf(ada, ben), type: "image", paths, text: "look" } as const;
  const { message, sent } = await ben.sendMedia(photo);
  expect(await sent).toBe(true);
  const key = { ...message, user: ben.userNumber };
  await eventually(() => ada.dbService.getMessagebyCreated(key)).not.toBeNull();
  // As for another member of a group, who has yet to fetch it.
  const { files, fileClaims } = server.store;
  // This extra claim stands for a recipient who never fetches. It is there so that the files
  // outlast the downloads of the other phones, which ask for the same photo one after another.
  const other = { account: ben.userNumber, udid: ben.device.info.uniqueId };
  for (const { id } of files.ownedBy(ben.userNumber, "media")) {
    fileClaims.add(other, id, { ...key, sender: key.user });
  }
  await switchOn(ada);
  expect(await ada.saveBackupSettings({ includeMedia: false })).toBe(true);
  expect(await ada.runBackupNow()).toMatchObject({ ok: true });
  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  // The backup lacks the file, so the phone gets it through the message itself and no longer
  // through the restore.
  await next.downloadMedia(key);
  await eventually(next.isMediaRestorePending).toBe(false);
  expect(await next.runBackupNow()).toMatchObject({ ok: true });

  // The same has to hold for a phone with an older state of the account and for one that starts
  // with nothing.
  for (const phone of [ada, await openBlankBackupPhone(server)]) {
    await signInOn(phone, ada, true);
    expect(await phone.restoreFromActiveSource()).toBe(true);
    await eventually(phone.isMediaRestorePending).toBe(false);
    const restored = await phone.dbService.getMessagebyCreated(key);
    // The state must be "remote": as "ready" the message would point to a file that isn't there,
    // and if given up it would no longer be fetched. The download below proves that it works, and
    // that the caption has survived.
    expect(restored && mediaStateOf(restored)).toBe("remote");
    const { content } = await phone.downloadMedia(key);
    const { path, text } = visualContentOf(content);
    expect([await phone.device.files.readText(`/documents/${path}`), text]).toEqual([
      "hill",
      "look",
    ]);
  }
});

test("a damaged file and a missing one cost themselves alone, and what passes costs nothing", async () => {
  const { server, ada } = await adaWhoKeeps({
    1001: { content: { path: "Yarvo/damaged.jpg" } },
    1002: { content: { path: "Yarvo/missing.jpg" } },
    1003: { content: { path: "Yarvo/sound.jpg" } },
    1004: { type: "voice", content: "Yarvo/voice.m4a" },
  });
  await switchOn(ada);
  await backUp(ada);
  const { "damaged.jpg": _damaged, "missing.jpg": _missing, ...sound } = await filesOn(ada);
  for (const object of objectsOf(server, ada)) {
    const { backupObjects } = server.store;
    if (object.key.endsWith("/missing")) await backupObjects.remove([object]);
    if (object.key.endsWith("/damaged")) {
      // fill starts at the given offset, so only the last eight bytes become zero. In a container
      // of 100 bytes those are 92 to 99. Its length stays the same, and the damage shows only when
      // the container is opened.
      const container = await readFile(backupObjects.pathOf(object));
      await writeFile(backupObjects.pathOf(object), container.fill(0, object.size - 8));
    }
  }

  const phone = await signInOnNewPhone(server, ada, ada.pin);
  const { userNumber: account, device } = phone;
  device.setNetwork({ type: "cellular" });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  // Waits for the current run to end, then checks that files are still owed, that none has reached
  // its place, and that exactly the messages in "but" were given up.
  const isOwed = async ({ but }: { but: string[] }) => {
    await eventually(phone.isMediaRestoreRunning).toBe(false);
    expect(phone.isMediaRestorePending()).toBe(true);
    expect([await filesOn(phone), await givenUpOn(phone)]).toEqual([{}, but]);
  };
  await isOwed({ but: [] });
  // As when one is to be sent again.
  for (const row of await phone.dbService.getMessagebyChatId(ownChatOf(phone))) {
    // A download by hand finds no such file on the server, and says so. It must not settle the
    // matter for the backup, which may still hold the file, so the next check expects nothing to
    // be given up.
    await expect(phone.downloadMedia(row)).rejects.toMatchObject({ reason: "missing" });
  }
  await isOwed({ but: [] });

  // A full disk says nothing about the containers, so even the missing one isn't given up in this
  // run.
  device.setDiskFull(true);
  device.setNetwork({});
  // Checked without waiting: the change of network itself has to start the run. Otherwise the next
  // check could pass on the state from before.
  expect(phone.isMediaRestoreRunning()).toBe(true);
  await isOwed({ but: [] });
  device.setDiskFull(false);

  const secret = phone.backupSecrets.secretKey.of(account);
  const key = secret.get();
  // A different secret leads to a different media key, so the containers that exist can't be
  // opened and stay owed. The missing one needs no key to be recognized, which is why 1002 alone
  // is given up.
  await secret.save("ab".repeat(32));
  expect(await phone.startMediaRestore(account)).toBe(true);
  await secret.save(key);
  await isOwed({ but: ["1002"] });

  // A run over a dead line may neither give up more than before nor forget what was given up.
  phone.line.cut();
  await phone.startMediaRestore(account);
  phone.line.restore();
  await isOwed({ but: ["1002"] });

  // Losing and regaining the connection starts the last run. Now nothing stands in the way, so the
  // sound files arrive and the damaged one joins the missing one among those given up.
  device.setConnected(false);
  device.setConnected(true);
  await eventually(phone.isMediaRestorePending).toBe(false);
  expect([await filesOn(phone), await givenUpOn(phone)]).toEqual([sound, ["1001", "1002"]]);
});

test("an account that is added while another's files are on their way gets its own behind them", async () => {
  const { server, ada } = await adaWhoKeeps({ 1001: { type: "voice", content: "Yarvo/ada.m4a" } });
  const ben = await openBackupPhone(server, "Ben");
  await keep(ben, { 1002: { type: "voice", content: "Yarvo/ben.m4a" } });
  for (const phone of [ada, ben]) {
    await switchOn(phone);
    await backUp(phone);
  }
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  const { backupFiles } = phone.device;
  const fetch = backupFiles.downloadBackupFile;
  // The promise below runs its function at once, so goOn is the real release before anyone can
  // call it. The empty function merely satisfies the type.
  let goOn = () => {};
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  vi.spyOn(backupFiles, "downloadBackupFile").mockImplementation(async (place, ...rest) => {
    // Holds the first account's containers and lets the second's pass, so what keeps the second
    // waiting isn't its own transfer.
    if (place.key.startsWith(`${ada.userNumber}/tiles/`)) await held;
    return fetch(place, ...rest);
  });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  await eventually(phone.isMediaRestoreRunning).toBe(true);
  await signInOn(phone, ben);
  expect(await phone.restoreFromActiveSource()).toBe(true);
  expect(phone.isMediaRestorePending(ben.userNumber)).toBe(true);
  goOn();
  await eventually(() => phone.isMediaRestorePending(ben.userNumber)).toBe(false);
  // The phone may hold files of both accounts, so the check asks for this name and not for an
  // exact list.
  expect(Object.keys(await filesOn(phone))).toContain("ben.m4a");
});

test("ten files that fail end a restore if the line is dead, and not if they are broken", async () => {
  const names = Array.from({ length: 20 }, (_, at) => String(1001 + at));
  const { server, ada } = await adaWhoKeeps(
    Object.fromEntries(names.map((id) => [id, { type: "voice", content: `Yarvo/${id}.m4a` }])),
  );
  await switchOn(ada);
  await backUp(ada);
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  const { backupFiles } = phone.device;
  const fetching = vi.spyOn(backupFiles, "downloadBackupFile");
  const listing = vi.spyOn(backupFiles, "listBackupObjects");
  phone.device.setNetwork({ type: "cellular" });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  await eventually(phone.isMediaRestoreRunning).toBe(false);
  const failure = { status: "failed", data: "no connection" } as const;
  // The listing fails together with the downloads. That is what sets a dead line apart from broken
  // files: later in the test the listing answers again while downloads fail.
  listing.mockResolvedValue(failure);
  // mockClear drops the calls counted so far, so that the number below belongs to this run.
  fetching.mockClear().mockResolvedValue(failure);
  phone.device.setNetwork({});
  await eventually(phone.isMediaRestoreRunning).toBe(false);
  // Fewer calls than the 20 files shows that the run stopped early. All of them stay owed and none
  // is given up, since a dead line proves nothing about them.
  expect(fetching.mock.calls.length).toBeLessThan(names.length);
  expect([phone.isMediaRestorePending(), await givenUpOn(phone)]).toEqual([true, []]);
  listing.mockRestore();
  // Breaks 1001 to 1015, more than the ten failures that end a run over a dead line. As the
  // listing works, the run has to go on to the end and bring back the other 20 - 15 = 5.
  const isBroken = (key: string) => names.slice(0, 15).some((name) => key.endsWith(`/${name}`));
  fetching.mockRestore();
  const fetch = backupFiles.downloadBackupFile;
  vi.spyOn(backupFiles, "downloadBackupFile").mockImplementation(async (place, ...rest) =>
    isBroken(place.key) ? failure : fetch(place, ...rest),
  );
  expect(await phone.startMediaRestore(phone.userNumber)).toBe(true);
  expect(Object.keys(await filesOn(phone))).toHaveLength(5);
  vi.restoreAllMocks();
  // With the spies gone, the 15 that had failed must still be owed, or this run would have nothing
  // to fetch.
  expect(await phone.startMediaRestore(phone.userNumber)).toBe(true);
  expect(await filesOn(phone)).toEqual(await filesOn(ada));
});

test.each<[string, (phone: BackupPhone) => Promise<unknown>]>([
  [
    "the backup is purged",
    ({ backup, userNumber }) =>
      backup.purgeBackupForAccount(userNumber, "test", { keepSettings: true }),
  ],
  [
    "the old messages are purged",
    ({ dbService, userNumber }) => dbService.purgeMessages(userNumber, 1),
  ],
])("no further file comes back once %s", async (_, purge) => {
  const names = Array.from({ length: 20 }, (_, at) => String(1001 + at));
  const { server, ada } = await adaWhoKeeps(
    Object.fromEntries(names.map((id) => [id, { type: "voice", content: `Yarvo/${id}.m4a` }])),
  );
  await switchOn(ada);
  await backUp(ada);
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  const { backupFiles } = phone.device;
  const fetch = backupFiles.downloadBackupFile;
  let purged: Promise<unknown> | undefined;
  const fetching = vi.spyOn(backupFiles, "downloadBackupFile");
  fetching.mockImplementation(async (...given) => {
    // The purge starts with the first container that is asked for, and ??= keeps it from starting
    // twice. Later requests wait for the same promise and then go through, so nothing but the
    // restore itself can stop the rest.
    if (JSON.stringify(given).includes("/tiles/")) purged ??= purge(phone);
    await purged;
    return fetch(...given);
  });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  await eventually(phone.isMediaRestoreRunning).toBe(false);
  expect(purged).toBeDefined();
  // Allows for transfers that were already under way when the purge began, but fewer than 10 of
  // the 20 files may be asked for.
  expect(fetching.mock.calls.length).toBeLessThan(names.length / 2);
  // Nothing may stay owed either, or a later run would bring back what the purge was to remove.
  expect(phone.isMediaRestorePending()).toBe(false);
});

test("whoever erases the chats while their files wait for Wi-Fi is offered them again", async () => {
  const { server, ada } = await adaWhoKeeps({ 1001: { content: { path: "Yarvo/photo.jpg" } } });
  await switchOn(ada);
  await backUp(ada);
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  phone.device.setNetwork({ type: "cellular" });
  // The look for the files may come only after the erasure.
  const { ciphers } = phone.device;
  const { createHash } = ciphers;
  let letLook = () => {};
  const erased = new Promise<void>((resolve) => {
    letLook = resolve;
  });
  vi.spyOn(ciphers, "createHash").mockImplementation(async (text) => {
    // The media key is a hash of a text that begins with these words. Holding that hash back stops
    // the look for files until the erasure is through, while other hashes go on.
    if (text.startsWith("Yarvo backup, media")) await erased;
    return createHash(text);
  });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  expect(phone.isMediaRestorePending()).toBe(true);
  await phone.signoutProcess({ account: phone.userNumber, isDeleteData: true });
  // Released only now, so the late look meets an account whose data is gone. It must not record
  // that the files were dealt with, as the offer below depends on that.
  letLook();
  await eventually(phone.isMediaRestoreRunning).toBe(false);
  await signInOn(phone, ada);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
});

test("what a kill leaves of a photo that was coming back is gone with the next start", async () => {
  const { server, ada } = await adaWhoKeeps({ 1001: { content: { path: "Yarvo/face.jpg" } } });
  await switchOn(ada);
  await backUp(ada);
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  const { backupFiles, files } = phone.device;
  const killed = new Promise<BackupPhone>((resolve) => {
    // Writes half a file and then hangs for good, so the restart falls in the middle of the work,
    // as a kill would. resolve takes the promise of the restart, so "killed" yields the phone that
    // comes after it.
    vi.spyOn(backupFiles, "decryptBackupMediaFile").mockImplementation(async ({ to }) => {
      await files.write(`${to}.part`, "half a face");
      resolve(phone.restart());
      await new Promise(() => {});
    });
  });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  const next = await killed;
  const [row] = await next.dbService.getMessagebyChatId(ownChatOf(phone));
  // With the message gone, no restore would write this file again and so replace the half one. The
  // cleaning has to work without it.
  if (row) await next.dbService.deleteMessagebyCreated(row);
  await next.backup.catchUp("app-start");
  await eventually(next.isMediaRestorePending).toBe(false);
  const left = await Promise.all(
    ["Yarvo", "yarvobackup", "yarvobackup/tiles_restore"].map((folder) =>
      next.device.files.names(`/documents/${folder}`),
    ),
  );
  // Neither a part may be left in any of the three folders, nor the staging folder itself.
  expect(left.flat().filter((name) => name.endsWith(".part") || name === "tiles_restore")).toEqual(
    [],
  );
});

test("a phone that still owes files is offered what another has stored since, files included", async () => {
  const voice = (name: string) => ({ type: "voice", content: `Yarvo/${name}.m4a` });
  const { server, ada } = await adaWhoKeeps({ 1000: voice("early"), 1001: voice("old") });
  await switchOn(ada);
  await backUp(ada);
  const first = await signInOnNewPhone(server, ada, ada.pin);
  first.device.setNetwork({ type: "cellular" });
  expect(await first.restoreFromActiveSource()).toBe(true);
  await eventually(first.isMediaRestoreRunning).toBe(false);

  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await eventually(next.isMediaRestorePending).toBe(false);
  await keep(next, { 1002: voice("young"), 1003: voice("new") });
  await backUp(next);

  await signInOn(first, ada);
  expect(first.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  // This phone hasn't taken over what the other one stored since. A backup from here would replace
  // the newer history with the older one, so it is held.
  expect(await first.runBackupNow()).toEqual({ ok: false, outcome: "held" });
  const { backupFiles } = first.device;
  const fetch = backupFiles.downloadBackupFile;
  let isRestored = false;
  // Keeps the file run, which began with what this phone knew, waiting until the newer messages
  // are in. The run and the restore then overlap, and the files of the newer messages must not be
  // lost between them.
  vi.spyOn(backupFiles, "downloadBackupFile").mockImplementation(async (place, ...rest) => {
    if (place.key.includes("/tiles/")) await eventually(() => isRestored).toBe(true);
    return fetch(place, ...rest);
  });
  first.device.setNetwork({});
  await eventually(first.isMediaRestoreRunning).toBe(true);
  // Messages are owed here as well as files, so the phone may not treat this as a restore that
  // merely has its files to finish.
  expect(first.areOnlyFilesOwed()).toBe(false);
  expect(await first.restoreFromActiveSource()).toBe(true);
  isRestored = true;
  await eventually(first.isMediaRestorePending).toBe(false);
  // Both phones must end with the same four files: two from the first backup and two that came
  // later.
  expect(await filesOn(first)).toEqual(await filesOn(next));
});

test("a file that is on its way over Wi-Fi doesn't go on over mobile data", async () => {
  const { server, ada } = await adaWhoKeeps({ 1001: { type: "voice", content: "Yarvo/a.m4a" } });
  // Large enough, on a line that is slowed down below, for the network to change while the file is
  // still on its way.
  await ada.device.files.write("/documents/Yarvo/a.m4a", new Uint8Array(4_000_000));
  await switchOn(ada);
  await backUp(ada);
  const { device, line, ...phone } = await signInOnNewPhone(server, ada, ada.pin);
  device.setNetwork({ type: "cellular" });
  expect(await phone.restoreFromActiveSource()).toBe(true);
  await eventually(phone.isMediaRestoreRunning).toBe(false);

  const before = line.bytesReceived();
  line.slowTo(1_000_000);
  device.setNetwork({});
  await eventually(() => line.bytesReceived() - before).toBeGreaterThan(100_000);
  // The cut ends the connection that was made over Wi-Fi. A transfer that resumes by itself would
  // now go on over mobile data, so it has to be called off through its signal.
  line.cut();
  line.restore();
  device.setNetwork({ type: "cellular" });
  await eventually(phone.isMediaRestoreRunning).toBe(false);
  // The file that was called off stays owed, and comes once media may use the line again.
  expect(phone.isMediaRestorePending()).toBe(true);
  device.setNetwork({});
  await eventually(phone.isMediaRestorePending).toBe(false);
});

test.each<[string, (phone: BackupPhone) => Promise<unknown>]>([
  ["the person", (phone) => phone.runBackupNow()],
  ["the phone's timer", (phone) => phone.runScheduledBackup("scheduler")],
])("the files of a backup that %s began wait for a line that they may use", async (_, run) => {
  const { server, ada } = await adaWhoKeeps({ 1001: { type: "voice", content: "Yarvo/a.m4a" } });
  await switchOn(ada);
  ada.device.setNetwork({ type: "cellular" });
  // The backup counts as done although its file waits, since the messages are stored.
  expect(await run(ada)).toMatchObject({ ok: true });
  expect(objectsOf(server, ada)).toEqual([]);
  ada.device.setNetwork({ type: "wifi" });
  await eventually(() => objectsOf(server, ada).length).toBe(1);

  async function backUpOnMobileData(created: number, name: string): Promise<void> {
    await keep(ada, { [created]: { type: "voice", content: `Yarvo/${name}.m4a` } });
    // Set anew for each call, because the round before may have left it at "any", and the file
    // would then go up at once.
    ada.setBackupMediaNetwork("wifi");
    ada.device.setNetwork({ type: "cellular" });
    expect(await ada.runBackupNow()).toMatchObject({ ok: true });
  }
  await backUpOnMobileData(1002, "b");
  // Without a connection the changed setting can't send anything yet. The file has to go up when
  // the connection returns, with no further backup.
  ada.device.setNetwork({ connected: false });
  ada.setBackupMediaNetwork("any");
  expect(objectsOf(server, ada)).toHaveLength(1);
  ada.device.setNetwork({ connected: true });
  await eventually(() => objectsOf(server, ada).length).toBe(2);

  await backUpOnMobileData(1003, "c");
  expect(objectsOf(server, ada)).toHaveLength(2);
  // This time the connection stays as it is, so the change of the setting alone must set the
  // upload going.
  ada.setBackupMediaNetwork("any");
  await eventually(() => objectsOf(server, ada).length).toBe(3);
});

test("files that a killed app has left go up at the next start", async () => {
  const { server, ...scene } = await adaWhoKeeps({
    1001: { type: "voice", content: "Yarvo/a.m4a" },
  });
  // A restart gives a new phone object, and the one before it must not be used any more.
  let { ada } = scene;
  await switchOn(ada);
  ada.device.setNetwork({ type: "cellular" });
  expect(await ada.runBackupNow()).toMatchObject({ ok: true });
  ada = await ada.restart();
  // The restart alone sends nothing; the catch-up that follows does.
  expect(objectsOf(server, ada)).toEqual([]);
  await ada.backup.catchUp("app-start");
  await eventually(() => objectsOf(server, ada).length).toBe(1);
  // Compared with the time of the last backup, so a report that belongs to an earlier backup
  // wouldn't pass. It may come slightly after the file, hence the polling.
  await eventually(() => ada.backupPrefs.successReported.of(ada.userNumber).get()).toBe(
    ada.getLastBackupAt(),
  );
});

test("a file that two messages name goes up once", async () => {
  const { ada } = await adaWhoKeeps({ 1000: { type: "voice", content: "Yarvo/early.m4a" } });
  await switchOn(ada);
  await backUp(ada);
  const forwarded = { type: "voice", content: "Yarvo/a.m4a" };
  await keep(ada, { 1001: forwarded, 1002: forwarded });
  // The early file is already in the backup, and the two new messages share one file, so one
  // upload is the whole work.
  expect(await ada.uploadPendingMedia(ada.userNumber)).toMatchObject({ uploaded: 1 });
});

test("no further file goes up once media are left out", async () => {
  const voice = (name: string) => ({ type: "voice", content: `Yarvo/${name}.m4a` });
  const { server, ada } = await adaWhoKeeps({ 1000: voice("early") });
  await switchOn(ada);
  await backUp(ada);
  await keep(ada, { 1001: voice("first"), 1002: voice("second"), 1003: voice("third") });
  // Leaves media out once exactly one file has gone up: 0 gives true, 1 gives false. The default
  // covers the time when there is no count yet.
  const leaveOutAfter = (sent = 0) => ada.setBackupMediaIncluded(sent !== 1);

  await ada.uploadPendingMedia(ada.userNumber, ({ current }) => leaveOutAfter(current));
  // The early file and the first of the three new ones. The setting is read again between files;
  // had it been read once at the start, four would lie here.
  expect(objectsOf(server, ada)).toHaveLength(2);

  ada.setBackupMediaIncluded(true);
  ada.queueState.subscribe(() => leaveOutAfter(ada.queueState.get()?.settled));
  // Two files are left for the queue. After the first has settled media are left out again, so the
  // bucket grows from two to three and not to four.
  expect(await ada.startBackgroundMediaQueue()).toBe(2);
  await eventually(ada.queueState.get).toBe(undefined);
  expect(objectsOf(server, ada)).toHaveLength(3);
});

test("neither a file that fails nor one that doesn't fit keeps the others out of the backup", async () => {
  const voice = (name: string) => ({ type: "voice", content: `Yarvo/${name}.m4a` });
  const drafts = { 1001: voice("broken"), 1002: voice("long"), 1003: voice("c"), 1004: voice("d") };
  const { server, ada } = await adaWhoKeeps(drafts, { limits: { backupBytes: 2_000_000 } });
  // As large as the whole allowance, so it can't fit beside the snapshot, while the small files
  // still can.
  await ada.device.files.write("/documents/Yarvo/long.m4a", new Uint8Array(2_000_000));
  await switchOn(ada);
  const { backupFiles } = ada.device;
  const { uploadBackupFile } = backupFiles;
  // Fails with an answer that another try might change, unlike the long file, which the server
  // refuses for want of space. Neither may block the queue.
  vi.spyOn(backupFiles, "uploadBackupFile").mockImplementation(async (path, place, signal) =>
    place.key.endsWith("/broken")
      ? { status: "failed", data: "status 500" }
      : uploadBackupFile(path, place, signal),
  );
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  expect(await ada.runBackupNow()).toMatchObject({ ok: true });
  await eventually(() => {
    // Moves the faked timers on by a second with each look, so that pauses between tries pass
    // quickly.
    vi.advanceTimersByTime(1000);
    // A container's name has lost its ending, so "c.m4a" lies at a key that ends in "/c", and two
    // characters tell the files apart.
    return objectsOf(server, ada).map(({ key }) => key.slice(-2));
  }).toEqual(["/c", "/d"]);
});

test("a full server keeps the messages, and says that there is no space for files", async () => {
  const drafts = { 1001: { type: "voice", content: "Yarvo/long.m4a" } };
  const { server, ada } = await adaWhoKeeps(drafts, { limits: { backupBytes: 1_000_000 } });
  // The file alone uses up the 1,000,000 bytes that the account may store, so the messages fit and
  // it doesn't.
  await ada.device.files.write("/documents/Yarvo/long.m4a", new Uint8Array(1_000_000));
  await switchOn(ada);
  expect(await ada.runBackupNow()).toMatchObject({ ok: true });
  expect(server.store.backupObjects.list(ada.userNumber).length).toBeGreaterThan(0);
  expect(objectsOf(server, ada)).toEqual([]);
  expect(ada.backupState.get().serverFullFor).toBe(ada.userNumber);
  // The refused file still counts as pending and isn't skipped, so it goes up should there be
  // space again.
  expect(await ada.countPendingMediaUpload()).toMatchObject({ remaining: 1 });

  // The server reads to its end what it refuses, so one try a day has to do.
  const phone = await ada.restart();
  const sending = vi.spyOn(phone.device.backupFiles, "uploadBackupFile");
  // Containers are sent from a local path that ends in ".ybkm", which sets them apart from the
  // snapshot and the journal.
  const sent = () => sending.mock.calls.filter(([path]) => path.endsWith(".ybkm")).length;
  await phone.backup.catchUp("app-active");
  await phone.resumeMediaUploadWatch();
  // After the restart the phone still knows that the server is full, without having sent anything
  // to find out.
  expect([sent(), phone.backupState.get().serverFullFor]).toEqual([0, phone.userNumber]);
  // Moves the refusal 25 hours back, one more than the day that has to pass, so that a single new
  // try is due.
  phone.backupPrefs.mediaRefusedAt.of(phone.userNumber).set(Date.now() - 25 * 3_600_000);
  await phone.resumeMediaUploadWatch();
  await eventually(sent).toBe(1);
});

test("a snapshot without space on the server is made anew at the person's wish, or a day later", async () => {
  const drafts = { 1001: { type: "voice", content: "Yarvo/voice.m4a" } };
  // Three bytes are too few even for the snapshot, so here the backup itself fails and not just
  // its files.
  const { ada } = await adaWhoKeeps(drafts, { limits: { backupBytes: 3 } });
  await switchOn(ada);
  expect(await ada.runBackupNow()).toEqual({ ok: false, outcome: "server-full" });
  const sending = vi.spyOn(ada.device.backupFiles, "uploadBackupFile");
  // Counts by the key on the server, so that other uploads don't pass for a new snapshot.
  const sent = () => sending.mock.calls.filter(([, { key }]) => key.endsWith("/atlas.db")).length;
  await ada.backup.catchUp("app-active");
  // Neither the catch-up nor the timer may make a snapshot that would be refused again. The
  // timer's run answers "not-due" and sends nothing.
  expect([(await ada.runScheduledBackup("scheduler")).outcome, sent()]).toEqual(["not-due", 0]);
  // The person may have made space, so their own wish isn't held back by the last refusal.
  await ada.runBackupNow();
  expect(sent()).toBe(1);
  // With the refusal 25 hours old, the same catch-up that sent nothing before has to try again,
  // which makes two uploads in all.
  ada.backupPrefs.snapshotRefusedAt.of(ada.userNumber).set(Date.now() - 25 * 3_600_000);
  await ada.backup.catchUp("app-active");
  expect(sent()).toBe(2);
});
