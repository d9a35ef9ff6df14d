/*
 * Strikes a phone in a chosen phase of a backup or a restore, mends what was broken, and checks
 * that the person's history comes through. The first test compares the bytes of the stored
 * database before and after a backup that failed, then backs up again and restores on a new phone.
 * The second strikes the restoring phone and lets whichever phone comes out of the mending finish
 * the work. The last follows a killed restore through a logout and a new sign-in.
 */
import { readFile } from "node:fs/promises";
import type { TestServer } from "@testing/network/server";
import { type BackupPhone, backUp, signInOnNewPhone, switchOn } from "@testing/phones/backup";
import { eventually } from "@testing/phones/chatting";
import { adaWhoKeeps, type Drafts, filesOn, keep, ownChatOf } from "@testing/phones/ownFiles";
import { signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import type { BackupRunPhase } from "./backupState";

/** A text, and a picture that was sent. */
function writtenAt(moment: number): Drafts {
  const sent = { isMsgSent: true, isMediaUploaded: true };
  // The picture takes the next moment, so writtenAt(1100) fills 1100 and 1101, and writtenAt(1200)
  // can be spread beside it without overwriting either.
  return {
    [moment]: { ...sent, type: "text", content: "Look" },
    [moment + 1]: { ...sent, content: { path: `Yarvo/${moment}.jpg`, text: "" } },
  };
}

/**
 * What two phones are compared by: the moments of the messages in the person's own chat, and the
 * files. The sort goes by text, which puts moments in order of time as long as they have equally
 * many digits, as 1100 to 1201 have.
 */
async function historyOn(phone: BackupPhone) {
  const rows = await phone.dbService.getMessagebyChatId(ownChatOf(phone));
  return { messages: rows.map(({ created }) => created).sort(), files: await filesOn(phone) };
}

interface Scene {
  phone: BackupPhone;
  server: TestServer;
}

/**
 * A strike stays in force until its mend is called. Go on with the phone that mend resolves with,
 * as it need not be the one that was struck.
 */
interface Misfortune {
  strike(scene: Scene): Promise<void>;
  /** Resolves with the phone that goes on. */
  mend(scene: Scene): Promise<BackupPhone>;
}

const MISFORTUNES = {
  "the server dies": {
    strike: ({ server }) => server.pause(),
    async mend({ phone, server }) {
      await server.resume();
      return phone;
    },
  },
  "the disk is full": {
    strike: async ({ phone }) => phone.device.setDiskFull(true),
    async mend({ phone }) {
      phone.device.setDiskFull(false);
      return phone;
    },
  },
  "the app is killed": {
    // What a killed app has begun would otherwise go on in the test's process.
    strike: ({ phone }) => phone.goOffline(),
    // The restart yields another phone object, onto which the account's number is carried over
    // before it goes online.
    async mend({ phone }) {
      const { userNumber } = phone;
      const next = Object.assign(await phone.restart(), { userNumber });
      await next.goOnline();
      return next;
    },
  },
} satisfies Record<string, Misfortune>;

/**
 * Because the table above is checked with "satisfies", its keys stay literal, and a misspelt name
 * in the test tables doesn't compile.
 */
type Name = keyof typeof MISFORTUNES;

const snapshotOn = async ({ store }: TestServer, account: string) => {
  const object = store.backupObjects.find(account, `${account}/atlas.db`);
  return object && readFile(store.backupObjects.pathOf(object));
};

test.each<[Name, BackupRunPhase]>([
  ["the server dies", "database"],
  ["the server dies", "uploading"],
  ["the server dies", "media"],
  ["the disk is full", "database"],
  ["the disk is full", "uploading"],
  ["the disk is full", "media"],
])("when %s in a backup's phase %s, the last good backup is whole", async (name, phase) => {
  const { server, ada: phone } = await adaWhoKeeps(writtenAt(1100));
  await switchOn(phone);
  await backUp(phone);
  const before = await snapshotOn(server, phone.userNumber);

  // Gives the second backup something new to bring: the messages of 1200 and 1201.
  await keep(phone, writtenAt(1200));
  // Subscribed before the backup starts, so that no phase is missed. It unsubscribes before it
  // strikes, hence strikes once, and the promise settles only when the strike itself has.
  const struck = new Promise<void>((resolve) => {
    const stop = phone.backupState.subscribe(() => {
      if (phone.backupState.get().runProgress.phase !== phase) return;
      stop();
      resolve(MISFORTUNES[name].strike({ phone, server }));
    });
  });
  const { ok, outcome } = await phone.runBackupNow();
  // A run that never reaches the phase leaves this waiting until the test times out, so no case
  // passes without having been struck.
  await struck;
  const survivor = await MISFORTUNES[name].mend({ phone, server });
  // A run that succeeded in spite of the strike may have replaced the snapshot, so only a failed
  // one must have left the old bytes.
  if (!ok) expect(await snapshotOn(server, phone.userNumber)).toEqual(before);
  if (name === "the disk is full" && phase === "database") expect(outcome).toBe("no-space");

  await backUp(survivor);
  const history = await historyOn(survivor);
  const next = await signInOnNewPhone(server, survivor, survivor.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  // Asked repeatedly, since files may still be arriving after the restore has resolved.
  await eventually(() => historyOn(next)).toEqual(history);
});

test.each<[Name, "downloading" | "database" | "media"]>([
  ["the server dies", "downloading"],
  ["the server dies", "database"],
  ["the server dies", "media"],
  ["the disk is full", "downloading"],
  ["the disk is full", "database"],
  ["the disk is full", "media"],
  ["the app is killed", "downloading"],
  ["the app is killed", "database"],
  ["the app is killed", "media"],
])("when %s in a restore's phase %s, the restore goes on", async (name, phase) => {
  const { server, ada } = await adaWhoKeeps({ ...writtenAt(1100), ...writtenAt(1200) });
  await switchOn(ada);
  await backUp(ada);
  const history = await historyOn(ada);

  const phone = await signInOnNewPhone(server, ada, ada.pin);
  const { strike, mend } = MISFORTUNES[name];
  // Stays undefined until the phase is reached. The assignment with ??= keeps later reports of the
  // same phase from striking again.
  let struck: Promise<void> | undefined;
  function strikeIn(reached: string): void {
    if (reached === phase) struck ??= strike({ phone, server });
  }
  // The media phase is read from the backup's state, while the other two come through the callback
  // given to the restore.
  phone.backupState.subscribe(() => {
    if (phone.backupState.get().mediaRestore.active) strikeIn("media");
  });
  const isRestored = await phone.restoreFromActiveSource((step) => strikeIn(step.phase));
  // The restore may resolve before its media begin, so the strike can still be to come here.
  await eventually(() => struck !== undefined).toBe(true);
  await struck;
  if (!isRestored) expect(phone.getLastRestoreFailure()).not.toBe("");

  const survivor = await mend({ phone, server });
  // A restore that is already under way on the surviving phone is left to finish. A second one is
  // started only when the first failed and none is running.
  if (!isRestored && !survivor.isRestoreInFlight()) {
    expect(await survivor.restoreFromActiveSource()).toBe(true);
  }
  // As when the person looks in again.
  const lookIn = () => survivor.backup.catchUp("app-active").then(() => historyOn(survivor));
  await eventually(lookIn).toEqual(history);
});

test.each([false, true])(
  "whoever logs out after a restore was killed, and in again, is still asked about it (taken up by then: %s)",
  async (isTakenUp) => {
    const { server, ada } = await adaWhoKeeps(writtenAt(1100));
    const { userNumber, pin } = ada;
    await switchOn(ada);
    await backUp(ada);
    const history = await historyOn(ada);
    const killed = await signInOnNewPhone(server, ada, pin);
    // Together with the restart, this stands for an app killed while it was fetching the backup.
    await killed.setRestoreState(userNumber, "fetching");
    const phone = Object.assign(await killed.restart(), { userNumber });

    const { backupFiles } = phone.device;
    // Taken before the spy is installed, as the held download must end up in the real function and
    // not in the spy again.
    const { downloadBackupFile } = backupFiles;
    let goOn = () => {};
    const isSignedIn = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    const download = vi.spyOn(backupFiles, "downloadBackupFile");
    // Holds back only the first download, until goOn is called. Later ones run as usual.
    download.mockImplementationOnce((...given) =>
      isSignedIn.then(() => downloadBackupFile(...given)),
    );
    const resumed = isTakenUp && phone.resumeRestoreIfIncomplete();
    // Makes sure that the logout falls into the midst of the resumed download.
    if (isTakenUp) await eventually(() => download.mock.calls).toHaveLength(1);
    await phone.signoutProcess();
    await signInOn(phone, ada);
    expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
    // By that its page knows whether to ask, or to follow what is under way.
    expect(phone.isDbRestoreInFlight()).toBe(isTakenUp);
    goOn();
    // If the restore was taken up, its own promise is awaited, so the very run that began before
    // the logout must succeed. Otherwise "resumed" is false and a restore is started here.
    expect(await (resumed || phone.restoreFromActiveSource())).toBe(true);
    await eventually(() => historyOn(phone)).toEqual(history);
  },
);
