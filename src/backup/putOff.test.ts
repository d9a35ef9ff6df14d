/*
 * Follows an account's backup after its owner has signed in on another phone, put the offered
 * restore off and gone on using that phone. Each test starts from adaWhoPutsOff, which leaves a
 * backup with two messages from Ben on the server and a phone that is online without them. The
 * tests then chat, erase, edit, link or sign in again. They check the stored objects, the
 * journal's lines, the route taken at sign-in and the notices shown.
 */
import {
  backUp,
  backupFriends,
  letPass,
  openBlankBackupPhone,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import { link } from "@testing/phones/linking";
import { signInOn } from "@testing/phones/signIn";
import { expect, test } from "vitest";

/** Ada's next phone has no room for her backup, say, and she uses it all the same. */
async function adaWhoPutsOff() {
  const { server, ada, ben } = await backupFriends();
  const regretted = await say(ben, ada, "regretted");
  const typo = await say(ben, ada, "Munday");
  // Both must have arrived before the backup is made, since the tests expect them back from it.
  await eventually(() => textsOf(ada, ben)).toEqual(["regretted", "Munday"]);
  await switchOn(ada);
  await backUp(ada);
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  phone.RestoreOfferStore.putOff();
  await phone.goOnline();
  const stored = () => server.store.backupObjects.list(ada.userNumber);
  return { server, ada, ben, phone, regretted, typo, stored };
}

test("a backup whose restore was put off stays as it is for months, and then brings back what is left of it", async () => {
  const { ben, phone, regretted, typo, stored } = await adaWhoPutsOff();
  const { userNumber } = phone;
  const before = stored();
  await say(ben, phone, "new");
  // The erasure and the edit concern messages that this phone doesn't have. They can show only
  // after the restore, where "regretted" has to be missing and "Munday" has to read "Monday".
  await ben.eraseForEveryone({ account: ben.userNumber, chatId: chatOf(ben, phone) }, [
    regretted.created,
  ]);
  await ben.addEditMessage(typo, "Monday");
  await say(ben, phone, "newer");
  await eventually(() => textsOf(phone, ben)).toEqual(["new", "newer"]);

  expect(phone.backupState.get().restoreForgottenBy).toBe("");
  await phone.goOffline();
  letPass(40);
  await phone.goOnline();
  await say(phone, ben, "still here");
  // With lines waiting in the journal, the six attempts below have something to upload. Otherwise
  // an unchanged listing would prove little.
  expect(await phone.countJournalLines(userNumber)).toBeGreaterThan(0);
  await phone.backup.catchUp("app-active");
  await phone.backup.uploadAsAppIsLeft(userNumber);
  expect(await phone.runScheduledBackup("test")).toMatchObject({ ok: false });
  expect(await phone.runBackupNow()).toEqual({ ok: false, outcome: "held" });
  expect(await phone.backup.backUpBeforeMove()).toBe(false);
  expect(await phone.runRetentionIfDue(userNumber, true)).toMatchObject({ ran: false });
  expect(stored()).toEqual(before);
  // After the long wait the offer is gone and the account is noted in restoreForgottenBy, which
  // was still empty before it. The restore below has to work all the same.
  phone.RestoreOfferStore.announce();
  expect(phone.backupState.get()).toMatchObject({
    restoreOffer: null,
    restoreForgottenBy: userNumber,
  });

  expect(await phone.restoreFromActiveSource()).toBe(true);
  expect(phone.RestoreOfferStore.getPending()).toBeNull();
  await phone.goOffline();
  await phone.goOnline();
  await eventually(async () => (await textsOf(phone, ben)).toSorted()).toEqual(
    ["Monday", "new", "newer", "still here"].toSorted(),
  );
  // What was "held" before the restore has to go through after it.
  await backUp(phone);
});

test("until a restore that was put off, the journal notes only what is erased, for later phones", async () => {
  const { server, ada, ben, phone, regretted } = await adaWhoPutsOff();
  const { userNumber, dbService } = phone;
  const chatId = chatOf(ben, phone);
  const lines = () => phone.countJournalLines(userNumber);
  await say(phone, ben, "sent");
  await say(ben, phone, "read");
  await eventually(() => textsOf(phone, ben)).toEqual(["sent", "read"]);
  await dbService.updateConversationCountToZero(chatId);
  await ben.eraseForEveryone({ account: ben.userNumber, chatId }, [regretted.created]);
  await eventually(lines).toBeGreaterThan(1);
  // The exact number shows that sending, receiving and reading have left no lines of their own.
  expect(await lines()).toBe(3);

  expect(await phone.restoreFromActiveSource()).toBe(true);
  await phone.backup.uploadAsAppIsLeft(userNumber);
  await phone.goOffline();
  const third = await signInOnNewPhone(server, ada, ada.pin);
  expect(await third.restoreFromActiveSource()).toBe(true);
  // "sent" and "read" are missing because they were never journalled. The erased message comes
  // back without its text, and "Munday" keeps its typo, as nobody corrects it in this test.
  expect(await textsOf(third, ben)).toEqual(["", "Munday"]);
});

test("a restore that was put off is offered again only once another phone has made a newer backup", async () => {
  const { ada, ben, phone } = await adaWhoPutsOff();
  const pending = () => phone.RestoreOfferStore.getPending();
  await signInOn(phone, ben);
  expect(phone.RestoreOfferStore.shouldShowGate()).toBe(false);
  await signInOn(phone, ada);
  // The offer is still pending, yet signing in again leads to the messages, because the backup is
  // the one already put off.
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "messages" });
  expect(pending()).not.toBeNull();

  await signInOn(ada, ada);
  await backUp(ada);
  await signInOn(phone, ada);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  phone.RestoreOfferStore.putOff();

  await signInOn(ada, ada);
  await ada.saveBackupSettings({ isEnabled: false });
  // With the backup gone there is nothing left to offer, so the next sign-in on the phone also
  // clears the pending offer.
  await ada.purgeBackupForAccount(ada.userNumber, "switched off", {
    keepSettings: true,
    reEnable: false,
  });
  await signInOn(phone, ada);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "messages" });
  expect(pending()).toBeNull();
});

test.each([false, true])(
  "whoever restores later is told if a linked device lacks what has come back (linked since: %s)",
  async (isLinked) => {
    const { server, ben, phone } = await adaWhoPutsOff();
    const news = () => phone.appStore.getState().customToastsList.map((it) => it.toastMessage);
    const laptop = await openBlankBackupPhone(server);
    // Linked while the phone still lacks the two old messages, so the laptop can't have got them
    // from it.
    if (isLinked) await link(phone, laptop);
    await eventually(() => phone.prefs.DEVICES_UNKNOWN.of(phone.userNumber).get()).toBe(false);
    expect(await phone.restoreFromActiveSource()).toBe(true);
    // An empty list of notices is right from the start, so without this wait the unlinked case
    // could pass before the restored messages are there.
    await eventually(() => textsOf(phone, ben)).toHaveLength(2);
    const notice = expect.stringContaining("not on your linked devices");
    await eventually(news).toEqual(isLinked ? [notice] : []);
  },
);
