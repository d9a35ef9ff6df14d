/** Somebody cuts the reverse PIN short: he ends the app, or logs out. */
import type { TestServer } from "@testing/network/server";
import { backUp, load, switchOn } from "@testing/phones/backup";
import { eventually, say, textsOf } from "@testing/phones/chatting";
import { befriend, copyRecord, openMessenger, openServer } from "@testing/phones/messenger";
import { signInOn } from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { readPendingChanges } from "@/backup/journal/file";
import { delay } from "@/core/async/deadline";
import { typed } from "@/core/typed";
import { createHash } from "@/wire/digest";

// Vitest hoists both calls above the imports, so the code under test gets the mocked keyboard and
// splash from its first load.
vi.mock("@/ui/shell/keyboard");
vi.mock("../boot/splash");

/**
 * Its hash goes into the record in the decoy test, and the plain digits are what is typed there.
 */
const DECOY_PIN = typed("1111");

/**
 * Merges the exports of all these modules into one object, so that a test calls them as members of
 * a phone. Where two modules share a name, the later one wins.
 */
async function loadStart() {
  return {
    ...(await load()),
    ...(await import("../firstScreen")),
    ...(await import("./startAccount")),
    ...(await import("./startRun")),
    ...(await import("@/account/lock/waysOut")),
    ...(await import("@/core/appLock")),
    ...(await import("@/core/time/serverClock")),
    ...(await import("@/core/state/startedUp")),
    ...(await import("@/services/erasing/deadline")),
  };
}

/**
 * The record needs the PIN in two forms before a lock can judge an entry: its hash, and its single
 * digits in their order. A PIN "1379" would be stored as ["1", "3", "7", "9"] beside the hash.
 */
async function openPhone(server: TestServer, name: string) {
  const phone = await openMessenger(server, name, { load: loadStart });
  const pin = await createHash(phone.pin);
  await phone.corvelService.set({ pin, digitPin: [...phone.pin] });
  return phone;
}

/**
 * Derived from the helper, so a module added to loadStart shows up here without further typing.
 */
type Starting = Awaited<ReturnType<typeof openPhone>>;

/** Ada has a chat with Ben, a group of his, and a backup. */
async function adaWithMuch() {
  // Frame callbacks run as plain timers here. The stub is taken back when the test that called
  // this ends.
  vi.stubGlobal("requestAnimationFrame", setTimeout);
  onTestFinished(() => void vi.unstubAllGlobals());
  const server = await openServer();
  const ada = await openPhone(server, "Ada");
  const ben = await openPhone(server, "Ben");
  await befriend(ada, ben);
  await say(ben, ada, "meet at nine");
  const members = [ada.userNumber];
  const { groupId } = await ben.groupActions.create({ name: "Swimmers", members });
  // The chat with Ben and the invitation to his group make two. Accepting has to wait for this,
  // since the group comes from Ben's phone.
  await eventually(() => ada.dbService.getConversations()).toHaveLength(2);
  await ada.groupActions.accept(groupId);
  await switchOn(ada);
  // The backup is made after the message has been exchanged, so that a later restore can bring
  // "meet at nine" back.
  await backUp(ada);
  // The switch is held in two places, at the server and in the phone's own record. Both start out
  // on; some tests later turn off the server's alone, and the phone doesn't know of it.
  await ada.apiService.reversePinToggle({ Reversepin: true });
  await ada.corvelService.set({ isReversePinEnabled: true });

  return {
    server,
    ada,
    ben,
    /** What is left of that, once all that the phone had to tell has arrived. */
    async left(phone: Starting) {
      // Membership is read from Ben's copy, because it shows whether the others have heard of it.
      // Where that copy has no group or no list of those who left, the result is true.
      const group = await ben.dbService.getConversationsbyId(groupId);
      return {
        here: await textsOf(phone, ben),
        atBens: await textsOf(ben, ada),
        isMember: !group?.leftUsers?.includes(ada.userNumber),
        backups: server.store.backupObjects.list(ada.userNumber, `${ada.userNumber}/atlas.db`)
          .length,
      };
    },
  };
}

/**
 * Types the digits backwards, so "1379" would go in as "9731". The promise of the verdict is
 * handed back unawaited, which lets a caller end the app or hold a step while the entry is still
 * being handled.
 */
function reverse(phone: Starting) {
  phone.checkSixDigit();
  return phone.handlePinCallback(typed([...phone.pin].reverse().join("")));
}

/** Gives the phone as it is before its next start. It has a line again by then. */
async function kill(phone: Starting): Promise<Starting> {
  // The line goes first, so that the old run can't tell anybody more while the next one is set up.
  // Callers go on with the returned phone; the old object still stands for the data as it was.
  await phone.goOffline();
  const next = await phone.restart();
  next.line.restore();
  next.device.setConnected(true);
  return next;
}

/** While the app starts, before it has come to judging the PIN. */
async function typeAndKill(phone: Starting): Promise<Starting> {
  // The entry isn't awaited, since the app is to end before a verdict. The wait for the hurried
  // start makes sure that the typing has been noticed by then.
  phone.beginStart();
  void reverse(phone);
  await phone.whenStartHurried();
  return kill(phone);
}

/**
 * This returns once startSignedIn has routed the account. Finishing a reverse PIN is begun there
 * in the background, so whatever concerns the server or Ben has to be polled for afterwards.
 */
async function start(phone: Starting): Promise<void> {
  phone.revealApp();
  void phone.startRun();
  await phone.startSignedIn(phone.corvelService.get());
}

/**
 * The two outcomes that left() is compared with. The first parametrised test also tells them apart
 * by identity, so its table has to refer to this very object and not to a copy.
 */
const ALL = { here: ["meet at nine"], atBens: ["meet at nine"], isMember: true, backups: 1 };
const NOTHING = { here: [], atBens: [], isMember: false, backups: 0 };

/** On a laptop that Ada has as well. */
async function changePin(phone: Starting): Promise<void> {
  // The phone itself isn't told: the laptop gets a copy of the record, is admitted with the old
  // PIN and saves "1379". Tests that unlock afterwards have to type that one.
  const laptop = await phone.openSecondDevice();
  await copyRecord(phone, laptop);
  laptop.admitOwner(phone.userNumber, phone.pin);
  await laptop.savePin("1379");
}

/** What happens until the next start, and what that leaves. */
const MEANWHILE: Record<string, [(phone: Starting, server: TestServer) => unknown, object]> = {
  nothing: [() => {}, NOTHING],
  "its owner changes the PIN": [changePin, ALL],
  "its owner, who has a password as well, changes the PIN": [
    async (phone, server) => {
      // Server and phone both have to say that there is a password as well, before the PIN is
      // changed on the laptop.
      server.store.accounts.update(phone.userNumber, { isPsdChange: true });
      await phone.corvelService.set({ isPsdChange: true });
      await changePin(phone);
    },
    ALL,
  ],
  "its owner gives the reverse PIN up": [
    ({ userNumber }, server) =>
      server.store.accounts.update(userNumber, { isReversePinEnabled: false }),
    ALL,
  ],
};

test.each(Object.keys(MEANWHILE))(
  "whoever ends the app as the reverse PIN is typed saves nothing by it, unless the server refuses that (meanwhile: %s)",
  async (what) => {
    // The chats here are read straight after the start, without polling: they must be gone, or
    // still there, by the time it returns. Waiting for the purge list to empty comes before the
    // last comparison, because ALL would otherwise match at once, before the phone had settled
    // anything.
    const world = await adaWithMuch();
    const [happen, left] = MEANWHILE[what] ?? expect.fail(what);
    const phone = await typeAndKill(world.ada);
    await happen(phone, world.server);
    await start(phone);
    expect((await world.left(phone)).here).toEqual(left === ALL ? ["meet at nine"] : []);
    await eventually(() => phone.backupPrefs.pendingPurges.get()).toEqual([]);
    await eventually(() => world.left(phone)).toEqual(left);
  },
);

test.each([
  [-2, "first"],
  [-2, "after that"],
  [2, "first"],
])(
  "nor does it save what waited for the phone, whose clock is wrong by %i days, if the next start asks for the time %s",
  async (days, order) => {
    // Ben's second message is sent while Ada is offline, so it waits for her. The offset is stored
    // and the phone restarted once more, so that the start in question begins with the wrong
    // clock: -2 days are -172,800,000 ms. With "first", the right time is set before that start.
    const { ada, ben, left } = await adaWithMuch();
    await ada.goOffline();
    await say(ben, ada, "are you there?");
    const phone = await ada.restart();
    phone.prefs.timeOffsetInMiliSeconds.set(days * 86_400_000);
    const next = await typeAndKill(await phone.restart());
    if (order === "first") next.setClock(Date.now(), Date.now());
    await start(next);
    await next.goOnline();
    await eventually(() => left(next)).toEqual(NOTHING);
    // The chats could be empty merely because the waiting message hasn't been merged yet. So they
    // are read again after the merge.
    await next.transport.conversationsMerged();
    expect(await textsOf(next, ben)).toEqual([]);
  },
);

test("nor does whoever opens the app with the decoy PIN next", async () => {
  const { ada, left } = await adaWithMuch();
  const decoy = { isDecoyPinEnabled: true, decoyPin: await createHash(DECOY_PIN) };
  await ada.corvelService.set(decoy);
  const phone = await typeAndKill(ada);
  phone.beginStart();
  // Not awaited yet, because the decoy PIN has to go in while the start is under way.
  const started = start(phone).then(phone.endStart);
  phone.checkSixDigit();
  expect(await phone.handlePinCallback(DECOY_PIN)).toEqual({ isAccepted: true });
  await started;
  // The start goes on with its errands.
  await delay(100);
  // The outcome is read after the real PIN has followed the decoy, with the start and its first
  // errands already past.
  phone.checkSixDigit();
  expect(await phone.handlePinCallback(phone.pin)).toEqual({ isAccepted: true });
  await eventually(() => left(phone)).toEqual(NOTHING);
  await eventually(() => phone.backupPrefs.pendingPurges.get()).toEqual([]);
});

test("whoever puts the phone's data back finds the chats gone as soon as it has a line", async () => {
  const { ada, left } = await adaWithMuch();
  const phone = await kill(ada);
  await start(phone);
  await reverse(phone);
  await eventually(() => left(phone)).toEqual(NOTHING);
  await kill(phone);
  // Restarting from the first object brings back the data as it was before the erasure, which the
  // next line confirms. The server and Ben have long been told by then.
  const back = await kill(ada);
  expect((await left(back)).here).toEqual(["meet at nine"]);
  await start(back);
  await eventually(() => left(back)).toEqual(NOTHING);
  // No texts could also mean an empty chat that is still listed, so the list itself has to be
  // empty too.
  expect(await back.dbService.getConversations()).toEqual([]);
});

test("a phone that has just taken the account, and doesn't know who its friends are, spares none of their copies", async () => {
  const { server, ada, left } = await adaWithMuch();
  const next = await openPhone(server, "Guest");
  await signInOn(next, ada);
  // Mocked after the sign-in, so that only the erasure finds no friends. Ben's copy has to go all
  // the same.
  vi.spyOn(next.dbService, "getAllFriendsNumbers").mockResolvedValue([]);
  expect(await reverse(next)).toEqual({ isAccepted: true });
  await eventually(() => left(next)).toEqual(NOTHING);
});

test("a laptop that was ended so, and is opened later, spares what has gone on elsewhere", async () => {
  const { ada, ben, left } = await adaWithMuch();
  const laptop = await ada.openSecondDevice();
  await copyRecord(ada, laptop);
  await laptop.corvelService.set({ isReversePinEnabled: true });
  const next = await typeAndKill(laptop);
  // This message and the backup that follows are later than the entry on the laptop. The purge
  // reaches back from the moment of typing: "meet at nine" goes on both sides, while "are you
  // there?" and the new backup stay.
  await say(ben, ada, "are you there?");
  await eventually(() => textsOf(ada, ben)).toHaveLength(2);
  await backUp(ada);
  await start(next);
  await eventually(() => left(ada)).toEqual({
    here: ["are you there?"],
    atBens: ["are you there?"],
    isMember: false,
    backups: 1,
  });
  await eventually(() => next.backupPrefs.pendingPurges.get()).toEqual([]);
  expect((await left(ada)).backups).toBe(1);
});

test("a former PIN that nobody could judge at that start costs the chats there, and no backup", async () => {
  const { server, ada, left } = await adaWithMuch();
  server.store.accounts.update(ada.userNumber, { isPsdChange: true });
  await ada.corvelService.set({ isPsdChange: true });
  const phone = await typeAndKill(ada);
  await changePin(phone);
  // Offline, the start can't ask the server whether the typed PIN still counts. The chats here go
  // regardless, and the rest waits for an answer.
  await phone.goOffline();
  await start(phone);
  expect((await left(phone)).here).toEqual([]);

  phone.line.restore();
  phone.device.setConnected(true);
  await phone.apiService.getAuthToken(true);
  phone.checkSixDigit();
  expect(await phone.handlePinCallback(typed("1379"))).toEqual({ isAccepted: true });
  // Once the new PIN is accepted, the backup is offered, and restoring it has to bring back the
  // full state, Ben's side included.
  expect(phone.RestoreOfferStore.getPending()).not.toBeNull();
  expect(await phone.restoreFromActiveSource()).toBe(true);
  await phone.goOnline();
  expect(await left(phone)).toEqual(ALL);
});

/** The step as it is, but for a wait. `reached` gives what ends that, once the phone has come to it. */
function heldBack<Given extends unknown[], Result>(step: (...given: Given) => Promise<Result>) {
  // A promise runs its executor at once, so both placeholders are replaced before anyone can call
  // run. They are there to satisfy the compiler.
  let goOn = () => {};
  const waiting = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  let reach = (_goOn: () => void) => {};
  const reached = new Promise<() => void>((resolve) => {
    reach = resolve;
  });
  // The first call hands goOn to whoever awaits reached, then stops until it is called. Later
  // calls pass straight through once that has happened.
  async function run(...given: Given): Promise<Result> {
    reach(goOn);
    await waiting;
    return step(...given);
  }
  return { reached, run };
}

/** Resolves once the phone tells its friends, which then waits for the returned function. */
function holdTelling({ dbService }: Starting): Promise<() => void> {
  // The original is taken before the spy replaces it; otherwise run would end up calling itself.
  const { reached, run } = heldBack(dbService.getAllFriendsNumbers);
  vi.spyOn(dbService, "getAllFriendsNumbers").mockImplementation(run);
  return reached;
}

test("others hear of it, and the lock lifts, while years of chats are still being erased here", async () => {
  const { ada, left } = await adaWithMuch();
  const { reached, run } = heldBack(ada.dbService.deleteAllConversationsofRemovedAccounts);
  vi.spyOn(ada.dbService, "deleteAllConversationsofRemovedAccounts").mockImplementation(run);
  expect(await reverse(ada)).toEqual({ isAccepted: true });
  const goOn = await reached;
  // Ben and the server are done while the held step still keeps the message here.
  await eventually(() => left(ada)).toEqual({ ...NOTHING, here: ["meet at nine"] });

  ada.checkSixDigit();
  const entry = ada.handlePinCallback(ada.pin);
  // Gives the entry time to unlock too early, if it were going to. After goOn the chats are read
  // without polling, since an accepted PIN must mean that they are gone.
  await delay(100);
  expect(ada.mayShowChats()).toBe(false);
  goOn();
  expect(await entry).toEqual({ isAccepted: true });
  expect(await left(ada)).toEqual(NOTHING);
});

test("once others know of it, an end of the app and a new word at the server call nothing off", async () => {
  const { server, ada, left } = await adaWithMuch();
  const { reached, run } = heldBack(ada.dbService.deleteAllConversationsofRemovedAccounts);
  vi.spyOn(ada.dbService, "deleteAllConversationsofRemovedAccounts").mockImplementation(run);
  await reverse(ada);
  // This hold is never released, so the erasure has to be completed by the next start. Giving the
  // reverse PIN up at the server would have saved everything before Ben had heard; here it comes
  // too late.
  await reached;
  await eventually(() => left(ada)).toMatchObject({ atBens: [], isMember: false });
  const phone = await kill(ada);
  server.store.accounts.update(ada.userNumber, { isReversePinEnabled: false });
  await start(phone);
  await eventually(() => left(phone)).toEqual(NOTHING);
  expect(phone.RestoreOfferStore.getPending()).toBeNull();
});

test("whoever signs in meanwhile waits for that, and loses nothing that comes later", async () => {
  const { ada, left } = await adaWithMuch();
  const { reached, run } = heldBack(ada.dbService.deleteAllConversationsofRemovedAccounts);
  const erasing = vi.spyOn(ada.dbService, "deleteAllConversationsofRemovedAccounts");
  erasing.mockImplementation(run);
  await reverse(ada);
  const goOn = await reached;
  await ada.signoutProcess();
  const signedIn = signInOn(ada, ada);
  await delay(200);
  // Either is enough: the chats are still locked, or nobody is signed in yet.
  expect(ada.mayShowChats() && ada.globalState.currentUser).toBeFalsy();
  goOn();
  await signedIn;
  // A second run would also take what the new sign-in has brought.
  expect(erasing).toHaveBeenCalledTimes(1);
  await eventually(() => left(ada)).toEqual(NOTHING);
});

test("whoever logs out at the lock while the reverse PIN is told spares nothing", async () => {
  const { ada, left } = await adaWithMuch();
  const telling = holdTelling(ada);
  const entry = reverse(ada);
  const goOn = await telling;
  const leaving = ada.signOutOfLock(() => {});
  await eventually(ada.alerts).toHaveLength(1);
  ada.press("Log out");
  // The telling is let go while the sign-out is already under way, so the entry finds its account
  // gone and isn't accepted.
  setTimeout(goOn, 100);
  expect([await entry, await leaving]).toEqual([{ isAccepted: false }, undefined]);
  expect(ada.globalState.currentUser).toBeFalsy();
  await eventually(() => left(ada)).toMatchObject({ here: [], atBens: [], isMember: false });
});

test("what a sign-out from elsewhere has cut short goes on once the account is back", async () => {
  const { ada, left } = await adaWithMuch();
  const telling = holdTelling(ada);
  const entry = reverse(ada);
  const goOn = await telling;
  // The account leaves while the telling is held. The entry then fails, but the purge stays noted
  // and is finished after the next sign-in.
  await ada.signoutProcess({ skipServerLogout: true });
  goOn();
  expect(await entry).toEqual({ isAccepted: false });
  await signInOn(ada, ada);
  await eventually(() => ada.backupPrefs.pendingPurges.get()).toEqual([]);
  await eventually(() => left(ada)).toEqual(NOTHING);
});

test("a backup whose code hadn't come as the app was ended goes with the next start", async () => {
  const { ada, left } = await adaWithMuch();
  // The backup code never arrives in this run, so the chats can be erased but the backup can't.
  // The next run has to do that in retryPendingPurges, which is awaited and therefore checked
  // without polling.
  ada.backupEngine.install(() => new Promise(() => {}));
  expect(await reverse(ada)).toEqual({ isAccepted: true });
  await ada.chatsErased();
  const phone = await kill(ada);
  await phone.retryPendingPurges();
  expect(await left(phone)).toEqual(NOTHING);
});

/** How Ada comes back while her backup has still to go. */
const RETURNS: Record<string, (phone: Starting, server: TestServer) => Promise<Starting>> = {
  async "there, with a PIN that she has chosen since"(phone) {
    await changePin(phone);
    await phone.signoutProcess();
    await signInOn(phone, { ...phone, pin: typed("1379") });
    return phone;
  },
  async "on a new phone"(phone, server) {
    const next = await openPhone(server, "Guest");
    await signInOn(next, phone);
    return next;
  },
};

test.each(Object.keys(RETURNS))(
  "nor is it offered to its owner, who signs in %s, since it would bring nothing back",
  async (where) => {
    const { server, ada, left } = await adaWithMuch();
    const deletion = vi.spyOn(ada.device.backupFiles, "deleteBackupObject");
    deletion.mockResolvedValue({ status: "failed", data: "no connection" });
    expect(await reverse(ada)).toEqual({ isAccepted: true });
    await ada.chatsErased();
    // Waits until no last success is stored for Ada any more, although her backup is still at the
    // server because its deletion failed.
    const isTried = () => ada.backupPrefs.lastSuccessAt.of(ada.userNumber).isStored();
    await eventually(isTried).toBe(false);
    await eventually(() => left(ada)).toEqual({ ...NOTHING, backups: 1 });
    const phone = await RETURNS[where]?.(await kill(ada), server);
    // The sign-in has to end at the chats, with no restore offered on the way.
    expect(phone?.moves.at(-1)).toMatchObject({ routeName: "messages" });
    expect(phone?.RestoreOfferStore.getPending()).toBeNull();
  },
);

test.each([false, true])(
  "a reverse PIN that its owner has given up on another device costs the chats here alone (killed amid it: %s)",
  async (isKilled) => {
    const { server, ada, left } = await adaWithMuch();
    server.store.accounts.update(ada.userNumber, { isReversePinEnabled: false });
    let phone = ada;
    if (isKilled) {
      // The report of the PIN is sent but never answered, so the kill falls between the question
      // and the server's refusal. Without the kill, the refusal arrives and the entry isn't
      // accepted.
      const send = vi.spyOn(ada.apiService, "reportEnteredPin");
      send.mockReturnValue(new Promise(() => {}));
      void reverse(ada);
      await eventually(() => send.mock.calls).toHaveLength(1);
      phone = await kill(ada);
      await phone.retryPendingPurges();
      await start(phone);
    } else expect(await reverse(ada)).toEqual({ isAccepted: false });
    await eventually(() => phone.RestoreOfferStore.getPending()).not.toBeNull();
    expect(phone.backupPrefs.pendingPurges.get()).toEqual([]);
    expect(await left(phone)).toEqual({ ...ALL, here: [] });
    expect(await phone.restoreFromActiveSource()).toBe(true);
    // The erasure of the chats here must leave no changes waiting in the backup's journal after
    // the restore.
    expect(await readPendingChanges(phone.userNumber)).toEqual([]);
  },
);
