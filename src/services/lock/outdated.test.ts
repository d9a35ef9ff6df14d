/*
 * Plays through what a phone does when its account's PIN is changed on another device, from before
 * it hears of that until the new PIN is typed. openTwo sets up one server with a phone and a
 * laptop on the same account; a test then usually cuts the phone's line, changes the PIN on the
 * laptop, acts on the phone and connects it again. What counts afterwards is whether the chats
 * show, and what the server and the friends' phones hold. The tables map a phrase that completes a
 * test's title to the step it stands for. Some steps restart the app and hand back another phone
 * object, with which the test has to go on. Where the phone mustn't know yet, it goes offline
 * before the laptop's change.
 */
import { ok } from "@testing/phones/accounts";
import { chatOf, eventually, rowsOf, rowWith, say, textsOf } from "@testing/phones/chatting";
import { groupOn, joinWhenInvited, openMember, wordsOn } from "@testing/phones/grouping";
import { befriend, copyRecord, openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  load,
  openGuarded,
  openGuardedWith,
  PIN,
  REVERSE_PIN,
  switchOnDecoyPin,
  switchOnReversePin,
} from "@testing/phones/security";
import { expect, test, vi } from "vitest";
import { typed } from "@/core/typed";
import { createHash } from "@/wire/digest";
import { EMsgTypes, ESSBlockMode } from "@/wire/enums";
import { APP_VERSION } from "@/wire/version";

/**
 * Spreads these modules into one object, so that a test calls them as members of the phone. Where
 * two of them export the same name, the later one in the list wins. The paths that begin with two
 * dots are relative to this folder.
 */
async function loadMore() {
  return {
    ...(await load()),
    ...(await import("@/core/account")),
    ...(await import("@/core/alerts")),
    ...(await import("@/core/appLock")),
    ...(await import("@/core/state/proofs")),
    ...(await import("@/core/state/socket")),
    ...(await import("@/api/errors")),
    ...(await import("@/account/changePin/savePin")),
    ...(await import("@/account/login/flow/SignIn")),
    ...(await import("@/account/quickLogin/authenticateUser")),
    ...(await import("@/account/register/registration")),
    ...(await import("@/account/verifyPin/checkPin")),
    ...(await import("@/app/startup/refreshUser")),
    ...(await import("@/groups/actions")),
    ...(await import("@/messaging/control/chats/erasing")),
    ...(await import("@/messaging/control/friends/blocking")),
    ...(await import("@/messaging/media/send")),
    ...(await import("@/messaging/send/edit")),
    ...(await import("@/core/changedPin")),
    ...(await import("../security/protections")),
    ...(await import("../security/reversePin")),
    ...(await import("../security/screenshotSettings")),
    ...(await import("../session/serverCopy")),
    ...(await import("../session/signOut")),
  };
}

/** On a phone and on a laptop. With a password of the account's own, a new PIN ends no session. */
async function openTwo({ isPsdChange = true } = {}) {
  // The flag goes to the server's account and into the phone's own record, so that both sides
  // agree from the beginning. The laptop's copy of the record is taken after that and after the
  // decoy PIN, and so includes them. Tests that need a password which changes along with the PIN
  // pass false.
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  await switchOnDecoyPin(ada);
  server.store.accounts.update(ada.userNumber, { isPsdChange });
  await ada.corvelService.set({ isPsdChange });
  const laptop = await ada.openSecondDevice();
  await copyRecord(ada, laptop);
  laptop.admitOwner(ada.userNumber, PIN);
  return { server, ada, laptop };
}

/**
 * Derived from what openTwo returns, so a module that is added to loadMore is known to each helper
 * and table below without a second list.
 */
type Phone = Awaited<ReturnType<typeof openTwo>>["ada"];

/** As the start does it. */
async function restart(ada: Phone): Promise<Phone> {
  // The restarted app is another object, and a caller that went on with `ada` would test the one
  // from before. Order matters: the record is loaded before the noted change is recalled, and the
  // lock is checked last. Where a skip window is still open, checkSixDigit unlocks in the
  // background, so the chats may open only after this has returned.
  const started = await ada.restart();
  started.forgetProofs();
  await started.corvelService.init();
  started.recallChangedPin();
  started.listenForLockRequests();
  started.checkSixDigit();
  return started;
}

/**
 * Gets a token first and connects after that. A failed token request is repeated once, and a
 * second failure reaches the test. The phone can hear of a changed PIN at either step, so by the
 * time this returns the lock may have gone up.
 */
async function reconnect(ada: Phone): Promise<void> {
  ada.line.restore();
  // A change of PIN has ended the token, which the connection would renew only after a pause. The first request may
  // still meet the broken line.
  await ada.apiService.getAuthToken(true).catch(() => ada.apiService.getAuthToken(true));
  await ada.goOnline();
}

/** What the owner changes on the laptop because somebody knows the phone's PIN. */
const CHANGES: Record<string, (laptop: Phone) => Promise<unknown>> = {
  "another PIN": (laptop) => laptop.savePin("1379"),
  // Here the old PIN still does something at the lock, as it opens the decoy. That is why the test
  // that uses this table looks at mayShowChats and not at what enter returns.
  async "another PIN, with the old one as its decoy"(laptop) {
    await laptop.savePin("1379");
    await laptop.apiService.updateDecoyPin(await createHash("1379"), await createHash(PIN));
    await laptop.apiService.updateUser({ IsEnticeKey: true });
  },
  "the password, too": (laptop) => laptop.apiService.updateUser({ askPassKey: true }),
};
/** That is asked for at a start and after a sign-in, and not at every lock. */
const AT_STARTS = "the password, too";

/** What that somebody does with the phone before it can hear of the change. */
const MEANWHILE: Record<string, (ada: Phone) => Promise<Phone>> = {
  async "is locked"(ada) {
    ada.checkSixDigit();
    return ada;
  },
  // provePin leaves a proof that the owner is there, on which a page such as the one for a new PIN
  // relies. The attempt to save 7777 at the end of the test shows that this proof no longer counts
  // once the change is known.
  async "is opened, and a page that needs the owner with it"(ada) {
    await enter(ada, PIN);
    expect(await ada.provePin(PIN)).toEqual({ isRight: true });
    return ada;
  },
  "is started anew": restart,
  // Still without a line, the phone can judge the PIN by its own record alone, which knows nothing
  // of the change. So the old one has to work here, or the test would prove nothing afterwards.
  async "is started anew and opened"(ada) {
    const started = await restart(ada);
    expect(await enter(started, PIN)).toBe(true);
    return started;
  },
  // With true as its third argument, enter also opens the skip window, and that outlasts the
  // restart. The unlocking then runs in the background, hence the wait.
  async "is started anew where no PIN is asked for"(ada) {
    await enter(ada, PIN, true);
    const started = await restart(ada);
    await eventually(started.mayShowChats).toBe(true);
    return started;
  },
  // The remembered account is read before the sign-out, since the sign-in needs what it holds. The
  // line is back by now, but the verdict on the old PIN isn't looked at here: the test asks
  // afterwards whether the chats are open.
  async "is signed out, and in again by its stored password"(ada) {
    const account = await ada.dbService.getRememberAccount(ada.userNumber);
    ada.line.restore();
    await ada.signoutProcess({ takesOthers: false });
    await ada.authenticateUser({ ...account, userNumber: ada.userNumber });
    await ada.checkPin(PIN, "signIn");
    return ada;
  },
  // The number and the stored account are kept before the registration makes another account the
  // current one. That the chats show in between proves that the second account was really open, so
  // the way back is a true change of accounts.
  async "is left for another account, and opened again from there"(ada) {
    const account = await ada.dbService.getRememberAccount(ada.userNumber);
    ada.line.restore();
    const { userNumber } = ada;
    const choices = { userNumber: await ada.reserveNumber(), userName: "Eve", pin: typed("1234") };
    await ada.createRegistration()(choices);
    expect(ada.mayShowChats()).toBe(true);
    await ada.authenticateUser({ ...account, userNumber });
    await ada.checkPin(PIN, "signIn");
    return ada;
  },
  // No PIN is typed on this way. It shows whether taking the account anew lets the phone forget
  // that it has to ask.
  async "is given the account anew, as by a link"(ada) {
    ada.line.restore();
    await ada.switchUserWithoutKeyChange(ada);
    return ada;
  },
  // The lock is asked for after the decoy was opened, so the old PIN is next typed on a phone that
  // was concealing its chats, and not on one that had shown them.
  async "shows its decoy"(ada) {
    await enter(ada, DECOY_PIN);
    ada.checkSixDigit();
    return ada;
  },
};

/**
 * Three changes by nine states would make 27 cases. The demand for the password counts only for
 * states that begin with a start, a sign-in or a fresh account, which the pattern finds by their
 * names: six of the nine. That leaves 9 + 9 + 6 = 24. A state that is renamed may drop out of the
 * pattern without any test failing.
 */
const cases = Object.keys(CHANGES)
  .flatMap((change) => Object.keys(MEANWHILE).map((state) => ({ change, state })))
  .filter(
    ({ change, state }) =>
      change !== AT_STARTS || /^is (started|signed out|left|given)/.test(state),
  );

test.each(cases)(
  "a phone that is to ask for $change, and $state before it hears so, opens for the old PIN no more",
  async ({ change, state }) => {
    // The phone is offline before the change is made, so whatever the state does happens in
    // ignorance of it. A state that needs the server restores the line itself.
    const { ada, laptop } = await openTwo();
    await ada.goOffline();
    await CHANGES[change]?.(laptop);
    const phone = (await MEANWHILE[state]?.(ada)) ?? ada;

    // The first entry may still open the chats for a moment, if word of the change comes just
    // after it, so the test waits for them to close. By the second entry the phone knows, and the
    // chats have to be shut at once, without waiting. Last, savePin must refuse even where the
    // state has left a proof of the old PIN.
    await reconnect(phone);
    await enter(phone, PIN);
    await eventually(phone.mayShowChats).toBe(false);
    await enter(phone, PIN);
    expect(phone.mayShowChats()).toBe(false);
    const wayIn = phone.savePin("7777");
    await expect(wayIn).rejects.toThrow();
  },
);

/** How somebody who knew the PIN has the chats open as the phone hears of the change. */
const OPEN: Record<string, (ada: Phone) => unknown> = {
  "were left open": () => {},
  "were opened meanwhile": (ada) => enter(ada, PIN),
  // Without a line savePin fails, as it needs the server, but the proof from provePin was given
  // before that. The chats are thus open along with everything that somebody needs to choose
  // another PIN.
  async "were opened to change the PIN there, too"(ada) {
    await enter(ada, PIN);
    await ada.provePin(PIN);
    await expect(ada.savePin("7777")).rejects.toThrow();
  },
};

test.each(Object.keys(OPEN))(
  "chats that %s close for a PIN that was changed elsewhere as the phone connects, though all its questions are kept from the server",
  async (state) => {
    // With getUserDetail and reportEnteredPin both failing, the news has to come with the token or
    // the connection itself. The chats must be shut when reconnect returns, so nothing waits for
    // that. The new PIN then has to work although both requests keep failing.
    const { ada, laptop } = await openTwo();
    await ada.goOffline();
    await laptop.savePin("1379");
    await OPEN[state]?.(ada);
    expect(ada.mayShowChats()).toBe(true);
    for (const name of ["getUserDetail", "reportEnteredPin"] as const) {
      vi.spyOn(ada.apiService, name).mockRejectedValue(new ada.ApiError("network", "Held back"));
    }
    await reconnect(ada);
    expect(ada.mayShowChats()).toBe(false);
    expect(await enter(ada, PIN)).toBe(false);
    expect(await enter(ada, typed("1379"))).toBe(true);
  },
);

test("a phone that has heard of another PIN takes the old one no more, though its account comes anew and the line goes", async () => {
  // First the phone has certainly heard, as isPinChanged tells. Then its account is taken anew,
  // which mustn't wipe that out, and the line goes, so that nobody can tell it again before the
  // old PIN is typed.
  const { ada, laptop } = await openTwo();
  await laptop.savePin("1379");
  await eventually(() => ada.globalState.isPinChanged).toBe(true);
  await ada.switchUserWithoutKeyChange(ada);
  await ada.goOffline();
  expect(await enter(ada, PIN)).toBe(false);
});

/**
 * Fails the next call of getUserDetail and leaves those after it alone. Armed just before a change
 * of PIN, it means that the server has taken the change while the phone misses the date that the
 * answer would have brought.
 */
function loseNextRecord(ada: Phone): void {
  const lost = new ada.ApiError("network", "The line broke");
  vi.spyOn(ada.apiService, "getUserDetail").mockRejectedValueOnce(lost);
}

test("a new PIN isn't asked for again, though the server's word of it comes once more, and late", async () => {
  const { ada, laptop } = await openTwo();
  await ada.goOffline();
  await laptop.savePin("1379");
  ada.checkSixDigit();
  // Taken before the spy replaces it, so that the call within the mock reaches the real method and
  // doesn't count as one of the spy's own.
  const { getUserDetail } = ada.apiService;
  const asking = vi.spyOn(ada.apiService, "getUserDetail");
  // The server answers while it still owes the phone word of the new PIN, and the owner types that
  // PIN before the answer is handed on. What the app then reads is out of date, and it mustn't
  // lock again because of it.
  asking.mockImplementationOnce(async () => {
    const answer = await getUserDetail();
    expect(answer.data.newPin).toBeDefined();
    expect(await enter(ada, typed("1379"))).toBe(true);
    return answer;
  });
  await reconnect(ada);
  await ada.settingsFollowed();
  // The app may catch what the mock throws, and a failed expectation inside it would then go
  // unnoticed. Its first result is "fulfilled" only if both expectations in there have held.
  expect(asking.mock.settledResults[0]?.type).toBe("fulfilled");
  expect(ada.mayShowChats()).toBe(true);
});

/** How a phone comes by the PIN that holds, 1379. */
const OWNERS: Record<string, (ada: Phone, laptop: Phone) => Promise<Phone | undefined>> = {
  // The PIN is the phone's own choice, but it has no date for it. When it connects again it must
  // not take its own change for somebody else's.
  async "has chosen it here, though its date was lost"(ada) {
    loseNextRecord(ada);
    await ada.savePin("1379");
    await ada.goOffline();
    await reconnect(ada);
    return ada;
  },
  async "has chosen it here by a phrase, after another elsewhere, though its date was lost"(
    ada,
    laptop,
  ) {
    // The phrase is set while the phone is still online with a PIN that holds. Later it stands in
    // for the PIN that was chosen elsewhere, 2468, which is never typed here.
    await ok(ada.apiService.setRecoveryPhrase({ phrase: "seven herons", PhraseHint: "" }));
    await ada.goOffline();
    await laptop.savePin("2468");
    ada.checkSixDigit();
    await reconnect(ada);
    await eventually(() => ada.globalState.isPinChanged).toBe(true);
    const { changepin } = ada.apiService;
    // The failure is armed from inside changepin, so that it hits the question that follows the
    // change. Armed earlier, it could be used up by a request that has nothing to do with it.
    vi.spyOn(ada.apiService, "changepin").mockImplementationOnce((change) => {
      loseNextRecord(ada);
      return changepin(change);
    });
    await ada.savePin("1379", { type: "phrase", meta: "seven herons", code: "" });
    expect(await enter(ada, typed("1379"))).toBe(true);
    return ada;
  },
  // The phone hears of 2468 and misses 1379, which comes while it is offline. What it has noted
  // thus belongs to a PIN that no longer holds, and the last one still has to open it.
  async "types it though he has changed it twice elsewhere"(ada, laptop) {
    await laptop.savePin("2468");
    await eventually(() => ada.globalState.isPinChanged).toBe(true);
    await ada.goOffline();
    await laptop.savePin("1379");
    await reconnect(ada);
    await ada.settingsFollowed();
    expect(await enter(ada, typed("1379"))).toBe(true);
    return ada;
  },
  async "types it just as his phone connects"(ada, laptop) {
    await laptop.savePin("1379");
    await eventually(() => ada.globalState.isPinChanged).toBe(true);
    // As after a start: only what was noted of the change is known.
    ada.forgetProofs();
    const { verifyPin } = ada.apiService;
    // The connection is renewed after the server has judged the PIN and before the app gets the
    // verdict. The server's greeting may thus speak of a change just as the PIN that settles it is
    // being accepted.
    vi.spyOn(ada.apiService, "verifyPin").mockImplementationOnce(async (question) => {
      const answer = await verifyPin(question);
      await ada.transport.reconnect();
      return answer;
    });
    expect(await enter(ada, typed("1379"))).toBe(true);
    return ada;
  },
  // getUserDetail gets a promise that doesn't settle. An unlocking that waited for the full record
  // would hang here, and the test would run out of time.
  async "types it while the server is slow to say more"(ada, laptop) {
    await ada.goOffline();
    await laptop.savePin("1379");
    ada.checkSixDigit();
    vi.spyOn(ada.apiService, "getUserDetail").mockReturnValue(new Promise(() => {}));
    await reconnect(ada);
    expect(await enter(ada, typed("1379"))).toBe(true);
    return ada;
  },
  // The sign-in stops before its PIN was typed, and the app is started anew in that state. Only
  // then is the PIN changed. The record is refreshed before the phone connects, and the new PIN
  // has to be accepted as that of a sign-in.
  async "types it after a quick login that was cut short"(ada, laptop) {
    const { userNumber } = ada;
    const account = await ada.dbService.getRememberAccount(userNumber);
    await ada.signoutProcess({ takesOthers: false });
    await ada.authenticateUser({ ...account, userNumber });
    await ada.goOffline();
    const started = await restart(ada);
    await laptop.savePin("1379");
    started.line.restore();
    await started.apiService.getAuthToken(true);
    await started.refreshUser(started.corvelService.get());
    await started.goOnline();
    expect(await started.checkPin(typed("1379"), "signIn")).toEqual({ kind: "accepted" });
    return started;
  },
  // The account is remembered after the new PIN was typed, so what is stored already belongs to
  // 1379. Coming back from the other account must not raise the old change again.
  async "comes back to it from another account"(ada, laptop) {
    await laptop.savePin("1379");
    await eventually(() => ada.globalState.isPinChanged).toBe(true);
    expect(await enter(ada, typed("1379"))).toBe(true);
    const { userNumber } = ada;
    const account = await ada.dbService.getRememberAccount(userNumber);
    const choices = { userNumber: await ada.reserveNumber(), userName: "Eve", pin: typed("1234") };
    await ada.createRegistration()(choices);
    await ada.switchUserWithoutKeyChange({ ...account, userNumber });
    expect(await enter(ada, typed("1379"))).toBe(true);
    return ada;
  },
};

test.each(Object.keys(OWNERS))(
  "what the owner writes leaves at once where he %s, and his phone opens without a line",
  async (way) => {
    // The first text is written offline and leaves on connecting, before any of these ways begins.
    // Each way ends with the chats open.
    const { server, ada, laptop } = await openTwo();
    const ben = await openGuarded(server, "Ben");
    await befriend(ada, ben);
    await ada.goOffline();
    await ada.sendText({ to: ben.userNumber, text: "on my way" });
    await reconnect(ada);
    const message = await rowWith(ada, ben, "on my way");
    const phone = (await OWNERS[way]?.(ada, laptop)) ?? ada;
    expect(phone.mayShowChats()).toBe(true);
    // "on my way" is edited to "running late" and "see you" follows, so the friend ends up with
    // these two in this order. Were the first row not found, the edit would be skipped and the
    // comparison below would fail. The last entry is made without a line, so the phone must hold
    // the new PIN itself by then.
    if (message) await phone.addEditMessage(message, "running late");
    await phone.sendText({ to: ben.userNumber, text: "see you" });
    await eventually(() => textsOf(ben, ada)).toEqual(["running late", "see you"]);
    await phone.goOffline();
    expect(await enter(phone, typed("1379"))).toBe(true);
  },
);

test("where a new PIN changes the password too, the phone signs out as soon as the server refuses that", async () => {
  // Here the new PIN replaces the password as well, so the stored one can't renew the token. The
  // test waits for a renewal that was refused, and cuts the line right after it: the sign-out must
  // not need the server. An empty or missing currentUser counts as signed out.
  const { ada, laptop } = await openTwo({ isPsdChange: false });
  await enter(ada, PIN);
  const renewals = vi.spyOn(ada.apiService, "getAuthToken");
  await laptop.savePin("1379");
  await eventually(() => renewals.mock.settledResults.map(({ type }) => type)).toContain(
    "rejected",
  );
  // Whoever holds it may do so within seconds.
  await ada.goOffline();
  await eventually(() => ada.globalState.currentUser || "").toBe("");
});

test("and tells that once, though two of its requests were refused at the same moment", async () => {
  const { ada } = await openTwo();
  const told = vi.spyOn(ada.plainAlerts, "show");
  // Both calls start before either has finished, as two refused requests would start them. The
  // second has to see that the session is already being left, or the owner would read the same
  // message twice.
  const leave = () => ada.leaveEndedSession({ isForgotten: false });
  await Promise.all([leave(), leave()]);
  expect(told.mock.calls).toEqual([[expect.stringMatching(/logged out here/)]]);
});

// Two protections by two orders make four cases. The order matters because typing the new PIN
// frees other things that were waiting, and this mustn't be among them.
test.each(
  (["isReversePinEnabled", "stealthWipeout"] as const).flatMap((name) =>
    [false, true].map((isPinFirst) => ({ name, isPinFirst })),
  ),
)(
  "$name stays on, though it was switched off without a line for a PIN that had been changed elsewhere (its owner types the new one first: $isPinFirst)",
  async ({ name, isPinFirst }) => {
    // The protection is confirmed at the server before the line goes, so that later there is
    // something to lose. Switching it off offline is kept as unsent, and the listener would send
    // it as soon as it could.
    const { server, ada, laptop } = await openTwo();
    ada.listenForUnsentProtections();
    const held = () => server.store.accounts.get(ada.userNumber).profile[name];
    await ada.setProtection(name, true);
    await eventually(held).toBe(true);
    await ada.goOffline();
    await laptop.savePin("1379");
    await enter(ada, PIN);
    expect(await ada.provePin(PIN)).toEqual({ isRight: true });
    await ada.setProtection(name, false);

    // The line comes back without a connection, so that in one order the phone hears of the change
    // by refreshUser and has the new PIN typed before it goes online. In the end the server's
    // value holds, the phone's record has returned to it, and nothing is left to be sent.
    ada.line.restore();
    await ada.apiService.getAuthToken(true);
    if (isPinFirst) {
      await ada.refreshUser(ada.corvelService.get());
      expect(await enter(ada, typed("1379"))).toBe(true);
    }
    await ada.goOnline();
    await eventually(() => ada.corvelService.get()[name]).toBe(true);
    expect(held()).toBe(true);
    expect(ada.unsentProtections(ada.userNumber)).toEqual({});
  },
);

/** Whoever has the phone may date what he does there as he likes. */
function setClockBack(ada: Phone): void {
  // Two hours are 7,200,000 milliseconds. Something done five minutes after the laptop's change is
  // then dated 1 hour and 55 minutes before it. So a rule that went by such dates alone would take
  // it for the owner's own, from when the old PIN still held.
  ada.globalState.timeOffsetInMiliSeconds -= 2 * 60 * 60_000;
}

test.each([false, true])(
  "what was done in a chat without a line, for a PIN that had been changed elsewhere, reaches nobody until the new one is typed (signed out and in again: %s)",
  async (isSignedInAnew) => {
    const { server, ada, laptop } = await openTwo();
    const ben = await openGuarded(server, "Ben");
    const cleo = await openMember(server, "Cleo");
    await befriend(ada, ben);
    await befriend(ada, cleo);
    await say(ada, cleo, "see you at nine");
    await eventually(() => textsOf(cleo, ada)).toHaveLength(1);
    const group = { name: "Walkers", members: [cleo.userNumber] };
    const { groupId } = await ada.groupActions.create(group);
    await joinWhenInvited(cleo, groupId);
    await eventually(async () => (await groupOn(ada, groupId))?.chatContainIDs).toHaveLength(2);
    // Two texts are written while the old PIN still holds, and only then is it changed. The edit,
    // the third text, the erasing and the group's new name come after that, from whoever typed the
    // outdated PIN. The clock is set back in between, so their dates don't give them away.
    await ada.goOffline();
    await ada.sendText({ to: ben.userNumber, text: "I lost my phone" });
    await ada.sendText({ to: ben.userNumber, text: "call me at work" });
    await laptop.savePin("1379");
    setClockBack(ada);
    await enter(ada, PIN);
    const waiting = await rowWith(ada, ben, "call me at work");
    if (waiting) await ada.addEditMessage(waiting, "call me here");
    await ada.sendText({ to: ben.userNumber, text: "send money" });
    await ada.eraseChatForEveryone(chatOf(ada, cleo));
    await ada.groupActions.write({ groupId, text: "all of you" });
    await ada.groupActions.setProfile(groupId, { name: "Friends of Eve" });

    await reconnect(ada);
    expect(ada.mayShowChats()).toBe(false);
    if (isSignedInAnew) {
      const { userNumber } = ada;
      const account = await ada.dbService.getRememberAccount(userNumber);
      await ada.signoutProcess({ takesOthers: false });
      await ada.authenticateUser({ ...account, userNumber });
      await ada.goOnline();
    }
    // The friend's message is a marker: once the phone has it, the connection is known to work.
    // That nothing of the phone's own has arrived by then is therefore not for want of a line.
    await say(ben, ada, "who is this?");
    await eventually(() => textsOf(ada, ben)).toContain("who is this?");
    expect(await textsOf(ben, ada)).toEqual(["who is this?"]);
    expect(await textsOf(cleo, ada)).toEqual(["see you at nine"]);
    expect(await wordsOn(cleo, groupId)).toEqual([]);
    expect(await groupOn(cleo, groupId)).toMatchObject({ groupName: "Walkers" });

    if (isSignedInAnew) await ada.checkPin(typed("1379"), "signIn");
    else expect(await enter(ada, typed("1379"))).toBe(true);
    const texts = ["who is this?", "I lost my phone", "call me here", "send money"];
    await eventually(() => textsOf(ben, ada)).toEqual(texts);
    await eventually(() => textsOf(cleo, ada)).toEqual([]);
    await eventually(() => wordsOn(cleo, groupId)).toEqual(["all of you"]);
    await eventually(() => groupOn(cleo, groupId)).toMatchObject({ groupName: "Friends of Eve" });
  },
);

test("nor does anybody get what is done there while the phone connects", async () => {
  const { server, ada, laptop } = await openTwo();
  const ben = await openGuarded(server, "Ben");
  const cleo = await openGuarded(server, "Cleo");
  await befriend(ada, ben);
  await befriend(ada, cleo);
  const message = await say(ada, ben, "see you at nine");
  await say(ada, cleo, "see you at ten");
  await ada.goOffline();
  await laptop.savePin("1379");
  await enter(ada, PIN);
  // On the slowed line the phone is still connecting while the edit, the text and the erasing are
  // made. The chats being open right after them proves that they came before the news. An infinite
  // rate lifts the brake again.
  ada.line.slowTo(2000);
  // Its token is refused, and the app tries again with a new one.
  const connecting = ada.goOnline().catch(() => {});
  await ada.addEditMessage(message, "send money");
  await ada.sendText({ to: ben.userNumber, text: "to this account" });
  await ada.eraseChatForEveryone(chatOf(ada, cleo));
  expect(ada.mayShowChats()).toBe(true);
  await eventually(ada.mayShowChats).toBe(false);
  ada.line.slowTo(Number.POSITIVE_INFINITY);
  await connecting;
  await say(ben, ada, "who is this?");
  await eventually(() => textsOf(ada, ben)).toContain("who is this?");
  expect(await textsOf(ben, ada)).toEqual(["see you at nine", "who is this?"]);
  expect(await textsOf(cleo, ada)).toEqual(["see you at ten"]);
  expect(await enter(ada, typed("1379"))).toBe(true);
  // The edit changes the first message in its place, so "send money" stands above the friend's
  // question, and the new text comes below it.
  const texts = ["send money", "who is this?", "to this account"];
  await eventually(() => textsOf(ben, ada)).toEqual(texts);
  await eventually(() => textsOf(cleo, ada)).toEqual([]);
});

test("nor what somebody had begun there, and what ends only then", async () => {
  const { server, ada, laptop } = await openTwo();
  const ben = await openGuarded(server, "Ben");
  await befriend(ada, ben);
  await say(ada, ben, "see you at nine");
  await eventually(() => textsOf(ben, ada)).toHaveLength(1);
  await laptop.savePin("1379");
  // The chats are shut before the erasing is asked for. It is called directly, which stands for
  // something that was begun in an open chat and gets to its end only behind the lock.
  await eventually(ada.mayShowChats).toBe(false);
  await ada.goOnline();
  await ada.eraseChatForEveryone(chatOf(ada, ben));
  await say(ben, ada, "who is this?");
  await eventually(() => textsOf(ada, ben)).toContain("who is this?");
  // Both messages are still there, so the erasing is being held back. After the new PIN it takes
  // away what the chat held when it was asked for, and the friend's later question stays.
  expect(await textsOf(ben, ada)).toHaveLength(2);
  expect(await enter(ada, typed("1379"))).toBe(true);
  await eventually(() => textsOf(ben, ada)).toEqual(["who is this?"]);
});

test("a phone that is killed as it hears of the change, before it could note that, hears again before it connects", async () => {
  const { ada, laptop } = await openTwo();
  await ada.goOffline();
  await laptop.savePin("1379");
  // The disk is slower than the kill.
  const { settings } = ada.device;
  // These promises don't settle, so nothing that the phone wants to note gets stored. The token
  // request isn't awaited, as it may hang on such a note; that the chats close shows that the
  // phone has heard.
  const never = () => new Promise<void>(() => {});
  vi.spyOn(settings, "setSettingAsync").mockImplementation(never);
  vi.spyOn(settings, "flush").mockImplementation(never);
  vi.spyOn(ada.dbService, "noteNewerPin").mockImplementation(never);
  ada.line.restore();
  void ada.apiService.getAuthToken(true);
  await eventually(ada.mayShowChats).toBe(false);
  await ada.corvelService.set({});
  await ada.goOffline();

  // Started anew, the phone knows nothing of the change, and the old PIN opens it. That has to be
  // so here, or something had been stored after all.
  const phone = await restart(ada);
  expect(await enter(phone, PIN)).toBe(true);
  // The server's greeting, which says it too, takes a while.
  phone.line.slowTo(4000);
  // A token that differs from the stored one shows that the phone has been in touch with the
  // server, while the greeting is still on its way. The chats must be shut by that moment, since
  // waiting for the greeting would leave them open on a connected phone.
  const { authToken } = phone.corvelService.get();
  const connecting = phone.goOnline().catch(() => {});
  // The first connection is only told that the stored token no longer holds.
  await eventually(() => phone.corvelService.get().authToken !== authToken).toBe(true);
  expect(phone.mayShowChats()).toBe(false);
  phone.line.slowTo(Number.POSITIVE_INFINITY);
  await connecting;
});

test("a new PIN that is longer can be typed, though the app was killed as it heard of that", async () => {
  const { ada, laptop } = await openTwo();
  await ada.goOffline();
  // 137900 has six digits. The kill comes while the phone hears of the change, so the request may
  // fail and nothing is said about what was stored. After the restart the lock must still come to
  // take all six, or the owner couldn't finish his entry.
  await laptop.savePin("137900");
  ada.line.restore();
  ada.device.killAfter(0);
  await ada.apiService.getAuthToken(true).catch(() => {});
  const phone = await restart(ada);
  await reconnect(phone);
  expect(await enter(phone, typed("137900"))).toBe(true);
});

test("a picture that is going up as the PIN is changed elsewhere leaves once the new one is typed, and only once", async () => {
  const { server, ada, laptop } = await openTwo();
  const ben = await openGuarded(server, "Ben");
  await befriend(ada, ben);
  await say(ada, ben, "see you at nine");
  // The types of the friend's rows, in order. They show whether a picture has arrived, and how
  // many.
  const typesOn = async () => (await rowsOf(ben, ada)).map(({ type }) => type);
  // Holds back what goes up until letGo is called, so that the PIN changes in the middle of the
  // upload. That then ends on a phone which has to keep the finished picture to itself.
  const letGo = ada.line.hold("up");
  const paths = [new Blob(["a hill"])];
  await ada.sendMedia({ chatId: chatOf(ada, ben), type: EMsgTypes.image, paths });
  await laptop.savePin("1379");
  letGo();
  await eventually(ada.mayShowChats).toBe(false);
  await say(ben, ada, "who is this?");
  await eventually(() => textsOf(ada, ben)).toContain("who is this?");
  expect(await typesOn()).toEqual(["text", "text"]);
  expect(await enter(ada, typed("1379"))).toBe(true);
  await eventually(typesOn).toEqual(["text", "text", "image"]);
  // A further text serves as the end mark. Had the picture been sent twice, a second "image" would
  // stand before or after it and the list wouldn't match.
  await say(ada, ben, "it's me");
  await eventually(typesOn).toEqual(["text", "text", "image", "text"]);
});

/** What somebody may change at the server, one after the other on a slow line. */
const REQUESTS: Record<string, (ada: Phone, friendNumber: string) => Promise<unknown>> = {
  "a friend's block": (ada, friendNumber) => ada.apiService.blockFriend({ friendNumber }),
  "the end of all calls": (ada) => ada.apiService.deleteMyCallLogs(),
  "another link": (ada) => ada.apiService.resetQRLink(),
  "a name that waits its turn": (ada) =>
    Promise.any(
      ["Eva", "Eve"].map((userName) =>
        ada.changeOwnSettings(() => ada.apiService.updateUser({ userName })),
      ),
    ),
  "a block that waits its turn": (ada, userNumber) =>
    Promise.any([ada.justBlockUser({ userNumber }), ada.justBlockUser({ userNumber })]),
};

test.each(Object.keys(REQUESTS))(
  "a phone that is kept from connecting hears of the change at its first request, which then changes nothing: %s",
  async (request) => {
    const { server, ada, laptop } = await openTwo();
    const ben = await openGuarded(server, "Ben");
    await befriend(ada, ben);
    await ada.goOffline();
    await laptop.savePin("1379");
    await enter(ada, PIN);
    ada.line.restore();
    // For the entries that start two calls, Promise.any rejects only if both have failed, so one
    // that had merely waited its turn and then got through would fail the test. That no friend is
    // blocked is checked from the laptop, whose session still holds.
    await expect(REQUESTS[request]?.(ada, ben.userNumber)).rejects.toThrow();
    expect(ada.mayShowChats()).toBe(false);
    expect((await laptop.apiService.getBlockedFriends()).data).toEqual([]);
  },
);

test("a start without a lock still reports to the server, though it hears of the change only then", async () => {
  const { server, ada, laptop } = await openTwo();
  await enter(ada, PIN, true);
  await ada.goOffline();
  await laptop.savePin("1379");
  const phone = await restart(ada);
  await eventually(phone.mayShowChats).toBe(true);
  // The server's entry for this phone is set to another version first. Finding APP_VERSION there
  // afterwards proves that this start has reported, and not an earlier one, although the chats
  // were shut in the meantime.
  const device = { account: ada.userNumber, udid: ada.device.info.uniqueId };
  server.store.devices.describe(device, { appVersion: "an earlier one" });
  phone.line.restore();
  await phone.refreshUser(phone.corvelService.get());
  expect(phone.mayShowChats()).toBe(false);
  expect(server.store.devices.find(device)?.details.appVersion).toBe(APP_VERSION);
});

test("the lock speaks of the change until a decoy or the new PIN was typed, and then no more", async () => {
  const { ada, laptop } = await openTwo();
  await laptop.savePin("1379");
  await eventually(ada.changeToTell).toBeTruthy();
  // The notice outlasts a restart as long as nobody has typed anything that ends it. The decoy PIN
  // ends it, also for later starts. Only the notice goes: the old PIN is still refused at the end.
  let phone = await restart(ada);
  expect(phone.changeToTell()).toBeTruthy();
  expect(await enter(phone, DECOY_PIN)).toBe(true);
  expect(phone.changeToTell()).toBeUndefined();
  phone = await restart(phone);
  expect(phone.changeToTell()).toBeUndefined();
  expect(await enter(phone, PIN), "the change holds all the same").toBe(false);
});

test.each([false, true])(
  "a verdict on the old PIN that comes later than word of the new one opens nothing (changed before: %s)",
  async (isChangedBefore) => {
    const { ada, laptop } = await openTwo();
    // In one case the phone has already changed its PIN once and so has a date of its own to
    // compare with; in the other it starts from the first PIN. The record is copied to the laptop
    // after that, so that the laptop goes by the PIN that holds.
    const pin = isChangedBefore ? typed("2468") : PIN;
    if (isChangedBefore) await ada.savePin(pin);
    await copyRecord(ada, laptop);
    const account = await ada.dbService.getRememberAccount(ada.userNumber);
    await ada.signoutProcess({ takesOthers: false });
    await ada.authenticateUser({ ...account, userNumber: ada.userNumber });
    await ada.goOnline();
    const { verifyPin } = ada.apiService;
    // The server finds the PIN right, and only then is it changed. The phone knows of the change
    // before it gets that verdict, which must open nothing any more.
    vi.spyOn(ada.apiService, "verifyPin").mockImplementationOnce(async (question) => {
      const verdict = await verifyPin(question);
      await laptop.savePin("1379");
      await eventually(() => ada.globalState.isPinChanged).toBe(true);
      return verdict;
    });
    expect(await ada.checkPin(pin, "signIn")).toMatchObject({ kind: "refused" });
    // The owner typed what was right a moment ago. Counting it as a wrong guess would bring him
    // nearer to a lockout, so no such record may exist.
    expect(await ada.dbService.getLockedAccount(ada.userNumber), "it was no guess").toBeNull();
    expect(ada.mayShowChats()).toBe(false);
    expect(await ada.checkPin(typed("1379"), "signIn")).toEqual({ kind: "accepted" });
    expect(ada.mayShowChats()).toBe(true);
  },
);

test("nor does one that was typed before, for a sign-in that asks for the password as well", async () => {
  const { ada, laptop } = await openTwo();
  const { userNumber } = ada;
  await ada.signoutProcess({ takesOthers: false });
  // The sign-in has two steps, and the PIN is judged in the first one. As it changes before the
  // second, the right password is refused too. The same sign-in then goes on from the new PIN,
  // with the password unchanged.
  const signIn = new ada.SignIn(userNumber);
  expect(await signIn.onLoginPin(PIN)).toEqual({ kind: "passwordOwed" });
  await laptop.savePin("1379");
  // In this test the password has the PIN's digits.
  expect(await signIn.onPasswordVerify(PIN)).toMatchObject({ kind: "refused" });
  expect(await signIn.onLoginPin(typed("1379"))).toEqual({ kind: "passwordOwed" });
  expect(await signIn.onPasswordVerify(PIN)).toEqual({ kind: "signedIn" });
  expect(await enter(ada, typed("1379"))).toBe(true);
});

test.each(["nodeAuth", "updateUser"] as const)(
  "nor does one that was right as a sign-in with it began, and was changed before its %s",
  async (request) => {
    const { ada, laptop } = await openTwo();
    await ada.signoutProcess({ takesOthers: false });
    const signIn = new ada.SignIn(ada.userNumber);
    await signIn.onLoginPin(PIN);
    // The real method is taken before the spy replaces it. The wide type lets one variable stand
    // for both requests, whose bodies differ. The change is made just before the request is passed
    // on, so the server gets it with a PIN that was right until then.
    const send: (body: never) => Promise<unknown> = ada.apiService[request];
    vi.spyOn(ada.apiService, request).mockImplementationOnce(async (body: unknown) => {
      await laptop.savePin("1379");
      return send(body as never) as never;
    });
    // Notes at each announcement of the lock whether an account was signed in with its chats
    // showing. Exactly one value, false, means that they weren't open at any of these moments, and
    // that there was at least one. The sign-in itself may succeed, as the lock still asks for the
    // new PIN.
    const seen = new Set<boolean>();
    ada.subscribeToLock(() => seen.add(ada.currentUserNumber() !== "" && ada.mayShowChats()));
    expect(await signIn.onPasswordVerify(PIN)).toEqual({ kind: "signedIn" });
    expect([...seen]).toEqual([false]);
    expect(await enter(ada, typed("1379"))).toBe(true);
  },
);

test("a PIN that an earlier release has noted in whole seconds isn't asked for again", async () => {
  const { server, ada } = await openTwo();
  await ada.savePin("1379");
  await ada.goOffline();
  // Dropping the fraction makes the noted date up to a second older than the server's. If that
  // says 1700000000.25, the phone has 1700000000, and a plain comparison would take its own change
  // for a newer one. The server is then made to announce the PIN again, which must not shut the
  // chats.
  const { changedPinDT } = ada.corvelService.get();
  await ada.corvelService.set({ changedPinDT: String(Math.floor(Number(changedPinDT))) });
  // An update of the server tells all devices once more.
  const device = { account: ada.userNumber, udid: ada.device.info.uniqueId };
  server.store.devices.setOwesNewPin(device, true);
  await reconnect(ada);
  await ada.settingsFollowed();
  expect(ada.mayShowChats()).toBe(true);
});

test("a phone whose data was put back to a state before the new PIN asks for that, whoever holds it", async () => {
  const { ada } = await openTwo();
  // The empty date comes first, so a date in the record replaces it. Where there was none, it is
  // still written when the record is put back, as set keeps the fields it isn't given, and the
  // date of 1379 would otherwise remain.
  const former = { changedPinDT: "", ...ada.corvelService.get() };
  await ada.savePin("1379");
  await ada.goOffline();
  await ada.corvelService.set(former);
  const putBack = await restart(ada);
  await reconnect(putBack);
  expect(await enter(putBack, PIN)).toBe(false);
  expect(putBack.mayShowChats()).toBe(false);
  expect(await enter(putBack, typed("1379"))).toBe(true);
});

// The line is back, but the phone hasn't connected, so this is its first request since the change.
// Unlike the requests in the table above, which are refused, signing out has to get through.
test("whoever signs out on a phone that hasn't heard yet is signed out at the server, too", async () => {
  const { server, ada, laptop } = await openTwo();
  const { userNumber, device } = ada;
  await ada.goOffline();
  await laptop.savePin("1379");
  await enter(ada, PIN);
  ada.line.restore();
  await ada.apiService.logoutUser();
  const phone = { account: userNumber, udid: device.info.uniqueId };
  expect(server.store.devices.find(phone)).toMatchObject({ signedIn: false });
});

/** Somebody enters the reverse of the PIN that was the account's until a moment ago. */
async function reverseFormerPin() {
  // The message is on the friend's phone and on the laptop before anything else happens, so its
  // absence later could only mean that it was erased. The reverse PIN is then accepted offline,
  // since the phone still judges by the old one, and with its clock set back.
  const { server, ada, laptop } = await openTwo();
  const ben = await openGuarded(server, "Ben");
  await befriend(ada, ben);
  await switchOnReversePin(ada);
  await say(ada, ben, "see you at nine");
  await eventually(() => textsOf(ben, ada)).toHaveLength(1);
  await eventually(() => textsOf(laptop, ben)).toHaveLength(1);
  await ada.goOffline();
  await laptop.savePin("1379");
  setClockBack(ada);
  expect(await enter(ada, REVERSE_PIN)).toBe(true);
  return { ada, ben, laptop };
}

test.each([false, true])(
  "the reverse of a PIN that had been changed elsewhere erases nothing there, though it was entered without a line (started anew: %s)",
  async (isStartedAnew) => {
    // After a restart, finishReversePin takes up what was left undone. The friend then writes, and
    // the laptop must hold two messages, the old and the new. Only then is the friend's phone
    // looked at, where both must be there as well.
    const { ada, ben, laptop } = await reverseFormerPin();
    const phone = isStartedAnew ? await restart(ada) : ada;
    await reconnect(phone);
    if (isStartedAnew) await phone.finishReversePin();
    await eventually(() => phone.globalState.isPinChanged).toBe(true);
    await enter(phone, typed("1379"));
    await say(ben, ada, "are you there?");
    await eventually(() => textsOf(laptop, ben)).toHaveLength(2);
    expect(await textsOf(ben, ada)).toHaveLength(2);
  },
);

test("nor does it once somebody has signed out there, and in again by the stored password", async () => {
  const { ada, ben } = await reverseFormerPin();
  // The lock goes up first, and the step from the table above signs out and in again with the old
  // PIN. The phone's own copy of the chat is gone, so it shows the new message alone, while the
  // friend still has both.
  ada.checkSixDigit();
  await MEANWHILE["is signed out, and in again by its stored password"]?.(ada);
  await ada.goOnline();
  await ada.settingsFollowed();
  await say(ben, ada, "are you there?");
  await eventually(() => textsOf(ada, ben)).toEqual(["are you there?"]);
  expect(await textsOf(ben, ada)).toHaveLength(2);
});

test.each([false, true])(
  "a phone that has heard of a newer PIN opens for the earlier one once the server was restored from its backup (changed before: %s)",
  async (isChangedBefore) => {
    const { server, ada, laptop } = await openTwo();
    const pin = isChangedBefore ? typed("2468") : PIN;
    if (isChangedBefore) await ada.savePin(pin);
    await copyRecord(ada, laptop);
    // The hash, the date and the mark that the phone is owed a new PIN are read or known before
    // the change and put back after it. The server is then as it was, while the phone has noted a
    // PIN that no longer exists there.
    const device = { account: ada.userNumber, udid: ada.device.info.uniqueId };
    const { secrets, accounts, devices } = server.store;
    const hash = secrets.hashOf(ada.userNumber, "pin") ?? "";
    const { changedPinDT } = accounts.get(ada.userNumber).profile;
    await laptop.savePin("1379");
    await eventually(() => ada.globalState.isPinChanged).toBe(true);
    secrets.save(ada.userNumber, { pin: hash });
    accounts.update(ada.userNumber, { changedPinDT });
    devices.setOwesNewPin(device, false);
    // The server's word has to outweigh the note, or the owner would be shut out for good. The
    // entry after the restart is made without a line, so the phone must have stored that the
    // earlier PIN holds again.
    expect(await enter(ada, pin)).toBe(true);
    const phone = await restart(ada);
    await phone.goOffline();
    expect(await enter(phone, pin)).toBe(true);
  },
);

/** Why a phone may not know that the PIN's last change was its own. */
const UNNOTED: Record<string, (ada: Phone) => Promise<unknown>> = {
  async "its date was lost"(ada) {
    loseNextRecord(ada);
    await ada.savePin("1379");
  },
  // An empty date is how the record looks where the phone has not noted its own change.
  async "an older release didn't note it"(ada) {
    await ada.savePin("1379");
    await ada.corvelService.set({ changedPinDT: "" });
  },
};

test.each(Object.keys(UNNOTED))(
  "the reverse of a PIN that was chosen here erases what friends have, though %s",
  async (why) => {
    const { server, ada } = await openTwo();
    const ben = await openGuarded(server, "Ben");
    await befriend(ada, ben);
    await switchOnReversePin(ada);
    await say(ada, ben, "see you at nine");
    await eventually(() => textsOf(ben, ada)).toHaveLength(1);
    // 9731 is 1379 read backwards. It is typed offline, and the erasing leaves when the phone
    // connects. This is the counterpart of the tests before: the PIN is the phone's own here, so a
    // missing date mustn't hold the erasing back.
    await UNNOTED[why]?.(ada);
    await ada.goOffline();
    expect(await enter(ada, typed("9731"))).toBe(true);
    await reconnect(ada);
    await eventually(() => textsOf(ben, ada)).toEqual([]);
  },
);

test("what friends' phones are asked about screenshots stays as it was, too", async () => {
  const { server, ada, laptop } = await openTwo();
  ada.listenForUnsentProtections();
  const held = () => server.store.accounts.get(ada.userNumber).profile.ssPolicy;
  const numbers = { excludedNumbers: [], specificNumbers: [] };
  await ada.saveScreenshotPolicy({ mode: ESSBlockMode.BLOCK_EVERYONE, ...numbers });
  await eventually(held).toBeGreaterThan(0);
  const chosen = held();
  await ada.goOffline();
  await laptop.savePin("1379");
  await enter(ada, PIN);
  // The policy is switched off under the outdated PIN and without a line. Even when asked to send
  // what is unsent, the phone leaves the server's value alone while it is locked. Unlike the two
  // protections above, this choice isn't dropped: it leaves once the new PIN is typed.
  await ada.saveScreenshotPolicy({ mode: ESSBlockMode.OFF, ...numbers });

  await reconnect(ada);
  await eventually(ada.mayShowChats).toBe(false);
  await ada.sendUnsentProtections();
  expect(held()).toBe(chosen);
  expect(await enter(ada, typed("1379"))).toBe(true);
  await eventually(held).not.toBe(chosen);
});

test.each(["while the server answers", "later"])(
  "a PIN that is chosen here while its owner replaces it elsewhere isn't taken for the newer one, heard of %s",
  async (when) => {
    const { ada, laptop } = await openTwo();
    await ok(ada.apiService.setRecoveryPhrase({ phrase: "seven herons", PhraseHint: "" }));
    const { changepin } = ada.apiService;
    // The server takes 7777, and the laptop replaces it with 1379 before the phone has asked when
    // its own change was made. The date it then gets belongs to 1379. Noting that for 7777 would
    // make the phone believe that it holds the newest PIN.
    vi.spyOn(ada.apiService, "changepin").mockImplementationOnce(async (change) => {
      const answer = await changepin(change);
      // Before the phone asks for the date of its own change.
      await laptop.savePin("1379", { type: "phrase", meta: "seven herons", code: "" });
      if (when !== "later") await eventually(() => ada.globalState.isPinChanged).toBe(true);
      return answer;
    });
    await ada.savePin("7777");
    await eventually(ada.mayShowChats).toBe(false);
    expect(await enter(ada, typed("7777"))).toBe(false);
  },
);

test("no PIN is waived for what an outdated one has asked for", async () => {
  const { ada, laptop } = await openTwo();
  // The old PIN opens the skip window as well. The new one is then typed without asking for that,
  // and the next check must put up the lock. Had the window outlived the change, checkSixDigit
  // would have left the chats open.
  await enter(ada, PIN, true);
  await laptop.savePin("1379");
  await eventually(ada.mayShowChats).toBe(false);
  expect(await enter(ada, typed("1379"))).toBe(true);
  ada.checkSixDigit();
  expect(ada.mayShowChats()).toBe(false);
});
