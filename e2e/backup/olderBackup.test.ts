/*
 * Makes an older backup with a probe, answers for its storage in the browser's own routing, and
 * restores it through the page. The tries go from a wrong password over a spoilt database to two
 * good runs. The routing looks into the same map of objects that the test holds, so an entry
 * changed between two tries changes what the next one fetches.
 */
import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import type * as OlderBackupProbe from "../probes/olderBackup.probe";
import { frontScreen, register } from "../steps/accounts";
import { openChat } from "../steps/chats";

const STORAGE = "/older";

/** Answers as the storage of older backups would. */
async function serve(phone: Phone, account: string, objects: Record<string, string>) {
  await phone.page.context().route(`**${STORAGE}/**`, async (route) => {
    const path = new URL(route.request().url()).pathname;
    // For the account 12, the path /older/backups/12/a leaves the key "a". A path that begins
    // otherwise stays whole, finds no object and gets a 404.
    const object = objects[path.replace(`${STORAGE}/backups/${account}/`, "")];
    const body = Buffer.from(object ?? "", "base64");
    await route.fulfill(object === undefined ? { status: 404 } : { status: 200, body });
  });
}

/**
 * After the alert is closed the prompt takes a password again, so this can be called several times
 * in a row.
 */
async function restoreWith(phone: Phone, password: string, answer: string): Promise<void> {
  await phone.page.getByLabel("Password", { exact: true }).fill(password);
  await phone.page.getByRole("dialog").getByRole("button", { name: "OK" }).click();
  const alert = phone.page.getByTestId("alert");
  await alert.getByText(answer).waitFor();
  await alert.getByRole("button", { name: "OK" }).click();
}

test("an older backup comes back with its password, and only once", async () => {
  const probeFile = new URL("../probes/olderBackup.probe.ts", import.meta.url);
  const world = await openWorld({ probe: probeFile });
  const phone = await world.phone("phone-a");
  const account = await register(phone, "Ada");
  const probe = phone.probe<typeof OlderBackupProbe>();
  const objects = await probe.makeBackup("sesame");
  await serve(phone, account, objects);
  await probe.openPage(phone.origin + STORAGE);
  await phone.tap("Restore Backup");
  await phone.screenshot("older backup prompt");

  await restoreWith(phone, "open", "Wrong password");
  const database = `${account}_backup`;
  const { [database]: whole = "" } = objects;
  // The password is right this time, so it's the database that makes the restore fail. The entry
  // is put back afterwards.
  objects[database] = "";
  await restoreWith(phone, "sesame", "Your backup couldn’t be restored.");
  objects[database] = whole;
  // Neither of the failed tries may leave a part of the backup behind.
  expect(await probe.holdings()).toMatchObject({ friends: 0, texts: [], pictures: 0 });
  // The second run finds everything there already and must add nothing: still one friend, two
  // chats and two pictures.
  for (const _run of [1, 2]) {
    // One file that can't be fetched doesn't stop the rest, hence one true and one false among the
    // files.
    await restoreWith(phone, "sesame", "Files that couldn’t be fetched: 1.");
    expect(await probe.holdings()).toEqual({
      friends: 1,
      // The own notes are the second chat.
      chats: 2,
      texts: ["Hello from before"],
      pictures: 2,
      files: [true, false],
    });
  }
  await phone.tap("Cancel");
  await phone.screenshot("older backup");
  await frontScreen(phone, "BackupDB").getByTestId("back").click();
  await openChat(phone, "Ben");
  await phone.sees("Hello from before");
});
