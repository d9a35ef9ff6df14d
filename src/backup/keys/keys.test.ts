/*
 * Plays out how the backup's secret key travels between the phones of one account that share a
 * test server. Most scenarios start from adaWithKeys, then change the PIN, the phrase or the
 * stored blobs, sign in elsewhere and compare the key found there with the first one. The server's
 * store is read and altered directly, both to set up states and to see what a device has uploaded.
 * Work that runs in the background is awaited with eventually before the next phone signs in,
 * since that phone would otherwise meet the former blob. The last tests cover the media ledger,
 * the mode without a server and the handling of phrases.
 */
import { ok } from "@testing/phones/accounts";
import {
  type BackupPhone,
  openBackupPhone,
  openBlankBackupPhone,
  signInOnNewPhone,
} from "@testing/phones/backup";
import { eventually } from "@testing/phones/chatting";
import { link } from "@testing/phones/linking";
import { openServer } from "@testing/phones/messenger";
import { dropRequests, signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import { createPinPair } from "@/api/pinPair";
import { typed } from "@/core/typed";
import { device } from "@/device";
import { createHash, passwordDigest } from "@/wire/digest";
import { PINLENGTH } from "@/wire/enums";
import { appendMediaLedger, mediaLedgerPath, readMediaLedger } from "../journal/ledger";
import { unwrapSecretKey, wrapSecretKey } from "./blobs";
import { drawPhrase, normalisePhrase, splitPhrase } from "./phrase";
import { persistSecretKey } from "./service";

/**
 * Goes through a first set-up: nothing is stored yet, so the path is "fresh", and
 * completePhraseSetup makes the key and uploads it wrapped. The key is read last, because it
 * doesn't exist before that.
 */
async function adaWithKeys() {
  const server = await openServer();
  const ada = await openBackupPhone(server);
  const words = await ada.generateRecoveryPhrase();
  expect(await ada.resolveEnablePath(ada.userNumber)).toBe("fresh");
  expect(await ada.completePhraseSetup(ada.userNumber, words)).toBe(true);
  return { server, ada, words, key: keyOn(ada) };
}

/**
 * Gives the empty text on a phone without a key, so a comparison with "" means that the phone has
 * none.
 */
const keyOn = (phone: BackupPhone) => phone.getBackupSecretKey(phone.userNumber);

test("a new phone opens the key with the PIN, also with one that has been changed", async () => {
  const { server, ada, key } = await adaWithKeys();
  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(keyOn(second)).toBe(key);
  expect(second.isBackupEnabled()).toBe(true);

  // The master key is noted after the server has taken the new blob. Once it differs from this
  // one, a third phone can rely on the changed PIN.
  const underOldPin = second.getBackupMasterKey();
  await second.savePin("135790");
  await eventually(() => second.getBackupMasterKey()).not.toBe(underOldPin);
  const third = await signInOnNewPhone(server, ada, typed("135790"));
  expect(keyOn(third)).toBe(key);

  // The backup server hears of a change that it has missed as soon as the app is used again.
  const mend = dropRequests("POST Backup/recovery/update");
  // With the update dropped, rewrapForCurrentPin stops before it notes a master key, so
  // onPinChanged resolves with false and the key noted is still the one made from 135790.
  await third.savePin("2468");
  expect(await third.onPinChanged()).toBe(false);
  mend();
  const before = third.getBackupMasterKey();
  await third.backup.catchUp("app-active");
  await eventually(() => third.getBackupMasterKey()).not.toBe(before);
  const fourth = await signInOnNewPhone(server, ada, typed("2468"));
  expect(keyOn(fourth)).toBe(key);

  // A PIN that was changed elsewhere is known here from the first unlock with it.
  await fourth.apiService.changepin({
    pin: await createPinPair("9753"),
    password: await passwordDigest(ada.userNumber, "9753"),
    pinStatus: PINLENGTH.FOUR,
  });
  fourth.globalState.isPinChanged = true;
  // Still made from 2468, since changepin was called directly here and not through savePin.
  const underLastPin = fourth.getBackupMasterKey();
  expect(await fourth.handlePinCallback(typed("9753"))).toEqual({ isAccepted: true });
  await eventually(() => fourth.getBackupMasterKey()).not.toBe(underLastPin);
  expect(keyOn(await signInOnNewPhone(server, ada, typed("9753")))).toBe(key);
});

test("a PIN that is changed on a linked device opens the key on the next phone, and leaves nothing there", async () => {
  const { server, ada, key } = await adaWithKeys();
  const laptop = await openBlankBackupPhone(server);
  await link(ada, laptop);
  // The linked device gets the PIN's digits and digest by hand. It gets no backup key, so a change
  // of PIN has to take the way through rewrapFrom.
  await laptop.corvelService.set({ digitPin: [...ada.pin], pin: await createHash(ada.pin) });
  // With this phone offline, a new blob can only come from the laptop.
  await ada.goOffline();
  const blob = () => server.store.backups.find(ada.userNumber)?.cloudPassword;
  const underOldPin = blob();
  laptop.admitOwner(ada.userNumber, ada.pin);
  const mend = dropRequests("POST Backup/recovery");
  await laptop.savePin("1379");
  const asked = () => vi.mocked(fetch).mock.calls.map(([url]) => String(url));
  // The request has to have been made while it is still dropped. If the line were mended earlier,
  // the first try could succeed and the retry would go untested.
  await eventually(asked).toContainEqual(expect.stringMatching(/Backup\/recovery$/));
  mend();
  expect(blob()).toBe(underOldPin);
  // The failed try kept the former PIN in memory, and this one opens the blob with it.
  await laptop.backup.catchUp("app-active");
  await eventually(blob).not.toBe(underOldPin);
  // rewrapFrom saves neither the secret key nor the master key, even after it has wrapped the key
  // anew.
  expect([keyOn(laptop), laptop.getBackupMasterKey()]).toEqual(["", ""]);
  expect(keyOn(await signInOnNewPhone(server, ada, typed("1379")))).toBe(key);
});

/** Each loses the answer to a change of PIN on a linked device, whose phone may be lost. */
const LOST_ANSWERS: Record<string, (laptop: BackupPhone) => Promise<BackupPhone>> = {
  async "by the line"(laptop) {
    const mend = dropRequests("POST users/changepin", "back");
    await expect(laptop.savePin("1379")).rejects.toThrow();
    mend();
    return laptop;
  },
  async "by a kill"(laptop) {
    const { changepin } = laptop.apiService;
    const isMade = new Promise<void>((resolve) => {
      vi.spyOn(laptop.apiService, "changepin").mockImplementation(async (change) => {
        await changepin(change);
        resolve();
        // This promise never settles, so savePin stays stuck after the server has made the change,
        // as it would in an app killed at that moment.
        return new Promise(() => {});
      });
    });
    void laptop.savePin("1379");
    await isMade;
    // Offline during the restart, so that the start itself can't reach the server. The connection
    // returns before the change is settled.
    laptop.device.setConnected(false);
    const started = await laptop.restart();
    started.device.setConnected(true);
    return started;
  },
};

test.each(Object.keys(LOST_ANSWERS))(
  "and so does one whose answer was lost there %s",
  async (how) => {
    const { server, ada, key } = await adaWithKeys();
    const linked = await openBlankBackupPhone(server);
    await link(ada, linked);
    await linked.corvelService.set({ digitPin: [...ada.pin], pin: await createHash(ada.pin) });
    await ada.goOffline();
    const blob = () => server.store.backups.find(ada.userNumber)?.cloudPassword;
    const underOldPin = blob();
    linked.admitOwner(ada.userNumber, ada.pin);
    const laptop = (await LOST_ANSWERS[how]?.(linked)) ?? linked;
    // Whatever needs a token next may learn of the new PIN first.
    await laptop.apiService.getAuthToken(true);
    await laptop.settleSecretChange();
    // The server's blob is what tells, since the linked device keeps no key that could be
    // compared.
    await eventually(blob).not.toBe(underOldPin);
    expect(keyOn(await signInOnNewPhone(server, ada, typed("1379")))).toBe(key);
  },
);

test("a key that an older release wrapped opens with the PIN, and is wrapped anew", async () => {
  const { server, ada, key } = await adaWithKeys();
  // The same recipe as in olderBackupMasterKey. The slowly derived key fails on such a blob, and
  // resolveEnablePath then tries this one.
  const quickKey = await createHash(`${ada.pin}_${ada.userNumber}`);
  const olderBlob = await wrapSecretKey(quickKey, key);
  server.store.backups.save(ada.userNumber, { cloudPassword: olderBlob });

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(keyOn(second)).toBe(key);
  const blobNow = () => server.store.backups.find(ada.userNumber)?.cloudPassword ?? "";
  await eventually(blobNow).not.toBe(olderBlob);
  // The empty text would also come from a damaged blob, so the sign-in after this shows that the
  // new one does open with the PIN.
  expect(await unwrapSecretKey(quickKey, blobNow())).toBe("");
  expect(keyOn(await signInOnNewPhone(server, ada, ada.pin))).toBe(key);
});

test("where the PIN opens nothing the phrase does, and no other key takes its place", async () => {
  const { server, ada, words, key } = await adaWithKeys();
  // The PIN was reset by somebody who had forgotten it.
  const { cloudPassword } = server.store.backups.find(ada.userNumber) ?? {};
  // The change of case spoils the PIN's blob, while the phrase's blob stays whole.
  server.store.backups.save(ada.userNumber, { cloudPassword: cloudPassword?.toUpperCase() });

  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.applyLoginBackupSettings()).toMatchObject({
    serverEnabled: true,
    enabledHere: false,
  });
  // ensureBackupSecretKey makes a key of its own in local mode alone. Here it returns the empty
  // text, and the phone goes without.
  expect(await second.prepareBackupKeys()).toBe(false);
  expect(keyOn(second)).toBe("");
  // The words are joined in their order before they are hashed, so the same twelve reversed make
  // another key. Spaces, line breaks and capitals, as in the next try, make no difference.
  expect(await second.recoverWithPhrase(ada.userNumber, words.toReversed().join(" "))).toBe(false);
  expect(
    await second.recoverWithPhrase(ada.userNumber, ` ${words.join("\n ").toUpperCase()}`),
  ).toBe(true);
  expect(keyOn(second)).toBe(key);
  // Recovery has also wrapped the key for the PIN, so this phone needs no phrase.
  expect(keyOn(await signInOnNewPhone(server, ada, ada.pin))).toBe(key);
});

test.each([
  ["before the account moves, as the sign-in advises", true],
  ["once the account has moved", false],
])(
  "a PIN that replaced a forgotten one opens the key after a log-in on the last phone, %s",
  async (_, isAhead) => {
    const { server, ada, key } = await adaWithKeys();
    const { userNumber } = ada;
    // A time in lastCreated makes pathOfPhrase answer "needs-phrase". With no backup later than
    // givenUpAt it would be "fresh".
    server.store.backups.save(userNumber, { isEnabled: true, lastCreated: "2024-03-01 10:00:00" });
    ada.admitOwner(userNumber, ada.pin);
    // This phrase proves who owns the account when the PIN is reset. It isn't the backup's twelve
    // words.
    await ok(ada.apiService.setRecoveryPhrase({ phrase: "seven quiet herons", PhraseHint: "" }));
    const next = await openBlankBackupPhone(server);
    const proof = { type: "phrase", meta: "seven quiet herons", code: "" } as const;
    await next.resetPin("1357", { userNumber, recoveryMeta: proof, isPassword: false });

    const account = { userNumber, pin: typed("1357") };
    const signIn = new next.SignIn(userNumber);
    // The reset has emptied the PIN's blob, and the new PIN can't fill it without a device that
    // holds the secret key.
    expect(await signIn.onLoginPin(account.pin)).toMatchObject({ other: { needsNewPin: true } });
    if (!isAhead) {
      await signInOn(next, account);
      expect(await next.resolveEnablePath(userNumber)).toBe("needs-phrase");
    }
    // This phone still has the key and knows the phrase's blob by its mark, so resolveEnablePath
    // wraps the key for 1357.
    await signInOn(ada, account);
    await eventually(() => server.store.backups.find(userNumber)?.cloudPassword).not.toBe("");
    expect(await signIn.onLoginPin(account.pin)).toMatchObject({ other: { needsNewPin: false } });
    await signInOn(next, account);
    // Some seconds have passed meanwhile.
    next.invalidateBackupKeys();
    expect(await next.resolveEnablePath(userNumber)).toBe("ready");
    expect(next.getBackupSecretKey(userNumber)).toBe(key);
  },
);

test("a phone whose key was replaced on another one backs up with the new key alone", async () => {
  const { server, ada, key } = await adaWithKeys();
  const second = await signInOnNewPhone(server, ada, ada.pin);
  expect(await second.deleteBackupKeys(ada.userNumber)).toBe(true);
  const words = await second.generateRecoveryPhrase();
  expect(await second.completePhraseSetup(ada.userNumber, words)).toBe(true);
  // Were both keys equal, the comparison at the end would prove nothing.
  expect(keyOn(second)).not.toBe(key);

  // The new phrase blob doesn't match the mark kept here, so the old key isn't trusted. The PIN is
  // unchanged and opens the new blob, whose key replaces the old one.
  await signInOn(ada, ada);
  expect(keyOn(ada)).toBe(keyOn(second));
});

test("no file that was sent under another key counts as backed up, even if the app is killed", async () => {
  const account = "111111111";
  const done = async () => [...(await readMediaLedger(account)).done];
  await persistSecretKey(account, "ab".repeat(32));
  await appendMediaLedger(account, ["early.jpg"], "done");

  const { credentials } = device;
  const save = credentials.setInternetCredentialsForServer;
  const saving = vi.spyOn(credentials, "setInternetCredentialsForServer");
  saving.mockImplementationOnce(async (...entry) => {
    // Runs just as the new key is about to be saved. The ledger must be empty by now, or a kill at
    // this point would leave early.jpg counted under the new key.
    expect(await done()).toEqual([]);
    // Plays an upload that ends under the old key during the save. The second clearing in
    // storeSecretKey has to remove it.
    await appendMediaLedger(account, ["late.jpg"], "done");
    return save(...entry);
  });
  expect(await persistSecretKey(account, "cd".repeat(32))).toBe(true);
  expect(saving).toHaveBeenCalledOnce();
  expect(await done()).toEqual([]);
});

test("a file that was sent under the last key counts no more while the new one waits for its phrase", async () => {
  const { server, ada, words } = await adaWithKeys();
  const ledger = mediaLedgerPath(ada.userNumber);
  const second = await signInOnNewPhone(server, ada, ada.pin);
  // The same words in another order make a different phrase, and the second phone makes a new key
  // for it.
  expect(await second.completePhraseSetup(ada.userNumber, words.toReversed())).toBe(true);
  const { cloudPassword } = server.store.backups.find(ada.userNumber) ?? {};
  server.store.backups.save(ada.userNumber, {
    cloudPassword: cloudPassword?.toUpperCase(),
    lastCreated: "2024-03-01 10:00:00",
  });

  // The content doesn't matter, since the test asks just whether the file still exists.
  await ada.device.files.write(ledger, "sent");
  await signInOn(ada, ada);
  expect(await ada.resolveEnablePath(ada.userNumber)).toBe("needs-phrase");
  // Neither the PIN's key nor the older kind opens the spoilt blob, so resolveEnablePath clears
  // the ledger and drops the old key before it asks for the phrase.
  expect(await ada.device.files.exists(ledger)).toBe(false);
});

test("a phone that keeps its keys to itself asks no server, and derives one", async () => {
  const server = await openServer();
  const ada = await openBackupPhone(server);
  // Switches on isLocalKeyMode. From here the settings read as "no_record", and the phone may make
  // its own key.
  ada.backupState.set({ backupKeysUseStub: true });
  expect(await ada.fetchBackupSettings()).toBe("no_record");
  expect(await ada.prepareBackupKeys()).toBe(true);
  const words = await ada.generateRecoveryPhrase();
  expect(await ada.completePhraseSetup(ada.userNumber, words)).toBe(true);
  expect(await ada.fetchBackupStatus()).toEqual({ isEnabled: true, hasRecovery: true });
  expect(await ada.recoverWithPhrase(ada.userNumber, words.join(" "))).toBe(true);
  expect(server.store.backups.find(ada.userNumber)).toBeNull();
});

test("a phrase is twelve different words, however they are typed", () => {
  const words = Array.from("abcdefghijkl");
  // From exactly twelve words a draw without repeats must return them all, in whatever order.
  expect(drawPhrase(words).toSorted()).toEqual(words);
  // Eleven words could never fill the set, so the draw gives up at once instead of looping for
  // ever.
  expect(drawPhrase(words.slice(1))).toEqual([]);
  expect(splitPhrase(" One\u200B two\n\tTHREE ")).toEqual(["one", "two", "three"]);
  // The capital İ has to be replaced before lower-casing, which would turn it into an i followed
  // by a combining dot.
  expect(splitPhrase("\u200Fpıcnıc PİCNİC ｐｉｃｎｉｃ")).toEqual(["picnic", "picnic", "picnic"]);
  // The space inside "tw o" is harmless for the key, as all white space is dropped. splitPhrase
  // would see two words there.
  expect(normalisePhrase("One\u200B tw o\n\tTHREE\uFEFF")).toBe(
    normalisePhrase(["one", "two", "three"]),
  );
});
