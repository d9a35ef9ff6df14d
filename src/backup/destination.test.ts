/*
 * Runs a whole phone against a test server to check that switching a backup's destination, or
 * switching the backup off, leaves copies only where they belong. Each test starts from
 * `adaWithBackup`, which makes one message, switches backup on and stores it on the server. The
 * tests then drive the public functions and look at the server's objects, the phone's files and
 * the preferences.
 */
import { backUp, openBackupPhone, switchOn } from "@testing/phones/backup";
import { eventually } from "@testing/phones/chatting";
import { openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";

async function adaWithBackup() {
  const server = await openServer();
  const ada = await openBackupPhone(server);
  const { userNumber: account } = ada;
  const message = { conversationId: "c", created: "1", time: "1", user: account, isMine: true };
  await ada.dbService.addMessage({ ...message, type: "text", content: "Hello" });
  await switchOn(ada);
  await backUp(ada);
  // Counts afresh at each call, so that the tests can watch the objects come and go.
  const stored = () => server.store.backupObjects.list(account).length;
  // Without this, a later count of 0 would prove nothing.
  expect(stored()).toBeGreaterThan(0);
  return { ada, account, stored };
}

test("backups move to the companion app and back, and the old copy goes each time", async () => {
  const { ada, account, stored } = await adaWithBackup();
  const { device } = ada;
  // No companion app is installed yet, so the switch is refused and the destination stays.
  expect(await ada.switchBackupDestination(account, "vemmo")).toMatchObject({ ok: false });
  expect(ada.getBackupDestination()).toBe("cloud");

  device.installCompanion({
    async requestVemmoQuonCheck(user) {
      ada.backupPrefs.vemmoQuonStatus.of(user).set("ok");
      return { status: "ok" };
    },
    requestVemmoDelete: async () => ({ status: "ok" }),
  });
  const moved = { ok: true, from: "cloud", to: "vemmo", purging: "cloud" };
  expect(await ada.switchBackupDestination(account, "vemmo")).toEqual(moved);
  // The purge runs in the background after the switch has resolved, hence the repeated look.
  await eventually(stored).toBe(0);
  expect(await ada.runBackupNow()).toEqual({ ok: true, outcome: "done" });
  const mirror = `/documents/yarvobackup/vemmo/${account}`;
  expect(await device.files.exists(mirror)).toBe(true);

  // The companion app confirms after the settings page has stopped waiting.
  expect(await ada.requestVemmoDelete(account)).toBe("asked");
  // The phone's own mirror goes before the companion app has confirmed anything.
  expect(await device.files.exists(mirror)).toBe(false);
  // A limit of 1 ms still allows one pause of 250 ms, after which there is no confirmation.
  expect(await ada.waitForVemmoDelete(account, 1)).toBe(false);
  expect(await ada.completePendingSwitch()).toBe(false);
  ada.backupPrefs.vemmoDeleteConfirmed.of(account).set(true);
  expect(await ada.completePendingSwitch()).toBe(true);
  expect([ada.getBackupDestination(), ada.getPendingSwitch()]).toEqual(["cloud", null]);
  await backUp(ada);
  expect(stored()).toBeGreaterThan(0);
});

test("a backup that is switched off is deleted, though the first answer to that was lost", async () => {
  const { ada, account, stored } = await adaWithBackup();
  const { apiService } = ada;
  const { disableBackup } = await import("@/backup/screens/settings/changes");
  const { ApiError } = await import("@/api/errors");
  const { ybSaveSettings } = apiService;
  // The change does reach the server and only the answer fails. Later calls go to the real method
  // again.
  vi.spyOn(apiService, "ybSaveSettings").mockImplementationOnce(async (change) => {
    await ybSaveSettings(change);
    throw new ApiError("network", "The answer was lost");
  });
  // Not awaited yet, because the button has to be pressed first.
  const disabling = disableBackup(account);
  await eventually(() => ada.press("Turn off")).toBeUndefined();
  await disabling;
  expect(stored()).toBe(0);
  expect(ada.isBackupEnabled()).toBe(false);
});

test("a change to one account's backup never reaches the next one's", async () => {
  const { ada, account } = await adaWithBackup();
  const { disableBackup } = await import("@/backup/screens/settings/changes");
  const saved = vi.spyOn(ada.apiService, "ybSaveSettings");
  const disabling = disableBackup(account);
  // The account changes while the question is still open.
  ada.globalState.currentUser = "222222222";
  await eventually(() => ada.press("Turn off")).toBeUndefined();
  await disabling;
  expect(saved).not.toHaveBeenCalled();
  expect(ada.isBackupEnabled(account)).toBe(true);
});
