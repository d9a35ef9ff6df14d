/** A server that was put back to its nightly copy knows less than its phones do. */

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
import { chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import { link } from "@testing/phones/linking";
import { signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import { ECALLSTATES } from "@/wire/enums";
import { mediaPathsOf } from "@/wire/records/message";

async function putBack(server: TestServer, phone: BackupPhone): Promise<void> {
  await phone.goOffline();
  await server.putBack();
  // It takes longer than a phone keeps them in mind.
  phone.invalidateBackupKeys();
  await phone.goOnline().catch(() => {});
}

test("a request that has come since stays, and can be answered", async () => {
  const { server, ada } = await backupFriends();
  const { userNumber } = ada;
  server.store.accounts.update(userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
  const [eve, zoe] = [await openBackupPhone(server, "Eve"), await openBackupPhone(server, "Zoe")];
  const ask = async (stranger: BackupPhone) => {
    await say(stranger, ada, "may I?");
    await eventually(() => textsOf(ada, stranger)).toEqual(["may I?"]);
  };
  await ask(eve);
  await server.copyData();
  await ask(zoe);
  await eve.goOffline();
  await ada.goOffline();
  await server.putBack();
  // As Ada does on her tablet.
  server.store.conversations.updateMember(chatOf(eve, ada), userNumber, { isDeleted: true });
  await ada.goOnline();

  await eventually(() => textsOf(ada, eve)).toEqual([]);
  await say(ada, zoe, "you may");
  await eventually(() => textsOf(zoe, ada)).toEqual(["may I?", "you may"]);
});

test("what was backed up since is stored anew before another phone takes over", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "first");
  await switchOn(ada);
  await backUp(ada);
  await server.copyData();
  await say(ada, ben, "second");
  const photo = { chatId: chatOf(ada, ben), type: "image", paths: [new Blob(["hill"])] } as const;
  const { message, sent } = await ada.sendMedia(photo);
  expect(await sent).toBe(true);
  await backUp(ada);
  // The server has told when that arrived.
  await eventually(ada.backupPrefs.ownBackupAt.of(ada.userNumber).get).toBeGreaterThan(1);
  await putBack(server, ada);

  await eventually(ada.backup.backUpBeforeMove).toBe(true);
  const next = await signInOnNewPhone(server, ada, ada.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await eventually(next.isMediaRestorePending).toBe(false);
  expect(await textsOf(next, ben)).toEqual(["first", "second"]);
  const restored = await next.dbService.getMessagebyCreated({ ...message, user: ada.userNumber });
  const [path] = restored ? mediaPathsOf(restored) : [];
  expect(await next.device.files.readText(`/documents/${path}`)).toBe("hill");
});

test("a backup that was set up since is off, and can be set up again", async () => {
  const { server, ada, ben } = await backupFriends();
  await server.copyData();
  await say(ada, ben, "first");
  await switchOn(ada);
  await backUp(ada);
  await putBack(server, ada);

  expect(await ada.runBackupNow()).toEqual({ ok: false, outcome: "not-enabled" });
  expect(ada.isBackupEnabled(ada.userNumber)).toBe(false);
  await switchOn(ada);
  await backUp(ada);
});

test("a laptop that was linked since is signed out, and keeps its chats", async () => {
  const { server, ada, ben } = await backupFriends();
  await server.copyData();
  const laptop = await openBlankBackupPhone(server);
  await link(ada, laptop);
  await ada.goOffline();
  await say(ben, ada, "on the laptop alone");
  await eventually(() => textsOf(laptop, ben)).toEqual(["on the laptop alone"]);
  await putBack(server, laptop);

  await eventually(laptop.alerts).toEqual([expect.stringMatching(/Log in again/)]);
  expect(await laptop.dbService.getTotalMessages(ada.userNumber)).toBe(1);
});

test.each(["signed in", "signed out"])(
  "a phone that was erased since, had the account again, and is %s, isn't erased once more",
  async (standing) => {
    const { server, ada, ben } = await backupFriends();
    const orders = vi.fn(ada.handleDeviceChange);
    ada.subscribeTo(ada.EListners.DEVICE_CHANGE_EVENT, orders);
    await ada.goOffline();
    await signInOn(await openBlankBackupPhone(server), ada, true);
    const device = { account: ada.userNumber, udid: ada.device.info.uniqueId };
    server.store.devices.setLastSeen(device, Date.now() - 24 * 3_600_000);
    await server.copyData();
    await ada.goOnline().catch(() => {});
    await eventually(() => ada.globalState.currentUser).toBeFalsy();
    expect(orders).toHaveBeenCalledWith(expect.objectContaining({ clearData: true }));

    await signInOn(ada, ada);
    await ada.transport.InitSocket();
    await say(ben, ada, "today");
    await eventually(() => textsOf(ada, ben)).toEqual(["today"]);
    if (standing === "signed out") {
      await ada.signoutProcess();
      await server.putBack();
    } else await putBack(server, ada);
    await eventually(() => ada.globalState.currentUser).toBeFalsy();
    await ada.executeSelfDestructProcedure();
    expect(await ada.dbService.getTotalMessages(ada.userNumber)).toBe(1);
  },
);
