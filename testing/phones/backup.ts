/*
 * Gives tests a phone that can chat, link and back up, and takes it through the life of a backup.
 * `load` gathers the modules, `openBackupPhone` stores the PIN, `switchOn` makes the phrase and
 * chooses the destination, and `backUp` then runs and waits for the media. `signInOnNewPhone`
 * moves the account to a second phone, where a restore can be tried. The steps check their own
 * results, so a test stops at the one that failed.
 */
import { expect, onTestFinished, vi } from "vitest";
import type { BackupRunPhase } from "@/backup/backupState";
import { type Typed, typed } from "@/core/typed";
import { createHash } from "@/wire/digest";
import type { TestServer } from "../network/server";
import { watchOutputs } from "../outputs";
import type { Account } from "./accounts";
import { eventually } from "./chatting";
import { loadLinking } from "./linking";
import {
  befriend,
  type Messenger,
  openBlankMessenger,
  openMessenger,
  openServer,
} from "./messenger";
import { signInOn } from "./signIn";

/**
 * These are imported while a phone loads and not at the top, so that their state belongs to that
 * phone.
 */
async function loadBackup() {
  const { engine: backup } = await import("@/backup");
  return {
    backup,
    ...(await import("@/core/debugLog")),
    ...(await import("@/core/engines/backup")),
    ...(await import("@/core/prefs/backupPrefs")),
    ...(await import("@/backup/backupState")),
    ...(await import("@/backup/account")),
    ...(await import("@/backup/destination")),
    ...(await import("@/backup/journal")),
    ...(await import("@/backup/keys/phrase")),
    ...(await import("@/backup/secretKey")),
    ...(await import("@/backup/keys/serverSettings")),
    ...(await import("@/backup/keys/service")),
    ...(await import("@/backup/keys/storedBlobs")),
    ...(await import("@/backup/state/offerStore")),
    ...(await import("@/backup/login/settings")),
    ...(await import("@/backup/media/network")),
    ...(await import("@/backup/media/queue")),
    ...(await import("@/backup/media/reports")),
    ...(await import("@/backup/media/restore")),
    ...(await import("@/backup/media/retention")),
    ...(await import("@/backup/media/upload")),
    ...(await import("@/backup/purge/purge")),
    ...(await import("@/backup/runs/run")),
    ...(await import("@/backup/runs/skip")),
    ...(await import("@/backup/restore/failure")),
    ...(await import("@/backup/restore/origin")),
    ...(await import("@/backup/restore/sequence")),
    ...(await import("@/backup/state/restore")),
    ...(await import("@/backup/runs/triggers")),
    ...(await import("@/backup/settings")),
    ...(await import("@/backup/uncalled")),
  };
}

/**
 * Where names coincide, the later spread wins: `alerts` and `toast` of `watchOutputs` replace
 * those that come with `loadLinking`.
 */
export async function load() {
  return {
    ...(await loadLinking()),
    ...(await loadBackup()),
    ...(await import("@/account/changePin/savePin")),
    ...(await import("@/app/lifecycle/appState")),
    ...(await import("@/app/lifecycle/line")),
    ...(await import("@/services/erasing/erase")),
    ...(await import("@/services/security/reversePin")),
    ...(await import("@/services/security/secretChange")),
    ...(await import("@/account/login/flow/SignIn")),
    ...(await import("@/account/quickLogin/authenticateUser")),
    ...(await import("@/account/twoStep/codes")),
    ...(await import("@/messaging/send/edit")),
    ...(await import("@/services/retention/selfDestruct")),
    ...(await import("@/services/session/deviceChange")),
    ...(await import("@/services/session/removeAccount")),
    ...(await import("@/db/engine/connection")),
    ...(await import("@/db/engine/copies")),
    ...(await watchOutputs()),
  };
}

export type BackupPhone = Messenger<Awaited<ReturnType<typeof load>>>;

/** With an account whose PIN the phone knows, as after every sign-in. */
export async function openBackupPhone(server: TestServer, name = "Ada"): Promise<BackupPhone> {
  const phone = await openMessenger(server, name, { load });
  // The PIN is kept in two forms, as a hash and as single digits: "1234" gives "1", "2", "3", "4".
  await phone.corvelService.set({ pin: await createHash(phone.pin), digitPin: [...phone.pin] });
  return phone;
}

/**
 * Here no PIN is stored, unlike in `openBackupPhone`, because there is no account yet that it
 * could belong to.
 */
export const openBlankBackupPhone = (server: TestServer): Promise<BackupPhone> =>
  openBlankMessenger(server, { load });

/** Two contacts, neither of whom has a backup yet. */
export async function backupFriends() {
  const server = await openServer();
  const ada = await openBackupPhone(server);
  const ben = await openBackupPhone(server, "Ben");
  await befriend(ada, ben);
  return { server, ada, ben };
}

/** Signs in on a phone that has never seen the account. The phone that held the account loses it. */
export async function signInOnNewPhone(
  server: TestServer,
  account: Account,
  pin: Typed,
): Promise<BackupPhone> {
  const phone = await openMessenger(server, "Guest", { load, connect: false });
  await signInOn(phone, { ...account, pin });
  phone.admitOwner(account.userNumber, pin);
  // Changes the phone in place and carries over the number alone; the other fields of `account`
  // are not copied here.
  return Object.assign(phone, { userNumber: account.userNumber });
}

/** Switches backup on as its page does, behind the PIN, media included. Gives the recovery phrase. */
export async function switchOn(phone: BackupPhone): Promise<string[]> {
  const { userNumber } = phone;
  phone.admitOwner(userNumber, typed("the PIN"));
  const words = await phone.generateRecoveryPhrase();
  expect(await phone.completePhraseSetup(userNumber, words, { includeMedia: true })).toBe(true);
  expect(await phone.saveBackupSettings({ isEnabled: true })).toBe(true);
  // The destination comes last, after the phrase is set up and backup is enabled. Each step is
  // checked, so that a refusal shows here and not as a puzzling failure in a later run.
  expect(await phone.switchBackupDestination(userNumber, "cloud")).toMatchObject({ ok: true });
  return words;
}

async function logOf({ device, flushLog, logPrefix, userNumber }: BackupPhone): Promise<string> {
  // Lines still in memory have to reach the files first, or the latest ones, which tell of the
  // failure, could be missing.
  await flushLog();
  const files = await device.files.list(device.files.folders.documents);
  const logs = files.filter(({ name }) => name.startsWith(logPrefix(userNumber)));
  return (await Promise.all(logs.map(({ path }) => device.files.readText(path)))).join("\n");
}

/** Backs up, and waits for the files that follow. Where that fails, the phone's log says why. */
export async function backUp(phone: BackupPhone): Promise<void> {
  // While files of a restored backup are still being fetched, none is made.
  await eventually(phone.isMediaRestoreRunning).toBe(false);
  // Has to be set before the run, so that the log has something to say if the check below fails.
  phone.globalState.currentUserDebugLogsEnabled = true;
  const result = await phone.runBackupNow();
  // The log is read only if the run failed, and then stands as the message beside the mismatch. A
  // run that is ok but has another outcome than "done" fails as well, without a log.
  expect(result, result.ok ? "" : await logOf(phone)).toEqual({ ok: true, outcome: "done" });
  await eventually(async () => (await phone.countPendingMediaUpload()).remaining).toBe(0);
}

/** Resolves as soon as a run is in that phase. */
export function reaching(phone: BackupPhone, phase: BackupRunPhase): Promise<void> {
  // The phase is looked at only when the store reports a change, so call this before starting the
  // run; a phase that has gone by is missed, and the promise stays pending.
  return new Promise((resolve) => {
    const stop = phone.backupState.subscribe(() => {
      if (phone.backupState.get().runProgress.phase !== phase) return;
      stop();
      resolve();
    });
  });
}

/** For the phones and the server alike. */
export function letPass(days: number): void {
  // Only `Date` is faked, so timers and polls go on in real time. Calls add up, because
  // `Date.now()` is read from the clock already moved: `letPass(1)` and then `letPass(2)` make
  // three days.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + days * 86_400_000 });
  onTestFinished(() => void vi.useRealTimers());
}
