/*
 * Runs whole sign-ins between simulated phones and a test server, then checks both ends: the
 * outcome that the page gets, and what the server, the phone's storage and the other devices hold
 * afterwards. Tests mostly begin with adaSignedIn and then sign out, open another phone or disturb
 * a step. Races are staged by replacing one method with a slow one, and kills by a promise that
 * never settles, followed by a restart. Such a replacement has to stand before the step that it
 * disturbs begins.
 */
import { handleOf } from "@server/security/deviceHandle";
import type { Settings } from "@server/settings";
import type { TestServer } from "@testing/network/server";
import { ok } from "@testing/phones/accounts";
import { caughtUp, eventually, say, textsOf } from "@testing/phones/chatting";
import { groupOn, joinWhenInvited, loadGroups } from "@testing/phones/grouping";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import {
  adaSignedIn,
  dropRequests,
  openAccountPhone,
  openOtherPhone,
  type SignInPhone,
  signInOn,
} from "@testing/phones/signIn";
import { openRawDevice, signUpRaw } from "@testing/raw/rawApi";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { typed } from "@/core/typed";
import { createHash, passwordDigest } from "@/wire/digest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const WRONG_PIN = { kind: "refused", text: "Wrong PIN for this Quon. Try again." };
const SIGNED_IN = { kind: "signedIn" };

/**
 * Reads the store at each call, since a sign-in with new keys replaces what the server holds.
 */
const keyOnServer = (server: TestServer, { userNumber }: SignInPhone) =>
  server.store.accounts.get(userNumber).publicKey;

/**
 * The digest is made from the account's number as well as the password, and the digest is what the
 * request carries.
 */
async function givePassword(ada: SignInPhone, password: string): Promise<void> {
  await ok(
    ada.apiService.changePassword({ Password: await passwordDigest(ada.userNumber, password) }),
  );
}

test("an account is found by its Quon or its login ID, with the length of its PIN", async () => {
  const { server, ada } = await adaSignedIn("258046");
  await ok(ada.apiService.setLoginID("ada.lovelace"));
  const phone = await openOtherPhone(server);
  // The PIN given above has six digits, hence a pinLength of 6.
  const found = { kind: "found", account: { userNumber: ada.userNumber, pinLength: 6 } };

  expect(await phone.onLogin(ada.userNumber)).toMatchObject(found);
  // A login ID as it is copied from a message.
  expect(await phone.loginWithLoginID("\u200Eada.lovelace ")).toMatchObject(found);
  expect(await phone.onLogin("999999998")).toMatchObject({ kind: "refused" });
  expect(await phone.loginWithLoginID("nobody.here")).toMatchObject({ kind: "refused" });
  // With the line cut nothing is known about the login ID, so the outcome is failed. Refused is
  // kept for an answer, as for the two unknown names above.
  phone.line.cut();
  expect(await phone.loginWithLoginID("ada.lovelace")).toMatchObject({ kind: "failed" });
});

test.each<[string, (ada: SignInPhone, ben: SignInPhone) => unknown]>([
  [
    "End the call before you switch accounts.",
    (ada, ben) => new ada.SignIn(ben.userNumber).onLoginPin(ben.pin),
  ],
  [
    // The call begins while the server is asked.
    "End the call before you switch accounts.",
    async (ada, ben) => {
      // The test has set the call already. It is taken away here so that the PIN step gets
      // through, and put back while the confirmation is under way. The open function of
      // openSession looks for a call again after it has obtained the token, and that second look
      // has to notice this one. In the run without a call, the value put back is false.
      const { answerdCall } = ada.callState.get();
      ada.callState.set({ answerdCall: false });
      const signIn = new ada.SignIn(ben.userNumber);
      const asked = await signIn.onLoginPin(ben.pin);
      if (asked.kind !== "deviceChange") return asked;
      const confirmed = signIn.confirmDeviceChange({ ...asked.other, isDeleteData: false });
      ada.callState.set({ answerdCall });
      return confirmed;
    },
  ],
  ["End the call before you delete your account.", (ada) => ada.checkPin(ada.pin, "deleteAccount")],
])("whoever is in a call stays signed in, and is told: %s", async (text, leave) => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  ada.callState.set({ answerdCall: true });
  // In a call, each way of leaving has to end in the text about the call, with Ada still current.
  // The same way is then tried without a call and must not give that text, which shows that the
  // call alone stood in between.
  expect(await leave(ada, ben)).toMatchObject({ text });
  expect(ada.globalState.currentUser).toBe(ada.userNumber);

  ada.callState.set({ answerdCall: false });
  expect(await leave(ada, ben)).not.toMatchObject({ text });
});

test("a switch that breaks off leaves an account its linked devices", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  const laptop = await ada.openSecondDevice();
  await ada.dbService.addOrUpdateUserDevice({ deviceUdid: laptop.device.info.uniqueId });
  const linked = () => server.store.devices.linkedTo(ada.userNumber).length;

  // The requests stay lost until mend is called, so a second attempt within the same sign-in is
  // lost as well.
  const mend = dropRequests("POST transporter/ntksync");
  expect(await signInOn(ada, ben)).toMatchObject({ kind: "failed" });
  // The new account's token is obtained before the old account is signed out. A switch that fails
  // on the network at that stage must therefore leave Ada current, with her 1 linked device.
  expect([ada.globalState.currentUser, linked()]).toEqual([ada.userNumber, 1]);
  mend();
  await signInOn(ada, ben);
  // Once the switch goes through, the sign-out takes Ada's account from its linked devices too, so
  // the count falls from 1 to 0.
  expect([ada.globalState.currentUser, linked()]).toEqual([ben.userNumber, 0]);
});

test("whoever signs in anew from the open account keeps its linked devices", async () => {
  const { server, ada } = await adaSignedIn();
  const laptop = await ada.openSecondDevice();
  await ada.dbService.addOrUpdateUserDevice({ deviceUdid: laptop.device.info.uniqueId });
  // For the account that is already current, openSession passes takesOthers: false to the
  // sign-out, which is what leaves the laptop linked. It also asks for the token only afterwards,
  // as the sign-out would void an earlier one.
  await signInOn(ada, ada);
  expect(ada.globalState.currentUser).toBe(ada.userNumber);
  expect(server.store.devices.linkedTo(ada.userNumber)).toHaveLength(1);
});

test("a linked device comes back from an account of its own by the PIN, and stays linked", async () => {
  const { server, ada } = await adaSignedIn();
  const laptop = await ada.openSecondDevice();
  // The mark is kept per account. It has to outlast the sign-in of Mom's account on the laptop and
  // the sign-out after it.
  laptop.prefs.IS_LINKED_DEVICE.of(ada.userNumber).set(true);
  await signInOn(laptop, await openAccountPhone(server, "Mom"));
  await laptop.signOut(true);
  // The PIN alone leads to signedIn. There is no deviceChange in between, though Ada's phone still
  // holds the account.
  expect(await new laptop.SignIn(ada.userNumber).onLoginPin(ada.pin)).toEqual(SIGNED_IN);
  expect(server.store.devices.linkedTo(ada.userNumber)).toHaveLength(1);
});

test.each<[string, (ada: SignInPhone, server: TestServer) => Promise<SignInPhone>]>([
  [
    "on the account's own phone, from which somebody has removed it",
    async (ada) => {
      ada.shutChats();
      await ada.signoutProcess();
      await ada.removeAccount(ada.userNumber);
      return ada;
    },
  ],
  [
    "on a new phone, once the last one has logged out",
    async (ada, server) => {
      await ada.signOut(true);
      return openOtherPhone(server);
    },
  ],
])("whoever signs in %s is asked before a laptop loses the chats", async (_, leave) => {
  const { server, ada } = await adaSignedIn();
  const { userNumber, pin } = ada;
  const laptop = await ada.openSecondDevice();
  const phone = await leave(ada, server);
  // Nobody else holds the account as its main phone in either case, so the question is about the
  // laptop alone. It names the laptop by the handle made from its ID, not by the ID itself.
  expect(await new phone.SignIn(userNumber).onLoginPin(pin)).toMatchObject({
    kind: "deviceChange",
    other: { deviceUdid: handleOf(laptop.device.info.uniqueId), isLinked: true },
  });
  // Asking must change nothing yet: the laptop stays linked until the owner has answered.
  expect(server.store.devices.linkedTo(userNumber)).toHaveLength(1);
  expect(await signInOn(phone, { userNumber, pin })).toEqual(SIGNED_IN);
});

test("a limit is told as such, and never taken for an unknown account or a wrong PIN", async () => {
  // The server works with this very object, so a limit that is set further down holds from then
  // on, without a new server.
  const limits: Settings["limits"] = {};
  const { server, ada } = await adaSignedIn(undefined, { limits });
  const phone = await openOtherPhone(server);
  const tooMany = { kind: "refused", text: "Too many attempts. Try again later." };

  // A limit of 0 is exceeded by the first attempt, so even the right PIN meets it. The answer has
  // to name the limit and not call the PIN wrong.
  limits.wrongSecretsByDevice = 0;
  expect(await new phone.SignIn(ada.userNumber).onLoginPin(ada.pin)).toEqual(tooMany);
  Object.assign(limits, { missedLookupsByAddress: 0, missedLookupsAmongMany: 0 });
  expect(await phone.onLogin(ada.userNumber)).toEqual(tooMany);
  expect(await phone.loginWithLoginID("ada.lovelace")).toEqual(tooMany);
  limits.hashesWaiting = 0;
  const busy = { kind: "refused", text: "The server is busy. Try again in a moment." };
  // The PIN is right each time. Being busy must give the same answer at all three taps and not add
  // up to a wrong PIN or a lockout.
  for (let tap = 0; tap < 3; tap++) expect(await ada.checkPin(ada.pin, "signIn")).toEqual(busy);
});

describe("the server's answer to a PIN", () => {
  type Setup = Awaited<ReturnType<typeof adaSignedIn>> & { phone: SignInPhone };
  // A row holds its name, what happens before the PIN is typed, the outcome and the page that
  // opens. Without a page, no navigation at all is expected.
  test.each<[string, (setup: Setup) => unknown, object, string?]>([
    ["the account is free", ({ ada }) => ada.signOut(true), SIGNED_IN, "messages"],
    ["another device holds it", () => {}, { kind: "deviceChange" }],
    [
      "it has made way for another account there",
      async ({ server, ada }) => signInOn(ada, await openAccountPhone(server, "Ben")),
      { kind: "deviceChange" },
    ],
    [
      "somebody has logged out at its lock there",
      ({ ada }) => {
        ada.shutChats();
        return ada.signoutProcess();
      },
      { kind: "deviceChange" },
    ],
    [
      "it has a password",
      ({ ada }) => givePassword(ada, "secret-99").then(() => ada.signOut(true)),
      { kind: "passwordOwed" },
    ],
    [
      "it is blocked",
      ({ server, ada }) => server.store.accounts.setBlocked(ada.userNumber, true),
      { kind: "blocked" },
      "accessDenied",
    ],
    [
      "this device is blocked",
      ({ server, phone }) => server.store.devices.block(phone.device.info.uniqueId),
      { kind: "blocked" },
      "deviceBlocked",
    ],
    [
      "others have guessed too often",
      async ({ server, ada: { userNumber } }) => {
        // The guesses come from a device that has nothing to do with Ada, and yet her own right
        // PIN is refused afterwards. This lockout is the server's and belongs to the account,
        // which is why the text gives a remaining time.
        const stranger = await openRawDevice(server);
        for (let guess = 0; guess < 5; guess++)
          await stranger.ask("POST users/login", { userNumber, pin: "0".repeat(64) });
      },
      { kind: "refused", text: expect.stringMatching(/locked .* in \d+ (second|minute)/) },
    ],
    ["there is no network", ({ phone }) => phone.line.cut(), { kind: "failed" }],
  ])("when %s", async (_, arrange, outcome, route) => {
    const { server, ada } = await adaSignedIn();
    const phone = await openOtherPhone(server);
    await arrange({ server, ada, phone });
    // Pages that opened while the case was being set up must not pass for the result of the
    // sign-in.
    phone.moves.length = 0;

    expect(await new phone.SignIn(ada.userNumber).onLoginPin(ada.pin)).toMatchObject(outcome);
    // A row without a route gives undefined here, which only a phone that has not navigated since
    // the reset can match.
    expect(phone.lastMove()).toEqual(route && expect.objectContaining({ routeName: route }));
    // The first row is the only one that ends signed in. The others must leave no current account,
    // whichever empty value stands for that.
    expect(phone.globalState.currentUser || null).toBe(
      route === "messages" ? ada.userNumber : null,
    );
    // In no row was the PIN wrong, so none may leave a count of wrong PINs on this device, not
    // even the refusals and the lost connection.
    expect(await phone.dbService.getLockedAccount(ada.userNumber)).toBeNull();
  });
});

test("wrong PINs lock the device out for ever longer, and at the ninth for good", async () => {
  const { ada } = await adaSignedIn();
  await ada.signOut(true);
  // Only Date is replaced. Timers run on as usual, so requests and waits still finish while the
  // clock jumps by hours.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const wait = (ms: number) => vi.setSystemTime(Date.now() + ms);
  const signIn = new ada.SignIn(ada.userNumber);

  // Each entry is the lockout after one more wrong PIN: none for the first three, 15 minutes for
  // the fourth, none for the fifth, then 1, 12 and 24 hours. The ninth has no end. Its 1000 days
  // only give the loop a time to jump to, and the check after the loop lies a minute beyond them.
  const lockouts = [0, 0, 0, 15 * MINUTE, 0, HOUR, 12 * HOUR, 24 * HOUR, 1000 * 24 * HOUR];
  for (const [before, lockout] of lockouts.entries()) {
    // Index 3 is the fourth attempt, the only one that is itself answered with the lockout. At the
    // others the text is that of a wrong PIN, and a lockout shows at the next attempt.
    const expected = before === 3 ? { kind: "lockedOut" } : WRONG_PIN;
    expect(await signIn.onLoginPin(typed("1111")), `attempt ${before + 1}`).toMatchObject(expected);
    if (lockout) {
      // The right PIN is tried one minute before the end and must not help. For the 15 minutes
      // that is minute 14. The two minutes added below lead to minute 16, where the next wrong PIN
      // is judged again.
      wait(lockout - MINUTE);
      expect(await signIn.onLoginPin(ada.pin)).toMatchObject({ kind: "lockedOut" });
    }
    wait(2 * MINUTE);
  }
  expect(await signIn.onLoginPin(ada.pin)).toMatchObject({ kind: "lockedOut" });
  // The right PINs that were typed during a lockout are not counted: nine wrong ones make 9.
  expect(await ada.dbService.getLockedAccount(ada.userNumber)).toMatchObject({ wrongCount: 9 });
});

test("a right PIN buys no further password guesses", async () => {
  const { ada } = await adaSignedIn();
  await givePassword(ada, "secret-99");
  await ada.signOut(true);
  const kinds: string[] = [];
  for (let round = 0; round < 4; round++) {
    // Each round starts a new SignIn and passes its PIN step before the wrong password. If the
    // right PIN or the new object reset the count, the fourth round would be refused like the
    // first three instead of being locked out.
    const signIn = new ada.SignIn(ada.userNumber);
    await signIn.onLoginPin(ada.pin);
    kinds.push((await signIn.onPasswordVerify(typed("guess"))).kind);
  }
  expect(kinds).toEqual(["refused", "refused", "refused", "lockedOut"]);
});

describe("the key check", () => {
  test("the same device keeps its keys, and its lock knows the PIN after a restart", async () => {
    const { server, ada } = await adaSignedIn();
    await ada.signOut(true);
    // Leaves a count of one wrong PIN, so that the null below shows the successful sign-in
    // clearing it.
    await new ada.SignIn(ada.userNumber).onLoginPin(typed("1111"));
    expect(await signInOn(ada, ada)).toEqual(SIGNED_IN);
    expect(await ada.dbService.getLockedAccount(ada.userNumber)).toBeNull();

    // After the restart the keys and the PIN can only come from what the sign-in has stored. The
    // private key must be the one from before the sign-out, and the server must still have its
    // public half.
    const restarted = await ada.restart();
    expect(restarted.corvelService.get().privateKey).toBe(ada.privateKey);
    expect(keyOnServer(server, ada)).toBe(ada.publicKey);
    expect(await restarted.handlePinCallback(ada.pin)).toEqual({ isAccepted: true });
    await eventually(() => restarted.lastMove()).toMatchObject({ routeName: "messages" });
  });

  test("a new device reads and writes at once, and so does the first one on its return", async () => {
    const { server, ada } = await adaSignedIn();
    const ben = await openAccountPhone(server, "Ben");
    await befriend(ada, ben);
    await say(ben, ada, "first");
    await eventually(() => textsOf(ada, ben)).toEqual(["first"]);
    // Collects each key the account has had. It grows from 1 to 2 on the new phone and to 3 on the
    // first one's return, and its size also tells the texts of the two rounds apart: "there 2",
    // then "there 3".
    const keys = new Set([ada.publicKey]);

    // False until a sign-in has run through openSession, which then marks the tour as seen.
    expect(ada.prefs.WHAT_NEW_22_MODAL.get()).toBe(false);
    let holder = ada;
    // The account moves from Ada's phone to a new one and back. Whoever holds it signs out first,
    // so no question about a device change is involved. Ada's own phone needs a new key as well,
    // because the one it kept is no longer the one on the server.
    for (const phone of [{ ...(await openOtherPhone(server)), userNumber: ada.userNumber }, ada]) {
      await holder.signOut(true);
      expect(await signInOn(phone, ada)).toEqual(SIGNED_IN);
      holder = phone;
      expect(phone.prefs.WHAT_NEW_22_MODAL.get()).toBe(true);
      const key = keyOnServer(server, ada);
      expect(phone.corvelService.get().publicKey).toBe(key);
      expect(keys).not.toContain(key);
      keys.add(key);
      const official = () => phone.dbService.getFriendInPreferences(OFFICIAL_NUMBERS.marketing);
      // The official account is named in the background, after the sign-in has already returned,
      // so its name has to be waited for.
      await eventually(() => official()?.userName).toBe("YarvoTeams");

      const [there, back] = [`there ${keys.size}`, `back ${keys.size}`];
      await say(phone, ben, there);
      // Both directions are tested, as they need different things: Ben must know the new public
      // key to read this, and the phone needs the matching private key for his answer.
      await eventually(() => textsOf(ben, ada)).toContain(there);
      await say(ben, ada, back);
      await eventually(() => textsOf(phone, ben)).toContain(back);
    }
  });

  test("the first device, on its return, drops the contact and the picture that were removed since", async () => {
    const { server, ada } = await adaSignedIn();
    const ben = await openAccountPhone(server, "Ben");
    await befriend(ada, ben);
    const copy = `${ada.globalState.directoryUrl}/face.jpeg`;
    await ada.device.files.write(copy, new Blob(["face"]));
    const imageUrl = "https://example.org/face.jpeg";
    await ada.corvelService.set({ imageUrl, thumbLocalUrl: "face.jpeg" });
    await ada.signOut(true);
    const tablet = await openOtherPhone(server);
    await signInOn(tablet, ada);
    // Done on the server while the tablet holds the account, so Ada's phone can't learn of it
    // before it returns.
    server.store.contacts.unfriend(ada.userNumber, ben.userNumber);
    await tablet.signOut(true);

    expect(await signInOn(ada, ada)).toEqual(SIGNED_IN);
    expect(await ada.device.files.exists(copy)).toBe(false);
    const friend = () => ada.dbService.getFriendByNumber(ben.userNumber);
    // The row of the former contact is still there after the return. Only its mark as a contact is
    // gone.
    await eventually(friend).toMatchObject({ isInMyContacts: false });
  });

  test("a kill amid a sign-in with new keys leaves no friend with the old one", async () => {
    const { server, ada } = await adaSignedIn();
    const ben = await openAccountPhone(server, "Ben");
    await befriend(ada, ben);
    const keyKnownToBen = async () =>
      (await ben.dbService.getFriendByNumber(ada.userNumber))?.publicKey;
    // The detour by the tablet gives the account another key. Without it Ada's phone would keep
    // its own keys on return, and there would be no change for the kill to interrupt.
    const tablet = await openOtherPhone(server);
    await ada.signOut(true);
    await signInOn(tablet, ada);
    await eventually(keyKnownToBen).toBe(keyOnServer(server, ada));
    await tablet.signOut(true);

    const reporting = vi.spyOn(ada.apiService, "onKeyChange");
    // The report of the new key never gets an answer, so the sign-in hangs there and is not
    // awaited. By then storeAccount has written the pair as pending, and the restarted app has to
    // finish the change from that.
    reporting.mockReturnValue(new Promise(() => {}));
    void signInOn(ada, ada);
    await eventually(() => reporting.mock.calls.length).toBe(1);
    const restarted = await ada.restart();
    // Ben must end up with the key that the server has now, though the sign-in that made it was
    // never completed.
    await eventually(keyKnownToBen).toBe(keyOnServer(server, ada));
    await say(ben, restarted, "welcome back");
    await eventually(() => textsOf(restarted, ben)).toEqual(["welcome back"]);
  });
});

describe("a device change", () => {
  // Returns the list that fills as events arrive. Listening starts with this call, so it has to
  // come before the moment at which the event is expected.
  function toldTo(phone: SignInPhone) {
    return phone.heardOn(phone.EListners.DEVICE_CHANGE_EVENT);
  }

  test.each([true, false])("tells the old device, erasing: %s", async (clearData) => {
    const { server, ada } = await adaSignedIn();
    const told = toldTo(ada);
    expect(await signInOn(await openOtherPhone(server), ada, clearData)).toEqual(SIGNED_IN);
    // An array is matched in its length too, so the old device must have been told exactly once.
    await eventually(() => told).toMatchObject([{ clearData }]);
  });

  test("orders the old device to erase also if that connects before the new one has said so", async () => {
    const { server, ada } = await adaSignedIn();
    const told = toldTo(ada);
    const phone = await openOtherPhone(server);
    const { nodeChangeDevice } = phone.apiService;
    // Holds back the new phone's report until the old one has reconnected and had 100 ms to hear
    // something. Whatever order that connection brings must already say that the data is to be
    // erased, and the report that follows must not add a second event.
    vi.spyOn(phone.apiService, "nodeChangeDevice").mockImplementationOnce(async (move) => {
      ada.transport.closeSocket();
      ada.transport.InitSocket().catch(() => {});
      await eventually(() => ada.socketState.get()).toBe("connected");
      await delay(100);
      return nodeChangeDevice(move);
    });
    expect(await signInOn(phone, ada, true)).toEqual(SIGNED_IN);
    await eventually(() => told).toMatchObject([{ clearData: true }]);
  });

  test("orders the old device to erase also if that is just signing out", async () => {
    const { server, ada } = await adaSignedIn();
    await ada.dbService.addOrUpdateUserDevice({ deviceUdid: "a laptop, to be signed out as well" });
    // With its socket closed, Ada's phone misses the order when the new phone signs in. Listening
    // can therefore begin afterwards, and the event has to arrive in the course of the sign-out.
    ada.transport.closeSocket();
    expect(await signInOn(await openOtherPhone(server), ada, true)).toEqual(SIGNED_IN);
    const told = toldTo(ada);
    const left = ada.signOut(true);
    await eventually(() => told).toMatchObject([{ clearData: true }]);
    ada.transport.closeSocket();
    await left;
  });

  test("leaves no PIN and no key on a device that it erases, and the account may come back", async () => {
    const { server, ada } = await adaSignedIn();
    const { userNumber, pin } = ada;
    await ada.corvelService.set({ digitPin: [...pin] });
    const secretsOfAda = () =>
      Object.entries(ada.device.credentials.getMultipleInternetCredentials()).filter(([name]) =>
        name.includes(userNumber),
      );
    // Shows that the filter finds the key while it is there. Otherwise the empty list after the
    // erasure would prove nothing.
    expect(JSON.stringify(secretsOfAda())).toContain(ada.privateKey);

    await signInOn(await openOtherPhone(server), ada, true);
    // The order is handed to the handler directly, in the form in which a push would bring it, so
    // the test doesn't depend on a delivery.
    const pushed = { to: userNumber, udid: "another", isDeleteData: true };
    await ada.messagesService.processDeviceChanged(pushed);
    expect(secretsOfAda()).toEqual([]);

    expect(await signInOn(ada, { userNumber, pin })).toEqual(SIGNED_IN);
    // The erased phone has no keys left to reuse, so the return makes a new pair, and both ends
    // must agree on it.
    expect(ada.corvelService.get().publicKey).toBe(keyOnServer(server, ada));
  });

  test("erases the old device though its app is killed meanwhile, and stays offline", async () => {
    const { server, ada } = await adaSignedIn();
    const ben = await openAccountPhone(server, "Ben");
    await befriend(ada, ben);
    await say(ada, ben, "hello");
    const erasing = vi.spyOn(ada.dbService, "deleteMyData");
    // The erasure never gets past this step, which stands for an app that is killed in the middle
    // of it.
    erasing.mockReturnValue(new Promise(() => {}));
    const pushed = { to: ada.userNumber, udid: "another", isDeleteData: true };
    void ada.messagesService.processDeviceChanged(pushed);
    await eventually(() => erasing.mock.calls.length).toBe(1);
    // Without a connection the restarted app can't be given the order again. It has to know from
    // its own storage that an erasure is still owed.
    await ada.goOffline();

    const later = await ada.restart();
    await later.eraseBeforeShowing();
    expect(await textsOf(later, ben)).toEqual([]);
  });

  test.each(["phone", "linked device"])(
    "spares the account that is signed in there by the time that the old %s comes to it",
    async (old) => {
      const { server, ada } = await adaSignedIn();
      const ben = await openAccountPhone(server, "Ben");
      await befriend(ada, ben);
      await say(ada, ben, "hello");
      const eve = await openAccountPhone(server, "Eve");
      await signInOn(ada, eve);
      if (old === "linked device") await ada.prefs.IS_LINKED_DEVICE.of(eve.userNumber).save(true);

      const { settings } = ada.device;
      const save = settings.setSettingAsync;
      let goOn = () => {};
      // One write of a setting is held up until goOn is called. The erasure of Eve's account
      // begins first, Ada signs in while the write waits, and only then does the rest of the
      // erasure run, with another account current than the one it was meant for.
      const isDiskBusy = new Promise<void>((resolve) => {
        goOn = resolve;
      });
      const saving = vi.spyOn(settings, "setSettingAsync");
      saving.mockImplementationOnce((...entry) => isDiskBusy.then(() => save(...entry)));
      const pushed = { to: eve.userNumber, udid: "another", isDeleteData: true };
      const erased = ada.messagesService.processDeviceChanged(pushed);
      expect(await signInOn(ada, ada)).toEqual(SIGNED_IN);
      goOn();
      await erased;
      // Neither Ada's session nor her chat may suffer from an order that names Eve.
      expect(ada.globalState.currentUser).toBe(ada.userNumber);
      expect(await textsOf(ada, ben)).toEqual(["hello"]);
      // What was ordered holds all the same, and an unlinked device keeps nothing at all.
      const record = await ada.dbService.getUserByYarvoNumber(eve.userNumber);
      // A missing row gives undefined, which becomes null here, so the line holds for both kinds
      // of device.
      expect(record?.privateKey ?? null).toBeNull();
      expect(record !== null).toBe(old === "phone");
    },
  );

  test("leaves no key either if the order comes while the old device is signing in", async () => {
    const { ada } = await adaSignedIn();
    const { dbService, dbStorage, userNumber } = ada;
    await ada.signOut(true);
    const { setCurrentUserNumber } = dbStorage;
    // The order arrives right after the account was written down as the current one, so it is
    // carried out before the sign-in goes on. The later steps must notice that the account is no
    // longer current, or they would store the keys once more.
    vi.spyOn(dbStorage, "setCurrentUserNumber").mockImplementationOnce(async (account) => {
      await setCurrentUserNumber(account);
      const order = { to: userNumber, udid: "another", isDeleteData: true };
      await ada.messagesService.processDeviceChanged(order);
    });
    await signInOn(ada, ada);
    // The outcome of the sign-in isn't examined. What counts is that the chats were not opened,
    // and that neither memory nor the stored row holds the account's key.
    expect(ada.lastMove()).not.toMatchObject({ routeName: "messages" });
    expect(ada.corvelService.get().userNumber).toBeFalsy();
    expect((await dbService.getUserByYarvoNumber(userNumber))?.privateKey).toBeNull();
  });

  test("leaves none that was being made as the order came", async () => {
    const { ada } = await adaSignedIn();
    const { cryptoService, device, userNumber } = ada;
    const { addPrimaryDeviceIfNotExist } = await import("@/services/session/devices");
    const { getUserKeys } = cryptoService;
    // The whole order is carried out before the key pair is handed over. The caller thus receives
    // fresh keys for an account that has just been erased, and must not store them.
    vi.spyOn(cryptoService, "getUserKeys").mockImplementationOnce(async () => {
      const order = { to: userNumber, udid: "another", isDeleteData: true };
      await ada.messagesService.processDeviceChanged(order);
      return getUserKeys();
    });
    await addPrimaryDeviceIfNotExist();
    const left = Object.keys(device.credentials.getMultipleInternetCredentials());
    // The names are enough: any entry with the account's number in it fails the test, whatever it
    // contains.
    expect(left.filter((name) => name.includes(userNumber))).toEqual([]);
  });

  test("leaves no key either if the app is killed once it has signed out", async () => {
    const { ada } = await adaSignedIn();
    const { userNumber, privateKey } = ada;
    const { credentials } = ada.device;
    const erase = credentials.eraseInternetCredentials;
    const erasing = vi.spyOn(credentials, "eraseInternetCredentials");
    const last = `account_${userNumber}_secrets`;
    // Only the erasure that includes this entry hangs. Other entries are erased as usual, so the
    // app is stopped at the point where just the account's secrets are left.
    erasing.mockImplementation((names) =>
      names.includes(last) ? new Promise(() => {}) : erase(names),
    );
    const pushed = { to: userNumber, udid: "another", isDeleteData: true };
    void ada.messagesService.processDeviceChanged(pushed);
    // Each call holds one argument, a list of names. Two levels of flattening turn the calls into
    // a plain list of names.
    await eventually(() => erasing.mock.calls.flat(2)).toContain(last);
    // Lifted before the restart, so that the next attempt at erasing isn't held up as well.
    erasing.mockRestore();
    await ada.goOffline();

    const later = await ada.restart();
    const left = () => JSON.stringify(later.device.credentials.getMultipleInternetCredentials());
    // The key has to be there still after the kill, or the last line would hold without the
    // procedure having done anything.
    expect(left()).toContain(privateKey);
    await later.executeSelfDestructProcedure();
    expect(left()).not.toContain(privateKey);
  });

  test.each([
    ["if all was stored then", true, false],
    ["unless its owner gave up the rest", false, true],
  ])("erases nothing an hour later %s", async (_, isAllStored, isErased) => {
    const { ada } = await adaSignedIn();
    const { rememberMove, reportMove, untoldMove } = await import("./deviceMove");
    // With a time, the permission to erase rests on everything having been stored at that moment,
    // and an hour later that is too old: clearData goes out as false. Without one the owner has
    // given up the rest, so age doesn't matter and it stays true. For the same reason an
    // interrupted move is taken up with storedAt 0, which erases nothing unasked.
    const storedAt = isAllStored ? Date.now() : undefined;
    const move = { deviceName: "Phone", deviceUdid: "another", storedAt, isDeleteData: true };
    rememberMove(ada.userNumber, move);
    // The note must give back the whole move, since a later start has nothing else to finish it
    // from.
    expect(untoldMove(ada.userNumber)).toEqual(move);
    onTestFinished(() => void vi.useRealTimers());
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3_600_000 });
    const telling = vi.spyOn(ada.apiService, "nodeChangeDevice");
    await reportMove(ada.userNumber, move);
    expect(telling).toHaveBeenCalledWith(expect.objectContaining({ clearData: isErased }));
  });

  test("says whether the PIN opens the backup, ahead of an erasure", async () => {
    const { server, ada } = await adaSignedIn();
    const backup = { isEnabled: true, lastCreated: "today", recoveryPhrase: "a key under words" };
    server.store.backups.save(ada.userNumber, { ...backup, cloudPassword: "a key under the PIN" });
    const signIn = new (await openOtherPhone(server)).SignIn(ada.userNumber);
    await signIn.onLoginPin(ada.pin);
    // This call asks the server and sets needsWords, so the property is read only after it. The
    // second call finds a changed backup and must replace the earlier answer.
    await signIn.isAllStored();
    expect(signIn.needsWords).toBe(false);
    server.store.backups.save(ada.userNumber, { cloudPassword: "" });
    expect(await signIn.isAllStored()).toBe(false);
    expect(signIn.needsWords).toBe(true);
  });

  test.each([
    ["holds across the password page", false],
    ["is decided anew after the app was closed there", true],
  ])("%s", async (_, isInterrupted) => {
    const { server, ada } = await adaSignedIn();
    await givePassword(ada, "secret-99");
    const told = toldTo(ada);
    const phone = await openOtherPhone(server);
    // Goes from the PIN to the password page with the given answer. It throws unless the question
    // about the other device was asked, so each call also proves that nothing was taken over
    // silently.
    async function decide(isDeleteData: boolean) {
      const signIn = new phone.SignIn(ada.userNumber);
      const asked = await signIn.onLoginPin(ada.pin);
      if (asked.kind !== "deviceChange") throw new Error(asked.kind);
      const confirmed = await signIn.confirmDeviceChange({ ...asked.other, isDeleteData });
      expect(confirmed).toEqual({ kind: "passwordOwed" });
      return signIn;
    }
    // The first answer, to erase nothing, stays behind at the password page as if the app had been
    // closed there. The second one, to erase, must be the one that reaches the old device.
    if (isInterrupted) await decide(false);
    const signIn = await decide(true);

    expect(await signIn.onPasswordVerify(typed("secret-99"))).toEqual(SIGNED_IN);
    await eventually(() => told).toMatchObject([{ clearData: true }]);
    // The sign-in was completed by the password, but the PIN typed before it has to be known to
    // the lock all the same.
    expect(await phone.handlePinCallback(ada.pin)).toEqual({ isAccepted: true });
  });

  test("asks again before it erases the other phone if the password page was open for long", async () => {
    const { server, ada } = await adaSignedIn();
    await givePassword(ada, "secret-99");
    const told = toldTo(ada);
    const phone = await openOtherPhone(server);
    const signIn = new phone.SignIn(ada.userNumber);
    const asked = await signIn.onLoginPin(ada.pin);
    if (asked.kind !== "deviceChange") throw new Error(asked.kind);
    const { other } = asked;
    const names = { data: "", deviceID: "", deviceToken: "" };
    // The server is made to say that all is stored, so isAllStored gives true without a real
    // backup.
    vi.spyOn(phone.apiService, "loginUserToErase").mockResolvedValue({
      status: "ok",
      data: { loginStatus: "device_change", ...names, isAllStored: true },
    });
    // Both steps are needed each time: the check that all is stored, then the confirmation to
    // erase. The second run renews the check under the clock that has been moved on.
    async function decide() {
      expect(await signIn.isAllStored()).toBe(true);
      const move = { ...other, isDeleteData: true };
      expect(await signIn.confirmDeviceChange(move)).toEqual({ kind: "passwordOwed" });
    }
    await decide();
    onTestFinished(() => void vi.useRealTimers());
    // Moves the clock 16 minutes past the first decision, after which the check that all was
    // stored no longer counts as recent.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 16 * 60_000 });
    const verify = () => signIn.onPasswordVerify(typed("secret-99"));
    // The password is right, and still the question about the same device comes back instead of a
    // sign-in. The same SignIn can be used on: after a new decision the next password goes
    // through.
    expect(await verify()).toMatchObject({ kind: "deviceChange", other });
    await decide();
    expect(await verify()).toEqual(SIGNED_IN);
    await eventually(() => told).toMatchObject([{ clearData: true }]);
  });

  test.each([
    ["POST users/confirmlogin", "there"],
    ["POST users/confirmlogin", "back"],
    ["POST transporter/ntksync", "back"],
    ["PUT users", "there"],
    ["PUT users", "back"],
  ] as const)(
    "leaves nobody half signed in when %s is lost on the way %s",
    async (request, way) => {
      const { server, ada } = await adaSignedIn();
      const told = toldTo(ada);
      const phone = await openOtherPhone(server);
      // Lost on the way there, the request never reaches the server. Lost on the way back, the
      // server has acted and only the phone doesn't know, so the two may disagree about the token
      // or the key.
      const mend = dropRequests(request, way);
      expect(await signInOn(phone, ada)).toMatchObject({ kind: "failed" });
      // Read from the stored settings, since that is where a restart would look for somebody to be
      // signed in.
      expect(phone.prefService.getSetting("currentUser")).toBe("");

      mend();
      // The second attempt has to cope with whatever the first left on the server, and must end
      // with the same key at both ends.
      expect(await signInOn(phone, ada)).toEqual(SIGNED_IN);
      expect(phone.corvelService.get().publicKey).toBe(keyOnServer(server, ada));
      // The old device may have been told during either attempt, so the test asks for at least one
      // event and not for a certain number.
      await eventually(() => told).not.toEqual([]);
    },
  );
});

test("only an account with two-step verification is asked for a code", async () => {
  const { server, ada } = await adaSignedIn();
  server.store.accounts.update(ada.userNumber, { twoStepEmail: "ada@example.org" });
  const phone = await openOtherPhone(server);
  // The second step is no outcome of its own: the sign-in ends as signedIn, and the code is then
  // asked for on a page that replaces the usual one.
  expect(await signInOn(phone, ada)).toEqual(SIGNED_IN);
  expect(phone.lastMove()).toMatchObject({ routeName: "twoFactorVerification" });
});

test("each sign-in has a code mailed, and a page that opens anew has none", async () => {
  const { server, ada } = await adaSignedIn();
  server.store.accounts.update(ada.userNumber, { twoStepEmail: "ada@example.org" });
  const { mailFirstSignInCode } = await import("@/account/twoStep/codes");
  async function codeAtPage(): Promise<string> {
    expect(await mailFirstSignInCode()).toEqual({ kind: "ok" });
    return server.lastMailedCode();
  }
  await signInOn(ada, ada);
  const first = await codeAtPage();
  // The page reports ok again, but the code mailed last is still the first one. Only the sign-in
  // below makes a new one due.
  expect(await codeAtPage()).toBe(first);
  await signInOn(ada, ada);
  expect(await codeAtPage()).not.toBe(first);
});

test("a code that was accepted lets its owner in, though the answer was lost", async () => {
  const { server, ada } = await adaSignedIn();
  const enticeKey = await createHash("1111");
  const settings = { twoStepEmail: "ada@example.org", isEnticeKey: true, enticeKey };
  server.store.accounts.update(ada.userNumber, settings);
  const phone = await openOtherPhone(server);
  const { mailSignInCode, passSecondStep } = await import("@/account/twoStep/codes");
  await signInOn(phone, ada);
  await mailSignInCode();
  const code = await server.lastMailedCode();
  // Here the server never sees the code, so failed is the right answer and the code remains
  // unused.
  const mend = dropRequests("POST UsersRecovery/verifycm", "there");
  expect(await passSecondStep(code)).toMatchObject({ kind: "failed" });
  mend();
  const mendAnswers = dropRequests("POST UsersRecovery/verifycm", "back");
  // Now the server has accepted the code and only its answer is lost. The step must still end in
  // ok, and once more with the line mended, though the code has been used by then.
  expect(await passSecondStep(code)).toEqual({ kind: "ok" });
  mendAnswers();
  expect(await passSecondStep(code)).toEqual({ kind: "ok" });
  expect(phone.lastMove()).not.toMatchObject({ routeName: "twoFactorVerification" });
  // The server withheld these fields until the code was accepted.
  await eventually(() => phone.corvelService.get()).toMatchObject({
    email: "ada@example.org",
    decoyPin: enticeKey,
  });
});

test("an account with many chats is shown their arrival on a new device", async () => {
  const { server, ada } = await adaSignedIn();
  // The six chats are written straight into the server's store with raw accounts, so the new phone
  // finds them waiting without anyone having sent a message.
  for (let chat = 0; chat < 6; chat++) {
    const { conversations } = server.store;
    const chatId = conversations.open(ada.userNumber, (await signUpRaw(server)).number);
    conversations.updateMember(chatId, ada.userNumber, { hasWritten: true });
  }
  const phone = await openOtherPhone(server);
  await signInOn(phone, ada);
  // The loading page takes the place of the chat list. Its two marks turn true as contacts and
  // conversations arrive, which goes on after the sign-in has returned.
  expect(phone.lastMove()).toMatchObject({ routeName: "syncLoading" });
  await eventually(() => phone.syncLoadingState).toMatchObject({
    contactsDone: true,
    conversationsDone: true,
  });
});

test("a sign-in waits for an erasure that is under way, and keeps what came since", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await say(ben, ada, "last month");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  await ada.signOut(true);
  // Sent while Ada is signed out, so it waits on the server. The erasure is meant for what the
  // phone held before and must not take this too.
  await say(ben, ada, "today");
  const rule = { isSelfDestruct: true, selfDestruct: "604800" };
  server.store.accounts.update(ada.userNumber, rule);
  ada.prefService.setSetting(`SELF_DESTRUCTION_ID_${ada.userNumber}`, "604800");
  // The time lies an hour back, so the erasure is due as soon as the procedure runs.
  ada.prefService.setSetting(`SELF_DESTRUCTION_TIME_${ada.userNumber}`, Date.now() - HOUR);

  // Slow enough for a sign-in that didn't wait to be through first.
  const { getNewMaintenanceStatus } = ada.apiService;
  vi.spyOn(ada.apiService, "getNewMaintenanceStatus").mockImplementation(() =>
    delay(1000).then(getNewMaintenanceStatus),
  );
  const erased = ada.executeSelfDestructProcedure();
  // Starts while the erasure is still running. The open function of openSession waits for
  // erasuresEnded before it stores anything, or the erasure would hit the new session.
  expect(await signInOn(ada, ada)).toEqual(SIGNED_IN);
  await erased;
  expect(ada.globalState.currentUser).toBe(ada.userNumber);
  // The sign-in defers its socket, so the test connects by itself. Only then can the waiting
  // message come in.
  await ada.transport.InitSocket();
  await eventually(() => textsOf(ada, ben)).toEqual(["today"]);
});

test("a sign-in that outruns the start finishes what a kill left to be erased, before anything comes", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await say(ben, ada, "last month");
  await caughtUp(server, ada);
  await ada.signOut(true);
  await say(ben, ada, "today");
  // Stands for the note of an erasure that a kill cut short. No start has dealt with it yet, so
  // the sign-in itself has to settle it first.
  ada.prefService.setSetting(`ERASURE_OWED_${ada.userNumber}`, true);

  expect(await signInOn(ada, ada)).toEqual(SIGNED_IN);
  await ada.transport.InitSocket();
  await eventually(() => textsOf(ada, ben)).toEqual(["today"]);
  // The start's own turn comes last here. It must find nothing owed any more, or it would erase
  // the message that has just arrived.
  await ada.eraseBeforeShowing();
  expect(await textsOf(ada, ben)).toEqual(["today"]);
});

test("a sign-in waits for a removal that is under way, and loses nothing to it", async () => {
  const { ada } = await adaSignedIn();
  const { dbService, userNumber } = ada;
  await ada.signOut(true);
  const step = dbService.deleteAllFriendsofRemovedAccount;
  const slow = vi.spyOn(dbService, "deleteAllFriendsofRemovedAccount");
  // Slow enough for a sign-in that didn't wait to be through first.
  slow.mockImplementationOnce((account) => delay(1000).then(() => step(account)));
  const removed = ada.removeAccount(userNumber);
  // Waits until the removal has reached its slowed step, so the sign-in surely begins in the
  // middle of it.
  await eventually(() => slow.mock.calls.length).toBe(1);

  expect(await signInOn(ada, ada)).toEqual(SIGNED_IN);
  await removed;
  // A removal that ran on past the sign-in would have taken this row away again.
  expect(await dbService.getUserByYarvoNumber(userNumber)).toMatchObject({ userNumber });
});

test("a sign-in waits until a link that was given up is off this device, and loses nothing to it", async () => {
  const { server, ada } = await adaSignedIn();
  const { userNumber } = ada;
  const tablet = await openOtherPhone(server);
  const looking = vi.spyOn(tablet.dbService, "getStoredAccounts");
  // Slow enough for a sign-in that didn't wait to be through first.
  looking.mockImplementationOnce(() => delay(2000).then(() => []));
  tablet.createIntake(userNumber).discard();
  await eventually(() => looking.mock.calls.length).toBe(1);
  // Turns true only when the slow lookup has ended. Being true as soon as signInOn returns, it
  // shows that the sign-in waited and wasn't merely lucky.
  let isOff = false;
  void looking.mock.results[0]?.value.then(() => {
    isOff = true;
  });

  expect(await signInOn(tablet, ada)).toEqual(SIGNED_IN);
  expect(isOff).toBe(true);
  expect(await tablet.dbService.getUserByYarvoNumber(userNumber)).toMatchObject({ userNumber });
});

test("a reverse PIN that nobody has heard of ends nothing once the account was on another phone", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await signInOn(ada, ada);
  await say(ada, ben, "hello");
  await ada.apiService.reversePinToggle({ Reversepin: true });
  await ada.corvelService.set({ isReversePinEnabled: true });
  await ada.goOffline();
  // The PIN typed backwards empties the chat on this phone while it is offline, so the server
  // hears nothing of it.
  await ada.handlePinCallback(typed([...ada.pin].reverse().join("")), false);
  await eventually(() => textsOf(ada, ben)).toEqual([]);

  // The account goes to another phone before the reverse PIN was reported. When Ada's phone takes
  // it back it needs new keys, and storeAccount then forgets the untold reverse PIN. Told late, it
  // would end chats that have gone on elsewhere.
  await signInOn(await openOtherPhone(server), ada);
  ada.line.restore();
  ada.device.setConnected(true);
  expect(await signInOn(ada, ada)).toEqual(SIGNED_IN);
  await eventually(() => ada.dbService.getConversations()).toHaveLength(1);
  await say(ada, ben, "back again");
  await eventually(() => textsOf(ben, ada)).toContain("back again");
  // Ben still has the earlier message, so nothing of the reverse PIN has reached him.
  expect(await textsOf(ben, ada)).toEqual(["hello", "back again"]);
});

test("a sign-in that ends after its typist has left asks whoever is there for the PIN", async () => {
  const { ada } = await adaSignedIn();
  await ada.signOut(true);
  const signingIn = signInOn(ada, ada);
  // The app leaves and returns while the sign-in is still running. The person now holding the
  // phone need not be the one who typed the PIN, so the sign-in completes but the PIN is owed
  // again.
  for (const state of ["background", "active"] as const) ada.device.setAppState(state);
  expect(await signingIn).toEqual({ kind: "signedIn" });
  expect(ada.isPinOwed()).toBe(true);
});

test("of two sign-ins at once none opens for the PIN of the other", async () => {
  const { server, ada } = await adaSignedIn();
  // Eve gets a PIN of her own, so that it can be told whose PIN the lock accepts at the end.
  const eve = await openAccountPhone(server, "Eve", "7931");
  // Both accounts are signed in on this phone once, which leaves their keys and remembered entries
  // here. The quick logins below need these, as they bring no PIN.
  await signInOn(ada, eve);
  await signInOn(ada, ada);
  await ada.signoutProcess();
  await ada.apiService.setAPIInstance();
  const enter = async ({ userNumber }: { userNumber: string }) =>
    ada.authenticateUser({ ...(await ada.dbService.getRememberAccount(userNumber)), userNumber });

  vi.spyOn(ada.apiService, "checkNodeDeviceChange").mockResolvedValue(false);
  const remember = ada.dbService.addRemeberAccount;
  const remembering = vi.spyOn(ada.dbService, "addRemeberAccount");
  remembering.mockImplementationOnce(async (account) => {
    // Long enough for a sign-in that didn't wait its turn to be through first.
    await delay(3000);
    return remember(account);
  });
  const first = enter(eve);
  await eventually(() => remembering.mock.calls.length).toBe(1);
  // The first sign-in is held in its slow step when the second starts. Taking turns, they end in
  // the order in which they began, so Ada is the current account.
  await Promise.all([first, enter(ada)]);
  expect(ada.globalState.currentUser).toBe(ada.userNumber);
  // Eve's PIN is typed at a lock that now belongs to Ada. It must open nothing and must not bring
  // Eve's account back.
  await ada.checkPin(eve.pin, "signIn");
  expect(ada.mayShowChats()).toBe(false);
  expect(ada.corvelService.get().userNumber).toBe(ada.userNumber);
});

test("whoever deletes a group from his list takes nobody out of it who signs in there meanwhile", async () => {
  // The sign-in module is loaded together with the group modules, so that these messenger phones
  // can be handed to signInOn as well.
  const load = async () => ({
    ...(await loadGroups()),
    ...(await import("./SignIn")),
  });
  const server = await openServer();
  const [eve, ada] = [
    await openMessenger(server, "Eve", { load }),
    await openMessenger(server, "Ada", { load }),
  ];
  await befriend(ada, eve);
  const { groupId } = await ada.groupActions.create({ name: "Us", members: [eve.userNumber] });
  await joinWhenInvited(eve, groupId);
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(2);
  await signInOn(ada, eve);
  // Signing in as Eve on Ada's phone must not cost the group a member: both are still in it before
  // the deletion starts.
  await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(2);

  const asking = vi.spyOn(ada.socketService, "askServer");
  const deleted = ada.groupActions.deleteForMe(groupId).catch(() => {});
  const asked = () => asking.mock.calls.map(([event]) => event);
  // The request to leave the group has gone out for Eve, but the deletion isn't finished when Ada
  // signs in. What remains of it must not be applied to whoever is current by then.
  await eventually(asked).toContain("REMOVE_USER_FROM_GROUP_USER");
  await signInOn(ada, ada);
  await deleted;
  // Only Ada is looked for, since Eve may rightly be out of the group by now.
  const members = expect.arrayContaining([ada.userNumber]);
  expect(await groupOn(ada, groupId)).toMatchObject({ chatContainIDs: members });
});
