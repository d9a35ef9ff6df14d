/*
 * Runs one scenario over the losses in LOSSES. Each entry gets the scene after a first backup,
 * does its damage and returns the phone that its owner goes on with. The shared test then tries
 * several ways to store something from that phone, and compares the server's objects with those
 * from before. The hold ends with a restore, after which a backup has to work again.
 */
import {
  type BackupPhone,
  backUp,
  backupFriends,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { eventually, rowWith, say, textsOf } from "@testing/phones/chatting";
import { dropRequests, signInOn } from "@testing/phones/signIn";
import { expect, test } from "vitest";
import type { Reach } from "@/core/erasure";
import { DATABASE_FILE } from "@/db/engine/files";

type Scene = Awaited<ReturnType<typeof backupFriends>>;

async function loseDatabase(phone: BackupPhone): Promise<void> {
  await phone.closeDB();
  await phone.device.database.remove(DATABASE_FILE);
}

/** On a line that is too bad to ask for a backup. */
async function signInAgain(phone: BackupPhone, { ada }: Scene): Promise<BackupPhone> {
  // With this request dropped the sign-in can't learn of the backup, so it ends at the messages
  // and not at the restore screen. mend() lets requests through again before the test goes on.
  const mend = dropRequests("POST Backup/setting");
  await signInOn(phone, ada);
  mend();
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "messages" });
  return phone;
}

/**
 * Each leaves a phone with less than what it has stored, or has taken from there, and gives it as its owner goes on with
 * it. An erasure that reaches less or more than those needs a line of its own.
 */
const LOSSES: Record<Reach | `${string} ${string}`, (scene: Scene) => Promise<BackupPhone>> = {
  async chats({ ada }) {
    await ada.prefs.ERASURE_OWED.of(ada.userNumber).save(true);
    await ada.eraseBeforeShowing();
    ada.setLastBackupAt(1);
    return ada;
  },
  async people(scene) {
    const { ada } = scene;
    await ada.signoutProcess({ account: ada.userNumber, isDeleteData: true });
    return signInAgain(ada, scene);
  },
  async account(scene) {
    const { ada } = scene;
    await ada.signoutProcess();
    await ada.removeAccount(ada.userNumber);
    return signInAgain(ada, scene);
  },
  async "its database, but for a copy"({ ada, ben }) {
    await ada.writeRotatingCopy(await ada.getDB());
    // Written after the copy but before the backup, so the copy lacks a message that the server
    // holds.
    await say(ada, ben, "second");
    await backUp(ada);
    await loseDatabase(ada);
    return ada.restart();
  },
  async "its database, and has no copy"(scene) {
    await loseDatabase(scene.ada);
    return signInAgain(await scene.ada.restart(), scene);
  },
  async "its database since a restore"(scene) {
    const phone = await signInOnNewPhone(scene.server, scene.ada, scene.ada.pin);
    expect(await phone.restoreFromActiveSource()).toBe(true);
    // Waits until no file is on its way any more, so that the database isn't removed under a
    // running restore.
    await eventually(phone.isMediaRestoreRunning).toBe(false);
    await loseDatabase(phone);
    return signInAgain(phone, scene);
  },
};

test.each(Object.entries(LOSSES))(
  "a phone that has lost %s writes over nothing that it had stored",
  async (_, lose) => {
    const scene = await backupFriends();
    const { server, ada, ben } = scene;
    const { userNumber } = ada;
    await say(ada, ben, "first");
    await switchOn(ada);
    await backUp(ada);
    const phone = await lose(scene);
    const stored = () => server.store.backupObjects.list(userNumber);
    // Taken after the loss, because a loss may itself involve a backup, as the one that stores
    // "second" does.
    const before = stored();

    await phone.goOnline();
    await say(ben, phone, "new");
    await eventually(() => rowWith(phone, ben, "new")).toBeDefined();
    // Were this deletion uploaded, it would strike "first" from the stored history, too.
    await phone.savePendingChange("DELETE FROM messages WHERE isMessageFor = ?", [userNumber]);
    await phone.backup.catchUp("app-active");
    await phone.backup.uploadAsAppIsLeft(userNumber);
    expect(phone.RestoreOfferStore.getPending()).not.toBeNull();
    expect(await phone.runBackupNow()).toEqual({ ok: false, outcome: "held" });
    expect(stored()).toEqual(before);
    expect(await phone.restoreFromActiveSource()).toBe(true);
    // One of the losses adds "second" to the chat, so the list may hold more than these two.
    expect(await textsOf(phone, ben)).toEqual(expect.arrayContaining(["first", "new"]));
    await backUp(phone);
  },
);
