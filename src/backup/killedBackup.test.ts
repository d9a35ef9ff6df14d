import { createHash, randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import {
  type BackupPhone,
  backUp,
  openBackupPhone,
  signInOnNewPhone,
  switchOn,
} from "@testing/backup";
import { eventually } from "@testing/chatting";
import { openServer } from "@testing/messenger";
import type { TestServer } from "@testing/server";
import { expect, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import type { BackupRunPhase } from "./backupState";

vi.setConfig({ testTimeout: 180_000 });

const chatOf = ({ userNumber }: BackupPhone) => createChatID(userNumber, "222222222");

/** A text, and a picture that was sent. */
async function write(phone: BackupPhone, moment: number): Promise<void> {
  const path = `Yarvo/${moment}.jpg`;
  await phone.device.files.write(`/documents/${path}`, new Uint8Array(randomBytes(200_000)));
  const contents = { text: "Look", image: JSON.stringify({ path, text: "" }) };
  for (const [index, [type, content]] of Object.entries(contents).entries()) {
    const created = String(moment + index);
    await phone.dbService.addMessage({
      conversationId: chatOf(phone),
      ...{ created, time: created, type, content, user: phone.userNumber },
      ...{ isMine: true, isMsgSent: true, isMediaUploaded: true },
    });
  }
}

/** Every row, and the digests of the files that are there. */
async function historyOn(phone: BackupPhone) {
  const rows = await phone.dbService.getMessagebyChatId(chatOf(phone));
  const files = await phone.device.files.list("/documents/Yarvo");
  const pictures = files.filter(({ name }) => name.endsWith(".jpg"));
  const digests = pictures.map(async ({ name, path }) => {
    const bytes = new Uint8Array(await (await phone.device.files.read(path)).arrayBuffer());
    return `${name} ${createHash("sha256").update(bytes).digest("hex")}`;
  });
  return {
    messages: rows.map(({ created }) => created).sort(),
    pictures: await Promise.all(digests),
  };
}

interface Scene {
  phone: BackupPhone;
  server: TestServer;
}

interface Misfortune {
  strike(scene: Scene): Promise<void>;
  /** Resolves with the phone that goes on. */
  mend(scene: Scene): Promise<BackupPhone>;
}

const MISFORTUNES = {
  "the server dies": {
    strike: ({ server }) => server.pause(),
    async mend({ phone, server }) {
      await server.resume();
      return phone;
    },
  },
  "the disk is full": {
    strike: async ({ phone }) => phone.device.setDiskFull(true),
    async mend({ phone }) {
      phone.device.setDiskFull(false);
      return phone;
    },
  },
  "the app is killed": {
    // What a killed app has begun would otherwise go on in the test's process.
    strike: ({ phone }) => phone.goOffline(),
    async mend({ phone }) {
      const { userNumber } = phone;
      const next = Object.assign(await phone.restart(), { userNumber });
      await next.goOnline();
      return next;
    },
  },
} satisfies Record<string, Misfortune>;

type Name = keyof typeof MISFORTUNES;

const snapshotOn = async ({ store }: TestServer, account: string) => {
  const object = store.backupObjects.find(account, `${account}/atlas.db`);
  return object && readFile(store.backupObjects.pathOf(object));
};

test.each<[Name, BackupRunPhase]>([
  ["the server dies", "database"],
  ["the server dies", "uploading"],
  ["the server dies", "media"],
  ["the disk is full", "database"],
  ["the disk is full", "uploading"],
  ["the disk is full", "media"],
])("when %s in a backup's phase %s, the last good backup is whole", async (name, phase) => {
  const server = await openServer();
  const phone = await openBackupPhone(server);
  await write(phone, 1100);
  await switchOn(phone);
  await backUp(phone);
  const before = await snapshotOn(server, phone.userNumber);

  await write(phone, 1200);
  const struck = new Promise<void>((resolve) => {
    const stop = phone.backupState.subscribe(() => {
      if (phone.backupState.get().runProgress.phase !== phase) return;
      stop();
      resolve(MISFORTUNES[name].strike({ phone, server }));
    });
  });
  const { ok } = await phone.runBackupNow();
  await struck;
  const survivor = await MISFORTUNES[name].mend({ phone, server });
  if (!ok) expect(await snapshotOn(server, phone.userNumber)).toEqual(before);

  await backUp(survivor);
  const history = await historyOn(survivor);
  const next = await signInOnNewPhone(server, survivor, survivor.pin);
  expect(await next.restoreFromActiveSource()).toBe(true);
  await eventually(() => historyOn(next)).toEqual(history);
});

test.each<[Name, "downloading" | "database" | "media"]>([
  ["the server dies", "downloading"],
  ["the server dies", "database"],
  ["the server dies", "media"],
  ["the disk is full", "downloading"],
  ["the disk is full", "database"],
  ["the disk is full", "media"],
  ["the app is killed", "downloading"],
  ["the app is killed", "database"],
  ["the app is killed", "media"],
])("when %s in a restore's phase %s, the restore goes on", async (name, phase) => {
  const server = await openServer();
  const ada = await openBackupPhone(server);
  await write(ada, 1100);
  await write(ada, 1200);
  await switchOn(ada);
  await backUp(ada);
  const history = await historyOn(ada);

  const phone = await signInOnNewPhone(server, ada, ada.pin);
  const { strike, mend } = MISFORTUNES[name];
  let struck: Promise<void> | undefined;
  function strikeIn(reached: string): void {
    if (reached === phase) struck ??= strike({ phone, server });
  }
  phone.backupState.subscribe(() => {
    if (phone.backupState.get().mediaRestore.active) strikeIn("media");
  });
  const isRestored = await phone.restoreFromActiveSource((step) => strikeIn(step.phase));
  await eventually(() => struck !== undefined).toBe(true);
  await struck;
  if (!isRestored) expect(phone.getLastRestoreFailure()).not.toBe("");

  const survivor = await mend({ phone, server });
  if (!isRestored && !survivor.isRestoreInFlight()) {
    expect(await survivor.restoreFromActiveSource()).toBe(true);
  }
  // As when the person looks in again.
  const lookIn = () => survivor.backup.catchUp("app-active").then(() => historyOn(survivor));
  await eventually(lookIn).toEqual(history);
});
