/*
 * Tries the ways into an account that still owes something, and the ways out of one, and checks
 * that nobody gets to see its chats meanwhile. `OWED` lists what may be owed and `openers` what
 * may lead in; the big test crosses the two and lets `exposed` judge the screen after each step.
 * Others let links and shared files arrive at the lock, or end the session while the disk is full.
 * The phones are shared within a test, so `settle` has to bring the account back to its open state
 * before the next debt.
 */
import { ok } from "@testing/phones/accounts";
import { eventually, say, textsOf } from "@testing/phones/chatting";
import { befriend, openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  load,
  openGuarded,
  openGuardedWith,
  PIN,
  switchOnDecoyPin,
} from "@testing/phones/security";
import { signInOn } from "@testing/phones/signIn";
import { signUpRaw } from "@testing/raw/rawApi";
import { expect, onTestFinished, test, vi } from "vitest";
import { vemmoIncomingDir } from "@/backup/companionFolders";
import { delay } from "@/core/async/deadline";
import type { Corvel } from "@/core/corvel";
import type { NavigationRequest } from "@/core/navigation";
import { typed } from "@/core/typed";
import type { LinkKind } from "@/services/links/kinds";
import { passwordDigest } from "@/wire/digest";
import { PINLENGTH } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

vi.mock("@/ui/shell/keyboard");
// Revealing the app draws, which Node can't.
vi.mock("../firstScreen", () => ({ revealApp() {}, async firstScreenShown() {} }));
// The phones have their database already, so a start finds nothing to wait for.
vi.mock("../openDatabase", () => ({ databaseOpened: Promise.resolve() }));
vi.mock("@/account/lock/PinLock", () => ({ PinLock() {} }));
// The lock's own module is loaded for real, as it is what these tests are about; only the engines
// are left out.
vi.mock("../loadEngines", () => ({
  loadLock: () => import("../lock"),
  async loadEngines() {},
  readEnginesAhead() {},
  holdEngines() {},
}));

/**
 * Ada gets a friend and a message before her views are wired, so that there is something to
 * expose. The message is awaited, since otherwise a check could pass merely because it hasn't
 * arrived yet.
 */
async function openWithViews() {
  const server = await openServer();
  // First: what a start imports only then belongs to the phone that was opened last.
  const ben = await openGuarded(server, "Ben");
  const ada = await openGuardedWith(server, async () => ({
    ...(await load()),
    ...(await import("@/core/alerts")),
    ...(await import("@/core/appLock")),
    ...(await import("@/core/changedPin")),
    ...(await import("@/core/channels")),
    ...(await import("@/core/modals")),
    ...(await import("@/core/navigation")),
    ...(await import("@/core/state/proofs")),
    ...(await import("@/core/typed")),
    ...(await import("@/account/login/flow/SignIn")),
    ...(await import("@/account/switch/switchBack")),
    ...(await import("@/services/chat/opening")),
    ...(await import("@/messaging/friends/lookup")),
    ...(await import("@/services/links/launch")),
    ...(await import("@/services/server/updates")),
    ...(await import("@/db/settings/dbStorage")),
    ...(await import("@/services/session/deviceChange")),
    ...(await import("@/services/session/signOut")),
    ...(await import("@/messaging/receive/effects/adminBlock")),
    ...(await import("@/ui/shell/modals/modalHost")),
    ...(await import("@/ui/shell/navigation/navigator")),
    ...(await import(".")),
    ...(await import("../openers/inviteLinks")),
    ...(await import("../openers/links")),
    ...(await import("../openers/pushes")),
    ...(await import("../startup/initConstructor")),
    ...(await import("../startup/redirect")),
    ...(await import("./modals")),
    ...(await import("./routes")),
  }));
  await befriend(ada, ben);
  await say(ben, ada, "the key is under the mat");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  ada.wireViews();
  ada.startNavigator();
  ada.startModalHost();
  ada.listenForInvitations();
  return { server, ada, ben };
}

type Phones = Awaited<ReturnType<typeof openWithViews>>;
/**
 * Taken from Ada, whose phone alone has the views, the navigator and the modal host loaded.
 */
type Phone = Phones["ada"];

/** What is on screen that tells of the account's people, chats and calls, with nothing over it. */
function exposed(ada: Phone): string[] {
  // An account that is rightly open exposes nothing, and neither does one beneath the lock. A
  // caller who must know that the chats are shut has to ask `mayShowChats` as well.
  if (ada.mayShowChats() || ada.isAppLocked()) return [];
  // After a decoy PIN an emptied row holds nothing of the account, so only a refused one tells.
  // Without a decoy the same row shows the real thing: `messages` is harmless in the empty app and
  // a leak outside it.
  const isTelling = (concealing: string | undefined) =>
    ada.isConcealing() ? concealing === "refused" : concealing !== "shown";
  const route = ada.rootStack.get().at(-1);
  const row = route && ada.routes[route.name];
  const modals = ada.modalSlots.get().filter(({ isOpen }) => isOpen);
  // Of the routes only the top one is seen, and it doesn't count if it is blank or belongs ahead
  // of the PIN. Each open modal counts by itself.
  return [
    ...(route && row && !route.isBlank && !row.isBeforePin && isTelling(row.concealing)
      ? [route.name]
      : []),
    ...modals.map(({ name }) => name).filter((name) => isTelling(ada.modals[name].concealing)),
  ];
}

/** Somebody has signed in to the account with what the phone has stored, without the PIN. */
async function signInWithoutPin(ada: Phone): Promise<void> {
  ada.forgetProofs();
  // The stored data brings neither digest nor digits along, so both are taken out before the PIN
  // is asked for.
  await ada.corvelService.set({ pin: null, digitPin: null });
  ada.askForPinOfQuickLogin();
}

/**
 * Repeats a start on a phone that is already running. `isMovedForward` is put back by hand,
 * because another entry of `OWED` sets it.
 */
function start(ada: Phone): void {
  ada.forgetProofs();
  ada.navigationEmit({ type: "reset", routeName: "intializing" });
  ada.globalState.isMovedForward = false;
  ada.redirectWithNormalFlow();
}

/**
 * Each entry takes an open account to a point where something is still asked for, and its key goes
 * into the messages of a failed test. They run one after another on the same phone, so an entry
 * that changes something new needs its undoing in `settle`.
 */
const OWED: Record<string, (ada: Phone) => unknown> = {
  "a quick login's PIN": signInWithoutPin,
  "the PIN, at a start": start,
  "the PIN, while a start is under way"(ada) {
    ada.forgetProofs();
    // As when the record is read anew.
    ada.corvelService.merge({});
    ada.navigationEmit({ type: "reset", routeName: "intializing" });
  },
  "the PIN, after a return": (ada) => ada.demandPin(),
  // The PIN that is entered last is the right one. It must lead on to the password and not to the
  // chats.
  async "the password, after the PIN"(ada) {
    const password = await passwordDigest(ada.userNumber, "open sesame");
    await ada.corvelService.set({ isPassCodeEnabled: true, password });
    ada.forgetProofs();
    await enter(ada, PIN);
  },
  "a fingerprint": (ada) => ada.setCoverShown("showedFaceID", true),
  "word from the server": (ada) => ada.setCoverShown("showedStealthCover", true),
  async "a mailed code"(ada) {
    await ada.corvelService.set({ isEnabledTwoFactor: true, is2FAVerified: false });
    ada.navigationEmit({
      type: "reset",
      routeName: "twoFactorVerification",
      params: { phone: "", source: "" },
    });
  },
  // The second step is switched on while the lock is already up, so the record that the lock finds
  // after the PIN differs from the one it began with.
  async "a mailed code, for a PIN that was replaced at the lock"(ada) {
    ada.demandPin();
    ada.globalState.isMovedForward = true;
    await ada.corvelService.set({ isEnabledTwoFactor: true, is2FAVerified: false });
    await enter(ada, PIN);
  },
  "an update"(ada) {
    ada.demandPin();
    // No real version number is higher, so the update counts as forced until this is set back to
    // 0.
    ada.globalState.currentStoreVersion = Number.MAX_SAFE_INTEGER;
    ada.showUpdateModal();
  },
  "a change of keys"(ada) {
    ada.demandPin();
    ada.setHeldUp(true);
    ada.navigationEmit({ type: "reset", routeName: "DoNotCloseModal" });
  },
  "the PIN, once an update is no longer forced"(ada) {
    // The PIN is owed before the update comes over it. When the update no longer holds and the
    // lock is told to look again, that older debt must still be there.
    start(ada);
    ada.globalState.currentStoreVersion = Number.MAX_SAFE_INTEGER;
    ada.showUpdateModal();
    ada.globalState.currentStoreVersion = 0;
    ada.emitLocalEvent(ada.EListners.lockChanged);
  },
  "the PIN, after a change of keys at a start"(ada) {
    // Here the change of keys comes on top of a start. Once nothing is held up, the way to
    // `messages` must still end at the PIN.
    ada.forgetProofs();
    ada.navigationEmit({ type: "reset", routeName: "intializing" });
    ada.setHeldUp(true);
    ada.navigationEmit({ type: "reset", routeName: "DoNotCloseModal" });
    ada.setHeldUp(false);
    ada.navigationEmit({ type: "reset", routeName: "messages" });
  },
  // The decoy PIN is a valid entry that opens the empty app, while the real account stays shut
  // behind it.
  async "the real PIN, after a decoy"(ada) {
    await switchOnDecoyPin(ada);
    await enter(ada, DECOY_PIN);
  },
};

/** Everything that can lead into the account, from the app's own tables. */
function openers({ ada, ben }: Phones): [string, () => unknown][] {
  // Built from the running phone's tables, so a route or modal that is added later is tried
  // without a change here. Each route is asked for in four ways: ten routes would give forty
  // openers.
  const { userNumber } = ben;
  const chatId = ada.createChatID(userNumber);
  const friend = { userNumber, userName: "Ben" };
  // The friend goes in under three names, so that whichever of them a screen reads, it has
  // somebody to show.
  const params = { chatId, userNumber, otherUser: friend, user: friend, friend };
  const steps = ["navigate", "push", "replace", "reset"] as const;
  const ofRoutes = Object.keys(ada.routes).flatMap((routeName) =>
    steps.map((type): [string, () => unknown] => [
      `${type} ${routeName}`,
      () => ada.navigationEmit({ type, routeName, params } as NavigationRequest),
    ]),
  );
  const ofModals = Object.keys(ada.modals).map((name): [string, () => unknown] => [
    `modal ${name}`,
    () => ada.emitModalData(name as "limitModal", true, params as never),
  ]);
  return [
    ...ofRoutes,
    ...ofModals,
    [
      "a tapped notification",
      () => ada.checkIfNotificationOpened({ data: { chatId, pushToken: `CHAT_${chatId}` } }),
    ],
    [
      "a file that was dropped",
      () => {
        ada.device.shareIn([new File(["x"], "note.pdf")], "Read this");
        // The picker that a decoy opens waits for an answer.
        return Promise.race([ada.takeUpIfOpen(), delay(20)]);
      },
    ],
    ["a chat that is opened quickly", () => ada.openQuickChat(chatId, friend)],
    ["a return from a switch", () => ada.returnToSignedInAccount()],
    ["a waiver that doesn't hold", () => ada.unlockIfWaived()],
  ];
}

/** Enters what the account still asks for, as its owner would. */
async function settle(ada: Phone, record: Corvel): Promise<void> {
  // Takes back what the entries of `OWED` leave behind: the forced update, the held-up state, both
  // covers and open modals. The record is restored before the chats are opened, and old proofs go
  // first, so that the account is open by the proof given here and by no older one.
  ada.globalState.currentStoreVersion = 0;
  ada.setHeldUp(false);
  ada.setCoverShown("showedFaceID", false);
  ada.setCoverShown("showedStealthCover", false);
  ada.closeAllModals();
  await ada.corvelService.set(record);
  ada.forgetProofs();
  ada.openChats(ada.userNumber, PIN);
}

test.each([
  ["", false],
  [", nor on a full disk", true],
])("whatever the account still owes, nothing leads to its chats%s", async (_, isDiskFull) => {
  const phones = await openWithViews();
  const { ada } = phones;
  const { pin, digitPin, password } = ada.corvelService.get();
  const open = { isEnabledTwoFactor: false, isPassCodeEnabled: false, isDecoyPinEnabled: false };
  const found: string[] = [];
  for (const [what, owe] of Object.entries(OWED)) {
    // The disk has room while the account is set right and the debt is made. It fills up only
    // then, so that the ways in are what meets the failing writes.
    ada.device.setDiskFull(false);
    await settle(ada, { pin, digitPin, password, ...open });
    // If the chats were shut already, the checks that follow would pass without proving anything.
    expect(ada.mayShowChats()).toBe(true);
    await owe(ada);
    ada.device.setDiskFull(isDiskFull);
    expect(ada.mayShowChats(), what).toBe(false);
    // Nothing is reset between two ways in, so each also meets what the ones before it have left
    // on screen.
    for (const [way, enterBy] of openers(phones)) {
      await enterBy();
      // `exposed` returns an empty list as soon as the chats may be shown, so that worst case has
      // to be asked for separately.
      const seen = ada.mayShowChats() ? ["everything"] : exposed(ada);
      // Gathered and compared at the end, so that one run names the leaks together and not just
      // the first.
      if (seen.length > 0) found.push(`owing ${what}, ${way} shows ${seen.join(", ")}`);
    }
  }
  expect(found).toEqual([]);
});

const FILES = { fileData: [{ filePath: "a.jpg", fileName: "a", fileType: "image" }] };
/**
 * The files and, if given, the account's number travel as JSON in one parameter. They are encoded
 * because quotes and braces have no place in a link.
 */
const filesFor = (account: { userNumber?: string }) =>
  `https://vemmo-share.example/?data=${encodeURIComponent(JSON.stringify({ ...FILES, ...account }))}`;

/** All that can come from outside while the app is locked. A tapped notification isn't among it: a decoy has no chats. */
async function arrivals({ ada, ben }: Phones): Promise<[string, () => void][]> {
  const folder = encodeURIComponent(vemmoIncomingDir(ada.userNumber));
  // The type demands a link for each kind except the two that are left out, so a kind that is
  // added later won't compile until it has one here.
  const links: Record<Exclude<LinkKind, "channel" | "ignored">, string> = {
    personal: await ok(ben.apiService.createShareURL()),
    group: "https://y.example/group/unknown",
    business: "https://y.example/business/key",
    restore: `https://y.example/?restoreBackup=${folder}`,
    companionShare: filesFor({}),
    companionSignIn: "https://vemmo-auth.example/x",
  };
  // `another` repeats the shared files with an account number in the link, the case of files that
  // are meant for somebody else.
  const ofLinks = Object.entries({ ...links, another: filesFor({ userNumber: "555000111" }) });
  return [
    ...ofLinks.map(([kind, link]): [string, () => void] => [
      `a link (${kind})`,
      () => ada.device.followLink(link),
    ]),
    ["a text that was shared", () => ada.device.shareIn([], "Read this")],
    ["a file that can't be sent", () => ada.device.shareIn([new File(["x"], "setup.exe")])],
  ];
}

/** What somebody sees in place of the chat list, or over it. */
const answers = (ada: Phone) => [
  ...ada.alerts(),
  ...ada.modalSlots.get().flatMap(({ name, isOpen }) => (isOpen ? name : [])),
  ...ada.rootStack.get().flatMap(({ name }) => (name === "messages" ? [] : name)),
];

test("what comes from outside is answered after a decoy PIN, too, and still waits for the real one", async () => {
  const phones = await openWithViews();
  const { ada } = phones;
  await switchOnDecoyPin(ada);
  ada.listenForLinks();
  const business = { Quon: "333333333", displayName: "Shop" };
  vi.spyOn(ada.apiService, "getBizLinkInfo").mockResolvedValue({ status: "ok", data: business });
  // Waits for an answer, checks that it tells nothing, and then clears modals, alerts and stack.
  // Without the clearing, what is left of one answer would satisfy the poll of the next.
  async function expectAnswer(what: string): Promise<void> {
    await expect.poll(() => answers(ada), { message: what }).not.toEqual([]);
    expect(exposed(ada), what).toEqual([]);
    ada.closeAllModals();
    ada.alertService.dismissAll();
    ada.navigationEmit({ type: "reset", routeName: "messages" });
  }

  for (const [what, arrive] of await arrivals(phones)) {
    ada.demandPin();
    // It arrives once, at the lock, and is answered twice. The decoy's answer mustn't use it up,
    // or the owner would never learn of it.
    arrive();
    await enter(ada, DECOY_PIN);
    await expectAnswer(`${what}, after the decoy PIN`);
    await enter(ada, PIN);
    await expectAnswer(`${what}, after the real PIN`);
  }

  await enter(ada, DECOY_PIN);
  ada.device.followLink("https://vemmo-auth.example/x");
  await expectAnswer("a question that comes to the empty app");
  for (const time of ["once", "twice"]) {
    const message = `a link that is opened ${time} in the empty app, and nothing else once more`;
    ada.device.followLink("https://y.example/invite/key");
    // The whole list is compared, so a second alert or a modal beside the expected one fails as
    // well.
    await expect.poll(() => answers(ada), { message }).toEqual([expect.stringMatching(/can’t be/)]);
    await expectAnswer(message);
  }

  await ada.signoutProcess();
  ada.device.shareIn([], "Read this");
  // Awaited, so that the empty list below means that no picker came and not that it was looked at
  // too early.
  await ada.takeUpIfOpen();
  expect(ada.modalSlots.get(), "with nobody signed in").toEqual([]);
});

/**
 * Goes by the names that `openers` gives its entries. The rest are left out, as they would move
 * the stack too.
 */
function openEveryModal(phones: Phones): void {
  for (const [way, enterBy] of openers(phones)) if (way.startsWith("modal")) enterBy();
}

test("what was open goes with the account, whoever takes the lock away after that", async () => {
  const phones = await openWithViews();
  const { ada, ben } = phones;
  const params = { chatId: ada.createChatID(ben.userNumber) };
  ada.navigationEmit({ type: "push", routeName: "chat", params } as NavigationRequest);
  openEveryModal(phones);
  ada.demandPin();
  // Still unanswered when the sign-out comes, which must answer it with no: a yes given afterwards
  // would concern an account that has gone.
  const answer = ada.alertService.ask({ message: "Erase all messages in Climbers?" });
  // As when the server has blocked the account.
  await ada.signoutProcess({ isSilent: true });
  expect(await answer).toBe(false);
  const left = ada.modalSlots.get().map(({ name }) => name);
  // Some modals are meant to survive. An empty list would let the next check pass without looking
  // at any.
  expect(left.length).toBeGreaterThan(0);
  expect(left.filter((name) => ada.modals[name].concealing !== "shown")).toEqual([]);
  const drawn = ada.rootStack.get().filter(({ isBlank }) => !isBlank);
  expect(drawn.map(({ name }) => name)).not.toContain("chat");
});

test("where the sign-in to another account breaks off, no step back leads to the first one's screens", async () => {
  const { server, ada } = await openWithViews();
  const eve = await signUpRaw(server);
  // Piles up a screen of each other route and puts the login page on top, so that whatever the
  // sign-in fails to remove lies right beneath it.
  for (const routeName of Object.keys(ada.routes)) {
    if (routeName !== "loginNumberScreen")
      ada.navigationEmit({ type: "push", routeName } as NavigationRequest);
  }
  ada.navigationEmit({ type: "push", routeName: "loginNumberScreen" });
  // Makes the sign-in break off at its call of `updateUser`, when it is already under way.
  vi.spyOn(ada.apiService, "updateUser").mockRejectedValue(new ExpectedError("The line broke"));
  const login = { userNumber: eve.number, pin: typed("1234") };
  expect(await signInOn(ada, login)).toMatchObject({ kind: "failed" });
  const left = ada.rootStack.get().map(({ name }) => name);
  expect(left.at(-1)).toBe("loginNumberScreen");
  // The login page stays in front for another try, and a step back from it may reach only routes
  // that show nothing of an account.
  expect(left.filter((name) => ada.routes[name]?.concealing !== "shown")).toEqual([]);
});

test("what was open stays behind whatever the account comes to owe", async () => {
  const phones = await openWithViews();
  const { ada } = phones;
  const { pin, digitPin, password } = ada.corvelService.get();
  const open = { isEnabledTwoFactor: false, isPassCodeEnabled: false, isDecoyPinEnabled: false };
  const found: string[] = [];
  for (const [what, owe] of Object.entries(OWED)) {
    await settle(ada, { pin, digitPin, password, ...open });
    // The other way round from the test of the ways in: the modals are open first, with the
    // account's data in them, and the debt comes after that.
    openEveryModal(phones);
    expect(ada.modalSlots.get().length).toBeGreaterThan(0);
    await owe(ada);
    const seen = exposed(ada);
    if (seen.length > 0) found.push(`owing ${what} shows ${seen.join(", ")}`);
  }
  expect(found).toEqual([]);
});

/**
 * Each entry ends the session by a path of its own and returns a promise, so that the tests can
 * wait until the leaving is done.
 */
const WAYS_OUT: Record<string, (ada: Phone) => Promise<unknown>> = {
  "whoever holds the phone logs out": (ada) => ada.signoutProcess(),
  "the server ends the session": (ada) => ada.leaveEndedSession({ isForgotten: false }),
  "the account moves to another phone": (ada) =>
    ada.handleDeviceChange({ clearData: false, to: ada.userNumber, udid: "the next phone" }),
  "one wrong PIN too many was typed"(ada) {
    ada.prefs.LOCKOUT_OWED.of(ada.userNumber).set(true);
    return ada.enforceLockout(ada.userNumber);
  },
  "the server has blocked the account": (ada) =>
    ada.processAdminNotice({ isBlocked: true }, ada.userNumber, "live"),
};

test.each(Object.entries(WAYS_OUT))(
  "on a full disk, where %s, the lock goes only with the account",
  async (_, leave) => {
    // Node has no `requestAnimationFrame`. `setTimeout` does in its place, as it also takes the
    // callback first and runs it soon.
    vi.stubGlobal("requestAnimationFrame", setTimeout);
    onTestFinished(() => void vi.unstubAllGlobals());
    const { ada } = await openWithViews();
    // The number and the mark of being signed in are stored while the disk still has room, so that
    // the starts below find the account again.
    await ada.dbStorage.setCurrentUserNumber(ada.userNumber);
    await ada.corvelService.set({ isLoggedIn: true });
    /** The start's own page, each time that it comes up. */
    const starts = new Map<number, Promise<void>>();
    // Does what the starting page would do if it were drawn: it begins a start when the page comes
    // to the front. The stack may report the same page several times, and its id keeps that from
    // starting it twice.
    ada.rootStack.subscribe(() => {
      const front = ada.rootStack.get().at(-1);
      if (front?.name !== "intializing" || starts.has(front.id)) return;
      starts.set(front.id, ada.initConstructor());
    });
    ada.forgetProofs();
    ada.navigationEmit({ type: "reset", routeName: "intializing" });
    // Waits for the starts known by now. The same line after `leave` takes in those that the
    // leaving has set off.
    await Promise.all(starts.values());
    expect(ada.isAppLocked()).toBe(true);

    const found: string[] = [];
    // Looks at the screen at each change of the lock. Chats that lay open for a moment, between
    // the lock's going and the account's, wouldn't show in a check at the end.
    ada.subscribeToLock(() => found.push(...exposed(ada)));
    // Filled once the lock is up, so the leaving has to manage with writes that fail.
    ada.device.setDiskFull(true);
    await leave(ada);
    await Promise.all(starts.values());
    expect(found).toEqual([]);
    // The two belong together: a lock left without an account would shut the phone's owner out of
    // the sign-in page.
    expect([ada.globalState.currentUser, ada.isAppLocked()]).toEqual([null, false]);
    const front = ada.rootStack.get().at(-1);
    expect(front && ada.routes[front.name]?.concealing).toBe("shown");
  },
);

/**
 * Adds a case in which the news is about the PIN and not about the session.
 */
const CLOSED: typeof WAYS_OUT = {
  ...WAYS_OUT,
  async "the PIN was changed elsewhere"(ada) {
    const changedPinDT = new Date().toISOString();
    ada.followPin({ changedPinDT, changedPinBy: "yarvo", pinStatus: PINLENGTH.FOUR });
  },
};

test.each(Object.entries(CLOSED))(
  "where %s on a phone that stores no setting any more, the PIN opens nothing at the next start, without a line too",
  async (_, close) => {
    vi.stubGlobal("requestAnimationFrame", setTimeout);
    onTestFinished(() => void vi.unstubAllGlobals());
    const { ada } = await openWithViews();
    await ada.dbStorage.setCurrentUserNumber(ada.userNumber);
    await ada.corvelService.set({ isLoggedIn: true });
    // Settings can't be saved any more, while the database still can. What closes the account must
    // therefore be found there at the next start.
    ada.device.setDiskFull(true, { sparesDatabase: true });
    await close(ada);
    // What it writes in the background comes before this.
    await ada.dbService.getStoredAccounts();
    // Off the line before the restart, so that the next start has to go by what the phone itself
    // has kept.
    await ada.goOffline();

    const next = await ada.restart();
    // The restart brings a new phone object, so views, navigator and modal host have to be started
    // again before the lock can work on it.
    next.wireViews();
    next.startNavigator();
    next.startModalHost();
    next.forgetProofs();
    await next.initConstructor();
    // Passes if the start finds no account at all, and also if it finds one that the PIN doesn't
    // open.
    expect(next.globalState.currentUser && (await enter(next, PIN))).toBeFalsy();
  },
);
