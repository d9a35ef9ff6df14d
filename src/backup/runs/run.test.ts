/*
 * Drives whole backup runs on test phones against a test server: runs that are killed, held or cut
 * short, changed PINs, destroyed or skipped backups, and accounts that move between phones. Many
 * tests start from one backed-up message and a second one written since. They read the stored
 * objects from the server before and after a step: equal means that nothing was written over,
 * different that something new was stored. Where a backup has to be usable, another phone restores
 * it and its texts are compared. Which phone has a line at which moment decides most cases, so the
 * order of goOffline, line.restore and goOnline matters.
 */
import {
  type BackupPhone,
  backUp,
  backupFriends,
  openBackupPhone,
  reaching,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { caughtUp, chatOf, eventually, rowWith, say, textsOf } from "@testing/phones/chatting";
import { befriend, copyRecord } from "@testing/phones/messenger";
import { dropRequests, signInOn } from "@testing/phones/signIn";
import { expect, test } from "vitest";
import { typed } from "@/core/typed";
import { createHash } from "@/wire/digest";
import type { BackupRunPhase } from "../backupState";

/** Ada has backed up one message, and written another since. */
async function adaWithBackup() {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "first");
  await switchOn(ada);
  await backUp(ada);
  await say(ada, ben, "second");
  // A function, since the tests need the state of the store at several moments. It gives null once
  // the backup has been discarded.
  const stored = () =>
    server.store.backupObjects.find(ada.userNumber, `${ada.userNumber}/atlas.db`);
  return { server, ada, ben, stored };
}

/** Without a line: what a killed app has begun would otherwise go on in the test's process, and on the next one's line. */
async function killIn(phase: BackupRunPhase, phone: BackupPhone): Promise<void> {
  // Listening begins before the run does, or a short phase could pass unnoticed and the wait would
  // never end.
  const reached = reaching(phone, phase);
  // A killed run may well reject. It is awaited only at the end, so without the catch its error
  // would count as an unhandled rejection in the meantime.
  const run = phone.runBackupNow().catch(() => {});
  await reached;
  await phone.goOffline();
  phone.device.restart();
  await run;
}

// Only "first" is asked for afterwards, because it is in the earlier backup as well as in the one
// under way. Whichever of the two the kill has left in place, it must be there.
test.each(["database", "uploading", "finishing"] as const)(
  "an app that is killed in the phase %s leaves a backup that is whole",
  async (phase) => {
    const { server, ada, ben } = await adaWithBackup();
    await killIn(phase, ada);
    const other = await signInOnNewPhone(server, ada, ada.pin);
    expect(await other.restoreFromActiveSource()).toBe(true);
    expect(await textsOf(other, ben)).toContain("first");
  },
);

test("a new phone leaves the stored backup alone until its person has decided", async () => {
  const { server, ada, ben, stored } = await adaWithBackup();
  const before = stored();
  // While this request is dropped, the sign-in doesn't find out about the backup and ends at the
  // messages instead of the restore screen. The offer then has to come from catching up.
  const mend = dropRequests("POST Backup/setting");
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "messages" });
  mend();
  // As when the app comes back in the middle of a sign-in: both hear of the one offer.
  const isOffered = phone.backup.stopsForRestore();
  await phone.backup.catchUp("app-active");
  expect(await isOffered).toBe(true);
  expect(phone.RestoreOfferStore.shouldShowGate()).toBe(true);

  // Forgetting the offer is no decision. The next run is held all the same, and it brings the gate
  // back.
  phone.RestoreOfferStore.forget();
  expect(await phone.runBackupNow()).toEqual({ ok: false, outcome: "held" });
  expect(phone.RestoreOfferStore.shouldShowGate()).toBe(true);
  expect(stored()).toEqual(before);

  // This is the decision: the stored backup is deleted, and only then may the phone store one of
  // its own.
  expect(await phone.discardBackupAfterSkip(ada.userNumber)).toBe(true);
  expect(stored()).toBeNull();
  // Nothing was restored here, so the phone has to get to know Ben anew before it can write to
  // him.
  await befriend(phone, ben);
  await say(phone, ben, "anew");
  await backUp(phone);
  expect(stored()).not.toBeNull();
});

/** Her phone is lost without a line, and somebody knows its PIN, which she changes on her laptop. */
async function adaWhosePhoneIsLost() {
  const { server, ada, ben } = await adaWithBackup();
  const { userNumber } = ada;
  const settings = { isPsdChange: true, isReversePinEnabled: true };
  server.store.accounts.update(userNumber, settings);
  // The phone's own record gets the same settings as the server's, and a digest of the PIN that is
  // about to become the former one.
  await ada.corvelService.set({ ...settings, pin: await createHash(ada.pin) });
  const laptop = await ada.openSecondDevice();
  await copyRecord(ada, laptop);
  laptop.admitOwner(userNumber, ada.pin);
  // Offline before the PIN changes, so that the phone doesn't hear of it and goes on accepting the
  // former PIN and its reverse.
  await ada.goOffline();
  await laptop.savePin("1379");
  // Lists everything the account has stored, not just the snapshot, so that a comparison also
  // notices a journal that was added or removed.
  const stored = () => server.store.backupObjects.list(userNumber);
  // Expects the phone to accept what is typed, be it the new PIN or the reverse of the former one.
  async function enter(pin: string): Promise<void> {
    ada.checkSixDigit();
    expect(await ada.handlePinCallback(typed(pin))).toMatchObject({ isAccepted: true });
  }
  return { ada, ben, laptop, stored, enter };
}

test("what was erased on a lost phone stays in the backup until the new PIN is typed there", async () => {
  const { ada, ben, laptop, stored, enter } = await adaWhosePhoneIsLost();
  // Erased while the phone is offline, so the change waits there to be sent with the journal.
  await ada.eraseChatForMe(chatOf(ada, ben));
  const before = stored();

  // Both of these have the journal sent.
  await say(ben, laptop, "are you there?");
  ada.line.restore();
  await ada.apiService.getAuthToken(true);
  // Not awaited until the phone is online, so that catching up and connecting overlap.
  const catchingUp = ada.backup.catchUp("app-active");
  await ada.goOnline();
  await catchingUp;
  // Ben's message shows that the phone is connected and receives. That the next run is held is
  // therefore not for want of a line.
  await eventually(() => rowWith(ada, ben, "are you there?")).toBeDefined();
  expect(await ada.runBackupNow()).toEqual({ ok: false, outcome: "held" });
  expect(stored()).toEqual(before);

  await enter("1379");
  // Tried again until it succeeds, as the new PIN may take a moment to have its effect on the
  // backup.
  await eventually(() => ada.runBackupNow()).toMatchObject({ ok: true });
  expect(stored()).not.toEqual(before);
});

/**
 * Sets nextAt to 0 for each purge that is owed, so that the retry doesn't have to wait for the
 * time noted there. The entries are copied, not changed in place.
 */
async function retryPurges({ backupPrefs, retryPendingPurges }: BackupPhone): Promise<void> {
  const owed = backupPrefs.pendingPurges;
  owed.set(owed.get().map((purge) => Object.assign({}, purge, { nextAt: 0 })));
  await retryPendingPurges();
}

/** Of a lost phone, by somebody who knows its former PIN. */
const DESTROYED: Record<
  string,
  (lost: Awaited<ReturnType<typeof adaWhosePhoneIsLost>>) => unknown
> = {
  "by its reverse": ({ ada, enter }) => enter([...ada.pin].reverse().join("")),
  // The line is back but goOnline hasn't been called when the PIN is typed. The answer isn't
  // checked here, which is why this doesn't go through enter.
  async "by its reverse, before the phone has connected"({ ada }) {
    ada.line.restore();
    ada.device.setConnected(true);
    ada.checkSixDigit();
    await ada.handlePinCallback(typed([...ada.pin].reverse().join("")));
  },
  // What the phone still owes has to outlast the sign-out without being carried out by the sign-in
  // that follows.
  async "by its reverse, and then signed out and in again"({ ada, enter }) {
    await enter([...ada.pin].reverse().join(""));
    await signInAgain(ada);
  },
  // Ada's purge is retried while Ben is signed in, so his session must not be used to delete her
  // backup either.
  async "by its reverse, and then left for an account of his own"({ ada, ben, enter }) {
    await enter([...ada.pin].reverse().join(""));
    ada.line.restore();
    ada.device.setConnected(true);
    expect(await ada.runBackupNow()).toMatchObject({ ok: false });
    await signInAgain(ada, async () => {
      await signInOn(ada, ben);
      await retryPurges(ada);
      await ada.signoutProcess({ takesOthers: false });
    });
  },
  // The one way without a PIN: the purge is asked for directly, as by switching backup off.
  async "in the settings, and then signed out and in again"({ ada }) {
    await ada.purgeBackupForAccount(ada.userNumber, "user turned backup off");
    await signInAgain(ada);
  },
};

/** By the password that the phone has stored. */
async function signInAgain(
  ada: Awaited<ReturnType<typeof adaWithBackup>>["ada"],
  meanwhile?: () => Promise<unknown>,
): Promise<void> {
  const { userNumber } = ada;
  // The account is remembered and read back before the sign-out, since the sign-in below needs
  // what is stored with it.
  await ada.dbService.addRemeberAccount(ada.corvelService.get());
  const account = await ada.dbService.getRememberAccount(userNumber);
  ada.checkSixDigit();
  await ada.signoutProcess({ takesOthers: false });
  ada.line.restore();
  // Runs between the two, with the line back and nobody signed in, so another account can come and
  // go on the same phone.
  await meanwhile?.();
  await ada.authenticateUser({ ...account, userNumber });
}

test.each(Object.keys(DESTROYED))(
  "a backup that was destroyed with a former PIN %s stays, and brings the chats back",
  async (way) => {
    const lost = await adaWhosePhoneIsLost();
    const { ada, ben, stored, enter } = lost;
    const before = stored();
    await DESTROYED[way]?.(lost);
    ada.line.restore();
    await ada.apiService.getAuthToken(true);
    await ada.goOnline();
    // The phone is online and its purges are due, but the new PIN hasn't been typed. This is the
    // moment at which the backup could be lost.
    await retryPurges(ada);
    expect(stored()).toEqual(before);
    // While it waits for the new PIN, its attempts aren't used up.
    expect(JSON.stringify(ada.backupPrefs.pendingPurges.get())).not.toMatch(/"attempts":[2-9]/);

    // After a new sign-in the record may have no PIN, and then the new one is checked as part of
    // signing in. Otherwise it is typed at the lock as usual.
    if (ada.corvelService.get().pin) await enter("1379");
    else await ada.checkPin(typed("1379"), "signIn");
    expect(ada.RestoreOfferStore.shouldShowGate()).toBe(true);
    expect(await ada.restoreFromActiveSource()).toBe(true);
    expect(await textsOf(ada, ben)).toContain("first");
  },
);

test("whoever skips a backup that his PIN can't open begins a new one with new words", async () => {
  const { server, ada, ben, stored } = await adaWithBackup();
  const { userNumber } = ada;
  await ada.goOffline();
  // As when a forgotten PIN is replaced: the words alone are left.
  server.store.backups.save(userNumber, { cloudPassword: "" });
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  // The phone sees that there is a backup which it can't open, and neither starts afresh nor
  // writes over it until the person has skipped it.
  expect(await phone.resolveEnablePath(userNumber)).toBe("needs-phrase");
  expect(await phone.runBackupNow()).toEqual({ ok: false, outcome: "held" });
  expect(phone.RestoreOfferStore.shouldShowGate()).toBe(true);

  expect(await phone.discardBackupAfterSkip(userNumber)).toBe(true);
  // Read anew at each call, because a later sign-in must not switch the backup on again after the
  // skip.
  const isOn = () => [phone.isBackupEnabled(), phone.getBackupDestination()];
  expect(isOn()).toEqual([false, "none"]);
  await signInOn(phone, ada);
  expect(isOn()).toEqual([false, "none"]);
  // With the old backup discarded, no phrase is asked for any more.
  expect(await phone.resolveEnablePath(userNumber)).toBe("fresh");

  await switchOn(phone);
  await befriend(phone, ben);
  await say(phone, ben, "anew");
  await backUp(phone);
  expect(stored()).not.toBeNull();
});

test("new words in place of lost ones give up the backup that nothing opens any more", async () => {
  const { server, ada, ben, stored } = await adaWithBackup();
  server.store.backups.save(ada.userNumber, { cloudPassword: "" });
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  // Taken before the backup is switched on. Unlike in the test above nobody skips the old backup,
  // so switching on has to be enough to replace it.
  const before = stored();
  await switchOn(phone);
  await befriend(phone, ben);
  await say(phone, ben, "anew");
  await backUp(phone);
  expect(stored()).not.toEqual(before);
});

test("a phone whose line was too bad to open the key as it signed in opens it for its first backup", async () => {
  const { server, ada, ben } = await backupFriends();
  await switchOn(ada);
  const mend = dropRequests("POST Backup/recovery");
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  mend();
  // Makes sure that the dropped request had its effect. Had the key been opened during the
  // sign-in, the backup below would prove nothing.
  expect(phone.getBackupSecretKey()).toBe("");
  await befriend(phone, ben);
  await say(phone, ben, "first");
  await backUp(phone);
});

test("a backup that was restored isn't offered again when its account returns to the phone", async () => {
  const { server, ada, ben } = await adaWithBackup();
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(await phone.restoreFromActiveSource()).toBe(true);
  // Ben comes first so that Ada's sign-in is a return after another account. Both must end at the
  // messages, not at the restore screen.
  for (const account of [ben, ada]) {
    await phone.signoutProcess();
    await signInOn(phone, account);
    expect(phone.moves.at(-1)).toMatchObject({ routeName: "messages" });
  }
  // The second text was written after the backup run, so the snapshot of that run alone can't have
  // brought it.
  expect(await textsOf(phone, ben)).toEqual(["first", "second"]);
});

test("what is new on a phone moves to the next one, and back", async () => {
  const { server, ada, ben, stored } = await adaWithBackup();
  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await next.goOnline();
  await say(next, ben, "third");
  await say(ben, next, "fourth");
  await eventually(() => rowWith(next, ben, "fourth")).toBeDefined();

  const signIn = new ada.SignIn(ada.userNumber);
  const question = await signIn.onLoginPin(ada.pin);
  // Besides checking the answer, this narrows its type, so that question.other can be read below.
  if (question.kind !== "deviceChange") throw new Error(question.kind);
  // Written after the sign-in has begun on the other phone. It can be restored there only if it is
  // stored after this point, although the test never asks this phone for a backup.
  await say(next, ben, "while Ada is asked");
  await signIn.confirmDeviceChange({ ...question.other, isDeleteData: true });
  expect(ada.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  expect(await ada.restoreFromActiveSource()).toBe(true);
  const all = ["first", "second", "third", "fourth", "while Ada is asked"];
  // Sorted on both sides: what counts is that all five texts are there once, not their order.
  expect((await textsOf(ada, ben)).toSorted()).toEqual(all.toSorted());

  await backUp(ada);
  const before = stored();
  await ada.backup.backUpBeforeMove();
  // Nothing has changed since the last backup, so getting ready for a move must not store another
  // one.
  expect(stored()).toEqual(before);

  const { dbService } = ada;
  // Each of these has to be noticed as a change. The second only replaces the note of the first
  // with one of the same length, so neither the number of rows nor their size would give it away.
  for (const write of [
    () => dbService.updateGroupNoteByGroupId("walkers", "Boots"),
    () => dbService.updateGroupNoteByGroupId("walkers", "Boats"),
    () => dbService.addCallLog({ id: "call-1", from: ben.userNumber, status: "missed" }),
  ]) {
    const last = stored();
    await write();
    await ada.backup.backUpBeforeMove();
    expect(stored()).not.toEqual(last);
  }
});

test("what comes in while the last backup is stored goes along", async () => {
  const { ada } = await adaWithBackup();
  // The write comes when the run has already reached the upload, so a result of true has to cover
  // a change made under way.
  const changed = reaching(ada, "uploading").then(() =>
    ada.dbService.updateGroupNoteByGroupId("walkers", "Boots"),
  );
  expect(await ada.backup.backUpBeforeMove()).toBe(true);
  // Awaited so that a failed write would fail the test too.
  await changed;
});

test("not all is stored while the PIN doesn't open the backup, since word of its change was lost", async () => {
  const { ada } = await adaWithBackup();
  expect(await ada.backup.backUpBeforeMove()).toBe(true);
  const mend = dropRequests("POST Backup/recovery/update");
  // The PIN changes on the phone while word of it to the server is dropped. A backup stored now
  // might not open with the new PIN, so the answer has to be false.
  await ada.savePin("135790");
  expect(await ada.backup.backUpBeforeMove()).toBe(false);
  mend();
  // The PIN isn't saved a second time. The same call has to make up for the lost word once
  // requests get through.
  expect(await ada.backup.backUpBeforeMove()).toBe(true);
});

test("a phone whose data was put back to an earlier state is offered its later backup, and writes over nothing", async () => {
  const { server, ada, ben, stored } = await adaWithBackup();
  // The server has told when that arrived.
  await eventually(ada.backupPrefs.ownBackupAt.of(ada.userNumber).get).toBeGreaterThan(1);
  // A killed phone can be started again on what it had then.
  const later = await ada.restart();
  await say(ben, later, "third");
  await eventually(() => rowWith(later, ben, "third")).toBeDefined();
  await caughtUp(server, later);
  await backUp(later);
  const before = stored();
  await later.goOffline();
  later.line.restore();

  // Started from ada once more, not from later, so it is back at the state before "third" was
  // written, while the server has the later backup.
  const putBack = await ada.restart();
  expect(await textsOf(putBack, ben)).toEqual(["first", "second"]);
  // Its result doesn't matter here. Neither this nor the run below may touch what is stored.
  await putBack.backup.backUpBeforeMove();
  expect(await putBack.runBackupNow()).toEqual({ ok: false, outcome: "held" });
  expect(stored()).toEqual(before);
  expect(putBack.RestoreOfferStore.getPending()).not.toBeNull();
  expect(await putBack.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(putBack, ben)).toEqual(["first", "second", "third"]);
  // With the later history restored, the phone is no longer behind and may store again.
  await backUp(putBack);
});

test("whoever wants the last phone erased hears whether the backup has all that is there", async () => {
  const { server, ada, ben } = await backupFriends();
  const next = await openBackupPhone(server, "Guest");
  const signIn = new next.SignIn(ada.userNumber);
  // The question is never answered in this test, so the same sign-in can be asked again and again
  // while Ada's phone changes.
  expect(await signIn.onLoginPin(ada.pin)).toMatchObject({ kind: "deviceChange" });
  const isAllStored = () => signIn.isAllStored();
  // Nobody has written anything yet.
  expect(await isAllStored()).toBe(true);
  await say(ada, ben, "first");
  // Her backup isn't switched on yet, so the message is nowhere but on her phone.
  expect(await isAllStored()).toBe(false);
  await switchOn(ada);
  expect(await isAllStored()).toBe(true);
  await say(ada, ben, "second");
  // No backup is asked for after "second". Whatever was missing has to be stored by the time the
  // answer is given.
  expect(await isAllStored()).toBe(true);
  // No phone is offered a backup that is off.
  ada.switchBackupOffHere(ada.userNumber);
  expect(await isAllStored()).toBe(false);
  expect(await ada.switchBackupDestination(ada.userNumber, "cloud")).toMatchObject({ ok: true });
  expect(await isAllStored()).toBe(true);
  // Another PIN may not open it.
  ada.globalState.isPinChanged = true;
  expect(await isAllStored()).toBe(false);
  ada.globalState.isPinChanged = false;
  // No backup holds what disappears.
  await ben.sendText({ to: ada.userNumber, text: "for a week", disappearsAfter: 604_800 });
  await eventually(() => rowWith(ada, ben, "for a week")).toBeDefined();
  // 604 800 seconds are 7 × 24 × 3600, a week, so the message is still on the phone, and erasing
  // the phone would lose it.
  expect(await isAllStored()).toBe(false);
  const fleeting = await rowWith(ada, ben, "for a week");
  if (fleeting) await ada.dbService.deleteMessagebyCreated(fleeting);
  // Only what is still there counts: once the message is deleted, the answer is true again.
  expect(await isAllStored()).toBe(true);
  await ada.goOffline();
  // Her phone can no longer be asked, and without its word the answer must be the cautious one.
  expect(await isAllStored()).toBe(false);
});

test("what one phone switches off, and on again, is so when the account returns to another", async () => {
  const { server, ada, stored } = await adaWithBackup();
  const { userNumber } = ada;
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(await phone.discardBackupAfterSkip(userNumber)).toBe(true);
  // Saved as a setting besides being switched off on this phone, since the other phone has to
  // learn of it when the account returns.
  expect(await phone.saveBackupSettings({ isEnabled: false })).toBe(true);
  expect(await phone.switchBackupDestination(userNumber, "none")).toMatchObject({ ok: true });

  await signInOn(ada, ada);
  // With no last backup on record, its age can't be what keeps the run from starting. The false
  // below has to come from the switch.
  ada.setLastBackupAt(0);
  expect(await ada.runBackupIfDue("app-active")).toBe(false);
  expect(stored()).toBeNull();

  expect(await ada.saveBackupSettings({ isEnabled: true })).toBe(true);
  expect(await ada.switchBackupDestination(userNumber, "cloud")).toMatchObject({ ok: true });
  await signInOn(phone, ada);
  // This phone had switched backup off itself, so what it now says must have come with the
  // sign-in.
  expect([phone.isBackupEnabled(), phone.getBackupDestination()]).toEqual([true, "cloud"]);
});

test("after a kill the next backup is made all the same", async () => {
  const { server, ada, ben } = await adaWithBackup();
  await killIn("uploading", ada);
  // Starts on what the killed run has left on the phone. None of it may keep the next run from
  // being made.
  const restarted = await ada.restart();
  await restarted.goOnline();
  await backUp(restarted);
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(await phone.restoreFromActiveSource()).toBe(true);
  expect(await textsOf(phone, ben)).toEqual(["first", "second"]);
});

test("a backup ends when another account signs in meanwhile", async () => {
  const { ada, ben, stored } = await adaWithBackup();
  const before = stored();
  // Changes the current user directly, without a sign-out, so that the run itself has to notice
  // that its account is gone.
  const switched = reaching(ada, "database").then(() => {
    ada.globalState.currentUser = ben.userNumber;
  });
  expect(await ada.runBackupNow()).toEqual({ ok: false, outcome: "account-changed" });
  await switched;
  expect(stored()).toEqual(before);
  // Asked for Ada's changes while Ben is the current user. It is enough that this doesn't reject.
  await ada.backup.uploadPendingChangesNow(ada.userNumber, "test");
});

test("the first backup is made while the app stays open", async () => {
  const { ada, ben } = await backupFriends();
  await say(ada, ben, "first");
  await switchOn(ada);
  // Neither a return to the app nor a direct run is asked for here: the device's wake-up alone has
  // to lead to the backup.
  ada.device.wakeBackup();
  await eventually(ada.getLastBackupAt).toBeGreaterThan(0);
});

test("the app backs up by itself when a day has passed, or when the journal asks for it", async () => {
  const { ada } = await adaWithBackup();
  // Gives the time of the last successful backup after a return to the app. The same value twice
  // means that no run was made in between.
  const comeBack = async () => {
    await ada.backup.catchUp("app-active");
    return ada.backupPrefs.lastSuccessAt.of(ada.userNumber).get();
  };
  const first = await comeBack();
  expect(await comeBack()).toBe(first);
  const { lastSuccessAt, enabledAt } = ada.backupPrefs;
  // Puts the last success just before the switching on: enabled at 5000, it becomes 4999. Such a
  // success no longer counts, so the next return makes a backup.
  lastSuccessAt.of(ada.userNumber).set(enabledAt.of(ada.userNumber).get() - 1);
  const second = await comeBack();
  expect(second).toBeGreaterThan(first);
  ada.forceRun("test");
  // forceRun gives nothing to wait for here, so the test watches for a later success instead.
  await eventually(() => lastSuccessAt.of(ada.userNumber).get()).toBeGreaterThan(second);
});
