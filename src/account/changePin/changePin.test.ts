/*
 * Tries out changing the PIN, the decoy PIN and the password, mostly on simulated phones that talk
 * to a test server. The two tables of PIN rules need neither and call the rule functions directly.
 * The other tests start from signedIn, which opens a fresh server and a phone, and then compare
 * three things: what the call resolves or rejects with, what the server's profile holds, and which
 * PIN still opens the phone.
 */
import { eventually, say, textsOf, waitingOn } from "@testing/phones/chatting";
import { befriend, noteDevices, openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  load,
  openGuarded,
  openGuardedWith,
  PIN,
  switchOnDecoyPin,
  WRONG_PIN,
} from "@testing/phones/security";
import { dropRequests } from "@testing/phones/signIn";
import { openRawDevice } from "@testing/raw/rawApi";
import { expect, test } from "vitest";
import { typed } from "@/core/typed";
import { createHash, passwordDigest } from "@/wire/digest";
import { decoyPinProblem, newPinProblem } from "./pinRules";

/**
 * The exports of the modules under test are merged into the phone, which is why the tests call
 * ada.savePin or ada.changePassword. `profile` is a function so that it reads what the server
 * holds at the time of the call, not at sign-in.
 */
async function signedIn() {
  const server = await openServer();
  const ada = await openGuardedWith(server, async () => ({
    ...(await load()),
    ...(await import("./savePin")),
    ...(await import("./newPin")),
    ...(await import("./decoyPin")),
    ...(await import("../credentials/savePassword")),
  }));
  return { server, ada, profile: () => server.store.accounts.get(ada.userNumber).profile };
}

/**
 * The first password is added without giving a present one. Expecting success here makes a broken
 * set-up fail at this point and not in the test that builds on it.
 */
async function openPasswordOwner() {
  const { ada } = await signedIn();
  expect(await ada.changePassword("correct horse 1")).toMatchObject({ isChanged: true });
  return ada;
}

// The present PIN is 2580. 4321 backwards is the decoy 1234, so it is refused while the decoy is
// on; with the decoy off, even 1234 itself passes, although its digest is still there. 1221 reads
// the same both ways, which matters just when the reverse PIN is on. 0852 is 2580 backwards and is
// refused with either setting.
test.each([
  ["1234", { isDecoyPinEnabled: true }, "YARVO_PIN_CANNOT_BE_DECOY_PIN"],
  ["4321", { isDecoyPinEnabled: true }, "YARVO_PIN_CANNOT_BE_DECOY_PIN_REVERSE"],
  ["1234", { isDecoyPinEnabled: false }, undefined],
  ["1221", { isReversePinEnabled: true }, "ALERT30"],
  ["1221", {}, undefined],
  ["0852", { isReversePinEnabled: true }, "DECOY_PIN_CANNOT_BE_YARVO_PIN_REVERSE"],
  ["0852", {}, "DECOY_PIN_CANNOT_BE_YARVO_PIN_REVERSE"],
])(
  "%s as the new PIN in place of 2580 with %o and the decoy 1234: %s",
  async (pin, settings, problem) => {
    const [now, decoyPin] = await Promise.all([createHash("2580"), createHash("1234")]);
    expect(await newPinProblem(pin, { pin: now, decoyPin, ...settings })).toBe(problem);
  },
);

// 1221 passes although it reads the same backwards: a decoy is compared with the account's PIN and
// its reverse, and has no rule of its own about symmetry.
test.each([
  ["1234", "DECOY_PIN_CANNOT_BE_YARVO_PIN"],
  ["4321", "DECOY_PIN_CANNOT_BE_YARVO_PIN_REVERSE"],
  ["1221", undefined],
])("%s as the decoy of 1234: %s", async (decoy, problem) => {
  expect(await decoyPinProblem(decoy, { pin: await createHash("1234") })).toBe(problem);
});

// 1357 is as long as the PIN before, so the decoy stays on. 135790 has six digits, which differs
// from globalState.digitPin, and savePin then clears the decoy fields in the same change.
test("a new PIN renews the password made from it, and another length ends the decoy", async () => {
  const { ada, profile } = await signedIn();
  await ada.saveDecoyPin(DECOY_PIN);
  await ada.savePin("1357");
  expect(profile().isEnticeKey).toBe(true);

  await ada.savePin("135790");

  // The account has no password of its own, so savePin derives one from the new PIN. It must have
  // reached both the remembered account on the phone and the server, or nodeAuth would fail.
  const remembered = await ada.dbService.getRememberAccount(ada.userNumber);
  expect(remembered?.password).toBe(await passwordDigest(ada.userNumber, "135790"));
  expect(await ada.apiService.nodeAuth(ada.corvelService.get())).toMatchObject({ status: "ok" });
  expect(await enter(ada, typed("135790"))).toBe(true);
  expect([profile().isEnticeKey, ada.corvelService.get().decoyPin]).toEqual([false, ""]);
});

// The three lines stand for the three outcomes of changePin: a success, a change whose answer got
// lost, and one that can't have reached the server.
test.each([
  { line: "holds", text: /^Your PIN has been changed\.$/ },
  { line: "swallows the answer", text: /may have been changed.*enter the new one/ },
  { line: "is known to be off", text: /wasn’t changed/ },
])("whoever changes the PIN while the line $line is told $text", async ({ line, text }) => {
  const { ada } = await signedIn();
  // The phone counts as connected when changePin starts, so a missing answer leaves open which PIN
  // holds, and the text has to say so.
  if (line === "swallows the answer") dropRequests("POST users/changepin", "back");
  // Has to come before changePin, which notes at its start whether there is a network.
  if (line === "is known to be off") await ada.goOffline();
  expect(await ada.changePin("1357", {})).toMatchObject({ text: expect.stringMatching(text) });
});

test("the phone that changed the PIN goes on chatting, and a copy of its token is dead", async () => {
  const { server, ada } = await signedIn();
  const ben = await openGuarded(server, "Ben");
  await befriend(ada, ben);
  // The raw device gets a copy of the token as it was before the change; the 401 below shows that
  // this one has stopped working, while Ada's phone can still send and receive.
  const thief = await openRawDevice(server);
  thief.token = ada.corvelService.get().authToken ?? "";

  await ada.savePin("1357");

  expect((await thief.ask("GET users")).status).toBe("401");
  await say(ada, ben, "there");
  await say(ben, ada, "back");
  for (const [phone, friend] of [
    [ada, ben],
    [ben, ada],
  ] as const) {
    // Sorted, so that the order in which a phone lists the two messages doesn't matter.
    await eventually(() => textsOf(phone, friend).then((texts) => texts.toSorted())).toEqual([
      "back",
      "there",
    ]);
  }
});

// Three misses against the old PIN must not add to the one made after the change; the right entry
// is expected to open the phone at once.
test("whoever forgot the PIN may mistype the new one", async () => {
  const { ada } = await signedIn();
  for (let guess = 0; guess < 3; guess++) await enter(ada, WRONG_PIN);
  await ada.savePin("1357");
  await enter(ada, WRONG_PIN);
  expect(await enter(ada, typed("1357"))).toBe(true);
});

// After five wrong guesses even the right password is refused, and the text speaks of a lock.
// Without that last step, five plain refusals would look the same as a server that doesn't count.
test("whoever is handed the open phone can't find the password by trying", async () => {
  const ben = await openPasswordOwner();
  for (let guess = 0; guess < 5; guess++) {
    expect(await ben.changePassword("correct horse 2", `a guess ${guess}`)).toMatchObject({
      isChanged: false,
    });
  }
  expect(await ben.changePassword("correct horse 2", "correct horse 1")).toMatchObject({
    isChanged: false,
    text: expect.stringMatching(/locked/),
  });
});

test("a forgotten PIN is replaced by a proof, whatever was guessed at it", async () => {
  const { ada } = await signedIn();
  await ada.apiService.setRecoveryPhrase({ phrase: "seven quiet herons", PhraseHint: "" });
  const pin = await createHash(WRONG_PIN);
  for (let guess = 0; guess < 5; guess++) await ada.apiService.verifyPin({ pin });
  // Without a proof, savePin gives the phone's own PIN as formerPin. The five misses at verifyPin
  // make the server refuse that too, so the recovery phrase is what gets the next call through.
  await expect(ada.savePin("1357")).rejects.toMatchObject({ reason: "refused" });
  await ada.savePin("1357", { type: "phrase", meta: "seven quiet herons", code: "" });
  expect(await ada.provePin(typed("1357"))).toEqual({ isRight: true });
});

test("a new PIN settles one that was changed elsewhere, and needs no connection", async () => {
  const { ada } = await signedIn();
  // Set by hand to stand for a change made on another device. The entry below happens offline, so
  // the phone has to judge the new PIN by what savePin stored.
  ada.globalState.isPinChanged = true;
  await ada.savePin("1357");
  await ada.goOffline();
  expect(await enter(ada, typed("1357"))).toBe(true);
});

test("a PIN that the server refuses isn't taken over", async () => {
  const { ada } = await signedIn();
  // The server then misses the password that it makes from the PIN.
  await ada.corvelService.set({ isPsdChange: true });

  // With isPsdChange on, savePin sends no password made from the PIN. The refusal must leave the
  // phone's stored PIN alone, so the old one still opens it.
  await expect(ada.savePin("135790")).rejects.toMatchObject({ reason: "refused" });
  expect(await enter(ada, PIN)).toBe(true);
});

test("a new decoy PIN is told to the other devices, sealed", async () => {
  const { server, ada } = await signedIn();
  const tablet = await ada.openSecondDevice();
  await noteDevices(ada, tablet);
  // Offline, the tablet can't fetch the message, which therefore stays in the server's queue where
  // the test can look at it.
  await tablet.goOffline();

  const { decoyPin } = await ada.saveDecoyPin(DECOY_PIN);

  // saveDecoyPin doesn't wait for the other devices to be told, so the message may turn up after
  // it has resolved.
  await eventually(() => JSON.stringify(waitingOn(server, tablet))).toContain("decoyPinChanged");
  expect(JSON.stringify(waitingOn(server, tablet))).not.toContain(decoyPin);
});

// The phone's own storage comes before the request, so a full disk rejects before the server hears
// of the decoy. Its profile must therefore be unchanged, and the decoy must not open the phone.
test("a decoy PIN that a full phone can't store isn't on anywhere", async () => {
  const { ada, profile } = await signedIn();
  ada.device.setDiskFull(true, { sparesDatabase: true });
  await expect(ada.saveDecoyPin(DECOY_PIN)).rejects.toThrow(/full/);
  expect([profile().isEnticeKey, profile().enticeKey]).toEqual([false, ""]);
  expect(ada.corvelService.get().isDecoyPinEnabled).toBeFalsy();
  expect(await enter(ada, DECOY_PIN)).toBe(false);
});

test("whoever came in by the decoy PIN can open no way into the account", async () => {
  const { ada, profile } = await signedIn();
  await switchOnDecoyPin(ada);
  await enter(ada, DECOY_PIN);
  const { apiService } = ada;
  const digest = await createHash("chosen");

  // Wrapped in functions so that an attempt starts when its turn comes; promises begun together
  // could reject before anything awaits them.
  for (const attempt of [
    () => ada.savePin("1357"),
    () => ada.saveDecoyPin("1357"),
    () => apiService.changePassword({ Password: digest }),
    () => apiService.setRecoveryPhrase({ phrase: digest, PhraseHint: "" }),
    () => apiService.setSecurityQuestions({ Questions: "[]" }),
    () => apiService.sendRecoveryEmailCode({ Email: "eve@example.org" }),
    () => apiService.sendCodeToEmailV2({ email: "eve@example.org" }),
    () => apiService.disableTwoFactor(ada.userNumber),
    () => apiService.phraseVerification({ userNumber: ada.userNumber, phrase: "a guess" }),
    () => apiService.requestRecoveryCode({ userNumber: ada.userNumber, email: "eve@example.org" }),
    () => apiService.changeForgottenPassword("token", { Password: digest }),
  ]) {
    // The reason is the one of a failed connection, so the answer doesn't tell that the decoy PIN
    // was used.
    await expect(attempt()).rejects.toMatchObject({ reason: "network" });
  }
  expect(profile().isPsdChange).toBe(false);
  expect(await enter(ada, PIN)).toBe(true);
});
