import {
  type BackupPhone,
  backUp,
  backupFriends,
  signInOnNewPhone,
  switchOn,
} from "@testing/phones/backup";
import { chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import { signInOn } from "@testing/phones/signIn";
import { expect, test } from "vitest";

const DAY = 86_400_000;

/** Ada's next phone has no room for her backup, say, and she uses it all the same. */
async function adaWhoPutsOff() {
  const { server, ada, ben } = await backupFriends();
  const regretted = await say(ben, ada, "regretted");
  const typo = await say(ben, ada, "Munday");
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

/** As if it had been for that long that nobody looked at the app. */
async function letPass(days: number, { getDB, userNumber, prefs, backupPrefs }: BackupPhone) {
  const db = await getDB();
  await db.execute({
    sql: "UPDATE erasedMessages SET erasedAt = erasedAt - ?",
    params: [days * DAY],
  });
  prefs.MARKERS_DROPPED_ON.of(userNumber).remove();
  const putOffAt = backupPrefs.restorePutOffAt.of(userNumber);
  putOffAt.set(putOffAt.get() - days * DAY);
}

test("a backup whose restore was put off stays as it is for months, and then brings back what is left of it", async () => {
  const { ben, phone, regretted, typo, stored } = await adaWhoPutsOff();
  const { userNumber } = phone;
  const before = stored();
  await say(ben, phone, "new");
  await ben.eraseForEveryone({ account: ben.userNumber, chatId: chatOf(ben, phone) }, [
    regretted.created,
  ]);
  await ben.addEditMessage(typo, "Monday");
  await say(ben, phone, "newer");
  await eventually(() => textsOf(phone, ben)).toEqual(["new", "newer"]);

  expect(phone.backupState.get().restoreForgottenBy).toBe("");
  await phone.goOffline();
  await letPass(40, phone);
  await phone.goOnline();
  await say(phone, ben, "still here");
  const gone = "DELETE FROM messages WHERE isMessageFor = ?";
  await phone.savePendingChange(gone, [userNumber]);
  await phone.backup.catchUp("app-active");
  await phone.backup.uploadPendingChangesNow(userNumber, "test");
  expect(await phone.runScheduledBackup("test")).toMatchObject({ ok: false });
  expect(await phone.runBackupNow()).toEqual({ ok: false, outcome: "held" });
  expect(await phone.backup.backUpBeforeMove()).toBe(false);
  expect(await phone.runRetentionIfDue(userNumber, true)).toMatchObject({ ran: false });
  expect(stored()).toEqual(before);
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
  await backUp(phone);
});

test("a restore that was put off is offered again only once the account was elsewhere, if there is still a backup", async () => {
  const { ada, ben, phone } = await adaWhoPutsOff();
  const pending = () => phone.RestoreOfferStore.getPending();
  await signInOn(phone, ben);
  expect(phone.RestoreOfferStore.shouldShowGate()).toBe(false);
  await signInOn(phone, ada);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "messages" });
  expect(pending()).not.toBeNull();

  await signInOn(ada, ada);
  await signInOn(phone, ada);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  phone.RestoreOfferStore.putOff();

  await signInOn(ada, ada);
  await ada.saveBackupSettings({ isEnabled: false });
  await ada.purgeBackupForAccount(ada.userNumber, "switched off", {
    keepSettings: true,
    reEnable: false,
  });
  await signInOn(phone, ada);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "messages" });
  expect(pending()).toBeNull();
});
