/*
 * Plays whole phones against one simulated server and judges the PIN check by what it leaves
 * behind: verdicts, alerts, moves between pages, stored records and the state of accounts at the
 * server. A test starts with Ada signed in, adds other phones to the same server where it needs
 * them, and may sign a second account in on Ada's phone, whose PIN then counts there. Faults are
 * set up before the step they should hit, by dropping requests or by wrapping one method of the
 * phone. A restart returns a new phone, and the test goes on with that one.
 */
import { expectFaults } from "@testing/faults";
import { eventually, say, textsOf } from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import {
  adaSignedIn,
  answerAsHotel,
  dropRequests,
  openAccountPhone,
  type SignInPhone,
  signInOn,
} from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { typed } from "@/core/typed";

async function adaWithAChat() {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await say(ada, ben, "hello");
  return { server, ada, ben };
}

test("the third wrong PIN signs out and forgets the password, across a restart too", async () => {
  const { ada } = await adaSignedIn();
  await ada.checkPin(typed("1111"), "signIn");
  expect(await ada.checkPin(typed("2222"), "signIn")).toMatchObject({
    // One try is left.
    warning: { onScreenCount: 2 },
  });
  // The restart falls between the second and the third guess. A count held in memory alone would
  // begin again at 1, and the third PIN would bring one more warning instead of the sign-out.
  const restarted = await ada.restart();
  expect(restarted.globalState.currentUser).toBe(ada.userNumber);

  await restarted.checkPin(typed("3333"), "signIn");
  expect(restarted.globalState.currentUser).toBeFalsy();
  // The sign-out saves the remembered record with its password, so an empty one here shows that
  // the password was cleared after that save and not before it.
  expect(await restarted.dbService.getRememberAccount(ada.userNumber)).toMatchObject({
    password: "",
  });
});

test("a wrong PIN at the sign-in leaves a try less where the account then opens without that", async () => {
  const { ada } = await adaSignedIn();
  await ada.signOut(true);
  // This guess is made on the sign-in page, the next one with the account open. The next is
  // answered like a second guess, so both went to one count: 1 + 1 = 2, still below the 3 that
  // sign out.
  await new ada.SignIn(ada.userNumber).onLoginPin(typed("1111"));
  await ada.authenticateUser({ ...(await ada.dbService.getRememberAccount(ada.userNumber)) });
  expect(await ada.checkPin(typed("2222"), "signIn")).toMatchObject({
    warning: { onScreenCount: 2 },
  });
});

/**
 * The log-out waits for its question to be answered, so awaiting it before the button is pressed
 * would hang. The phone must have no alert yet, since exactly one is expected.
 */
async function logOut(phone: SignInPhone, ask: () => Promise<void>): Promise<void> {
  const leaving = ask();
  await eventually(phone.alerts).toHaveLength(1);
  phone.press("Log out");
  await leaving;
}

const moveElsewhere = (phone: SignInPhone) => phone.signoutProcess({ isDeviceChange: true });

// Each row leaves Eve's account on Ada's phone, where Ada's is the other one. The last column is
// the page that must follow: the choice of accounts, or the plain start page where the lock hides
// that there is another.
test.each<[string, (phone: SignInPhone, pin: SignInPhone["pin"]) => Promise<unknown>, string]>([
  [
    "has no PIN for it",
    async (phone) => {
      for (const pin of ["1111", "2222", "3333"]) await phone.checkPin(typed(pin), "signIn");
    },
    "AccountSelection",
  ],
  ["turns back at its PIN", (phone) => logOut(phone, phone.signOutOfSignIn), "AccountSelection"],
  ["deletes it", (phone, pin) => phone.checkPin(pin, "deleteAccount"), "AccountSelection"],
  [
    "finds it locked as its session ends",
    (phone) => {
      // The lock has to be up before the sign-out begins, which is what sets this row apart from
      // those that lead to the choice of accounts.
      phone.setPinLockShown(true);
      return phone.signoutProcess({ skipServerLogout: true });
    },
    "intializing",
  ],
  ["sees it move to another phone", moveElsewhere, "AccountSelection"],
  [
    "finds it locked as it moves to another phone",
    (phone) => {
      phone.shutChats();
      return moveElsewhere(phone);
    },
    "intializing",
  ],
  // A decoy may be open there, which knows of no other account.
  ["logs out of it", (phone) => logOut(phone, () => phone.signOutOfLock(() => {})), "intializing"],
])("whoever %s, of two accounts, goes on from the right page", async (_, leave, routeName) => {
  // Eve signs in last, so hers is the current account and the PIN that fits is hers, though the
  // phone is still called Ada's.
  const { server, ada } = await adaSignedIn();
  const eve = await openAccountPhone(server, "Eve");
  await signInOn(ada, eve);
  await leave(ada, eve.pin);
  expect(ada.lastMove()).toMatchObject({ routeName });
});

test("whoever logs out at the lock hears that a password will be asked for as well", async () => {
  const { ada } = await adaSignedIn();
  await ada.corvelService.set({ isPsdChange: true });
  // Not awaited, because nobody answers the question and the promise stays open. The pattern's s
  // flag lets its gap run across line breaks in the text.
  void ada.signOutOfLock(() => {});
  await eventually(ada.alerts).toEqual([expect.stringMatching(/Quon and PIN.*has a password/s)]);
});

test.each<[string, string, (phone: SignInPhone) => Promise<void>, string | undefined]>([
  ["a log-out at the lock", "nobody", (phone) => phone.signOutOfLock(() => {}), undefined],
  ["one for a new PIN by email", "its account", (phone) => phone.recoverByEmail(), "Eve"],
])("after %s, the start page names %s, whoever has logged out before", async (...row) => {
  const [, , leave, userName] = row;
  const { server, ada } = await adaSignedIn();
  const eve = await openAccountPhone(server, "Eve");
  await ada.signOut(true);
  // Makes sure that a name is there to begin with. Otherwise the row that expects nobody would
  // pass even if the log-out cleared nothing.
  expect(await ada.dbService.getLastLoggedOutAccount()).toMatchObject({ userName: "Ada" });
  await signInOn(ada, eve);
  await logOut(ada, () => leave(ada));
  expect((await ada.dbService.getLastLoggedOutAccount())?.userName).toBe(userName);
});

test.each<[string, (phone: SignInPhone) => void, string?]>([
  ["stays where he is without a line", (phone) => phone.line.cut()],
  ["stays where he is in a network that wants a sign-in of its own", answerAsHotel],
  ["goes on with the account, and sees no other page first", () => {}, "initSelectionPage"],
  [
    "hears that a full phone hasn't kept the log-out, which the sign-in's new page would undo",
    (phone) => phone.device.setDiskFull(true),
    "intializing",
  ],
  [
    "goes on with the account on a linked device, too",
    (phone) => phone.prefs.IS_LINKED_DEVICE.of(phone.userNumber).set(true),
    "initSelectionPage",
  ],
])("whoever logs out at the lock for a new PIN by email %s", async (_, arrange, routeName) => {
  const { ada } = await adaSignedIn();
  arrange(ada);
  await logOut(ada, ada.recoverByEmail);
  // An array must match in length too: one move means that no other page came in between, and an
  // empty list that he has stayed where he was.
  expect(ada.moves).toMatchObject(routeName ? [{ routeName }] : []);
});

test.each([
  { who: "its typist", isLeft: false },
  { who: "whoever finds the phone", isLeft: true },
])("a PIN whose verdict comes late is owed still: $isLeft, for $who", async (row) => {
  const { ada } = await adaSignedIn();
  ada.shutChats();
  ada.setPinLockShown(false);
  const verdict = ada.checkPin(ada.pin, "signIn");
  // The check begins to watch for leaving as soon as it is called, before its first wait. Going to
  // the background and back at this point falls between the typing and the verdict, so the PIN is
  // accepted but the chats stay shut.
  if (row.isLeft)
    for (const state of ["background", "active"] as const) ada.device.setAppState(state);
  expect(await verdict).toEqual({ kind: "accepted" });
  expect(ada.isPinOwed()).toBe(row.isLeft);
});

test.each(["never", "before anybody asks him", "amid the question"])(
  "a PIN that got no answer is sent again for its typist alone, who leaves the app %s",
  async (moment) => {
    const { ada } = await adaSignedIn();
    function leaveAt(now: string): void {
      if (now !== moment) return;
      for (const state of ["background", "active"] as const) ada.device.setAppState(state);
    }
    // The first answer is a failure, and a later line turns the following ones into acceptances.
    // The result therefore tells whether the PIN went out twice: "accepted" can come from a second
    // sending alone, "failed" is the first answer handed on.
    const send = vi.fn(async () => {
      leaveAt("before anybody asks him");
      return { kind: "failed", text: "No connection" };
    });
    const sent = ada.sendTyped(send);
    await eventually(ada.alerts).toHaveLength(1);
    leaveAt("amid the question");
    send.mockResolvedValue({ kind: "accepted", text: "" });
    ada.press("Try again");
    expect(await sent).toMatchObject({ kind: moment === "never" ? "accepted" : "failed" });
  },
);

test("a page that isn't the server's verdict neither opens nor counts", async () => {
  expectFaults(/answer doesn't fit/);
  const { ada } = await adaSignedIn();
  // Replaced after the sign-in, which needs real answers. Each call builds a new response, since a
  // body can be read once. The empty object is neither a yes nor a no, so the check ends as failed
  // and never reaches the count of guesses.
  const fetched = vi.spyOn(globalThis, "fetch").mockImplementation(async () => Response.json({}));
  // The fetch function is global, so it is put back even when an expectation fails, or the tests
  // that follow would get empty answers as well.
  onTestFinished(() => fetched.mockRestore());
  expect(await ada.checkPin(typed("1111"), "signIn")).toMatchObject({ kind: "failed" });
  expect(ada.corvelService.get().wrongCount).toBeFalsy();
  expect(ada.moves).toEqual([]);
});

test("the reverse PIN closes no account, and at sign-in erases the chats", async () => {
  const { ada, ben } = await adaWithAChat();
  await ada.apiService.reversePinToggle({ Reversepin: true });
  // 0852 is 2580 read backwards. For a deletion it gets the same refusal as a wrong PIN and counts
  // as one guess, which leaves the account signed in for the second half. The erasing use comes
  // last, as it leaves no chat to look for.
  expect(await ada.checkPin(typed("0852"), "deleteAccount")).toMatchObject({ kind: "refused" });
  expect(await textsOf(ada, ben)).toEqual(["hello"]);

  await ada.checkPin(typed("0852"), "signIn");
  await eventually(() => textsOf(ada, ben)).toEqual([]);
  // The record still holds the owner's own PIN, digit by digit, and not the reversed one that was
  // typed.
  expect(ada.corvelService.get().digitPin).toEqual([..."2580"]);
});

test("an account is erased, and its friends told, only once the server has closed it", async () => {
  const { server, ada, ben } = await adaWithAChat();
  // The request is dropped until the returned function is called. The first try must leave the
  // chats in place, because an account that is still open at the server would otherwise have lost
  // them.
  const mend = dropRequests("POST users/deactive");
  expect(await ada.checkPin(ada.pin, "deleteAccount")).toMatchObject({ kind: "failed" });
  expect(await textsOf(ada, ben)).toEqual(["hello"]);

  mend();
  expect(await ada.checkPin(ada.pin, "deleteAccount")).toEqual({ kind: "accepted" });
  expect(server.store.accounts.get(ada.userNumber).state).toBe("closed");
  expect(await ada.dbService.getRememberdAccounts()).toEqual([]);
  expect(await ada.dbService.getAllChatIdsForUser(ada.userNumber)).toEqual([]);
  await eventually(() => ben.dbService.getFriendByNumber(ada.userNumber)).toBeFalsy();
});

test.each(["another try", "the next start"])(
  "a deletion whose answer was lost is finished by %s",
  async (chance) => {
    const { server, ada, ben } = await adaWithAChat();
    // Here the request arrives and its answer is lost: the phone reports a failure while the
    // server has closed the account, as the next two lines establish.
    const mend = dropRequests("POST users/deactive", "back");
    expect(await ada.checkPin(ada.pin, "deleteAccount")).toMatchObject({ kind: "failed" });
    expect(server.store.accounts.get(ada.userNumber).state).toBe("closed");
    mend();

    const phone = chance === "another try" ? ada : await ada.restart();
    // The second try is accepted without a PIN being judged, since the check first looks for a
    // deletion already asked for. After a restart, the same is finished without anybody typing.
    if (phone === ada) await ada.checkPin(ada.pin, "deleteAccount");
    else await phone.finishAskedDeletions();
    expect(phone.prefService.getSetting("currentUser")).toBe("");
    expect(await textsOf(phone, ben)).toEqual([]);
    // Some settings carry the account's number in their names, so the search goes through the
    // whole text and finds it in a name as well as in a value.
    expect(JSON.stringify(phone.device.settings.getMultipleSettings([]))).not.toContain(
      ada.userNumber,
    );
  },
);

test("a deletion is finished whose answer finds the account signed out", async () => {
  const { ada } = await adaWithAChat();
  const { deactivate } = ada.apiService;
  // The sign-out starts before the request, and both have ended before the answer is handed back.
  // The deletion thus gets its success when no account is signed in, and must still know whose
  // data to remove.
  vi.spyOn(ada.apiService, "deactivate").mockImplementationOnce(async () => {
    const leaving = ada.signoutProcess({ skipServerLogout: true });
    const [answer] = await Promise.all([deactivate(), leaving]);
    return answer;
  });
  expect(await ada.checkPin(ada.pin, "deleteAccount")).toEqual({ kind: "accepted" });
  expect(await ada.dbService.getUserByYarvoNumber(ada.userNumber)).toBeNull();
});

test("a deletion whose last word finds no answer spares whoever has signed in meanwhile", async () => {
  const { server, ada, ben } = await adaWithAChat();
  const parties = { caller: ben.userNumber, receiver: ada.userNumber };
  const names = { callerName: "Ben", receiverName: "Ada" };
  const { calls } = server.store;
  // This call is Ada's, not Eve's. It would be gone at the end if the deletion, once its wait is
  // over, turned to whichever account is signed in by then.
  const id = calls.add({ ...parties, ...names, pushId: "", isAudioCall: true, status: "missed" });
  const eve = await openAccountPhone(server, "Eve");
  await befriend(eve, ben);
  await say(eve, ben, "hello");
  await signInOn(ada, eve);
  await eventually(() => ada.dbService.getAllChatIdsForUser(eve.userNumber)).toHaveLength(1);

  const { emitSocketEvent } = ada.socketService;
  const emitted = vi.spyOn(ada.socketService, "emitSocketEvent");
  // The wrapper is in place as soon as the promise is made, before the deletion starts. It passes
  // events on, but takes the reply callback from "chatConfig", so the deletion waits in vain while
  // Ada signs in.
  const lastWord = new Promise<void>((resolve) => {
    emitted.mockImplementation((event, data, onReply) => {
      if (event === "chatConfig") resolve();
      emitSocketEvent(event, data, event === "chatConfig" ? undefined : onReply);
    });
  });
  const deleted = ada.checkPin(eve.pin, "deleteAccount");
  await lastWord;
  await signInOn(ada, ada);
  expect(await deleted).toEqual({ kind: "accepted" });
  expect(server.store.accounts.get(eve.userNumber).state).toBe("closed");
  expect(calls.find(ada.userNumber, id)).not.toBeNull();
});

test("a deletion that is slow to begin closes no account that signs in meanwhile", async () => {
  const { server, ada } = await adaSignedIn();
  const eve = await openAccountPhone(server, "Eve");
  await signInOn(ada, eve);
  const { settings } = ada.device;
  const store = settings.setSettingAsync;
  vi.spyOn(settings, "setSettingAsync").mockImplementation(async (name, value) => {
    // Ada signs in while the note of Eve's deletion is still being written. The real store then
    // runs, and the deletion goes on with another account current. It has to fail and leave both
    // accounts active.
    if (name.startsWith("DELETION_ASKED")) await signInOn(ada, ada);
    return store(name, value);
  });
  expect(await ada.checkPin(eve.pin, "deleteAccount")).toMatchObject({ kind: "failed" });
  const stateOf = (account: string) => server.store.accounts.get(account).state;
  expect([ada, eve].map(({ userNumber }) => stateOf(userNumber))).toEqual(["active", "active"]);
});

test("an account whose deletion was cut short is off the phone after the next start", async () => {
  const { ada, ben } = await adaWithAChat();
  const { userNumber } = ada;
  await ada.apiService.deactivate();
  // With the account closed at the server and this note set by hand, the phone is as it would be
  // if the app had ended between the closing and the erasing. The note outlives the restart and
  // names the account to remove.
  await ada.device.settings.setSettingAsync(`REMOVAL_OWED_${userNumber}`, "true");

  const later = await ada.restart();
  await later.finishOwedRemovals();
  expect(later.prefService.getSetting("currentUser")).toBe("");
  expect(await textsOf(later, ben)).toEqual([]);
  expect(await later.dbService.getUserByYarvoNumber(userNumber)).toBeNull();
  expect(JSON.stringify(later.device.settings.getMultipleSettings([]))).not.toContain(userNumber);
});
