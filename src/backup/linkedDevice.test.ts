/*
 * Checks what a linked laptop may do to the backup that belongs to the phone. Before each test
 * Ada's phone has made a backup holding one message from Ben's chat, and a blank laptop is then
 * linked to her account and given her PIN. The tests go on from there through unlinking, erased
 * messages, signing out and in, a leftover offer and the reverse PIN, looking at the server's
 * stored objects or at the laptop's own database and preferences.
 */
import type { TestServer } from "@testing/network/server";
import {
  type BackupPhone,
  backUp,
  backupFriends,
  openBlankBackupPhone,
  switchOn,
} from "@testing/phones/backup";
import { caughtUp, eventually, rowWith, say } from "@testing/phones/chatting";
import { link } from "@testing/phones/linking";
import { signInOn } from "@testing/phones/signIn";
import { beforeEach, expect, test } from "vitest";
import { deviceHandle } from "@/wire/digest";

let server: TestServer;
let ada: BackupPhone;
let ben: BackupPhone;
let laptop: BackupPhone;
beforeEach(async () => {
  ({ server, ada, ben } = await backupFriends());
  await say(ada, ben, "before");
  await switchOn(ada);
  await backUp(ada);
  laptop = await openBlankBackupPhone(server);
  await link(ada, laptop);
  await laptop.corvelService.set({ digitPin: [...ada.pin] });
});

/**
 * A function, so that each call lists what is stored at that moment. The slash ends the prefix at
 * the whole account number.
 */
const stored = () => server.store.backupObjects.list(ada.userNumber, `${ada.userNumber}/`);

test("a linked device offers no restore, makes no backup, and leaves the phone's when it goes", async () => {
  const before = stored();
  // Without this, the comparison further down would also hold for two empty lists.
  expect(before).not.toEqual([]);
  expect(await laptop.backup.stopsForRestore()).toBe(false);
  await laptop.backup.catchUp("app-active");
  expect(laptop.RestoreOfferStore.getPending()).toBeNull();
  expect(await laptop.runBackupNow()).toMatchObject({ outcome: "not-enabled" });

  await ada.removeLinkedDevice(await deviceHandle(laptop.device.info.uniqueId));
  // Waits until the laptop has dropped the account. Only then does it mean something that no purge
  // is pending and the phone's objects are still there.
  await eventually(() => laptop.dbService.getUserByYarvoNumber(ada.userNumber)).toBeNull();
  expect(laptop.backupPrefs.pendingPurges.get()).toEqual([]);
  expect(stored()).toEqual(before);
  expect(await ada.runBackupNow()).toMatchObject({ outcome: "done" });
});

test("a linked device to which the account has come back leaves no edit of an erased message on the server", async () => {
  // As its sign-in notes it.
  laptop.backupPrefs.isLoginSettled.of(ada.userNumber).set(false);
  const typo = await say(ben, ada, "tpyo");
  await eventually(() => rowWith(laptop, ben, "tpyo")).toBeDefined();
  // Erases the message on the laptop alone, so the edit that follows finds no row there to change,
  // while Ada's phone still shows it.
  await laptop.dbService.deleteMessagebyCreated(typo);
  await ben.addEditMessage(typo, "typo");
  await eventually(() => rowWith(ada, ben, "typo")).toBeDefined();
  await caughtUp(server, laptop);
});

test("a linked device on which the account is signed in after the phone has left it keeps the chats", async () => {
  // Read while Ada is still signed in, for use after both devices have signed out.
  const { userNumber } = ada;
  // Another account is in front on the laptop, so that it doesn't hear of the phone's sign-out.
  await laptop.signoutProcess({ isSilent: true });
  await ada.signoutProcess();
  expect(await signInOn(laptop, ada)).toEqual({ kind: "signedIn" });
  await eventually(() => laptop.isLeftToPhone(userNumber)).toBe(false);
  await laptop.signoutProcess();
  // The one message is "before", which was sent in the setup.
  expect(await laptop.dbService.getTotalMessages(userNumber)).toBe(1);
});

test("an offer to restore that is left from before a device was linked is made there no more", async () => {
  // Puts an offer in the store by hand. Both ways of reading it must then withhold it on a linked
  // device.
  laptop.RestoreOfferStore.remember({ routeName: "messages" });
  expect(laptop.RestoreOfferStore.getPending()).toBeNull();
  expect(laptop.RestoreOfferStore.shouldShowGate()).toBe(false);
});

test("the reverse PIN on a linked device destroys the phone's backup too", async () => {
  server.store.accounts.update(ada.userNumber, { isReversePinEnabled: true });
  await laptop.applyRversePin();
  await laptop.chatsErased();
  // The function itself is passed, not its result, so that the list is read anew at each try.
  await eventually(stored).toEqual([]);
  await eventually(() => laptop.backupPrefs.pendingPurges.get()).toEqual([]);
});
