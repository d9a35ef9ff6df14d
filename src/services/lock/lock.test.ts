/*
 * Drives simulated phones and their server through the app's lock, and checks what each typed PIN
 * opens, hides, counts or erases. A typical test opens one or two phones, switches on a decoy or
 * reverse PIN, and types entries with `enter`, or with `handlePinCallback` and `provePin` where
 * the outcome itself matters. `restart` plays a killed app: it returns a new phone with what the
 * old one had stored, and the test must go on with that one. `checkSixDigit` puts the lock up if a
 * PIN is due. Whatever travels through the server or runs in the background is polled with
 * `eventually`, and time passes by moving a clock.
 */
import { makeCurrent, ok, openPhone } from "@testing/phones/accounts";
import {
  allQuiet,
  allTold,
  caughtUp,
  chatOf,
  eventually,
  say,
  textsOf,
} from "@testing/phones/chatting";
import { befriend, copyRecord, openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  type Guarded,
  guardedFriends,
  load,
  openGuarded,
  openGuardedWith,
  PIN,
  REVERSE_PIN,
  switchOnDecoyPin,
  switchOnReversePin,
  WRONG_PIN,
} from "@testing/phones/security";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { typed } from "@/core/typed";
import { createChatID } from "@/wire/chatId";
import { createHash, passwordDigest } from "@/wire/digest";
import { ECallType, PINLENGTH } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

/**
 * How the empty app opens, behind the decoy as well as after the reverse PIN. The empty array
 * matters: `toMatchObject` compares the lengths of arrays, so a single chat in the list would
 * fail.
 */
const EMPTY_LIST = { routeName: "messages", params: { action: "destroy", chats: [] } };
const HOUR_MS = 3_600_000;

/**
 * Undefined means that no wrong PIN is on record at all, which is what the tests expect once the
 * real PIN has forgiven them.
 */
const wrongCountOf = async (phone: Guarded) =>
  (await phone.dbService.getLockedAccount(phone.userNumber))?.wrongCount;

/**
 * Resets the times and the hidden guesses of a record; `cutShort` adds the count that it wants to
 * begin with.
 */
const NO_LOCKOUT = {
  ...{ startTime: null, totalDuration: null, guessedAt: null },
  ...{ hidden: 0, hiddenSince: null },
};

/**
 * Adds what holds a start halfway: a test can begin it, let the chat list be ready, and end it or
 * let it fail when it chooses.
 */
const loadWithStart = async () => ({
  ...(await load()),
  ...(await import("@/core/appLock")),
  ...(await import("@/core/channels")),
  ...(await import("@/core/state/startedUp")),
  ...(await import("@/db/profiles/pictures")),
  ...(await import("../erasing/cutShort")),
});

/**
 * Adds the counting of guesses, for tests that read the lockout notice or forgive guesses
 * directly, and the news of a PIN that was changed elsewhere.
 */
const loadWithGuesses = async () => ({
  ...(await load()),
  ...(await import("@/core/changedPin")),
  ...(await import("@/services/security/guesses")),
});

/**
 * Adds `setClock`, by which a test plays the server that tells the time.
 */
const loadWithClock = async () => ({
  ...(await load()),
  ...(await import("@/core/time/serverClock")),
});

const loadWithBadge = async () => ({
  ...(await load()),
  ...(await import("../device/badge")),
});

/** Sets the clock ahead by as much as it is given. One that stood still meanwhile would seem to be set all the time. */
function openClock(): (ms: number) => void {
  // Taken before the spy replaces it, since the replacement would otherwise call itself without
  // end.
  const { now } = Date;
  // The steps add up: after 23 hours and then 2, the clock is 25 hours ahead of the real one.
  let ahead = 0;
  const clock = vi.spyOn(Date, "now").mockImplementation(() => now() + ahead);
  onTestFinished(() => clock.mockRestore());
  return (ms) => {
    ahead += ms;
  };
}

/** Of the time that a notice names, a busy machine takes some seconds. */
const inFullMinutes = (notice: string) =>
  notice.replace(/(\d+)m [1-9]\d*s/, (_, minutes) => `${Number(minutes) + 1}m 0s`);

/** So many wrong PINs, with the decoy PIN after every other one. */
async function guessBesideDecoy(phone: Guarded, count: number): Promise<void> {
  // Seven guesses go as two wrong and a decoy, three times over, then one wrong and a decoy. There
  // are never more than two wrong PINs in a row, so the sign-out at the fourth isn't reached. The
  // last entry is a decoy for odd counts, too.
  for (let guess = 1; guess <= count; guess++) {
    await enter(phone, WRONG_PIN);
    if (guess % 2 === 0 || guess === count) await enter(phone, DECOY_PIN);
  }
}

/** The phone goes by an earlier PIN, and has heard that `PIN` holds by now. */
async function changeElsewhere(
  phone: Guarded & Pick<Awaited<ReturnType<typeof loadWithGuesses>>, "followPin">,
) {
  // Hash and digits are set together, as the record keeps the PIN in both forms. The server isn't
  // told, so `PIN` still holds there while the phone knows 2468.
  const former = { pin: await createHash("2468"), digitPin: [..."2468"] };
  await phone.corvelService.set(former);
  const changedPinDT = new Date().toISOString();
  phone.followPin({ changedPinDT, changedPinBy: "yarvo", pinStatus: PINLENGTH.FOUR });
}

/** Resolves once the phones are at rest: a test that kills one counts what it asks its database. */
async function chatting() {
  const { server, ada, ben } = await guardedFriends();
  // One text from Ben gives Ada one chat with one unread message. Later tests count on exactly
  // that, and on its words.
  await say(ben, ada, "meet at nine");
  await eventually(() => textsOf(ada, ben)).toEqual(["meet at nine"]);
  await allQuiet(server, ada, ben);
  return { server, ada, ben };
}

// The guess is put on record before its verdict is known. If that fails, even the right PIN must
// be refused, or a full disk would allow guessing for free.
test("a guess that can't be counted isn't judged", async () => {
  const ada = await openGuarded(await openServer());
  await enter(ada, WRONG_PIN);

  ada.device.setDiskFull(true);
  expect([await enter(ada, WRONG_PIN), await enter(ada, PIN)]).toEqual([false, false]);
  ada.device.setDiskFull(false);

  // Still the one from before the disk was full: neither refused entry has left a trace.
  expect(await wrongCountOf(ada)).toBe(1);
  expect(await enter(ada, PIN)).toBe(true);
  expect(await wrongCountOf(ada)).toBeUndefined();
});

// Four rounds, because the fourth wrong PIN signs out. If a waiting entry stayed on record as a
// wrong one, the last round would show it at its worst.
test("a PIN that waits for a slow start isn't a wrong one, however often the app is closed meanwhile", async () => {
  let ada = await openGuardedWith(await openServer(), loadWithStart);
  for (const _ of [1, 2, 3, 4]) {
    ada.beginStart();
    ada.checkSixDigit();
    // Not awaited: the start is held open, and so is the answer. The delay gives the entry time to
    // be judged before the app is closed.
    void ada.handlePinCallback(PIN);
    await delay(50);
    ada = await ada.restart();
  }
  expect(await wrongCountOf(ada)).toBeUndefined();
});

// Ends the app after each of the first few database requests of an entry, and compares what the
// real, the reverse and a wrong PIN have left behind by then.
test("whoever ends the app at a start, at whatever moment, pays for each guess, and its owner for none", async () => {
  let ada = await openGuardedWith(await openServer(), loadWithStart);
  await switchOnReversePin(ada);
  await ada.goOffline();
  // One wrong PIN is on record from the outset, so that a count that is lost shows as well as one
  // that is added.
  await ada.dbService.addLockedAccount({ userNumber: ada.userNumber });

  /** Ends the app as it asks the database once more than so many times. Gives what the next start finds. */
  async function cutShort(pin: typeof PIN, requests: number) {
    ada.beginStart();
    ada.checkSixDigit();
    await delay(50);
    // Armed after the lock is up and at rest, so that the requests counted are those of the entry.
    ada.device.killAfter(requests);
    const answered = ada.handlePinCallback(pin);
    // An entry that has been noted waits for the rest of the start, unless it is wrong.
    await Promise.race([ada.device.killed, ada.whenStartHurried(), answered]);
    ada = await ada.restart();
    // Read from the restarted phone, so it is what was stored and not what the killed app still
    // had in memory.
    const found = {
      wrongCount: await wrongCountOf(ada),
      isErased: ada.reverseCutShortAt(ada.userNumber) > 0,
    };
    // Undoes both traces, the noted reverse PIN and the count, so that each call begins from the
    // same state.
    await ada.forgetTyped(ada.userNumber);
    await ada.dbService.restoreLockedAccount(ada.userNumber, { ...NO_LOCKOUT, wrongCount: 1 });
    return found;
  }

  const moments = [0, 1, 2, 3, 4];
  const hasActed: boolean[] = [];
  for (const moment of moments) {
    expect(await cutShort(PIN, moment)).toEqual({ wrongCount: 1, isErased: false });
    const { isErased } = await cutShort(REVERSE_PIN, moment);
    // Else somebody could try for nothing which PIN empties the chats.
    const wrongCount = isErased ? 2 : 1;
    // Ties the two together: from the moment at which a kill leaves the reverse PIN noted, a wrong
    // PIN killed at the same moment must have cost a guess, so the count is 2 and not 1.
    expect(await cutShort(WRONG_PIN, moment)).toEqual({ wrongCount, isErased: false });
    hasActed.push(isErased);
  }
  // `Boolean` turns the moments 0 to 4 into one false and four times true: nothing is noted before
  // the first request, and from then on it is.
  expect(hasActed, "noted with the first thing that is asked").toEqual(moments.map(Boolean));
});

test("a PIN that waits for a start opens nothing once that has failed", async () => {
  const ada = await openGuardedWith(await openServer(), loadWithStart);
  ada.beginStart();
  ada.checkSixDigit();
  const entry = ada.handlePinCallback(PIN);
  await delay(50);
  // A failed start takes the lock away by itself. The waiting entry must not take that for an open
  // app: it is refused, and the PIN remains owed for later.
  ada.giveWayToStart();
  ada.endStart();
  expect(await entry).toEqual({ isAccepted: false });
  expect(ada.isPinOwed()).toBe(true);
});

describe("with the chat list at hand, while the rest still starts,", () => {
  // Hides the imported `openPhone` within this block; here it opens a guarded phone whose start
  // can be held.
  const openPhone = async () => openGuardedWith(await openServer(), loadWithStart);

  // Stops the start at the point where the list could be shown and the engines aren't there yet.
  // The lock goes up before the list is released, so that a PIN is asked for first.
  function startWithList(ada: Awaited<ReturnType<typeof openPhone>>): void {
    ada.beginStart();
    ada.checkSixDigit();
    ada.letPinOpenList();
  }

  test("the real PIN opens it, and whoever leaves then is asked again", async () => {
    const ada = await openPhone();
    startWithList(ada);
    // Answered although `endStart` hasn't been called, so the PIN was judged and the list opened
    // without waiting for the engines.
    expect(await ada.handlePinCallback(PIN)).toEqual({ isAccepted: true });
    expect(ada.mayShowChats()).toBe(true);
    expect(ada.navigations).toMatchObject([{ routeName: "messages" }]);
    expect(await wrongCountOf(ada)).toBeUndefined();

    // Left again before the engines came. What was to follow the PIN then finds the app locked and
    // must do nothing; the next PIN does it instead.
    ada.checkSixDigit();
    ada.endStart();
    await delay(50);
    expect(ada.mayShowChats()).toBe(false);
    expect(await ada.handlePinCallback(PIN)).toEqual({ isAccepted: true });
  });

  test.each(["no PIN", "a PIN again", "no PIN, but after too many guesses"])(
    "it opens by itself where the start asks for no PIN, and for nothing else: %s",
    async (asked) => {
      let ada = await openPhone();
      // Opens the skip window, without which each of the three cases would simply ask for the PIN.
      await enter(ada, PIN, true);
      ada = await ada.restart();
      await ada.corvelService.init();
      const isLockedOut = asked.endsWith("guesses");
      // Plays a lockout that was noted but whose sign-out never happened. It has to win over the
      // open skip window.
      if (isLockedOut) ada.prefs.LOCKOUT_OWED.of(ada.userNumber).set(true);
      // Thirteen hours are past the window's twelve.
      if (asked === "a PIN again") ada.globalState.timeOffsetInMiliSeconds = 13 * HOUR_MS;

      startWithList(ada);
      if (asked === "no PIN") {
        await eventually(() => ada.navigations).toMatchObject([{ routeName: "messages" }]);
        return;
      }
      // The sign-out needs the rest of the start.
      if (isLockedOut) await ada.whenStartHurried();
      await delay(50);
      // Nothing is shown in either case. The expired window leaves the lock up; the owed lockout
      // shows no lock, since no PIN could help there, and signs out once the start has ended.
      expect([ada.isAppLocked(), ada.navigations]).toEqual([!isLockedOut, []]);
      ada.endStart();
      if (isLockedOut) await eventually(() => ada.globalState.currentUser).toBeNull();
    },
  );

  test("it opens with its people's pictures where the start asks for no PIN", async () => {
    let ada = await openPhone();
    const [userNumber, thumbBase64] = ["300000001", "his face"];
    const friend = { userNumber, userName: "Ben", secretKey: "ab", thumbBase64 };
    await ada.dbService.addFriend(friend, true);
    const chatId = createChatID(ada.userNumber, userNumber);
    await ada.dbService.addConversation({ chatId, chatContainIDs: [ada.userNumber, userNumber] });
    await enter(ada, PIN, true);
    ada = await ada.restart();
    await ada.corvelService.init();
    // Looks the picture up at the very moment of the navigation. Read afterwards, it would also be
    // found if it had come too late for the first sight of the list.
    const shown = vi.fn(() => ada.pictureAtHand(userNumber));
    ada.subscribeTo(ada.EListners.navigationListner, shown);
    startWithList(ada);
    await eventually(() => shown).toHaveReturnedWith(thumbBase64);
  });

  // Where a decoy is on, no PIN opens the list ahead of the engines. Both must wait alike, or the
  // quicker answer would give the real one away.
  test.each([
    ["real", PIN],
    ["decoy", DECOY_PIN],
  ])(
    "the %s PIN hurries the start where there is a decoy, and is no wrong one",
    async (kind, pin) => {
      const ada = await openPhone();
      await switchOnDecoyPin(ada);
      startWithList(ada);
      const entry = ada.handlePinCallback(pin);
      // Resolves once the entry has asked for the rest of the start, so what is checked below is
      // its waiting and not its beginning.
      await ada.whenStartHurried();
      await delay(50);
      // Still locked and without a list, for the real PIN as for the decoy.
      expect([ada.isAppLocked(), ada.navigations]).toEqual([true, []]);
      expect(await wrongCountOf(ada)).toBeUndefined();
      ada.endStart();
      expect(await entry).toEqual({ isAccepted: true });
      expect(ada.isConcealing()).toBe(kind === "decoy");
    },
  );

  // The app is ended after each answer, and each restart must find the guess on record. With a
  // reverse PIN switched on, the count has to go the same way.
  test.each(["an ordinary account", "one with a reverse PIN"])(
    "a wrong PIN is on record before anybody can tell that it is one, and the fourth is the last: %s",
    async (kind) => {
      let ada = await openPhone();
      if (kind !== "an ordinary account") await switchOnReversePin(ada);
      for (const count of [1, 2, 3, 4]) {
        startWithList(ada);
        const answered = ada.handlePinCallback(WRONG_PIN);
        // The rest of the start is asked for by the last one alone.
        if (count === 4) await ada.whenStartHurried();
        else expect(await answered).toMatchObject({ isAccepted: false, wrongAttempt: {} });
        ada = await ada.restart();
        expect(await wrongCountOf(ada)).toBe(count);
      }
      // Whoever ends the app there may set its clock ahead.
      ada.globalState.timeOffsetInMiliSeconds = HOUR_MS;
      // The fourth wrong PIN never got its answer, but the lockout was noted before the rest of
      // the start was asked for. So the right PIN, an hour later by the phone's clock, still leads
      // to the sign-out.
      expect(await enter(ada, PIN)).toBe(false);
      expect(ada.globalState.currentUser).toBeNull();
    },
  );
});

// The rows show which meaning wins where two fall on one PIN: a decoy equal to the real PIN opens
// the decoy, and a reverse PIN equal to the decoy erases. The third row shows that the reverse PIN
// is just a wrong one while it is switched off.
describe("what an entry means", () => {
  test.each([
    { entry: PIN, reverse: true, decoy: DECOY_PIN, opens: "chats" },
    { entry: WRONG_PIN, reverse: true, decoy: DECOY_PIN, opens: "nothing" },
    { entry: REVERSE_PIN, reverse: false, decoy: DECOY_PIN, opens: "nothing" },
    { entry: DECOY_PIN, reverse: true, decoy: DECOY_PIN, opens: "decoy" },
    { entry: PIN, reverse: false, decoy: PIN, opens: "decoy" },
    { entry: REVERSE_PIN, reverse: true, decoy: REVERSE_PIN, opens: "wiped" },
  ])("$entry with reverse $reverse and decoy $decoy: $opens", async (row) => {
    const { ada, ben } = await chatting();
    if (row.reverse) await switchOnReversePin(ada);
    await switchOnDecoyPin(ada, row.decoy);
    // A missed call names the friend as well, so the call log must go along with the chats when
    // they are wiped, and stay otherwise.
    const missed = { id: "call", from: ben.userNumber, to: ada.userNumber, status: "missed" };
    ada.prefService.setSetting("callLogData", JSON.stringify([missed]));

    await enter(ada, row.entry);

    // On the screen the two are the same, an empty list. What is left in the database and the call
    // log tells them apart below.
    const isConcealing = row.opens === "decoy" || row.opens === "wiped";
    const list = { routeName: "messages", params: { chats: [{ chatId: chatOf(ada, ben) }] } };
    expect(ada.isAppLocked()).toBe(row.opens === "nothing");
    expect(ada.isConcealing()).toBe(isConcealing);
    // An empty array is expected for a wrong PIN, so that even one stray navigation fails the
    // test.
    expect(ada.navigations).toMatchObject(
      row.opens === "nothing" ? [] : [isConcealing ? EMPTY_LIST : list],
    );
    const isKept = row.opens !== "wiped";
    expect(await textsOf(ada, ben)).toHaveLength(isKept ? 1 : 0);
    expect(ada.prefService.getSetting("callLogData").includes(ben.userNumber)).toBe(isKept);
  });

  // Here the real PIN and its reverse are the same digits, and the real one has to win, or the
  // owner would erase the chats by unlocking the phone.
  test("a PIN that reads the same both ways never erases", async () => {
    const { ada, ben } = await chatting();
    await switchOnReversePin(ada);
    await ada.corvelService.set({ pin: await createHash("1221"), digitPin: [..."1221"] });

    expect(await enter(ada, typed("1221"))).toBe(true);
    expect(await textsOf(ada, ben)).toHaveLength(1);
  });

  test("the decoy shows nothing, outlasts a wrong PIN, and ends with the real one", async () => {
    const { server, ada, ben } = await chatting();
    await switchOnDecoyPin(ada);
    await ada.dbService.getAndDispatchContacts();
    // A tapped push and an open tab are left from the real app. Both would lead on from the decoy,
    // so both must be gone once it opens.
    ada.globalState.setPushId = "CHAT_tapped";
    ada.globalState.activeTab = "groups";
    const isDecoyOnServer = () => server.store.accounts.get(ada.userNumber).profile.isDecoyMode;
    // The whole store as text, so that the friend's number is found wherever it may be left.
    const shown = () => JSON.stringify(ada.appStore.getState());
    expect(shown()).toContain(ben.userNumber);

    await enter(ada, DECOY_PIN);
    // As when a message or a friend's news arrives behind the decoy.
    await ada.dbService.getAndDispatchContacts();
    await ada.dbService.refreshUnreadBadge();
    // Ben's text is still unread in the database, but the count that is shown must not admit it.
    expect(ada.appStore.getState().unreadChatCount).toBe(0);
    expect(shown()).not.toContain(ben.userNumber);
    expect(ada.globalState).toMatchObject({ setPushId: null, activeTab: "messages" });
    await eventually(isDecoyOnServer).toBe(true);

    expect(await enter(ada, WRONG_PIN)).toBe(false);
    // The wrong PIN leaves the lock up and the decoy behind it. If it ended the decoy, whatever is
    // shown at the lock could change.
    expect([ada.isAppLocked(), ada.isConcealing()]).toEqual([true, true]);

    await enter(ada, PIN);
    expect(ada.isConcealing()).toBe(false);
    // One empty object matches a list with exactly one chat, whatever that holds.
    expect(ada.navigations.at(-1)).toMatchObject({ params: { chats: [{}] } });
    await eventually(shown).toContain(ben.userNumber);
    // The refreshed count and the server's mark come back after the real PIN has been answered,
    // hence the polling.
    await eventually(() => ada.appStore.getState().unreadChatCount).toBe(1);
    await eventually(isDecoyOnServer).toBe(false);
  });

  // Follows the icon through each way by which a decoy might be forgotten: the lock, leaving it, a
  // sign-out with a new sign-in, and a fresh start.
  test("the app's icon counts nothing from a decoy on until the real PIN, whatever is tried meanwhile", async () => {
    const server = await openServer();
    const ada = await openGuardedWith(server, loadWithBadge);
    const ben = await openGuarded(server, "Ben");
    await befriend(ada, ben);
    await say(ben, ada, "meet at nine");
    await eventually(() => ada.dbService.getTotalConversationsCount()).toBe(1);
    await switchOnDecoyPin(ada);
    // The phone records what it asks of its device. The last badge it set is what the icon shows
    // now.
    const lastCount = ({ device }: Pick<Guarded, "device">) =>
      device.acts.findLast(([act]) => act === "setBadgeCount")?.[1];
    async function recount(phone: Pick<typeof ada, "device" | "updateNotificationBadge">) {
      await phone.updateNotificationBadge();
      return lastCount(phone);
    }
    expect(await recount(ada)).toBe(1);
    await enter(ada, DECOY_PIN);
    ada.checkSixDigit();
    await ada.leaveDecoy();
    // Leaving the decoy for a forgotten PIN proves nobody's identity, so the count stays at zero
    // until the real PIN is typed.
    expect(await recount(ada)).toBe(0);
    await enter(ada, PIN);
    // No recount is asked for here: the real PIN has to bring the number back by itself.
    await eventually(() => lastCount(ada)).toBe(1);

    await enter(ada, DECOY_PIN);
    await ada.signoutProcess({});
    await ada.switchUserWithoutKeyChange(ada);
    expect(await recount(ada)).toBe(0);
    // Nobody has typed anything since this start.
    const device = ada.device.restart();
    // A new app on the same device, so the zero has to come from what was stored and not from
    // memory.
    const started = await openPhone(server, { device, load: loadWithBadge });
    started.globalState.currentUser = ada.userNumber;
    expect(await recount(started)).toBe(0);
  });

  test("a forgotten PIN leads out of the decoy behind its lock, but not while that is being opened", async () => {
    const { ada } = await chatting();
    await switchOnDecoyPin(ada);
    await enter(ada, DECOY_PIN);
    // Deliberately not awaited: the attempt to leave falls into the time in which the decoy is
    // still being opened, and must be turned down.
    const opened = enter(ada, DECOY_PIN);
    expect([await ada.leaveDecoy(), await opened]).toEqual([false, true]);
    expect([ada.isAppLocked(), ada.isConcealing()]).toEqual([false, true]);

    ada.checkSixDigit();
    expect(await ada.leaveDecoy()).toBe(true);
    // Locked but no longer concealing: what lies behind the lock is the real app again, and it
    // still takes the real PIN to see it.
    expect([ada.isAppLocked(), ada.isConcealing()]).toEqual([true, false]);
    await enter(ada, PIN);
    expect(ada.navigations.at(-1)).toMatchObject({ params: { chats: [{}] } });
  });

  test("what is still to be said as a decoy opens is said to nobody", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("@/core/alerts")),
    }));
    await switchOnDecoyPin(ada);
    ada.checkSixDigit();
    // Speaks every five milliseconds while the lock is up, so that some alert and some message
    // fall right before the decoy opens. They name a friend, and must be gone by then.
    const saying = setInterval(() => {
      if (!ada.isAppLocked()) return;
      ada.alertService.show("Ben takes no messages");
      ada.showMessage("Forwarded to Ben");
    }, 5);
    expect((await ada.handlePinCallback(DECOY_PIN)).isAccepted).toBe(true);
    clearInterval(saying);
    // Leaves time for anything that was still on its way to the screen.
    await delay(200);
    expect([ada.alerts(), ada.toastRequest.get()]).toEqual([[], undefined]);
  });

  test("what the owner had asked for is answered once the decoy is closed", async () => {
    const { ada, ben } = await chatting();
    await switchOnDecoyPin(ada);
    // The request reaches the server, but the answer is held back until after the decoy has
    // opened.
    const release = ada.line.hold("down");
    const answers: string[] = [];
    const blocking = ada.apiService.blockFriend({ friendNumber: ben.userNumber });
    void blocking.then(({ status }) => answers.push(status));
    await enter(ada, DECOY_PIN);
    release();
    await delay(200);
    // Whoever waits for the answer would go on with real work, and perhaps show it, so the promise
    // stays open while the decoy does.
    expect(answers).toEqual([]);
    // The lock closes the decoy, and with that the held answer is let through. The real PIN isn't
    // needed for it.
    ada.checkSixDigit();
    await eventually(() => answers).toEqual(["ok"]);
  });

  test("and that waits for no decoy from which the account was logged out", async () => {
    const { ada, ben } = await chatting();
    await switchOnDecoyPin(ada);
    const release = ada.line.hold("down");
    const blocking = ada.apiService.blockFriend({ friendNumber: ben.userNumber });
    // Success or failure doesn't matter here, only that the promise comes to an end. After the
    // sign-out no lock would close this decoy, so a promise still waiting for one would hang for
    // good.
    const isOver = blocking.then(
      () => true,
      () => true,
    );
    await enter(ada, DECOY_PIN);
    await ada.signoutProcess({ skipServerLogout: true });
    release();
    expect(await isOver).toBe(true);
  });

  test("a sign-in that still connects as a decoy opens leads on only once that is closed", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("../session/connect")),
    }));
    await switchOnDecoyPin(ada);
    await ada.goOffline();
    // Only `setTimeout` is faked, so that the twenty seconds of waiting for a connection pass at
    // once while the database goes on in real time.
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    const leadOn = vi.fn();
    void ada.connectLoginSocket(ada).then(leadOn);
    await enter(ada, DECOY_PIN);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(leadOn).not.toHaveBeenCalled();
    // Given back before the polling below, which needs time that passes by itself.
    vi.useRealTimers();
    ada.checkSixDigit();
    await eventually(() => leadOn.mock.calls).toHaveLength(1);
  });

  test("a backup that is found as a decoy opens is offered only once that is closed", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("@/core/engines/backup")),
      ...(await import("@/account/login/flow/finishLogin")),
    }));
    await switchOnDecoyPin(ada);
    // Filled in by the promise just below, whose function runs at once. The test can then decide
    // when the backup is found.
    let find = (_isFound: boolean) => {};
    const asked = new Promise<boolean>((resolve) => {
      find = resolve;
    });
    vi.spyOn(ada.backupEngine, "ask").mockReturnValue(asked);
    const stops = ada.stopsForRestore("login");
    await enter(ada, DECOY_PIN);
    find(true);
    await delay(50);
    const offer = expect.objectContaining({ routeName: "RestoreBackupScreen" });
    // The backup was found behind the decoy. Offering it there would tell that the account has
    // real chats.
    expect(ada.navigations).not.toContainEqual(offer);
    ada.checkSixDigit();
    // The flow that asked has been waiting all along and gets its answer now, so the sign-in stops
    // for the offer as it would have without a decoy.
    expect(await stops).toBe(true);
    expect(ada.navigations).toContainEqual(offer);
  });

  test("the decoy has nothing to say of real work that fails, but for a dead line", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("@/api/tellFailure")),
    }));
    await switchOnDecoyPin(ada);
    // The same failure is reported three times: it speaks at the lock, its alert is cleared as the
    // decoy opens, and behind the decoy it turns into a word about the connection that names no
    // real work.
    const failToSend = () => ada.alertFailure("Sending", new ExpectedError("No line"), "Not sent");
    ada.checkSixDigit();
    failToSend();
    await eventually(ada.alerts).toEqual(["Not sent"]);
    expect((await ada.handlePinCallback(DECOY_PIN)).isAccepted).toBe(true);
    expect(ada.alerts()).toEqual([]);
    failToSend();
    await eventually(ada.alerts).toEqual([expect.stringMatching(/connection/)]);
  });
});

describe("wrong PINs", () => {
  test("count across kills, and the fourth signs out", async () => {
    let ada = await openGuarded(await openServer());
    for (const _ of [1, 2]) {
      await enter(ada, WRONG_PIN);
      ada = await ada.restart();
    }
    ada.checkSixDigit();
    const { wrongAttempt } = await ada.handlePinCallback(WRONG_PIN);
    // The third wrong PIN is still answered with a warning. The count on the screen and the time
    // are those of a person who has one try left.
    expect(wrongAttempt).toEqual({ onScreenCount: 2, lockedTime: "15 minutes" });

    // Sent together, the right PIN must still come too late.
    const outcomes = await Promise.all([enter(ada, WRONG_PIN), enter(ada, PIN)]);

    // Both were sent at once, but entries are taken one at a time. The wrong one has signed the
    // account out before the right one is looked at, so that is refused as well.
    expect(outcomes).toEqual([false, false]);
    expect(ada.globalState.currentUser).toBeNull();
    expect(ada.isAppLocked()).toBe(false);
    expect(ada.navigations).toMatchObject([{ routeName: "intializing" }]);
    // Without the remembered password the account can't be opened again by a short way; it takes a
    // full sign-in.
    expect((await ada.dbService.getRememberAccount(ada.userNumber))?.password).toBeFalsy();
  });

  test.each([
    { when: "while the lockout runs", laterMs: 0 },
    { when: "after it has run out", laterMs: HOUR_MS },
  ])("a kill before the sign-out buys no more guesses $when", async ({ laterMs }) => {
    const killed = await openGuardedWith(await openServer(), loadWithGuesses);
    for (const _ of [1, 2, 3]) await enter(killed, WRONG_PIN);
    // This step follows the noting of the lockout and never ends here, so the app is killed with
    // the lockout on record and the account still signed in.
    vi.spyOn(killed.dbService, "updateRememberedAccountPassword").mockReturnValue(
      new Promise(() => {}),
    );
    void enter(killed, WRONG_PIN);
    await eventually(() => killed.prefs.LOCKOUT_OWED.of(killed.userNumber).get()).toBe(true);
    const ada = await killed.restart();
    ada.globalState.timeOffsetInMiliSeconds = laterMs;
    // The right password forgives the counted guesses, but must not lift a lockout that is already
    // owed. The right PIN below still meets the sign-out.
    await ada.forgiveGuesses(ada.userNumber, "password", typed("its right password"));

    expect(await enter(ada, PIN)).toBe(false);

    expect(ada.globalState.currentUser).toBeNull();
    expect(ada.navigations).toMatchObject([{ routeName: "intializing" }]);
  });

  test("count in the open app as well, where a PIN is asked for before it is changed", async () => {
    const ada = await openGuarded(await openServer());
    // One wrong PIN and then the real one, so that the count begins at zero again. Otherwise the
    // sign-out would come a guess earlier than the loop below expects.
    await enter(ada, WRONG_PIN);
    await enter(ada, PIN);
    expect(await ada.provePin(PIN)).toEqual({ isRight: true });
    for (const _ of [1, 2, 3])
      expect(await ada.provePin(WRONG_PIN)).toMatchObject({
        isRight: false,
        wrongAttempt: expect.any(Object),
      });
    // The fourth has no `wrongAttempt`: the account is signed out, and there is nobody left to
    // warn.
    expect(await ada.provePin(WRONG_PIN)).toEqual({ isRight: false });
    expect(ada.globalState.currentUser).toBeNull();
  });

  // Behind the empty app, a page that refused the PIN which had opened it, or took another, would
  // show that it isn't the real one.
  test.each([DECOY_PIN, REVERSE_PIN])(
    "whatever asks for the PIN takes the one that has opened the empty app, and not the real one: %s",
    async (shown) => {
      const ada = await openGuardedWith(await openServer(), async () => ({
        ...(await load()),
        ...(await import("@/core/appLock")),
        ...(await import("@/core/ownerHere")),
      }));
      await switchOnDecoyPin(ada);
      await switchOnReversePin(ada);
      await enter(ada, shown);
      expect(await ada.provePin(PIN)).toMatchObject({ isRight: false });
      expect(await ada.provePin(shown)).toEqual({ isRight: true });
      expect(ada.isOwnerHere()).toBe(true);

      await enter(ada, PIN);
      // Being admitted behind the decoy doesn't carry over: after the real PIN, the pages ask for
      // themselves again.
      expect(ada.isOwnerHere()).toBe(false);
    },
  );

  // Being sent away from such a page is remembered, so that the PIN typed at the lock serves for
  // both and isn't asked for twice.
  test("whoever comes back after long to a page that needs the PIN types it once, at the lock", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("@/core/appLock")),
      ...(await import("@/core/ownerHere")),
    }));
    await ada.provePin(PIN);
    ada.checkSixDigit();
    ada.dismissOwner("away");
    expect([ada.mayStayOpen(), ada.isOwnerHere()]).toEqual([true, false]);
    // Opens the chats as the skip window does, without a typed PIN. That admits nobody, so the
    // page may not stay open.
    ada.openChats(ada.userNumber, ada.TYPED_RECENTLY);
    expect(ada.mayStayOpen()).toBe(false);
    await enter(ada, PIN);
    expect(ada.isOwnerHere()).toBe(true);

    ada.dismissOwner("away");
    // Dismissed without "away", the page is over and done with, and the PIN typed at the lock no
    // longer admits anybody to it.
    ada.dismissOwner();
    await enter(ada, PIN);
    expect(ada.isOwnerHere()).toBe(false);
  });

  // The skip window opens the chats without any proof, so a wrong PIN that is on record must stay
  // there. Otherwise it would win somebody new guesses.
  test("a PIN that needn't be entered forgives none", async () => {
    const ada = await openGuarded(await openServer());
    await enter(ada, PIN, true);
    await ada.dbService.addLockedAccount(ada);
    await ada.unlockIfWaived();
    expect(await wrongCountOf(ada)).toBe(1);
  });

  test("whoever types the decoy in between wins no guess, and the owner gets in by signing in", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("@/account/login/flow/SignIn")),
    }));
    await switchOnDecoyPin(ada);
    await switchOnReversePin(ada);
    // Seven wrong PINs with decoys in between are still below the limit, and the real PIN forgives
    // them all.
    await guessBesideDecoy(ada, 7);
    expect(await enter(ada, PIN), "the eighth is still judged").toBe(true);

    // With eight, each further PIN counts as wrong without being judged, except for the decoy,
    // which goes on opening its empty app as if nothing had happened.
    await guessBesideDecoy(ada, 8);
    // The decoy in third place starts the visible count anew, so it takes the four real PINs after
    // it to reach the sign-out.
    const late = [PIN, REVERSE_PIN, DECOY_PIN, PIN, PIN, PIN, PIN];
    const outcomes: boolean[] = [];
    for (const entry of late) outcomes.push(await enter(ada, entry));
    expect(outcomes).toEqual(late.map((entry) => entry === DECOY_PIN));
    expect(ada.globalState.currentUser).toBeNull();

    // The way back for the owner: by the sign-in, which judges his PIN after the lockout has run
    // out, and after that the lock takes it, too.
    ada.globalState.timeOffsetInMiliSeconds = HOUR_MS;
    const signIn = new ada.SignIn(ada.userNumber);
    expect(await signIn.onLoginPin(PIN)).toEqual({ kind: "signedIn" });
    expect(await enter(ada, PIN)).toBe(true);
  });

  test("a day later they are forgiven, whatever was typed meanwhile, unless only the phone says so", async () => {
    const pass = openClock();
    const ada = await openGuardedWith(await openServer(), loadWithClock);
    await switchOnDecoyPin(ada);
    await guessBesideDecoy(ada, 8);
    // The hours add up over the calls. With `isToldTime` the server confirms the clock; without it
    // only the phone says that time has passed.
    async function enterAfter(hours: number, isToldTime = true): Promise<boolean> {
      pass(hours * HOUR_MS);
      if (isToldTime) ada.setClock(Date.now(), Date.now());
      return enter(ada, PIN);
    }
    // After 23 hours the day isn't over, though the server confirms the time. After 25 it is, but
    // only by the phone's clock, which anybody can set.
    expect(await enterAfter(23)).toBe(false);
    expect(await enterAfter(2, false)).toBe(false);
    // The computer slept right then, and whoever has woken it has typed nothing.
    pass(HOUR_MS);
    ada.setClock(Date.now(), Date.now());
    await delay(300);
    // An hour went by between the refusal and the server's word, far more than the five seconds
    // within which a refused PIN is looked at again.
    expect(ada.isAppLocked()).toBe(true);

    expect(await enterAfter(1, false)).toBe(false);
    // As right after a start: the PIN was typed before the server told the time.
    ada.setClock(Date.now(), Date.now());
    // Nothing is typed again: the entry that was just refused is judged anew as soon as the time
    // is certain, and opens the chats.
    await eventually(ada.isAppLocked).toBe(false);
    expect(ada.isConcealing()).toBe(false);
  });

  // Trying out the decoy in the open app counts as guessing, too. Two such tries, one decoy and
  // three wrong PINs must leave the owner below the limit that eight hidden guesses reach above.
  test("an owner who has chosen a decoy, tries it out and then mistypes gets in by his PIN", async () => {
    const ada = await openGuarded(await openServer());
    await enter(ada, PIN);
    for (const _ of [1, 2]) await ada.mayTryDecoy();
    await switchOnDecoyPin(ada);
    for (const entry of [DECOY_PIN, WRONG_PIN, WRONG_PIN, WRONG_PIN]) await enter(ada, entry);
    expect(await enter(ada, PIN)).toBe(true);
  });

  test("where each PIN counts as one, so does the reverse PIN, and erases nothing", async () => {
    const { ben, ...phones } = await chatting();
    let { ada } = phones;
    await switchOnDecoyPin(ada);
    await switchOnReversePin(ada);
    await guessBesideDecoy(ada, 8);
    const outcomes = [];
    for (const pin of [WRONG_PIN, DECOY_PIN, REVERSE_PIN]) {
      ada.checkSixDigit();
      outcomes.push(await ada.handlePinCallback(pin));
    }
    // The whole outcome is compared, warning included. A reverse PIN that was answered differently
    // from a wrong one would show that it is something special.
    expect(outcomes[2]).toEqual(outcomes[0]);

    ada = await ada.restart();
    // Nor may the erasure have been merely put off: after a restart and the owed work, both phones
    // still have the text.
    await ada.finishOwedErasures();
    expect([await textsOf(ada, ben), await textsOf(ben, ada)]).toEqual([
      ["meet at nine"],
      ["meet at nine"],
    ]);
  });

  describe("with one try left, and before the server has told the time,", () => {
    // Brings a phone to its last try and types `pin`: some hidden guesses, then `given`, then
    // three wrong ones. The line is cut, so the time stays uncertain until the test tells it.
    async function typeLast(pin: typeof PIN, { hours = 0, given = DECOY_PIN, hidden = 8 }) {
      const pass = openClock();
      const ada = await openGuardedWith(await openServer(), loadWithClock);
      await switchOnDecoyPin(ada);
      await switchOnReversePin(ada);
      await guessBesideDecoy(ada, hidden);
      for (const entry of [given, WRONG_PIN, WRONG_PIN, WRONG_PIN]) await enter(ada, entry);
      await ada.goOffline();
      pass(hours * HOUR_MS + 60_000);
      const entry = enter(ada, pin);
      // The lockout is on record before the app begins to wait for the time, which is what makes
      // ending it useless.
      await eventually(() => ada.prefs.LOCKOUT_OWED.of(ada.userNumber).get()).toBe(true);
      await delay(100);
      expect(ada.globalState.currentUser, "the sign-out waits").toBeTruthy();
      const tellTime = () => ada.setClock(Date.now(), Date.now());
      // The open entry travels inside an object. Returned by itself, an async function would wait
      // for it, and `tellTime` could never be called in between.
      return { ada, entry, tellTime };
    }

    // What decides is the day since the decoy: 25 hours forgive the hidden guesses and let the
    // last PIN be judged after all, 23 don't. A wrong PIN stays wrong either way.
    test.each([
      { pin: PIN, hours: 25, opens: "the chats" },
      { pin: REVERSE_PIN, hours: 25, opens: "an empty app" },
      { pin: WRONG_PIN, hours: 25, opens: "" },
      { pin: PIN, hours: 23, opens: "" },
    ])("$pin opens “$opens” $hours hours after a decoy", async ({ pin, hours, opens }) => {
      const { ada, entry, tellTime } = await typeLast(pin, { hours });
      tellTime();
      expect(await entry).toBe(opens !== "");
      if (opens) expect(ada.isConcealing()).toBe(opens === "an empty app");
      else expect(ada.globalState.currentUser).toBeNull();
    });

    test("a kill buys no guess", async () => {
      const { ada } = await typeLast(WRONG_PIN, { hours: 25 });
      const killed = await ada.restart();
      // The day was over and the PIN is right, but the noted lockout comes first after the
      // restart.
      expect(await enter(killed, PIN)).toBe(false);
      expect(killed.globalState.currentUser).toBeNull();
    });

    // Here the real PIN has forgiven everything, so there are no hidden guesses to reconsider. The
    // sign-out still waits for the time, since a quicker one would tell that no decoy had been
    // typed.
    test("the sign-out waits as long after the real PIN as after a decoy", async () => {
      const { ada, entry, tellTime } = await typeLast(WRONG_PIN, { given: PIN, hidden: 1 });
      tellTime();
      expect(await entry).toBe(false);
      expect(ada.globalState.currentUser).toBeNull();
    });
  });

  test.each([
    { change: "never", isChanged: false, runs: 4, length: 16 },
    // Without a line each reverse PIN takes three seconds here.
    { change: "elsewhere", isChanged: true, runs: 2, length: 6 },
  ])(
    "no series of them tells a decoy or a reverse PIN from the real one (changed $change)",
    async ({ isChanged, runs, length }) => {
      const server = await openServer();
      type Step = { isWrong: boolean; isAtPage: boolean; isKilled: boolean };

      /** What somebody sees who types them and the one that he was given, be it at the lock or at a page of the open app. */
      async function watch(given: typeof PIN, steps: Step[]): Promise<unknown[]> {
        // Each PIN gets a phone of its own with the same settings, and both a decoy and a reverse
        // PIN switched on, so that the typed PIN is the one difference.
        let ada = await openGuardedWith(server, loadWithGuesses);
        await switchOnDecoyPin(ada);
        await switchOnReversePin(ada);
        const seen: unknown[] = [];
        // The first entry is made with a line, so that the phone can settle the changed PIN with
        // the server; the rest of the series goes without one.
        if (isChanged) {
          await changeElsewhere(ada);
          seen.push(await enter(ada, given));
          await ada.goOffline();
        }
        for (const { isWrong, isAtPage, isKilled } of steps) {
          if (isKilled) ada = await ada.restart();
          ada.recallChangedPin();
          const pin = isWrong ? WRONG_PIN : given;
          // A page of the open app can be used only if something was typed since the last start
          // and the app isn't locked. In every other case the step goes to the lock.
          const isOpen = seen.length > 0 && !isKilled && !ada.isAppLocked();
          if (!(isAtPage && isOpen)) ada.checkSixDigit();
          const warning = ada.warningOnRecord();

          const outcome = ada.isAppLocked() ? ada.handlePinCallback(pin) : ada.provePin(pin);
          const judged = await outcome;
          // Everything that is shown to the person, with the times rounded: 14m 58s and 14m 51s
          // both become 15m 0s, as the runs don't take equally long.
          const notices = [...ada.alerts(), await ada.lockoutOf(ada.userNumber)];
          seen.push([warning, judged, notices.map(inFullMinutes)]);
          // The reverse PIN goes on erasing after its answer. Waiting for that keeps its work out
          // of the next step.
          await ada.chatsErased();
          // The sign-out ends the series, and the marker makes a series that ends earlier differ
          // from one that goes on.
          if (!ada.globalState.currentUser) return [...seen, "signed out"];
        }
        return seen;
      }

      for (const _ of Array.from({ length: runs })) {
        // Drawn once per run and then played with all three PINs, as only equal steps can be
        // compared. The message of the comparison prints them, so a failing series can be
        // repeated.
        const steps = Array.from({ length }, () => ({
          isWrong: Math.random() < 0.6,
          isAtPage: Math.random() < 0.4,
          isKilled: Math.random() < 0.1,
        }));
        const real = await watch(PIN, steps);
        for (const given of [DECOY_PIN, REVERSE_PIN]) {
          expect(await watch(given, steps), `${given}: ${JSON.stringify(steps)}`).toEqual(real);
        }
      }
    },
  );
});

test("decoys that are tried out in the open phone are guesses, and the third asks for the PIN", async () => {
  const ada = await openGuardedWith(await openServer(), loadWithGuesses);
  // The first two tries are let through without a lock. The third is refused and puts the lock up.
  expect([await ada.mayTryDecoy(), await ada.mayTryDecoy(), ada.isAppLocked()]).toEqual([
    true,
    true,
    false,
  ]);
  expect([await ada.mayTryDecoy(), ada.isAppLocked()]).toEqual([false, true]);
  // The same warning as after a third wrong PIN, so trying out decoys gives nobody more guesses
  // than the lock does.
  expect(ada.warningOnRecord(), "one try is left").toMatchObject({ onScreenCount: 2 });
  // The real PIN forgives them, and the try after it is the first of a new count.
  expect([await enter(ada, PIN), await ada.mayTryDecoy()]).toEqual([true, true]);

  // Wrong PINs on a page of the open app have used the others up.
  for (const _ of [2, 3]) await ada.provePin(WRONG_PIN);
  // That one try and the two wrong PINs make three, so the next try asks for the PIN again.
  expect([await ada.mayTryDecoy(), ada.isAppLocked()]).toEqual([false, true]);
  expect(await enter(ada, PIN)).toBe(true);
});

test("the skip window lasts twelve hours, across a restart", async () => {
  let ada = await openGuarded(await openServer());
  await enter(ada, PIN, true);
  await ada.corvelService.init();
  ada = await ada.restart();

  // Eleven hours are within the window: no lock appears, and the list opens without a PIN.
  ada.globalState.timeOffsetInMiliSeconds = 11 * HOUR_MS;
  ada.checkSixDigit();
  expect(ada.isAppLocked()).toBe(false);
  await eventually(() => ada.navigations).toMatchObject([{ routeName: "messages" }]);

  // One second past twelve hours is enough to ask again.
  ada.globalState.timeOffsetInMiliSeconds = 12 * HOUR_MS + 1000;
  ada.checkSixDigit();
  expect(ada.isAppLocked()).toBe(true);
});

test.each(["", "decoy"])(
  "an app that is left while its PIN is checked keeps its chats shut (%s before it)",
  async (before) => {
    const ada = await openGuardedWith(await openServer(), loadWithStart);
    await switchOnDecoyPin(ada, DECOY_PIN);
    // Not awaited, so that the real PIN lines up behind the decoy. The empty string of the plain
    // case skips this entry.
    const decoy = before && enter(ada, DECOY_PIN);
    const entry = enter(ada, PIN);
    await decoy;
    ada.device.setAppState("background");
    // Somebody else may be back before the answer.
    ada.device.setAppState("active");
    // The app is in front again by the time the PIN has been judged, so looking at its state then
    // would say nothing. That it was left in between has to be remembered from the moment of
    // typing.
    expect([await entry, ada.mayShowChats()]).toEqual([false, false]);
  },
);

describe("the reverse PIN", () => {
  test.each(["online", "offline", "offline for days"])(
    "wipes every copy, and the friend's too (%s)",
    async (line) => {
      // The last case moves the system time, which would otherwise stay moved for the tests that
      // follow.
      onTestFinished(() => void vi.useRealTimers());
      const { ada, ben } = await chatting();
      await switchOnReversePin(ada);
      const chatId = chatOf(ada, ben);
      // A draft, like the pictures below, lies outside the messages' table. Each such place has to
      // be emptied separately, and each is looked at after the PIN.
      ada.prefService.setSetting(`draft_${chatId}_${ada.userNumber}`, '{"value":"on my way"}');
      const copies = [
        "/cache/picture.jpg",
        `${ada.globalState.directoryUrl}/cached_images/1_a-friend.jpg`,
      ];
      for (const path of copies) await ada.device.files.write(path, "a copy");
      if (line !== "online") await ada.goOffline();

      expect(await enter(ada, REVERSE_PIN)).toBe(true);

      expect(await ada.dbService.getConversations()).toEqual([]);
      expect(await textsOf(ada, ben)).toEqual([]);
      expect(ada.dbService.getLastMessageForChatInPreferences(chatId)).toBeNull();
      expect(ada.prefService.getSetting(`draft_${chatId}_${ada.userNumber}`)).toBe("");
      for (const path of copies) expect(await ada.device.files.exists(path)).toBe(false);
      // The friend herself or himself stays: what is erased is the chats, not the contacts.
      expect(await ada.dbService.getFriendByNumber(ben.userNumber)).toBeTruthy();

      // Three days go by before the phone has a line again. The order to erase must not have
      // lapsed by then.
      if (line === "offline for days") vi.setSystemTime(Date.now() + 72 * HOUR_MS);
      if (line !== "online") await ada.goOnline();
      await eventually(() => textsOf(ben, ada)).toEqual([]);
      // The server's list of chats may have come before the event of the erasure.
      await ada.transport.conversationsMerged();
      // Looked at a second time, since the server's list could have brought the chat back after
      // the phone had emptied it.
      expect(await ada.dbService.getConversations()).toEqual([]);
    },
  );

  test.each([
    { room: "with room kept for it", keepsRoom: true, line: "offline" },
    { room: "that has used that up", keepsRoom: false, line: "offline" },
    { room: "that has used that up", keepsRoom: false, line: "online" },
  ])("takes the chats on a full phone $room, whenever the app is ended ($line)", async (phone) => {
    const { server, ben, ...phones } = await chatting();
    let { ada } = phones;
    await switchOnReversePin(ada);
    // Ends the app ever later in the erasure, with a new text each time. The same phone goes
    // through all four rounds, so what one round leaves behind would harm the next.
    for (const requests of [8, 14, 20, 26]) {
      await say(ben, ada, "at ten, then");
      await eventually(() => textsOf(ada, ben)).toContain("at ten, then");
      await allQuiet(server, ada, ben);
      if (phone.line === "offline") await ada.goOffline();
      ada.device.setDiskFull(true, { sparesDatabase: true, keepsRoom: phone.keepsRoom });
      ada.device.killAfter(requests);
      // The entry may be done before the app has made that many requests, so whichever comes first
      // ends the wait.
      await Promise.race([ada.device.killed, enter(ada, REVERSE_PIN)]);

      ada = await ada.restart();
      ada.device.setDiskFull(false);
      // Finishes at the start what the kill has cut short, before any chat could be seen, and
      // still without the friends having been told.
      await ada.eraseBeforeShowing();
      // The number of requests is compared along with the texts just so that a failure says in
      // which round it happened.
      expect([requests, await textsOf(ada, ben)]).toEqual([requests, []]);
      await ada.goOnline();
      await ada.finishReversePin();
      await eventually(() => textsOf(ben, ada)).toEqual([]);
    }
  });

  test.each([
    { wasFull: true, requests: 8 },
    { wasFull: false, requests: 12 },
  ])(
    "takes nothing twice on a phone that has no room to note its end (nor its beginning: $wasFull)",
    async ({ wasFull, requests }) => {
      const { ben, ...phones } = await chatting();
      let { ada } = phones;
      // Full in such a way that the reserve for the erasure is gone, too, so that the phone can't
      // write down how far it has come.
      const fillDisk = () =>
        ada.device.setDiskFull(true, { sparesDatabase: true, keepsRoom: false });
      await switchOnReversePin(ada);
      await ada.goOffline();
      // Filled before the PIN, the disk keeps the beginning from being noted; filled after the
      // restart, it keeps only the end from it.
      if (wasFull) fillDisk();
      ada.device.killAfter(requests);
      await Promise.race([ada.device.killed, enter(ada, REVERSE_PIN)]);

      ada = await ada.restart();
      fillDisk();
      await ada.eraseBeforeShowing();
      expect(await textsOf(ada, ben)).toEqual([]);
      expect(await enter(ada, PIN)).toBe(true);
      await ada.sendText({ to: ben.userNumber, text: "a new beginning" });
      ada = await ada.restart();
      // The erasure could never be noted as finished, so this start may meet it again. It must not
      // take the text that was written since.
      await ada.eraseBeforeShowing();
      expect(await textsOf(ada, ben)).toEqual(["a new beginning"]);
    },
  );

  test("takes what a full disk has kept before the real PIN opens anything", async () => {
    const { ada, ben } = await chatting();
    await switchOnReversePin(ada);
    const { deleteAllConversationsofRemovedAccounts: erase } = ada.dbService;
    const erasing = vi.spyOn(ada.dbService, "deleteAllConversationsofRemovedAccounts");
    // Just once, the disk becomes full at the moment when the real erasure begins, so the PIN has
    // been taken and the chats are still there.
    erasing.mockImplementationOnce((account) => {
      ada.device.setDiskFull(true);
      return erase(account);
    });
    expect(await enter(ada, REVERSE_PIN)).toBe(true);
    // The PIN was accepted and the empty app is open, although the text is still in the database.
    // That is the state which the rest of the test has to clear up.
    expect(await textsOf(ada, ben)).toEqual(["meet at nine"]);
    // What comes meanwhile waits for that, and no clock begins a new connection for it.
    const lost = vi.fn();
    // Any change of the connection would call this. Three and a half seconds without one show that
    // the text held back isn't taken for a dead line.
    const stop = ada.socketState.subscribe(lost);
    await say(ben, ada, "at ten, then");
    await delay(3500);
    stop();
    expect(lost).not.toHaveBeenCalled();
    ada.device.setDiskFull(false);
    // The real PIN ends the concealment, so the overdue erasure has to be done before the chats
    // open. Ben's later text arrives after it and stays.
    expect(await enter(ada, PIN)).toBe(true);
    expect(await textsOf(ada, ben)).not.toContain("meet at nine");
    await eventually(() => textsOf(ada, ben)).toEqual(["at ten, then"]);
  });

  test("takes what a full disk has kept after a sign-out, too", async () => {
    const { ada } = await chatting();
    await switchOnReversePin(ada);
    const messages = () => ada.dbService.getTotalMessages(ada.userNumber);
    const erasing = vi.spyOn(ada.dbService, "deleteAllConversationsofRemovedAccounts");
    // Every attempt fails until the spy is taken away, the one after the sign-out included.
    erasing.mockRejectedValue(new DOMException("No space", "QuotaExceededError"));
    await enter(ada, REVERSE_PIN);
    await ada.signoutProcess();
    await ada.finishOwedErasures();
    expect(await messages()).toBe(1);
    erasing.mockRestore();
    // Once the disk lets it, the erasure is made up for, although the account is no longer signed
    // in.
    await ada.requireErased(ada.userNumber);
    expect(await messages()).toBe(0);
  });

  test("takes what comes in from before it while it erases, and nothing that is written since", async () => {
    const { server, ada, ben } = await chatting();
    await switchOnReversePin(ada);
    await ada.goOffline();
    // Written before the PIN but not yet delivered: it belongs to what has to go.
    await say(ben, ada, "at ten, then");
    const { deleteAllConversationsofRemovedAccounts: erase } = ada.dbService;
    const erasing = vi.spyOn(ada.dbService, "deleteAllConversationsofRemovedAccounts");
    // Connects in the middle of the erasure, so that the old text and a new one arrive together
    // before the messages are deleted, and another one right after.
    erasing.mockImplementation(async (account) => {
      await ada.goOnline();
      await say(ben, ada, "are you there?");
      await ada.transport.conversationsMerged();
      await erase(account);
      await say(ben, ada, "hello?");
    });
    await enter(ada, REVERSE_PIN);
    await caughtUp(server, ada);
    // What counts is when a text was written, not when it came in: the one from before the PIN is
    // gone, and both later ones are kept.
    expect(await textsOf(ada, ben)).toEqual(["are you there?", "hello?"]);
    await eventually(() => ada.dbService.getConversations()).toMatchObject([
      { chatId: chatOf(ada, ben) },
    ]);
  });

  test.each([
    { clock: "right", aheadBy: 0, isStartedAnew: true },
    { clock: "two days ahead", aheadBy: 48, isStartedAnew: false },
    { clock: "two days behind", aheadBy: -48, isStartedAnew: true },
    { clock: "two days ahead", aheadBy: 48, isStartedAnew: true },
  ])(
    "entered offline, takes what waited for the phone by then, by a clock that is $clock (started anew: $isStartedAnew)",
    async ({ aheadBy, isStartedAnew }) => {
      const { server, ada, ben } = await chatting();
      await switchOnReversePin(ada);
      await ada.goOffline();
      await say(ben, ada, "at ten, then");
      let phone = await ada.restart();
      // The wrong time is set in memory and in the preferences, so that it outlasts the restart in
      // those cases that have one.
      phone.globalState.timeOffsetInMiliSeconds += aheadBy * HOUR_MS;
      phone.prefs.timeOffsetInMiliSeconds.set(phone.globalState.timeOffsetInMiliSeconds);
      expect(await enter(phone, REVERSE_PIN)).toBe(true);
      await say(ben, ada, "are you there?");
      if (isStartedAnew) phone = await phone.restart();
      await phone.goOnline();
      await allTold(phone);
      await caughtUp(server, phone);
      // Ben wrote one text before the PIN and one after it, and both wait at the server. The line
      // between them must not depend on the phone's own clock, which is off by two days in some
      // rows.
      expect(await textsOf(phone, ben)).toEqual(["are you there?"]);
      await eventually(() => textsOf(ben, phone)).toEqual(["are you there?"]);
    },
  );

  test("entered offline, takes what was there by then, and no invitation that came since", async () => {
    const loadMore = async () => ({
      ...(await load()),
      ...(await import("@/groups/actions")),
      ...(await import("@/messaging/control/chats/erasing")),
    });
    const server = await openServer();
    const ada = await openGuardedWith(server, loadMore);
    const ben = await openGuardedWith(server, loadMore, "Ben");
    await befriend(ada, ben);
    await say(ben, ada, "are you coming?");
    await ada.groupActions.create({ name: "Walkers", members: [] });
    const members = [ada.userNumber];
    const { groupId } = await ben.groupActions.create({ name: "Swimmers", members });
    // The chat with Ben, Ada's own group and the invitation to Ben's.
    await eventually(() => ada.dbService.getConversations()).toHaveLength(3);
    await switchOnReversePin(ada);
    await ada.goOffline();
    // The server hears of these first, and of the PIN behind them.
    await ada.groupActions.accept(groupId);
    // Two orders queue up before the PIN: the accepted invitation and the erased chat. The server
    // carries them out first, and neither may bring a chat back.
    await ada.eraseChatForMe(chatOf(ada, ben));
    await say(ben, ada, "hello?");
    await enter(ada, REVERSE_PIN);
    await ben.groupActions.create({ name: "Runners", members });
    // Set up before the phone connects, so that it also sees a chat that is listed and removed
    // again at once.
    const listing = vi.spyOn(ada.dbService, "addConversation");
    await ada.goOnline();
    await ada.transport.conversationsMerged();
    await allTold(ada);
    // The one that remains is the invitation from after the PIN; everything from before it is
    // gone.
    await eventually(() => ada.dbService.getConversations()).toMatchObject([
      { groupName: "Runners" },
    ]);
    // The group isn't listed even for a moment, though the server still had it in its list.
    expect(listing.mock.calls.map(([chat]) => chat.groupName)).not.toContain("Walkers");
  });

  test("reaches the friends, and stays in force, though a self-destruct is due by the next start", async () => {
    const { server, ada, ben } = await chatting();
    // The server will hand the text over again.
    vi.spyOn(server.store.inbox, "remove").mockImplementation(() => {});
    server.store.accounts.update(ada.userNumber, { isSelfDestruct: true, selfDestruct: "604800" });
    await switchOnReversePin(ada);
    await ada.goOffline();
    // This step never ends here, so the restart below comes while the erasure is still under way
    // and the friends haven't been reached.
    const reached = vi.spyOn(ada.dbService, "recordErasureOfAll");
    reached.mockReturnValue(new Promise(() => {}));
    void enter(ada, REVERSE_PIN);
    await eventually(() => reached.mock.calls.length).toBe(1);

    const restarted = await ada.restart();
    restarted.prefService.setSetting(`SELF_DESTRUCTION_ID_${ada.userNumber}`, 604_800);
    // A time long past, so that the self-destruct is due at the very start that should also finish
    // the erasure.
    restarted.prefService.setSetting(`SELF_DESTRUCTION_TIME_${ada.userNumber}`, 1);
    await restarted.eraseBeforeShowing();
    // The self-destruct has signed the account out. The order to the friends must survive that.
    expect(restarted.globalState.currentUser).toBeNull();

    restarted.line.restore();
    await restarted.apiService.setAPIInstance();
    // The same account is opened on the restarted phone again, since what is owed to the friends
    // can be sent only in its name.
    await makeCurrent(restarted, ada);
    await restarted.goOnline();
    await eventually(() => textsOf(ben, ada)).toEqual([]);
    await say(ben, ada, "are you free?");
    await eventually(() => textsOf(restarted, ben)).toContain("are you free?");
    // The server hands the first text over again, as its removal from the inbox is switched off.
    // It is from before the PIN and must not reappear.
    expect(await textsOf(restarted, ben)).toEqual(["are you free?"]);
  });

  // Two moments for the kill: before anything is deleted, and after the chats are empty but before
  // that is recorded.
  test.each([
    ["as it begins", "deleteAllConversationsofRemovedAccounts"],
    ["before the chats are closed", "recordErasureOfAll"],
  ] as const)("reaches the friends also if the app is killed %s", async (_, step) => {
    const { ada, ben } = await chatting();
    await switchOnReversePin(ada);
    const reached = vi.spyOn(ada.dbService, step).mockReturnValue(new Promise(() => {}));
    void enter(ada, REVERSE_PIN);
    await eventually(() => reached.mock.calls.length).toBe(1);

    // Cut before the restart, so that the new start has to erase by itself and can't tell anybody
    // yet.
    ada.device.setConnected(false);
    const restarted = await ada.restart();
    await restarted.eraseBeforeShowing();
    const connected = restarted.goOnline();
    // Runs while the phone is still connecting, so telling the friends and fetching the server's
    // list overlap.
    await restarted.finishReversePin();
    await eventually(() => textsOf(ben, ada)).toEqual([]);
    await connected.then(restarted.transport.conversationsMerged);
    expect(await restarted.dbService.getConversations()).toEqual([]);

    await say(ben, restarted, "are you free?");
    await eventually(() => textsOf(restarted, ben)).toEqual(["are you free?"]);
    // Called again after it has done its work: it must find nothing owed, or Ben's new text would
    // go, too.
    await restarted.finishReversePin();
    expect(await textsOf(ben, restarted)).toEqual(["are you free?"]);
  });

  test("spares what is written after it by a friend whose clock runs ahead", async () => {
    const { ada, ben } = await chatting();
    await switchOnReversePin(ada);
    // Ben's texts bear a time four seconds ahead, so the one sent just before the PIN seems to be
    // younger than it.
    ben.globalState.timeOffsetInMiliSeconds += 4000;
    await say(ben, ada, "at ten");
    await eventually(() => textsOf(ada, ben)).toHaveLength(2);
    await enter(ada, REVERSE_PIN);
    await enter(ada, PIN);
    await ada.transport.conversationsMerged();
    // That text has gone as well, though by its own time it came after the PIN.
    expect(await ada.dbService.getConversations()).toEqual([]);

    await say(ben, ada, "are you there?");
    await eventually(() => ada.dbService.getConversations()).toMatchObject([
      { chatId: chatOf(ada, ben) },
    ]);
  });

  test("entered offline again, while the start tells of the first, lists no chat and no call", async () => {
    const { server, ada, ben } = await chatting();
    const [caller, receiver] = [ben.userNumber, ada.userNumber];
    const names = { callerName: "Ben", receiverName: "Ada" };
    const call = { pushId: "", caller, receiver, isAudioCall: true, status: ECallType.MISSED };
    // A missed call at the server, which the phone could fetch again after its own log is empty.
    server.store.calls.add({ ...call, ...names });
    await switchOnReversePin(ada);
    await ada.goOffline();
    const telling = vi.spyOn(ada.dbService, "getAllFriendsNumbers");
    // The first erasure gets stuck at telling the friends, so the restarted phone still owes that
    // when the PIN is typed a second time.
    telling.mockReturnValue(new Promise(() => {}));
    void enter(ada, REVERSE_PIN);
    await eventually(() => telling.mock.calls).not.toEqual([]);

    const restarted = await ada.restart();
    const finishing = restarted.finishReversePin();
    const { deleteAllConversationsofRemovedAccounts: erase } = restarted.dbService;
    const erasing = vi.spyOn(restarted.dbService, "deleteAllConversationsofRemovedAccounts");
    // Holds the second erasure back until the first has been finished. If the end of the first
    // also struck off the second, the server's list would bring the chat back.
    erasing.mockImplementation((account) => finishing.then(() => erase(account)));
    await enter(restarted, REVERSE_PIN);
    await restarted.goOnline();
    await allTold(restarted);
    await restarted.transport.conversationsMerged();
    expect(await restarted.dbService.getConversations()).toEqual([]);
    expect(server.store.calls.latest(receiver, 9, 0)).toEqual([]);
  });

  test.each([
    ["real", PIN],
    ["decoy", DECOY_PIN],
  ])("works before the server has heard of it, behind the %s PIN", async (_, opened) => {
    const loadMore = async () => ({
      ...(await load()),
      ...(await import("../security/protections")),
    });
    const ada = await openGuardedWith(await openServer(), loadMore);
    await switchOnDecoyPin(ada);
    // The first message to the server fails, so at first the phone alone knows of the switch.
    const send = vi.spyOn(ada.apiService, "reversePinToggle");
    send.mockRejectedValueOnce(new ExpectedError("No line"));
    await ada.setProtection("isReversePinEnabled", true);
    await eventually(() => send.mock.calls).toHaveLength(1);
    // Neither opening the chats nor the decoy may replace the phone's setting by the server's
    // older one; the reverse PIN typed next has to work.
    await enter(ada, opened);
    expect(await enter(ada, REVERSE_PIN)).toBe(true);
  });

  test("is told to a server that was busy, though the connection stands", async () => {
    const loadMore = async () => ({
      ...(await load()),
      ...(await import("../security/protections")),
    });
    const server = await openServer();
    const ada = await openGuardedWith(server, loadMore);
    // Connected beforehand, so no new connection comes along to set off another attempt. The
    // repetition has to come by itself.
    await ada.goOnline();
    const send = vi.spyOn(ada.apiService, "reversePinToggle");
    send.mockRejectedValueOnce(new ExpectedError("Busy"));
    await ada.setProtection("isReversePinEnabled", true);
    const { accounts } = server.store;
    await eventually(() => accounts.get(ada.userNumber).profile.isReversePinEnabled).toBe(true);
  });

  test("wipes though the server takes no more guesses from this phone", async () => {
    const { ada, ben } = await chatting();
    await switchOnReversePin(ada);
    // Five wrong ones, sent to the server directly, use up its patience with this phone without
    // touching the phone's own count.
    for (const pin of ["1", "2", "3", "4", "5"])
      await ada.apiService.verifyPin({ pin: await createHash(pin) });
    expect(await enter(ada, REVERSE_PIN)).toBe(true);
    // The erasure goes through although the server would take no ordinary guess, and no alert
    // tells of any trouble.
    await eventually(() => textsOf(ben, ada)).toEqual([]);
    expect(ada.alerts()).toEqual([]);
  });

  test("stays off where the phone has no space to switch it on, and says so", async () => {
    const loadMore = async () => ({
      ...(await load()),
      ...(await import("../security/protections")),
    });
    const ada = await openGuardedWith(await openServer(), loadMore);
    const send = vi.spyOn(ada.apiService, "reversePinToggle");
    // The first attempt to save the setting meets a full disk, once. Later ones go through.
    vi.spyOn(ada.dbService, "addUser").mockImplementationOnce(async () => {
      ada.device.setDiskFull(true);
      throw new DOMException("Full", "QuotaExceededError");
    });
    await expect(ada.setProtection("isReversePinEnabled", true)).rejects.toThrow(/full/i);
    ada.device.setDiskFull(false);
    await ada.sendUnsentProtections();
    // The one message that goes out says that it is off. The server must not believe in a reverse
    // PIN which the phone has failed to store.
    expect(send.mock.calls).toEqual([[{ Reversepin: false }]]);
    expect(ada.corvelService.get().isReversePinEnabled).toBe(false);
  });

  test("stops at a refusal, with the chats empty and the lock still up", async () => {
    const { ada, ben } = await chatting();
    // Set on the phone alone. The server knows nothing of it, so it refuses the PIN.
    await ada.corvelService.set({ isReversePinEnabled: true });

    expect(await enter(ada, REVERSE_PIN)).toBe(false);

    // Ada's own copy is erased before the server is asked, and Ben's stays because of the refusal.
    expect([await textsOf(ada, ben), await textsOf(ben, ada)]).toEqual([[], ["meet at nine"]]);
    // The phone recognised the reverse PIN, so the refusal isn't held against anybody as a wrong
    // guess.
    expect(await wrongCountOf(ada)).toBeUndefined();
    await eventually(ada.alerts).toHaveLength(1);
    // Ben has his, and may write in it.
    await eventually(() => ada.dbService.getConversations()).toMatchObject([
      { chatId: chatOf(ada, ben) },
    ]);
  });
});

describe("a PIN that was changed elsewhere", () => {
  // Changes the PIN at the server directly, past the phone's own record, and then gives the phone
  // the news by flag and event. The phone knows that its PIN is outdated, but not which one holds.
  async function changedTo(pin: string) {
    const { server, ada, ben } = await chatting();
    await switchOnReversePin(ada);
    // Opens the skip window under the old PIN, which the change must overrule.
    await enter(ada, PIN, true);
    // Earlier servers took the old one backwards, too.
    server.store.secrets.save(ada.userNumber, { reversedPin: "" });
    const password = await passwordDigest(ada.userNumber, pin);
    const pair = await ada.createPinPair(pin);
    await ada.apiService.changepin({ pin: pair, password, pinStatus: PINLENGTH.FOUR });
    ada.globalState.isPinChanged = true;
    ada.emitLocalEvent(ada.EListners.pinUpdatedFromVemmo);
    return { ada, ben };
  }

  // 9731 is the new 1379 backwards and erases. In the last row the new PIN is what used to be the
  // reverse of the old one, and it must open the chats instead.
  test.each([
    { pin: "1379", entry: "1379", isWiped: false },
    { pin: "1379", entry: "9731", isWiped: true },
    { pin: REVERSE_PIN, entry: REVERSE_PIN, isWiped: false },
  ])("to $pin is stored as such when $entry is entered", async ({ pin, entry, isWiped }) => {
    const { ada, ben } = await changedTo(pin);

    expect(await enter(ada, typed(entry))).toBe(true);

    const user = ada.corvelService.get();
    // The record gets the PIN itself even where its reverse was typed: for the entry 9731, the
    // digits 1379 are stored.
    expect(user).toMatchObject({ digitPin: [...pin], pin: await createHash(pin) });
    expect(await textsOf(ada, ben)).toHaveLength(isWiped ? 0 : 1);
    // The stored record also has to satisfy the server, which shows that more than the lock's own
    // check was brought up to date.
    expect(await ok(ada.apiService.nodeAuth(user))).toBeTruthy();
  });

  test("is heard of by a phone that isn't started anew, whose lock takes the old one no more", async () => {
    const ada = await openGuardedWith(await openServer(), async () => ({
      ...(await load()),
      ...(await import("@/core/appLock")),
      ...(await import("@/account/changePin/savePin")),
    }));
    const laptop = await ada.openSecondDevice();
    await copyRecord(ada, laptop);
    laptop.admitOwner(ada.userNumber, PIN);
    // As for an account with a password of its own, which renews the phone's tokens as before.
    await ada.corvelService.set({ password: await passwordDigest(ada.userNumber, "1379") });
    ada.checkSixDigit();
    await laptop.savePin("1379");

    await eventually(() => ada.globalState.isPinChanged).toBe(true);
    // The device that made the change knows the new PIN already. With the flag set there, it would
    // refuse its own owner until he typed it again.
    expect(laptop.globalState.isPinChanged).toBeFalsy();
    // Nor does whatever asks for the PIN amid the open app.
    expect((await ada.provePin(PIN)).isRight).toBe(false);
    // At the lock the old PIN is refused and the new one opens, though the phone has kept running
    // since before the change.
    expect([await enter(ada, PIN), await enter(ada, typed("1379"))]).toEqual([false, true]);
  });

  test.each([true, false])(
    "stays so for whoever restarts a found phone without a line, within the skip window: %s",
    async (isWaived) => {
      const ada = await openGuardedWith(await openServer(), async () => ({
        ...(await load()),
        ...(await import("@/core/state/proofs")),
        ...(await import("@/core/changedPin")),
      }));
      await enter(ada, PIN, isWaived);
      const changedPinDT = new Date().toISOString();
      ada.followPin({ changedPinDT, changedPinBy: "yarvo", pinStatus: PINLENGTH.FOUR });
      await ada.goOffline();
      const found = await ada.restart();
      // Follows the order of a start: proofs are dropped, the record is loaded, and then the news
      // of the changed PIN is recalled from what was stored.
      found.forgetProofs();
      await found.corvelService.init();
      found.recallChangedPin();
      // The server can't be asked, so the phone has to remember by itself that the old PIN no
      // longer holds. An open skip window makes no difference.
      expect([await enter(found, PIN), found.isAppLocked()]).toEqual([false, true]);
    },
  );

  test("refuses the old one, and counts nothing while the server can't be asked", async () => {
    const { ada } = await changedTo("1379");
    // The skip window from before the change would open the app here if it were still honoured.
    await ada.unlockIfWaived();
    expect(await enter(ada, PIN)).toBe(false);
    await ada.goOffline();
    expect(await enter(ada, typed("1379"))).toBe(false);
    // The one guess is the old PIN, which the server has refused. The new one, typed without a
    // line, couldn't be judged: it leaves the lock up and costs nothing.
    expect([ada.isAppLocked(), await wrongCountOf(ada)]).toEqual([true, 1]);
  });
});
