/*
 * Tries the quick login, which signs in to a remembered account with what the phone has stored,
 * and the switches between accounts that build on it. A test signs Ada in on a test phone, mostly
 * signs her out or brings in a second account, changes something on the phone, the server or
 * another device, and then calls authenticateUser. What counts afterwards is the last move, the
 * current user, the alerts, and what the server and the phone's database hold.
 */
import { ok } from "@testing/phones/accounts";
import { eventually } from "@testing/phones/chatting";
import {
  adaSignedIn,
  answerAsHotel,
  dropRequests,
  openAccountPhone,
  openOtherPhone,
  type SignInPhone,
  signInOn,
} from "@testing/phones/signIn";
import { signUpRaw } from "@testing/raw/rawApi";
import { expect, test, vi } from "vitest";
import { typed } from "@/core/typed";

type Setup = Awaited<ReturnType<typeof adaSignedIn>>;

/**
 * Reads the record anew at each call, so whatever a test has done to the stored account, such as
 * blanking its password, goes into the login.
 */
async function quickLogin(phone: SignInPhone): Promise<void> {
  const remembered = await phone.dbService.getRememberAccount(phone.userNumber);
  await phone.authenticateUser({ ...remembered });
}

/**
 * Signs Ada in on a second phone, which then holds the account, and returns that phone so that a
 * case can sign it out or act from it.
 */
async function useElsewhere({ server, ada }: Setup): Promise<SignInPhone> {
  const other = await openOtherPhone(server);
  await signInOn(other, ada);
  return other;
}

const PIN_PAGE = { routeName: "loginNumberScreen", params: { deviceChange: true } };
/**
 * The cases are compared with this very object further down, to decide whether the end of the
 * switch is checked too; an equal copy would miss that check.
 */
const START_PAGE = { routeName: "initSelectionPage", params: { lastLoggedInUser: {} } };

// Each case gives its name, what happens after the sign-out, the expected move and, where a
// message is due, its pattern.
test.each<[string, (setup: Setup) => unknown, object, RegExp?]>([
  [
    "the password was blanked",
    ({ ada }) => ada.dbService.updateRememberedAccountPassword(ada.userNumber),
    PIN_PAGE,
  ],
  ["another device holds the account", useElsewhere, PIN_PAGE],
  [
    "another device has held it since",
    async (setup) => (await useElsewhere(setup)).signOut(false),
    PIN_PAGE,
  ],
  [
    "the password was changed elsewhere",
    async (setup) => {
      // The password is changed from the phone that holds the account now, so the one stored on
      // the first phone is outdated.
      const other = await useElsewhere(setup);
      other.admitOwner(setup.ada.userNumber, setup.ada.pin);
      await ok(other.apiService.changePassword({ Password: "a".repeat(64) }));
    },
    PIN_PAGE,
  ],
  [
    "a lockout runs",
    async ({ ada }) => {
      // Four entries bring a lockout that ends on the start page; the nine in a later test lock
      // the account for good.
      for (let count = 0; count < 4; count++) await ada.dbService.addLockedAccount(ada);
    },
    START_PAGE,
    /Too many wrong tries/,
  ],
  [
    "the account is gone",
    ({ server, ada }) => server.store.closeAccount(ada.userNumber),
    { routeName: "loginNumberScreen" },
    /no longer exists/,
  ],
  [
    "the account is blocked",
    ({ server, ada }) => server.store.accounts.setBlocked(ada.userNumber, true),
    { routeName: "accessDenied" },
  ],
  ["there is no network", ({ ada }) => ada.line.cut(), START_PAGE, /Check your connection/],
])("a quick login signs nobody in and leads on when %s", async (_, arrange, move, alert) => {
  const setup = await adaSignedIn();
  const { ada } = setup;
  // Signed out before the case is arranged, so a current user at the end could only come from the
  // quick login.
  await ada.signOut(true);
  await arrange(setup);
  await quickLogin(ada);

  expect(ada.lastMove()).toMatchObject(move);
  expect(ada.globalState.currentUser).toBeFalsy();
  if (move === START_PAGE) expect(ada.globalState.isSwitchingAccount).toBe(false);
  // The alert may still be on its way when the login has returned, so it is waited for.
  if (alert) await eventually(() => ada.alerts().join()).toMatch(alert);
});

test("a stored password gives no new keys to an account that is being taken off the phone", async () => {
  const { server, ada } = await adaSignedIn();
  await ada.signOut(true);
  // The key before the attempt; if it is the same afterwards, the login has put no new one in its
  // place.
  const { publicKey } = server.store.accounts.get(ada.userNumber);
  await ada.prefs.REMOVAL_OWED.of(ada.userNumber).save(true);
  await quickLogin(ada);
  expect(ada.lastMove()).toMatchObject(PIN_PAGE);
  expect(server.store.accounts.get(ada.userNumber).publicKey).toBe(publicKey);
});

test("whoever signs in while it waits for its answer doesn't share a page with it", async () => {
  const { server, ada } = await adaSignedIn();
  const eve = await openAccountPhone(server, "Eve");
  await ada.signOut(true);
  const restarting = vi.spyOn(ada.device.screen, "restart");
  const ask = ada.apiService.switchLoginUser;
  // Eve signs in on the same phone while Ada's request is held back, and only then is the request
  // sent on.
  vi.spyOn(ada.apiService, "switchLoginUser").mockImplementationOnce(async (request) => {
    await signInOn(ada, eve);
    // Drops the restarts of Eve's sign-in from the count, so that the one expected below belongs
    // to Ada's login.
    restarting.mockClear();
    return ask(request);
  });
  await quickLogin(ada);
  expect(ada.globalState.currentUser).toBe(ada.userNumber);
  expect(restarting).toHaveBeenCalledTimes(1);
});

test("whoever is cut off while he switches finds both accounts again", async () => {
  const { server, ada } = await adaSignedIn();
  await signInOn(ada, await openAccountPhone(server, "Eve"));
  const { getLastLoggedOutAccount } = ada.dbService;
  const offered: unknown[] = [];
  // Here the page would end, and the app might be closed.
  vi.spyOn(ada.device.screen, "restart").mockImplementation(async () => {
    // Read at the moment of the restart, since what is stored by then is all that the next page
    // could offer.
    offered.push(await getLastLoggedOutAccount());
  });
  // Cuts the login off at this request, which leads to the list of accounts; mend lets the second
  // attempt through.
  const mend = dropRequests("PUT users");
  await quickLogin(ada);
  const { userNumber } = ada;
  expect(offered).toMatchObject([{ userNumber }]);
  expect(ada.lastMove()).toMatchObject({ routeName: "AccountSelection" });

  mend();
  await quickLogin(ada);
  expect(ada.lastMove()).toMatchObject({ routeName: "verifyPin" });
  expect(await getLastLoggedOutAccount()).toBeNull();
});

// Each case gives what happens between the quick login and the sign-out, whether Eve's account
// then opens without a line, and whether the server has refused it before that.
test.each<[string, (ada: SignInPhone) => Promise<unknown>, boolean, boolean?]>([
  ["opens without a line until the other is in", async () => {}, true],
  ["opens in a network that wants a sign-in of its own, too", async () => answerAsHotel(), true],
  ["has to sign in once the server has refused it", async () => {}, false, true],
  [
    "has to sign in once the other was in",
    async (ada) => {
      // The switch counts as done only with the PIN check. Without it, as in the first case, Eve
      // can still go back.
      await ada.checkPin(ada.pin, "signIn");
      await ada.signOut(true);
    },
    false,
  ],
  [
    "has to sign in if it was signed out since",
    async (ada) => {
      // The default only serves the type, as a slice may be empty; the last account in the list is
      // taken for Eve's.
      const [eve = ada] = (await ada.dbService.getRememberdAccounts()).slice(-1);
      await ada.signoutProcess({ account: eve.userNumber });
    },
    false,
  ],
])("an account that made way for another %s", async (_, goOn, isOpened, isRefused) => {
  const { server, ada } = await adaSignedIn();
  const eve = await openAccountPhone(server, "Eve");
  await signInOn(ada, eve);
  // The record is Eve's by now, as she signed in last; the quick login after it is the switch to
  // Ada.
  await ada.corvelService.set({ digitPin: [...eve.pin] });
  await quickLogin(ada);
  await goOn(ada);
  await ada.signoutProcess();

  const { userNumber } = eve;
  // The refusal has to come before the line is cut, since it takes an answer from the server.
  if (isRefused) await ada.authenticateUser({ userNumber, password: "a former one" });
  ada.line.cut();
  // With no password given and no line, only what the phone itself still holds can open the
  // account.
  await ada.authenticateUser({ userNumber });
  // What the next page reads.
  await ada.dbStorage.getCurrentUserNumber().catch(() => {});
  expect(ada.globalState.currentUser).toBe(isOpened ? userNumber : null);
});

test("it ends on the PIN check, which a restart doesn't get round", async () => {
  const { ada } = await adaSignedIn();
  await ada.corvelService.set({ digitPin: [...ada.pin] });
  await ada.signOut(true);
  await quickLogin(ada);
  expect(ada.lastMove()).toMatchObject({ routeName: "verifyPin" });

  const restarted = await ada.restart();
  // The restarted app has the private key but no PIN, so the check is still due and can't be
  // skipped by closing the app.
  expect(restarted.corvelService.get()).toMatchObject({
    digitPin: null,
    privateKey: ada.privateKey,
  });
  expect(await restarted.checkPin(ada.pin, "signIn")).toEqual({ kind: "accepted" });
  expect(restarted.lastMove()).toMatchObject({ routeName: "messages" });
  expect(await restarted.handlePinCallback(ada.pin)).toEqual({ isAccepted: true });
});

test("a lock that went up meanwhile gives way to that check, having no PIN to compare with", async () => {
  const { ada } = await adaSignedIn();
  ada.shutChats();
  await quickLogin(ada);
  // The lock is lifted and the PIN is still owed: the sign-in check takes over from the lock.
  expect([ada.isAppLocked(), ada.isPinOwed()]).toEqual([false, true]);
});

test("it buys no further guesses at the PIN", async () => {
  const { ada } = await adaSignedIn();
  await ada.checkPin(typed("1111"), "signIn");
  // One wrong guess was made before the loop, and each of the two in it follows a fresh quick
  // login. If that login reset the count, Ada would still be signed in after the third guess.
  for (const guess of ["2222", "3333"]) {
    expect(ada.globalState.currentUser).toBe(ada.userNumber);
    await ada.signOut(true);
    await quickLogin(ada);
    await ada.checkPin(typed(guess), "signIn");
  }
  expect(ada.globalState.currentUser).toBeFalsy();
  await quickLogin(ada);
  expect(ada.globalState.currentUser).toBeFalsy();
});

test("an account that asks for its password does so after a switch as well", async () => {
  const { server, ada } = await adaSignedIn();
  server.store.accounts.update(ada.userNumber, { askPassKey: true });
  await ada.signOut(true);
  await quickLogin(ada);
  expect(await ada.checkPin(ada.pin, "signIn")).toEqual({ kind: "accepted" });
  // The PIN was accepted and the chats are still shut: the passcode cover is a second step, which
  // verifyPassCode ends.
  expect([ada.mayShowChats(), ada.isCoverShown("isPassCodeSecurityVisible")]).toEqual([
    false,
    true,
  ]);
  // Until the account has a password of its own, the PIN is its password.
  await ada.verifyPassCode(ada.pin);
  expect(ada.mayShowChats()).toBe(true);
});

test("a phone that comes back to the account never puts an outdated key on the server", async () => {
  const setup = await adaSignedIn();
  const { server, ada } = setup;
  await ada.signOut(true);
  // The other phone signs in and out again, so nobody holds the account, yet the key that this
  // phone has kept is outdated.
  await (await useElsewhere(setup)).signOut(false);
  await signInOn(ada, ada);

  const { publicKey } = server.store.accounts.get(ada.userNumber);
  expect(publicKey).not.toBe(ada.publicKey);
  // The phone's record has to agree with the server as well, or the two would work with different
  // keys.
  expect(ada.corvelService.get().publicKey).toBe(publicKey);
});

test("an account that is locked for good offers the way to a new PIN", async () => {
  const { ada } = await adaSignedIn();
  await ada.signOut(true);
  for (let count = 0; count < 9; count++) await ada.dbService.addLockedAccount(ada);
  const restarting = vi.spyOn(ada.device.screen, "restart");
  // Not awaited yet: the login waits at the alert for a button, and the press comes only further
  // down.
  const choosing = quickLogin(ada);
  await eventually(() => ada.alerts().join()).toMatch(/permanently/);
  expect(ada.lastMove()).toMatchObject(START_PAGE);
  // Whoever signs in with the new PIN stays on this page.
  expect(restarting).toHaveBeenCalledOnce();
  ada.press("Forgot PIN?");
  await choosing;
  expect(ada.lastMove()).toMatchObject({ ...PIN_PAGE, params: { forgotten: "pin" } });
});

test("what was unread when an account was left is no news to the next one", async () => {
  const { server, ada } = await adaSignedIn();
  const { userNumber, dbService, messagesService } = ada;
  // A second account whose two unread messages were already seen; it must not turn up as news in
  // either check.
  const seen = { userNumber: "222222222", unreadCount: 2, isCountSeen: true };
  await dbService.addRemeberAccount({ ...seen, userName: "Work" });
  await dbService.updateRememberdAccountCount(seen);
  for (const created of ["1", "2", "3"]) {
    const message = { conversationId: "chat", created, time: created, type: "text", content: "hi" };
    await dbService.addMessage(message, { account: userNumber });
  }
  await signInOn(ada, await openAccountPhone(server, "Eve"));

  // Hands in the server's count for Ada and returns the accounts with unseen news. Three messages
  // were unread when she was left: a count of 0 adds nothing, so they stay old news, while a count
  // of 1 makes 3 + 1 = 4 and puts her in the list.
  async function newsAfter(count: number) {
    await messagesService.processRememberedAccountCount({ message: [{ userNumber, count }] });
    const accounts = await dbService.getRememberdAccounts();
    return accounts.filter((one) => !one.isCountSeen && one.unreadCount > 0);
  }
  expect(await newsAfter(0)).toEqual([]);
  expect(await newsAfter(1)).toMatchObject([{ userNumber, unreadCount: 4 }]);
});

test("an account that was on another phone meanwhile owes a mailed code, whatever this one gave", async () => {
  const setup = await adaSignedIn();
  const { server, ada } = setup;
  // The phone notes the mailed code as given; the sign-in on another phone has to outweigh that
  // note.
  await ada.corvelService.set({ isEnabledTwoFactor: true, is2FAVerified: true });
  await ada.signOut(true);
  await (await useElsewhere(setup)).signOut(false);
  // Set only after the other phone has come and gone, so that its own sign-in isn't held up by a
  // code.
  server.store.accounts.update(ada.userNumber, { twoStepEmail: "ada@example.org" });
  await signInOn(ada, ada);
  expect(ada.lastMove()).toMatchObject({ routeName: "twoFactorVerification" });
});

test("whoever turns back from a switch, or is turned away, is still signed in", async () => {
  const { server, ada } = await adaSignedIn();
  await ada.corvelService.set({ digitPin: [...ada.pin] });
  // Puts the phone into a switch that has begun from Ada, which is the state that
  // switchBackToPreviousAccount returns from.
  ada.globalState.isSwitchingAccount = true;
  ada.globalState.isSwitchingFrom = ada.userNumber;
  await ada.switchBackToPreviousAccount();
  expect(ada.lastMove()).toMatchObject({ routeName: "messages" });

  const { number: userNumber } = await signUpRaw(server);
  server.store.accounts.setBlocked(userNumber, true);
  await ada.authenticateUser({ userNumber, password: "a".repeat(64) });
  // Two moves in this order: Ada's messages are restored first, and the denial is opened on top of
  // them.
  expect(ada.moves.slice(-2)).toMatchObject([
    { routeName: "messages" },
    { type: "navigate", routeName: "accessDenied" },
  ]);
  expect(ada.globalState.currentUser).toBe(ada.userNumber);
  expect(ada.socketState.get()).toBe("connected");

  // A second quick login that fails leads nobody past the PIN that the first still asks for.
  await quickLogin(ada);
  // The first quick login has reached the PIN page; the second fails for want of a line and must
  // leave her there.
  ada.line.cut();
  await quickLogin(ada);
  expect(ada.lastMove()).toMatchObject({ routeName: "verifyPin" });
});

test("the lock goes with its account: a switch that ends behind it asks for the next one's PIN", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await signUpRaw(server);
  // Both ways in are tried, the quick login and the sign-in with a PIN. Ben signs in anew and is
  // locked in each round, so neither way profits from the other.
  for (const enter of [() => quickLogin(ada), () => signInOn(ada, ada)]) {
    await signInOn(ada, { userNumber: ben.number, pin: typed("1234") });
    ada.shutChats();
    await enter();
    expect(ada.globalState.currentUser).toBe(ada.userNumber);
    expect(ada.isAppLocked()).toBe(false);
  }
});

test("whoever leaves the app during a sign-in comes back to the lock", async () => {
  const { ada } = await adaSignedIn();
  const signIns = [
    () => signInOn(ada, ada),
    () => quickLogin(ada).then(() => ada.checkPin(ada.pin, "signIn")),
  ];
  for (const enter of signIns) {
    await ada.signOut(true);
    // The app is in the background before the sign-in begins, so it ends while nobody is looking.
    // The PIN is therefore owed again, though it has just been given.
    ada.device.setAppState("background");
    await enter();
    expect(ada.lastMove()).toMatchObject({ routeName: "messages" });
    expect(ada.isPinOwed()).toBe(true);
    // Back in front for the last check, which accepts the PIN.
    ada.device.setAppState("active");
    expect(await ada.handlePinCallback(ada.pin)).toEqual({ isAccepted: true });
  }
});
