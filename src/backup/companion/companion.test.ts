/*
 * Runs backup and restore by way of the companion app on a fake phone with a fresh database. The
 * fake companion copies the mirror folder into `taken` when a mirror is announced, acknowledges it
 * through a setting, and writes `taken` back when a restore asks for it. Setup stores three
 * messages, two of them with photos, and chooses the companion as destination without writing a
 * mirror yet; tests that need one call `backUp` first. The handover goes on after `backUp` has
 * resolved, so its effects are polled for.
 */
import { ME, OTHER, phone, withFreshDatabase } from "@testing/database";
import { CHAT, moments, own, store } from "@testing/messages";
import { beforeEach, expect, test } from "vitest";
import { alertRequests, answerAlert } from "@/core/alerts";
import { backupPrefs, backupSecrets } from "@/core/prefs/backupPrefs";
import { dbService } from "@/db";
import { recordFrom } from "@/wire/json";
import { backupState } from "../backupState";
import { vemmoExportDir } from "../companionFolders";
import { switchBackupDestination } from "../destination";
import { takeAwaitedRestore } from "../restore/importRestore";
import { offerRestoreFrom } from "../restore/link";
import { setBackupFrequency } from "../settings";
import { isMediaRestorePending, isRestoreInFlight } from "../state/restore";
import { readVemmoSyncState, sweepVemmoExports } from "./exports";
import { runLocalMirrorPass } from "./mirror";
import { patchMirrorSchedule, readMirrorIndex } from "./mirrorIndex";
import {
  isAwaitingVemmoRestore,
  markAwaitingVemmoRestore,
  requestRestoreFromVemmo,
} from "./request";

const MIRROR = `${vemmoExportDir(ME)}`;
const photo = (name: string) => ({
  type: "image",
  content: { path: `Yarvo/${name}.jpg`, text: "" },
});

/** What the companion app has taken. */
let taken: Map<string, Blob>;
/**
 * The fake companion answers "ok" for this account and "mismatch" for any other.
 */
let signedInTo: string;

/**
 * Paths are kept relative to the mirror, with their leading slash: `${MIRROR}/tiles/first` becomes
 * `/tiles/first`, which a restore can append to a folder of its own.
 */
async function copyTree(folder: string): Promise<void> {
  for (const { isDirectory, path } of await phone.files.list(folder)) {
    if (isDirectory) await copyTree(path);
    else taken.set(path.slice(MIRROR.length), await phone.files.read(path));
  }
}

function installCompanion(): void {
  taken = new Map();
  signedInTo = ME;
  phone.installCompanion({
    async requestVemmoQuonCheck(user) {
      backupPrefs.vemmoQuonStatus.of(user).set(user === signedInTo ? "ok" : "mismatch");
      return { status: "ok" };
    },
    async announceBackupMirror(user, folder, updatedAt) {
      // Without this, files that the mirror has dropped since would stay in the companion's copy.
      taken.clear();
      await copyTree(folder);
      // The acknowledgement repeats the `updatedAt` that was announced, since the mirror counts as
      // in sync only while its index carries the same value.
      backupPrefs.vemmoAck.of(user).set({ at: 1, status: "ok", updatedAt });
      return "ok";
    },
    requestBackupFromVemmo: async () => ({ status: "ok" }),
    async importRestoreFromIntent(folder) {
      if (taken.size === 0) return { status: "failed", data: "nothing sent" };
      for (const [path, content] of taken) await phone.files.write(folder + path, content);
      return { status: "ok" };
    },
  });
}

withFreshDatabase();
beforeEach(async () => {
  installCompanion();
  backupState.set({ backupKeysUseStub: true });
  await backupSecrets.secretKey.of(ME).save("5e".repeat(32));
  backupPrefs.includeMedia.of(ME).set(true);
  await store(own(1), own(2, photo("first")), own(3, photo("second")));
  // Each file holds its own name as text, so a restored photo can be told by its content.
  for (const name of ["first", "second"])
    await phone.files.write(`/documents/Yarvo/${name}.jpg`, name);
  expect(await switchBackupDestination(ME, "vemmo")).toMatchObject({ ok: true });
});

const backUp = () => runLocalMirrorPass(ME, "test");
const messages = async () => moments(await dbService.getMessagebyChatId(CHAT)).sort();
const erase = (ms: number) =>
  dbService.ExecuteQuery("WRITE", "DELETE FROM messages WHERE created = ?", [own(ms).created]);

/**
 * The mirror goes too, which leaves the companion's copy as the one source for a restore.
 */
async function loseEverything(): Promise<void> {
  for (const ms of [1, 2, 3]) await erase(ms);
  for (const folder of ["/documents/Yarvo", MIRROR]) await phone.files.remove(folder);
}

test("the companion app's copy brings everything back, once it has sent it", async () => {
  expect(await backUp()).toEqual({ ok: true, outcome: "done" });
  // The database, the empty journal, two photo containers and the index.
  await expect.poll(() => taken.size).toBe(5);
  const copy = new Map(taken);
  await loseEverything();
  taken.clear();

  expect(await requestRestoreFromVemmo(ME)).toBe("asked");
  markAwaitingVemmoRestore(ME, true);
  // Nothing has been sent yet, so the import fails. The mark that a restore is awaited has to
  // outlast that, for the next try to succeed.
  await takeAwaitedRestore();
  expect([isAwaitingVemmoRestore(), isRestoreInFlight(), await messages()]).toEqual([
    true,
    false,
    [],
  ]);

  for (const [path, content] of copy) taken.set(path, content);
  await takeAwaitedRestore();
  expect([isAwaitingVemmoRestore(), await messages()]).toEqual([false, [1, 2, 3]]);
  // Messages are back before their media, which follow on their own.
  await expect.poll(() => isMediaRestorePending()).toBe(false);
  expect(await phone.files.readText("/documents/Yarvo/first.jpg")).toBe("first");
  expect(await phone.files.readText("/documents/Yarvo/second.jpg")).toBe("second");
});

test("a mirror is renewed piece by piece, and each write of its index is a later one", async () => {
  await backUp();
  const [database] = await phone.files.list(MIRROR);
  // The container of "second" loses its message here and is swept by the next pass, while "first"
  // is kept as it is.
  await erase(3);
  // No file is ever written for "lost", so that one counts as failed and the outcome is "partial".
  await store(own(4, photo("third")), own(5, photo("lost")));
  await phone.files.write("/documents/Yarvo/third.jpg", "third");
  expect(await backUp()).toEqual({ ok: true, outcome: "partial" });
  const containers = await phone.files.list(`${MIRROR}/tiles`);
  expect(containers.map(({ name }) => name)).toEqual(["first", "third"]);

  setBackupFrequency("weekly", ME);
  expect(await patchMirrorSchedule(ME)).toBe(true);
  const index = recordFrom(await readMirrorIndex(ME));
  // Two passes and the change of schedule have each written the index once.
  expect(index).toMatchObject({
    revision: 3,
    quon: ME,
    schedule: { frequency: "weekly", code: 2, intervalMs: 604_800_000 },
    settings: { destination: "vemmo", includeMedia: true, cellular: false },
    db: { path: database?.name },
  });
  // "first" and "third"; a file that failed isn't listed.
  expect(index.media).toHaveLength(2);
  // The revision goes on from 3 to 4 although the index went with the folder.
  await phone.files.remove(MIRROR);
  await backUp();
  expect(await readMirrorIndex(ME)).toMatchObject({ revision: 4 });
});

// In the first two cases the account check ends the pass, in the third the estimate of free space
// does, before the snapshot is copied.
test.each([
  [
    "vemmo-account",
    () => {
      signedInTo = OTHER;
    },
  ],
  [
    "vemmo-missing",
    () =>
      phone.installCompanion({
        requestVemmoQuonCheck: async () => ({ status: "failed", data: "not_installed" }),
      }),
  ],
  ["no-space", () => phone.setFreeBytes(300_000_000)],
])("nothing is written when it would be of no use: %s", async (outcome, prepare) => {
  prepare();
  expect(await backUp()).toEqual({ ok: false, outcome });
  expect(await phone.files.list(MIRROR)).toEqual([]);
});

test("an old mirror goes once the companion app has its copy", async () => {
  await backUp();
  await expect.poll(() => readVemmoSyncState()).toMatchObject({ inSync: true });
  const ack = backupPrefs.vemmoAck.of(ME);
  const { updatedAt } = recordFrom(ack.get());
  ack.remove();
  // An age of -1000 ms puts the limit one second ahead, so even a mirror written just now is old
  // enough. It stays because its acknowledgement is missing.
  expect(await sweepVemmoExports(-1000)).toBe(0);
  ack.set({ at: 1, status: "ok", updatedAt });
  // In sync again, but younger than the default week.
  expect(await sweepVemmoExports()).toBe(0);
  expect(await sweepVemmoExports(-1000)).toBeGreaterThan(0);
  // With the index gone, an acknowledgement of "ok" is enough to count as in sync, and `released`
  // tells that the mirror was removed.
  expect(await readVemmoSyncState()).toMatchObject({ inSync: true, released: true });
});

/**
 * Alerts with a single button are mere notices and are left out.
 */
const questions = () => alertRequests.get().filter(({ buttons }) => buttons.length > 1);

test("a link restores from the account's own mirror alone, and only after a yes", async () => {
  await backUp();
  await erase(1);
  for (const folder of [
    "",
    "/documents/Yarvo",
    `${vemmoExportDir(OTHER)}`,
    `${MIRROR}/../${ME}/tiles`,
  ]) {
    await offerRestoreFrom(folder);
  }
  expect(questions()).toEqual([]);

  // "Cancel" comes first, so that message 1 is still missing when "Restore" has to bring it back.
  for (const [answer, expected] of [
    ["Cancel", [2, 3]],
    ["Restore", [1, 2, 3]],
  ] as const) {
    // The scheme and the slash at the end don't keep the folder from being recognised as the
    // account's mirror.
    const restoring = offerRestoreFrom(`file://${MIRROR}/`);
    await expect.poll(questions).toHaveLength(1);
    const [question] = questions();
    const button = question?.buttons.find(({ text }) => text === answer);
    if (question) answerAlert(question, button);
    await restoring;
    expect(await messages()).toEqual(expected);
  }
});
