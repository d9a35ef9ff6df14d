/*
 * Checks when an account's erasure takes the backup on the server with it, and when the backup has
 * to outlive the chats. Three tables of named cases feed test.each: wipes that must leave nothing
 * behind, self-destructs that come too early, and farewells of an old phone. Each case brings a
 * phone into its state, and the shared test body then looks at the server, the phone's files and
 * its chats. Most of the difficulty is timing, so the cases slow the line, cut it, or hold a call
 * back until another has got far enough.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import type { TestServer } from "@testing/network/server";
import {
  type BackupPhone,
  backUp,
  backupFriends,
  reaching,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { eventually, say, textsOf } from "@testing/phones/chatting";
import { dropRequests, signInOn } from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";

const SLOW = 60_000;
const WEEK = 604_800;
const RULE = { isSelfDestruct: true, selfDestruct: String(WEEK) };

/**
 * The time lies one millisecond in the past, so by the phone's own settings the self-destruct is
 * already due.
 */
function makeOverdue({ prefService, userNumber }: BackupPhone): void {
  prefService.setSetting(`SELF_DESTRUCTION_ID_${userNumber}`, WEEK);
  prefService.setSetting(`SELF_DESTRUCTION_TIME_${userNumber}`, Date.now() - 1);
}

interface Scene {
  server: TestServer;
  ada: BackupPhone;
}

/** As soon as the old backup has gone a new one is due, while many chats are still here. */
function catchUpAmid(
  { server, ada }: Scene,
  erasing: "deleteDataForSelfDestruct" | "deleteAllConversationsofRemovedAccounts",
): void {
  // Taken before the spy is set, since the spy replaces this very property and would otherwise
  // call itself without end.
  const erase = ada.dbService[erasing];
  vi.spyOn(ada.dbService, erasing).mockImplementation(async (account = ada.userNumber) => {
    await eventually(() => server.store.backupObjects.list(account)).toEqual([]);
    await eventually(() => ada.backupPrefs.pendingPurges.get()).toEqual([]);
    // The purge is over by now and no longer holds a backup back, yet the chats haven't been
    // erased. A backup stored at this moment would outlive the erasure.
    await ada.backup.catchUp("app-active");
    await erase(account);
  });
}

/** As at a start after a week away. */
async function selfDestruct({ server, ada }: Scene): Promise<void> {
  // The server needs the rule as well: a purge with a dueFrom deletes nothing until the server has
  // confirmed that its time had come.
  server.store.accounts.update(ada.userNumber, RULE);
  makeOverdue(ada);
  await ada.eraseBeforeShowing();
  expect(ada.globalState.currentUser).toBeNull();
}

async function selfDestructOffline(phone: BackupPhone): Promise<void> {
  await phone.goOffline();
  await phone.applySelfDestruct(3600, phone.userNumber);
  // Waits until the purge is noted while there is still no line, so that the sign-in below finds
  // something to finish.
  await eventually(() => phone.backupPrefs.pendingPurges.get()).toHaveLength(1);
  phone.line.restore();
  await signInOn(phone, phone);
  // The sign-in leads to the chats and not to the restore screen, because a backup that is about
  // to be deleted isn't offered.
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "messages" });
}

/** The database that lies ready for the companion app. */
const mirrorOf = ({ device: { files }, userNumber }: BackupPhone) =>
  `${files.folders.documents}/yarvobackup/vemmo/${userNumber}/atlas.db`;

/** Each erases Ada's account, and gives the phone on which she goes on. */
const WIPES: Record<string, (scene: Scene) => Promise<BackupPhone>> = {
  async "while a backup goes up"({ ada }) {
    ada.line.slowTo(SLOW);
    // Set up before the run starts, so that the stage can't be missed. The slow line then keeps
    // the upload going while the wipe comes in.
    const uploading = reaching(ada, "uploading");
    const run = ada.runBackupNow();
    await uploading;
    await ada.applyRversePin({ isReported: true });
    expect(await run).toMatchObject({ ok: false });
    return ada;
  },

  async "while a backup comes back"({ server, ada }) {
    const phone = await signInOnNewPhone(server, ada, ada.pin);
    phone.line.slowTo(SLOW);
    const restored = phone.restoreFromActiveSource();
    await eventually(() => phone.isDbRestoreInFlight()).toBe(true);
    await phone.applyRversePin({ isReported: true });
    // The restore is under way when the wipe begins and has to give up. If it went on, it would
    // bring back the chats that have just been erased.
    expect(await restored).toBe(false);
    return phone;
  },

  async "while a killed restore is to be taken up again"({ server, ada }) {
    const phone = await signInOnNewPhone(server, ada, ada.pin);
    // Leaves the phone as if the app had been killed while the database was being restored.
    phone.backupPrefs.restoreState.of(ada.userNumber).set("db");
    phone.line.slowTo(SLOW);
    const wiped = phone.applyRversePin({ isReported: true });
    await eventually(() => phone.backupPrefs.pendingPurges.get()).toHaveLength(1);
    // The purge removes restoreState before it notes itself, so once its entry can be seen there
    // is no restore left to take up.
    expect(await phone.resumeRestoreIfIncomplete()).toBe(false);
    await wiped;
    return phone;
  },

  async "on a phone that has never looked for a backup"({ server, ada }) {
    const phone = await signInOnNewPhone(server, ada, ada.pin);
    const { bucketName, bucketDirectory } = phone.backupPrefs;
    // Without these the phone doesn't know its folder on the server. The purge still has to go
    // ahead, because a signed-in account may have a backup there that this phone never looked for.
    for (const known of [bucketName, bucketDirectory]) known.of(ada.userNumber).remove();
    await phone.applyRversePin({ isReported: true });
    return phone;
  },

  // A batch of messages that waited asks for that whenever it comes.
  async "while its journal is to go up"({ ada }) {
    await ada.savePendingChange("DELETE FROM messages WHERE isMessageFor = ?", [ada.userNumber]);
    const send = globalThis.fetch;
    const spy = vi.spyOn(globalThis, "fetch").mockImplementation(async (url, init) => {
      const answer = await send(url, init);
      // The server has answered, but the purge hasn't seen the answer yet. An upload of the
      // journal that slipped in here would join the folder after it was last looked through.
      const isLastLook = String(url).includes("/objects/backups?");
      if (isLastLook) await ada.backup.uploadAsAppIsLeft(ada.userNumber);
      return answer;
    });
    // The spy sits on the global fetch, so it has to be taken off even if the case fails, or later
    // tests would run through it.
    onTestFinished(() => spy.mockRestore());
    await ada.applyRversePin({ isReported: true });
    return ada;
  },

  async "while the next one is due"(scene) {
    catchUpAmid(scene, "deleteAllConversationsofRemovedAccounts");
    await scene.ada.applyRversePin({ isReported: true });
    return scene.ada;
  },

  async "by a self-destruct, while the next one is due"(scene) {
    catchUpAmid(scene, "deleteDataForSelfDestruct");
    await selfDestruct(scene);
    return scene.ada;
  },

  async "by a self-destruct that has still to fetch the engine, and a session"(scene) {
    const { ada } = scene;
    // An expiry at the epoch is long past, so the stored session can't be used and the purge has
    // to get a new one.
    ada.backupPrefs.bucketExpiry.of(ada.userNumber).set(new Date(0).toISOString());
    const erased = vi.spyOn(ada.dbService, "deleteDataForSelfDestruct");
    ada.backupEngine.install(async () => {
      // The engine arrives only after the account's data has been erased, and a little later
      // still. The purge must therefore manage without anything that the erasure takes away.
      await eventually(() => erased.mock.settledResults.length).toBe(1);
      await delay(100);
      return ada.backup;
    });
    await selfDestruct(scene);
    return ada;
  },

  async "while it is written for the companion app"({ ada }) {
    const { destination, vemmoRestoreAsked, vemmoQuonStatus } = ada.backupPrefs;
    destination.of(ada.userNumber).set("vemmo");
    vemmoRestoreAsked.of(ada.userNumber).set(true);
    let wiped: Promise<unknown> | undefined;
    ada.device.installCompanion({
      async requestVemmoQuonCheck(account) {
        // The wipe starts in the middle of the companion's check and isn't awaited here, only
        // after the run has ended. Once the mirror is gone the check still answers "ok", which
        // would let the run carry on if the purge hadn't ended it.
        wiped = ada.applyRversePin({ isReported: true });
        await eventually(() => ada.device.files.exists(mirrorOf(ada))).toBe(false);
        vemmoQuonStatus.of(account).set("ok");
        return { status: "ok" };
      },
    });
    expect(await ada.runBackupNow()).toMatchObject({ ok: false });
    await wiped;
    expect(vemmoRestoreAsked.of(ada.userNumber).get()).toBe(false);
    return ada;
  },

  async "that another phone had left behind, without a line"({ server, ada }) {
    const phone = await signInOnNewPhone(server, ada, ada.pin);
    expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
    await selfDestructOffline(phone);
    return phone;
  },

  async "without a line, by the next sign-in"({ ada }) {
    // The answer to its upload was lost.
    ada.backupPrefs.lastSuccessAt.of(ada.userNumber).remove();
    await selfDestructOffline(ada);
    return ada;
  },
};

test.each(Object.entries(WIPES))("an account is erased with its backup %s", async (_, wipe) => {
  const { server, ada, ben } = await backupFriends();
  // Makes a message of 30,000 characters, six times 5,000, so that the backup has some size when
  // the line is slow.
  await say(ada, ben, "secret".repeat(5000));
  await ada.dbService.addCallLog({
    id: "call-1",
    from: ben.userNumber,
    receiver: ada.userNumber,
    status: "missed",
    dateAdded: "1700000000000",
  });
  await switchOn(ada);
  await backUp(ada);

  // Every case starts with a copy for the companion app on Ada's phone, since an erasure has to
  // take that along too.
  await ada.device.files.write(mirrorOf(ada), "For the companion app");

  const phone = await wipe({ server, ada });
  // Lifts any limit that the case has set, so that the remaining deletions can finish within the
  // time that the checks below wait.
  phone.line.slowTo(Number.POSITIVE_INFINITY);
  await eventually(() => phone.backupPrefs.pendingPurges.get()).toEqual([]);
  await phone.chatsErased();
  // The server hears of an upload that was broken off on another line than of the purge.
  await eventually(() => readdir(join(server.dataFolder, "backups"))).toEqual([]);
  expect(await phone.device.files.exists(mirrorOf(ada))).toBe(false);
  expect(phone.RestoreOfferStore.getPending(phone.userNumber)).toBeNull();
  expect(await textsOf(phone, ben)).toEqual([]);
  expect(await phone.dbService.getCallLogById("call-1")).toBeNull();
});

test("whoever takes an account off the phone without its PIN leaves its backup alone", async () => {
  const { ada, ben } = await backupFriends();
  const { files } = ada.device;
  const folder = `${files.folders.documents}/yarvobackup`;
  const { userNumber } = ada;
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);
  // Files as a killed app leaves them amid a backup and a restore.
  await files.write(`${folder}/${userNumber}_atlas_1.sqlite`, "all chats");
  await files.write(`${folder}/atlas_restore_${userNumber}_1.sqlite`, "all chats");
  await ada.goOffline();
  await ada.signoutProcess();
  await ada.removeAccount(userNumber);
  expect(await files.names(folder)).toEqual([]);

  ada.line.restore();
  ada.device.setConnected(true);
  await signInOn(ada, ada);
  // The restore succeeds only if the removal has left the server's copy alone, even after the line
  // came back.
  expect(await ada.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(ada, ben)).toEqual(["hello"]);
});

const DAY_MS = 86_400_000;

/** Each has the chats erase themselves, though they were in use until now. */
const TOO_EARLY: Record<string, (scene: Scene) => unknown> = {
  "a clock that is set ahead"({ ada }) {
    ada.prefs.SELF_DESTRUCTION_TIME.of(ada.userNumber).set(Date.now() + DAY_MS);
    // The chats are due in one day and the clock moves on by two, so the phone believes that they
    // are a day overdue.
    vi.setSystemTime(Date.now() + 2 * DAY_MS);
  },
  "data from before their last use"({ server, ada }) {
    // The server notes a use just now, while the phone's own setting says that the time has
    // already run out. The two disagree, and the server's word decides about the backup.
    server.store.devices.noteUse({ account: ada.userNumber, udid: ada.device.info.uniqueId });
  },
};

test.each(Object.entries(TOO_EARLY))(
  "%s costs the chats on a phone without a line, and not their backup",
  async (_, mislead) => {
    const { server, ada, ben } = await backupFriends();
    await say(ada, ben, "hello");
    await switchOn(ada);
    await backUp(ada);
    makeOverdue(ada);
    server.store.accounts.update(ada.userNumber, RULE);

    await ada.goOffline();
    // Registered before the clock is changed, so that the real one returns even if a check fails
    // on the way.
    onTestFinished(() => void vi.useRealTimers());
    mislead({ server, ada });
    await ada.eraseBeforeShowing();
    expect(await textsOf(ada, ben)).toEqual([]);
    vi.useRealTimers();

    ada.line.restore();
    ada.device.setConnected(true);
    await signInOn(ada, ada);
    expect(ada.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
    // The server could say that the time hadn't come, so the purge was cancelled rather than put
    // off, and the backup is offered as usual.
    expect(ada.backupPrefs.pendingPurges.get()).toEqual([]);
    expect(await ada.restoreFromActiveSource()).toBe(true);
    expect(await textsOf(ada, ben)).toEqual(["hello"]);
  },
);

test("nor does it cost the backup if that can't be asked for as its owner signs in again", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "hello");
  await switchOn(ada);
  await backUp(ada);
  server.store.accounts.update(ada.userNumber, RULE);
  makeOverdue(ada);
  await ada.goOffline();
  onTestFinished(() => void vi.useRealTimers());
  TOO_EARLY["data from before their last use"]?.({ server, ada });
  await ada.eraseBeforeShowing();
  vi.useRealTimers();
  const stored = () => server.store.backupObjects.list(ada.userNumber);
  const before = stored();

  ada.line.restore();
  ada.device.setConnected(true);
  // The settings request fails during the sign-in only. The server can't say whether the
  // self-destruct was due, so the purge can neither go ahead nor be dropped at that point.
  const mend = dropRequests("POST Backup/setting");
  await signInOn(ada, ada);
  mend();
  await say(ben, ada, "new");
  await eventually(() => textsOf(ada, ben)).toEqual(["new"]);
  // The phone holds nothing but the new message by now. A backup of that would take the place of
  // the one with "hello" in it, so the run is held and the stored objects stay as they were.
  expect(await ada.runBackupNow()).toEqual({ ok: false, outcome: "held" });
  expect(stored()).toEqual(before);
});

test.each([true, false])("an erasure leaves backup as it was, on: %s", async (isOn) => {
  const { ada } = await backupFriends();
  await switchOn(ada);
  if (!isOn) {
    ada.setBackupEnabled(false);
    ada.clearBackupDestination(ada.userNumber);
  }
  // The purge switches backup off when it begins. For an account that had it on, it comes back
  // only because reEnable is the default and the phone still holds the key.
  await ada.backup.purgeBackupForAccount(ada.userNumber, "test", { keepSettings: true });
  expect(ada.isBackupEnabled()).toBe(isOn);
});

/** By which an old phone, found again in a drawer, loses the account that has moved on. */
const FAREWELLS: Record<string, (old: BackupPhone) => Promise<unknown>> = {
  async "its self-destruct"(old) {
    makeOverdue(old);
    await old.executeSelfDestructProcedure();
    await eventually(() => old.backupPrefs.pendingPurges.get()).toHaveLength(1);
  },
  "being taken off its list": (old) => old.removeAccount(old.userNumber),
};

test.each(Object.entries(FAREWELLS))(
  "an old phone leaves the backup to the one that has the account since, in spite of %s",
  async (_, leave) => {
    const { server, ada: old, ben } = await backupFriends();
    const { userNumber, pin } = old;
    // Puts the account on the phone's list of remembered ones, from which one of the farewells
    // removes it.
    await old.dbService.addRemeberAccount(old.corvelService.get());
    await say(old, ben, "from the old phone");
    await switchOn(old);
    await backUp(old);

    const phone = await signInOnNewPhone(server, old, pin);
    expect(await phone.restoreFromActiveSource()).toBe(true);
    await say(phone, ben, "from the new phone");
    await backUp(phone);
    // The old phone learns of the new one only now.
    await old.signoutProcess({ isDeviceChange: true });

    // The old phone's session has run out, as it would have after a long time in a drawer.
    old.backupPrefs.bucketExpiry.of(userNumber).set(new Date(0).toISOString());
    server.store.accounts.update(userNumber, RULE);
    await leave(old);
    expect(await textsOf(old, ben)).toEqual([]);

    await signInOn(old, old);
    expect(old.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
    expect(await old.restoreFromActiveSource()).toBe(true);
    // Both messages are there, so this is the new phone's backup. The old phone's own would have
    // held the first one only.
    expect(await textsOf(old, ben)).toEqual(["from the old phone", "from the new phone"]);
  },
);
