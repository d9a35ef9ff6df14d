/*
 * Runs simulated phones against a test server and checks what signing out, signing in and
 * switching accounts leave behind on the phone, at the server and on linked devices. A test opens
 * a phone, brings about a condition such as a full disk or a lost line, runs the flow and reads
 * the outcome from stores, navigations and alerts. `signIn` takes a phone back in with the
 * password and keys it holds. What may settle only after the awaited call is polled with
 * `eventually`, while `restart` shows what a fresh start finds stored.
 */
import { findSession } from "@server/security/sessions";
import { makeCurrent, ok, register, signInRequest } from "@testing/phones/accounts";
import { eventually, say, textsOf } from "@testing/phones/chatting";
import { openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  type Guarded,
  guardedFriends,
  load,
  openGuarded,
  openGuardedWith,
  PIN,
  switchOnDecoyPin,
  WRONG_PIN,
} from "@testing/phones/security";
import { describe, expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { createHash } from "@/wire/digest";
import { ExpectedError } from "@/wire/expected";
import { maskedNumber } from "@/wire/numbers";

/** As the sign-in screen does it. */
async function signIn(phone: Guarded, keys = { ...phone }, deferSocket = false) {
  // The order matters: the login has to succeed before `nodeAuth` gets the token, and
  // `proceedUser` takes that together with the login's record. `keys` reaches only `proceedUser`,
  // so a test can sign in with a new pair while the requests are still made with `phone` itself.
  await phone.apiService.setAPIInstance();
  const outcome = await ok(phone.apiService.loginUser(await signInRequest(phone, phone)));
  // The call may succeed and still report another status. Throwing here names the cause, where a
  // later step would fail for reasons harder to read.
  if (outcome.loginStatus !== "success") throw new Error("The account is on another device");
  const token = await ok(phone.apiService.nodeAuth(phone));
  const localUser = { publicKey: keys.publicKey, privateKey: keys.privateKey };
  const { password } = phone;
  return phone.proceedUser({
    record: outcome.data,
    digitPin: [...PIN],
    password,
    token,
    localUser,
    deferSocket,
  });
}

describe("signing out", () => {
  test("leaves no token anywhere but keeps the account on offer, its chats and its PIN", async () => {
    const { server, ada, ben } = await guardedFriends();
    await say(ada, ben, "see you");
    await enter(ada, PIN, true);
    // Read before the sign-out, which is expected to remove it; the checks below need the value
    // itself to search for.
    const token = ada.corvelService.get().authToken ?? "";

    await ada.signoutProcess({ showLastUser: true });

    const { credentials } = ada.device;
    // Searches the whole store as text, so a token left under an unexpected name is found too. The
    // two lines after it check the known names in the shared key chain.
    expect(JSON.stringify(credentials.getMultipleInternetCredentials())).not.toContain(token);
    expect(credentials.getItemsInSharedKeyChain("x_access_token")).toBeFalsy();
    expect(credentials.getItemsInSharedKeyChain("authToken")).toBeFalsy();
    // The session has to end at the server as well, or a copy of the token would still open the
    // account.
    expect(findSession(server.store, token)).toBeNull();
    expect(ada.navigations.at(-1)).toMatchObject({ params: { lastLoggedInUser: ada.userNumber } });
    expect(await ada.dbService.getLastLoggedOutAccount()).toMatchObject({ userName: "Ada" });

    await signIn(ada);
    expect(await textsOf(ada, ben)).toEqual(["see you"]);
    // Brings up the lock again, so that the entry below has something to open.
    ada.checkSixDigit();
    expect(ada.isAppLocked()).toBe(true);
    expect(await enter(ada, PIN)).toBe(true);
  });

  test("ends the hold of a page that nobody was to leave, or the next account would open nothing", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("@/core/appLock")),
    }));
    // Set by hand, with no page behind it that would let go again, so it must be the sign-out that
    // ends the hold.
    ada.setHeldUp(true);
    await ada.signoutProcess();
    expect(ada.isHeldUp()).toBe(false);
  });

  test("works without a connection, and an order to erase that comes second still holds", async () => {
    const { ada, ben } = await guardedFriends();
    await say(ada, ben, "see you");
    await ada.goOffline();

    // Both are started before either has finished, the plain one first. If the second merely
    // joined the first, its `isDeleteData` would be lost and the chats would stay.
    await Promise.all([
      ada.signoutProcess(),
      ada.signoutProcess({ account: ada.userNumber, isDeleteData: true }),
    ]);

    // `toMatchObject` compares the length of an array too, so the two orders together may lead to
    // the start page only once.
    expect(ada.navigations).toMatchObject([{ routeName: "intializing" }]);
    expect(await ada.dbService.getAllChatIdsForUser(ada.userNumber)).toEqual([]);
    // A restart has only what was stored to go by, so this tells a kept sign-out from one that was
    // merely noted in memory.
    expect((await ada.restart()).globalState.currentUser).toBeNull();
  });

  test("says so when the chats couldn't be erased", async () => {
    const { ada, ben } = await guardedFriends();
    await say(ada, ben, "see you");
    ada.device.setDiskFull(true);

    await ada.signoutProcess({ account: ada.userNumber, isDeleteData: true });

    // The apostrophe is the typographic one; with a straight one the text wouldn't match.
    await eventually(ada.alerts).toContainEqual(expect.stringContaining("couldn’t be erased"));
  });

  test("says so where a full disk hasn't kept it, and the next start asks for the PIN", async () => {
    const ada = await openGuarded(await openServer());
    await enter(ada, PIN, true);
    // Makes sure that there is a waiver to withdraw. Without this check, the last expectation
    // could pass for a phone that had asked for the PIN all along.
    expect(ada.isUnlockWaived()).toBe(true);
    ada.device.setDiskFull(true);

    await ada.signoutProcess();

    await eventually(ada.alerts).toEqual([expect.stringContaining("no room to save that")]);
    await ada.goOffline();
    const next = await ada.restart();
    // The sign-out couldn't be stored, so Ada is still the current account after the restart. The
    // waiver must be gone all the same, or whoever picks up the phone would be in her chats.
    expect(next.globalState.currentUser).toBe(ada.userNumber);
    expect(next.isUnlockWaived()).toBe(false);
  });

  test("asks for the PIN from then on, though it still waits for the backup's last changes", async () => {
    const ada = await openGuarded(await openServer());
    await enter(ada, PIN, true);
    const { backupEngine } = await import("@/core/engines/backup");
    const waived: boolean[] = [];
    // Looks at the waiver only after 300 ms, in the midst of the sign-out's wait for the backup. A
    // waiver withdrawn after that wait would be recorded as `true`.
    const noteWindow = async () => {
      await delay(300);
      waived.push(ada.isUnlockWaived());
    };
    // Answers every property with an async function, so whatever else the sign-out calls on the
    // engine does nothing. That includes `then`: code that awaited the proxy itself would wait
    // forever.
    const get = (_: object, name: string) =>
      name === "uploadAsAppIsLeft" ? noteWindow : async () => {};
    vi.spyOn(backupEngine, "ifLoaded").mockReturnValue(new Proxy({}, { get }) as never);
    expect(ada.isUnlockWaived()).toBe(true);
    await ada.signoutProcess();
    // The exact list also proves that the backup was called once; had it not been called, the list
    // would be empty.
    expect(waived).toEqual([false]);
  });

  test("is kept once what it erases has made room for that", async () => {
    const ada = await openGuarded(await openServer());
    ada.device.setDiskFull(true);
    const { deleteMyData } = ada.dbService;
    // The disk has room only from the moment the erasing begins. Whatever the sign-out tried to
    // store earlier has failed, so it must be written again afterwards to survive the restart
    // below.
    vi.spyOn(ada.dbService, "deleteMyData").mockImplementation((account) => {
      ada.device.setDiskFull(false);
      return deleteMyData(account);
    });

    await ada.signoutProcess({ account: ada.userNumber, isDeleteData: true });

    expect(ada.alerts()).toEqual([]);
    await ada.goOffline();
    expect((await ada.restart()).globalState.currentUser).toBeNull();
  });

  test("takes the linked devices along, also between two connections", async () => {
    const ada = await openGuarded(await openServer());
    const tablet = await ada.openSecondDevice();
    // Enters the tablet in the phone's own list of devices, besides what the server knows of it.
    await ada.dbService.addOrUpdateUserDevice({ deviceUdid: tablet.device.info.uniqueId });
    // The socket is down when the sign-out begins, so word to the tablet can't depend on a
    // connection that happens to be open.
    ada.transport.disconnectSocket();

    await ada.signoutProcess({ isSilent: true });

    expect(ada.navigations).toEqual([]);
    await eventually(() => tablet.navigations).toMatchObject([{ routeName: "intializing" }]);
  });

  test("says whose linked devices may still be in, as without a line: another account may be open by then", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("@/core/alerts")),
    }));
    const tablet = await ada.openSecondDevice();
    await ada.dbService.addOrUpdateUserDevice({ deviceUdid: tablet.device.info.uniqueId });
    await ada.goOffline();

    await ada.signoutProcess();

    const message = expect.stringContaining("may still be logged in");
    // The title carries the number, since the alert may come up while another account is in use
    // and its text alone wouldn't say whom it concerns.
    const title = maskedNumber(ada.userNumber);
    await eventually(() => ada.alertRequests.get()).toMatchObject([{ title, message }]);
  });

  test.each<[string, (ada: Guarded) => unknown]>([
    [
      "at the lock",
      (ada) => {
        // Locks the app first, so the sign-out comes from somebody who hasn't shown that they know
        // the PIN.
        ada.checkSixDigit();
        return ada.signoutProcess();
      },
    ],
    [
      "behind a decoy",
      async (ada) => {
        await switchOnDecoyPin(ada);
        await enter(ada, DECOY_PIN);
        await ada.signoutProcess();
      },
    ],
    [
      "by trying out PINs in the open app",
      async (ada) => {
        // No sign-out is called here: the wrong PINs must bring it about themselves, within four
        // guesses.
        for (let guess = 0; guess < 4; guess++) await ada.provePin(WRONG_PIN);
      },
    ],
  ])(
    "leaves the linked devices in, and open what becomes of the chats, done by a finder %s",
    async (_, leave) => {
      const server = await openServer();
      const ada = await openGuarded(server);
      const tablet = await ada.openSecondDevice();
      await ada.dbService.addOrUpdateUserDevice({ deviceUdid: tablet.device.info.uniqueId });

      await leave(ada);

      expect(ada.globalState.currentUser).toBeFalsy();
      // The tablet must still be linked, unlike after the owner's own sign-out in the test of the
      // linked devices above.
      expect(server.store.devices.linkedTo(ada.userNumber)).toHaveLength(1);
      // So its owner is asked on her next phone what becomes of the chats.
      expect(server.store.devices.primaryOf(ada.userNumber)).toMatchObject({ signedIn: true });
    },
  );

  test("erases the chats after all if the account was closed elsewhere meanwhile", async () => {
    const { ada, ben } = await guardedFriends();
    await say(ada, ben, "see you");
    const tablet = await ada.openSecondDevice();
    await ada.dbService.addOrUpdateUserDevice({ deviceUdid: tablet.device.info.uniqueId });
    // Closed before the tablet deactivates the account, so that the phone isn't told over its
    // socket and has to find out while signing out.
    ada.transport.closeSocket();
    await tablet.apiService.deactivate();

    await ada.signoutProcess();

    // The sign-out was called without `isDeleteData`, so it is the closed account alone that calls
    // for erasing. That may finish after the sign-out has settled, hence the polling.
    await eventually(() => ada.dbService.getAllChatIdsForUser(ada.userNumber)).toEqual([]);
  });
});

test("a sign-in brings the account's settings along before the phone connects, and tells its language", async () => {
  const server = await openServer();
  const ada = await openGuarded(server);
  const settings = { askPassKey: true, enableCallNotification: false };
  // Written straight into the server's store, so the phone hasn't made or heard of this change
  // before it signs in.
  server.store.accounts.update(ada.userNumber, settings);
  await ada.signoutProcess({ isSilent: true });
  ada.prefs.defaultLanguage.set("de");
  await signIn(ada, ada, true);
  // In which a code is mailed that somebody asks for at once.
  expect(server.store.accounts.get(ada.userNumber).profile.language).toBe("de");
  // The phone has its own names for the two settings: `askPassKey` arrives as `isPassCodeEnabled`,
  // and `enableCallNotification` gains an "s".
  const own = { isPassCodeEnabled: true, enableCallNotifications: false };
  expect(ada.corvelService.get()).toMatchObject(own);
});

test("a sign-in with new keys keeps the old pair, and the account once in the list", async () => {
  const ada = await openGuarded(await openServer());
  await signIn(ada);
  await ada.signoutProcess({ isSilent: true });
  const keys = await ada.cryptoService.getUserKeys();

  // Spread last, the new keys replace those of `ada`, while the login is still made as the same
  // account.
  const { hasConversations } = await signIn(ada, { ...ada, ...keys });

  const stored = (name: string) => JSON.parse(ada.prefService.getEncryptedTokenSync(name) ?? "");
  expect(stored(`Yarvo_${ada.userNumber}_keypair`)).toEqual(keys);
  // The former pair moves to the `old_` name instead of being overwritten, and the server gets the
  // new public key.
  expect(stored(`old_Yarvo_${ada.userNumber}_keypair`).privateKey).toBe(ada.privateKey);
  expect((await ada.apiService.getUserDetail()).data.publicKey).toBe(keys.publicKey);
  expect(hasConversations).toBe(false);
  expect(ada.getRememberedAccountList()).toEqual([{ userName: "Ada", userNumber: ada.userNumber }]);

  const cleo = { userName: "Cleo", userNumber: "555000111" };
  // Started together on a list that holds only Ada. If both read it before either wrote, one
  // change would be lost: the result would be Ada and Cleo, or nobody, instead of Cleo alone.
  await Promise.all([
    ada.addUpdateAccountsInSharedPreferences(cleo),
    ada.deleteRememberedAccount(ada.userNumber),
  ]);
  expect(ada.getRememberedAccountList()).toEqual([cleo]);
});

test("an account that the server blocks is no longer on offer, and its chats stay locked", async () => {
  const server = await openServer();
  const ada = await openGuarded(server);
  await ada.addUpdateAccountsInSharedPreferences(ada.corvelService.get());
  ada.checkSixDigit();
  // Subscribed before the block, so the unlocking can't be missed. The pages are copied at that
  // very moment, because `navigations` goes on growing: the denial has to be there already when
  // the lock opens, or the chats would show for an instant.
  const pagesAtUnlock = new Promise((resolve) =>
    ada.subscribeTo(
      ada.EListners.lockChanged,
      () => ada.isAppLocked() || resolve([...ada.navigations]),
    ),
  );
  server.store.accounts.setBlocked(ada.userNumber, true);
  ada.transport.closeSocket();
  // Connecting anew is how the phone learns of the block. The attempt may be rejected for that
  // reason, which is no failure here; the pages and the list decide.
  ada.transport.InitSocket().catch(() => {});

  const params = { userNumber: ada.userNumber };
  expect(await pagesAtUnlock).toMatchObject([{ routeName: "accessDenied", params }]);
  expect(ada.getRememberedAccountList()).toEqual([]);
});

test("of a protection's two choices the later one holds when the account comes back", async () => {
  const server = await openServer();
  const loadMore = async () => ({
    ...(await load()),
    ...(await import("../security/protections")),
  });
  const ada = await openGuardedWith(server, loadMore);
  await ada.goOffline();
  // Both choices are made without a line, so they are still unsent when the account is signed out.
  await ada.setProtection("isReversePinEnabled", true);
  await ada.setProtection("stealthWipeout", true);
  await ada.signoutProcess({ isDeviceChange: true });
  // Ada's other phone has switched the reverse PIN off.
  server.store.accounts.update(ada.userNumber, { isReversePinEnabled: false });
  ada.line.restore();
  ada.device.setConnected(true);
  await signIn(ada);
  // The reverse PIN was switched off at the server after the phone had chosen `true`, so the
  // server's `false` holds. Nobody touched `stealthWipeout` since, so the phone's unsent `true`
  // holds and has to reach the server too.
  const both = { isReversePinEnabled: false, stealthWipeout: true };
  expect(ada.corvelService.get()).toMatchObject(both);
  await eventually(async () => (await ada.apiService.getUserDetail()).data).toMatchObject(both);
});

test("nor does what was chosen without a line undo a later choice, once there is one again", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, async () => ({
    ...(await load()),
    ...(await import("../security/protections")),
  }));
  const isOnAtServer = () => server.store.accounts.get(ada.userNumber).profile.isReversePinEnabled;
  await ada.setProtection("isReversePinEnabled", true);
  await eventually(isOnAtServer).toBe(true);
  await ada.goOffline();
  const sending = vi.spyOn(ada.apiService, "reversePinToggle");
  sending.mockRejectedValue(new ExpectedError("No line"));
  await ada.setProtection("isReversePinEnabled", false);
  await eventually(() => sending.mock.calls).toHaveLength(1);
  // Dates the phone's choice back by 60 × 60 × 1000 ms, so that the server's change below is
  // clearly the later one.
  const anHourAgo = { isReversePinEnabled: Date.now() - 3_600_000 };
  await ada.prefs.PROTECTIONS_CHOSEN_AT.of(ada.userNumber).save(anHourAgo);
  // Ada's laptop has switched it off and on again.
  server.store.accounts.update(ada.userNumber, { isReversePinEnabled: true });
  // Choosing another protection makes the phone try the unsent one again. This second attempt
  // fails like the first, so the old `false` is still waiting when the line returns.
  await ada.setProtection("stealthWipeout", true);
  await eventually(() => sending.mock.calls).toHaveLength(2);
  sending.mockRestore();
  await ada.goOnline();
  await eventually(() => ada.corvelService.get().isReversePinEnabled).toBe(true);
  // The outdated choice has to be dropped, not just overruled once, or it would be sent at some
  // later connection.
  expect(ada.unsentProtections(ada.userNumber)).toEqual({});
  expect(isOnAtServer()).toBe(true);
});

test("the later of two quick choices holds, though the server takes the first after it", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, async () => ({
    ...(await load()),
    ...(await import("../security/protections")),
  }));
  const isOnAtServer = () => server.store.accounts.get(ada.userNumber).profile.isReversePinEnabled;
  const { reversePinToggle } = ada.apiService;
  const sending = vi.spyOn(ada.apiService, "reversePinToggle");
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  // The first call waits for `letGo` and then reaches the server, the second is refused. Calls
  // after these two go through to the real method, which the resending below needs.
  sending.mockImplementationOnce((choice) => held.then(() => reversePinToggle(choice)));
  sending.mockRejectedValueOnce(new ExpectedError("No line"));
  await ada.setProtection("isReversePinEnabled", true);
  await eventually(() => sending.mock.calls).toHaveLength(1);
  await ada.setProtection("isReversePinEnabled", false);
  letGo();
  await eventually(() => sending.mock.calls).toHaveLength(2);
  // The interim state that the test is about: the server holds the first choice, `true`, though
  // the phone's last one was `false`.
  expect(isOnAtServer()).toBe(true);
  await ada.goOffline();
  await ada.goOnline();
  await eventually(isOnAtServer).toBe(false);
  // The phone must not have taken over the server's interim `true` when it connected again.
  expect(ada.corvelService.get().isReversePinEnabled).toBe(false);
});

describe("switching to a stored account", () => {
  async function twoAccounts() {
    const { ada, ben } = await guardedFriends();
    const cleo = await register(ada, { userName: "Cleo" });
    // Puts Ada back in use after Cleo's registration on the same phone, so that the tests switch
    // from Ada to Cleo.
    await makeCurrent(ada, ada);
    await say(ada, ben, "only for Ada's list");
    return { phone: ada, cleo };
  }

  test("opens its own chats, with its own keys, connected", async () => {
    const { phone, cleo } = await twoAccounts();
    // Ada's choice to keep a log isn't Cleo's.
    phone.globalState.currentUserDebugLogsEnabled = true;

    await phone.switchUserWithoutKeyChange(cleo);

    expect(phone.globalState.currentUserDebugLogsEnabled).toBe(false);
    expect(phone.corvelService.get()).toMatchObject({ privateKey: cleo.privateKey });
    // Ada has a chat with Ben, so the empty list shows that none of hers was carried over.
    expect(phone.navigations).toMatchObject([{ routeName: "messages", params: { chats: [] } }]);
    expect((await phone.apiService.getUserDetail()).data.userName).toBe("Cleo");
    await eventually(() => phone.globalState.isSocketNotConnected).toBe(false);
  });

  test("counts as leaving the one that was in use, whose chats would else be found overdue", async () => {
    const { phone, cleo } = await twoAccounts();
    const setting = (name: string) => `${name}_${phone.userNumber}`;
    const own = { pin: await createHash(PIN), digitPin: [...PIN] };
    await phone.corvelService.set(own);
    expect(await enter(phone, PIN)).toBe(true);
    // Set after Ada's unlock, so nothing that the unlock stores can replace these values. Only the
    // switch can keep them from counting as overdue.
    phone.prefService.setSetting(setting("SELF_DESTRUCTION_ID"), "604800");
    phone.prefService.setSetting(setting("SELF_DESTRUCTION_TIME"), 1);

    await phone.switchUserWithoutKeyChange(cleo);

    expect(phone.isSelfDestructDue(phone.userNumber)).toBe(false);
  });

  test("that the server refuses leads to the account selection", async () => {
    const { phone, cleo } = await twoAccounts();
    // Replaces Cleo's stored password with one that isn't hers, so the phone tries the switch and
    // it is the server that refuses.
    await phone.dbService.addUser({ userNumber: cleo.userNumber, password: "0".repeat(64) });

    await phone.switchUserWithoutKeyChange(cleo);

    // A failed switch doesn't fall back to Ada: no account is current until somebody chooses one.
    expect(phone.globalState.currentUser).toBeNull();
    expect(phone.navigations).toMatchObject([{ routeName: "AccountSelection" }]);
    await eventually(phone.alerts).toHaveLength(1);
  });
});
