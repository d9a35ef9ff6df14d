import { expect, test } from "vitest";
import { enterPin, frontScreen, PIN, unlock } from "../steps/accounts";
import { leaveChat, openChat, write } from "../steps/chats";
import { whileLater } from "../steps/clocks";
import { openAda } from "../steps/friends";
import { dismiss, openSetting } from "../steps/settings";
import { signIn } from "../steps/signIn";

const DAY_MINUTES = 24 * 60;

test("a new phone is used without its backup, which waits in the settings until its owner wants it", async () => {
  const { world, ada, adas } = await openAda({
    probe: new URL("../probes/backupMedia.probe.ts", import.meta.url),
  });
  await openChat(ada, "Ben");
  await write(ada, "Keep this");
  await leaveChat(ada);
  const probe = ada.probe<typeof import("../probes/backupMedia.probe")>();
  expect(await probe.backUpWithMedia()).toBe("done");
  await ada.kill();

  const next = await world.phone("phone-c");
  await signIn(next, adas, PIN, "RestoreBackupScreen");
  await next.screenshot("restore offer with not now");
  // Whoever comes back to the app may be somebody else.
  const deletion = next.page.getByRole("button", { name: "Delete the backup" });
  await deletion.waitFor();
  await next.hide();
  await next.bringBack();
  await unlock(next);
  await next.sees("Restore your chats");
  await deletion.waitFor({ state: "detached" });
  await next.tap("Not now");
  await frontScreen(next, "messages").waitFor();
  await openChat(next, "Ben");
  await write(next, "Written since");
  await next.noLongerSees("Keep this");

  await next.kill();
  await next.start();
  await unlock(next);
  await frontScreen(next, "messages").waitFor();
  const note = next.page.getByTestId("backupNote");
  await next.page.getByTestId("tab_Settings").waitFor();
  expect(await note.count()).toBe(0);
  await whileLater(next, 4 * DAY_MINUTES, async () => {
    await next.hide();
    await next.bringBack();
    await unlock(next);
    await note.waitFor();
    await next.screenshot("backup note");
  });
  await note.getByRole("button", { name: "Hide this note" }).click();
  await note.waitFor({ state: "detached" });

  await openSetting(next, "Backup");
  const page = frontScreen(next, "BackupSettingsScreen");
  await page.getByText("There is a backup from your other phone.").waitFor();
  await next.screenshot("backup settings with an offer");
  // Whoever has borrowed the open phone can't delete the server's copy.
  await page.getByRole("button", { name: "Delete the backup" }).click();
  await frontScreen(next, "verifyPin").waitFor();
  await enterPin(next);
  await dismiss(next, "The old chats can’t be brought back", "Cancel");
  await page.getByRole("button", { name: "Restore" }).click();
  await page.getByRole("button", { name: "Back up now" }).waitFor();
  // An offer that comes over this page takes its place, or "Back up now" would fail there until it is opened anew.
  await next.probe<typeof import("../probes/backupMedia.probe")>().offerRestore();
  await page.getByRole("button", { name: "Restore" }).waitFor();
  await next.tap("Not now");
  await page.waitFor({ state: "detached" });
  await next.page.getByTestId("tab_messages").click();
  await openChat(next, "Ben");
  await next.sees("Keep this");
  await next.sees("Written since");
});
