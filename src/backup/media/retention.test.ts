import { type BackupPhone, backUp, openBackupPhone, switchOn } from "@testing/phones/backup";
import { openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";

const DAY_MS = 24 * 60 * 60 * 1000;
const NAMES = ["a", "b", "c", "d", "e", "f"];

async function erase(phone: BackupPhone, ...names: string[]) {
  for (const name of names) {
    const erased = "DELETE FROM messages WHERE created = ?";
    await phone.dbService.ExecuteQuery("WRITE", erased, [String(NAMES.indexOf(name))]);
  }
}

/** As if the orphans had been found that long ago. */
async function letPass(days: number, { userNumber, device }: BackupPhone) {
  const path = `/documents/yarvobackup/tiles_ledger_${userNumber}.jsonl`;
  const earlier = (_: string, time: string) => `"orphan","t":${Number(time) - days * DAY_MS}`;
  const ledger = await device.files.readText(path);
  await device.files.write(path, ledger.replace(/"orphan","t":(\d+)/g, earlier));
}

test("what was erased leaves the server after a week, but not when nearly all is gone at once", async () => {
  const server = await openServer();
  const ada = await openBackupPhone(server);
  const { userNumber: account } = ada;
  for (const [created, name] of NAMES.entries()) {
    await ada.device.files.write(`/documents/Yarvo/${name}.jpg`, name);
    const time = String(created);
    const message = { conversationId: "c", created: time, time, user: account, isMine: true };
    await ada.dbService.addMessage({
      ...message,
      type: "image",
      content: { path: `Yarvo/${name}.jpg` },
    });
  }
  await switchOn(ada);
  await backUp(ada);
  const stored = () =>
    server.store.backupObjects.list(account, `${account}/tiles/`).map(({ key }) => key.slice(-1));
  const sweep = () => ada.runRetentionIfDue(account, true);

  expect(await sweep()).toMatchObject({ ran: true, everUploaded: 6, orphans: 0 });
  expect(await ada.runRetentionIfDue(account)).toMatchObject({ reason: "not due yet" });

  await erase(ada, "a");
  expect(await sweep()).toMatchObject({ newlySeen: 1, dueForDeletion: [] });
  await letPass(6, ada);
  expect(await sweep()).toMatchObject({ newlySeen: 0, dueForDeletion: [] });
  expect(stored()).toEqual(NAMES);
  await letPass(1, ada);
  expect(await sweep()).toMatchObject({ dueForDeletion: ["a.jpg"] });
  expect(stored()).toEqual(["b", "c", "d", "e", "f"]);
  expect(await sweep()).toMatchObject({ everUploaded: 5, orphans: 0 });

  await erase(ada, "b", "c", "d", "e");
  expect(await sweep()).toMatchObject({ ran: false, reason: "orphan fraction over the cap" });
  await erase(ada, "f");
  expect(await sweep()).toMatchObject({ ran: false, reason: "no live media rows" });
  await letPass(30, ada);
  await sweep();
  expect(stored()).toEqual(["b", "c", "d", "e", "f"]);
});
