/*
 * Runs whole phones against a test server and checks what self-destruction, purging and account
 * deletion erase, and what they must leave. Most tests begin with one chat between Ada and Ben,
 * store a rule and its deadline, move a clock, run the start-up steps and count what remains.
 * `holdings` gives chats and friends, so [1, 1] means untouched and [0, 0] erased. Time moves in
 * two ways: `vi.setSystemTime` changes `Date` for everything in the test, while the phone's offset
 * changes only what it believes of the server's clock.
 */
import type { TestServer } from "@testing/network/server";
import { makeCurrent, register } from "@testing/phones/accounts";
import {
  allTold,
  caughtUp,
  chatOf,
  eventually,
  rowWith,
  say,
  sendByHand,
  textsOf,
} from "@testing/phones/chatting";
import { befriend, noteDevices, openServer } from "@testing/phones/messenger";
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
} from "@testing/phones/security";
import { adaSignedIn } from "@testing/phones/signIn";
import { afterEach, expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { typed } from "@/core/typed";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

/**
 * In seconds, as the rules store an age; deadlines are in milliseconds. A week's deadline is
 * therefore `7 * DAY_MS`, which is `WEEK` times 1000.
 */
const WEEK = 604_800;
const DAY_MS = 86_400_000;

// The mocked date would otherwise carry over into the next test.
afterEach(() => vi.useRealTimers());

/**
 * One delivered message from Ben, and a self-destruct of a week on the server. The server's copy
 * matters: a start compares the phone's rules with it, and a rule missing there is dropped here.
 * `choose` and `setting` work on Ada's stored settings by name, also after somebody else has
 * signed in on her phone.
 */
async function chatting() {
  const { server, ada, ben } = await guardedFriends();
  const destructs = { isSelfDestruct: true, selfDestruct: String(WEEK) };
  server.store.accounts.update(ada.userNumber, destructs);
  await say(ben, ada, "meet at nine");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  const setting = (name: string) => ada.prefService.getSetting(`${name}_${ada.userNumber}`);
  const choose = (name: string, value: number) =>
    ada.prefService.setSetting(`${name}_${ada.userNumber}`, value);
  return { server, ada, ben, setting, choose };
}

/** Something that a purge of any age takes. */
const saidLongAgo = (ada: Guarded, ben: Guarded) =>
  ada.dbService.addMessage({
    conversationId: chatOf(ada, ben),
    created: "1",
    time: "1",
    type: "text",
    content: "long ago",
    isMine: true,
    isMsgSent: true,
  });

/**
 * The first step is only for a phone with somebody signed in. The second also handles accounts
 * that are merely stored on it.
 */
async function start(phone: Guarded): Promise<void> {
  if (phone.globalState.currentUser) await phone.eraseBeforeShowing();
  await phone.executeSelfDestructProcedure();
}

/** The phone takes the server's clock to be that far ahead of its own. */
async function startAhead(phone: Guarded, days: number): Promise<void> {
  // A connection would set the clock right again.
  phone.transport.closeSocket();
  // Assigned, not added, so a call with 0 days sets the phone level with its own clock again.
  phone.globalState.timeOffsetInMiliSeconds = days * DAY_MS;
  await start(phone);
}

/**
 * Numbers of chats and of friends, in that order. It reads by account number, so it also serves
 * for an account that isn't signed in.
 */
async function holdings({ dbService, userNumber }: Guarded) {
  const chats = await dbService.getAllChatIdsForUser(userNumber);
  return [chats.length, (await dbService.getAllFriendsNumbers(userNumber)).length];
}

// The deadline lies on day 7. The first start comes on day 6 and leaves everything. The second
// date is counted from the already mocked one, so it is day 8, and the account is erased.
test("self-destruct waits for its deadline, then erases, signs out and lifts the lock", async () => {
  const { ada, setting, choose } = await chatting();
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("SELF_DESTRUCTION_TIME", Date.now() + 7 * DAY_MS);
  const purged: string[] = [];
  ada.setBackupPurger(async (account) => purged.push(account));

  ada.checkSixDigit();
  await ada.goOffline();
  vi.setSystemTime(Date.now() + 6 * DAY_MS);
  await start(ada);
  expect(await holdings(ada)).toEqual([1, 1]);

  vi.setSystemTime(Date.now() + 2 * DAY_MS);
  await start(ada);
  expect(await holdings(ada)).toEqual([0, 0]);
  expect(purged).toEqual([ada.userNumber]);
  expect([ada.globalState.currentUser, ada.isAppLocked()]).toEqual([null, false]);
  // The erasure has set a new deadline, about a week after day 8, instead of leaving the old one
  // to strike again.
  expect(Number(setting("SELF_DESTRUCTION_TIME"))).toBeGreaterThan(Date.now() + 6 * DAY_MS);
  // Whoever has the phone reads it.
  await eventually(ada.alerts).toEqual([expect.stringMatching(/^\*{3} \*{3} \d{3} .*erased/)]);
});

// Two kinds of message are told apart: one that this phone has held, and one that was sent before
// the erasure but never arrived. The second case also erases the chat beforehand, so that the
// message's row is gone by the time of the self-destruct.
test.each([
  ["comes once more", async () => {}],
  [
    "was erased with its chat",
    (ada: Guarded, cleo: Guarded) => ada.eraseChatForMe(chatOf(ada, cleo)),
  ],
])("a self-destruct keeps out what %s, and lets in what was never here", async (_, erase) => {
  const { server, ada, ben } = await chatting();
  const cleo = await openGuarded(server, "Cleo");
  await befriend(ada, cleo);
  // The phone's acknowledgements have no effect.
  vi.spyOn(server.store.inbox, "remove").mockImplementation(() => {});
  // Ben writes while offline, so his words are older than Cleo's secret but reach the server only
  // after Ada's phone has left. The short delay keeps the two times apart. A cut-off by time alone
  // would wrongly shut his message out.
  await ben.goOffline();
  await ben.sendText({ to: ada.userNumber, text: "from the train" });
  await delay(5);
  const secret = await say(cleo, ada, "secret");
  await eventually(() => textsOf(ada, cleo)).toEqual(["secret"]);
  await ada.goOffline();
  await erase(ada, cleo);
  await ben.goOnline();
  await eventually(() => rowWith(ben, ada, "from the train")).toMatchObject({ isMsgSent: true });
  // Ada's phone has noted the call already, and Ben's reports it too.
  const logData = { id: "call", from: ben.userNumber };
  // Both reports carry the same id, so the call could come back from the server after the local
  // entry was erased.
  await ada.dbService.addCallLog({ ...logData, receiver: ada.userNumber });
  const sealed = { callDuration: { secs: 1 }, logData };
  await sendByHand(ben, ada, { type: EMsgTypes.acceptedCall, sealed });

  ada.setBackupPurger(async () => {});
  await ada.applySelfDestruct(WEEK, ada.userNumber);
  ada.line.restore();
  await ada.apiService.setAPIInstance();
  await makeCurrent(ada, ada);
  // The record that outlives the erasure names messages by their `created`, which is enough to
  // recognise them. It must not betray whom the account knew, so neither partner's number may
  // appear in it.
  const left = await ada.dbService.getUserData("erasedMessages");
  expect(left).toContainEqual(expect.objectContaining({ messageId: secret.created }));
  for (const { userNumber } of [ben, cleo]) expect(JSON.stringify(left)).not.toContain(userNumber);

  // The server still holds the secret, since removals from its inbox do nothing here. Only Cleo's
  // new words may show in her chat, while Ben's delayed ones arrive for the first time.
  await ada.goOnline();
  await say(cleo, ada, "are you there?");
  await eventually(() => textsOf(ada, cleo)).toEqual(["are you there?"]);
  await eventually(() => textsOf(ada, ben)).toEqual(["from the train"]);
  expect(await ada.dbService.getUserData("callLogs")).toEqual([]);
});

// The offset claims day 30, past the deadline on day 7 and the purge age, but only the socket is
// closed. The start can still ask the server for the time and find that hardly any has passed.
test("a clock that runs weeks ahead destroys nothing while the server can be asked", async () => {
  const { ada, ben, choose } = await chatting();
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("SELF_DESTRUCTION_TIME", Date.now() + 7 * DAY_MS);
  choose("PURGE_MESSAGE_ID", WEEK);

  await startAhead(ada, 30);
  expect(await holdings(ada)).toEqual([1, 1]);
  expect(await textsOf(ada, ben)).toHaveLength(1);

  // The same again with nobody signed in, when `start` skips its first step.
  await ada.signoutProcess();
  await startAhead(ada, 30);
  await ada.apiService.setAPIInstance();
  await makeCurrent(ada, ada);
  expect(await holdings(ada)).toEqual([1, 1]);
  expect(await textsOf(ada, ben)).toHaveLength(1);
});

const refusal = { status: "error", data: "Try again later" } as const;
/**
 * A well-formed answer with a useless time: one millisecond after the start of 1970.
 */
const in1970 = { status: "ok", data: { statusCode: "MAINTENANCE_OFF", serverTime: 1 } } as const;

// Each case takes the server's time away in another manner: no answer, a refusal, or an answer
// that can't be right. An offset of 90 days would pass both rules, yet without a believable time
// neither may act.
test.each([
  ["a line on which nobody answers", (ada: Guarded) => ada.line.cut()],
  [
    "a server that only refuses",
    ({ apiService }: Guarded) =>
      vi.spyOn(apiService, "getNewMaintenanceStatus").mockResolvedValue(refusal),
  ],
  [
    "a server that has lost the time",
    ({ apiService }: Guarded) =>
      vi.spyOn(apiService, "getNewMaintenanceStatus").mockResolvedValue(in1970),
  ],
])("%s leaves the time in doubt, and the chats alone", async (_, hide) => {
  const { ada, ben, choose } = await chatting();
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("SELF_DESTRUCTION_TIME", Date.now() + 7 * DAY_MS);
  choose("PURGE_MESSAGE_ID", WEEK);
  hide(ada);

  await startAhead(ada, 90);
  expect(await holdings(ada)).toEqual([1, 1]);
  expect(await textsOf(ada, ben)).toHaveLength(1);
});

// With the offset at -60 days, a deadline counted from the unlocking would fall near day -53. Once
// the clock is right again that is long past, although the chats were in use just before.
test("an app that is used while the phone's clock is set back keeps its chats when it is right again", async () => {
  const { ada, choose } = await chatting();
  choose("SELF_DESTRUCTION_ID", WEEK);
  await ada.goOffline();
  ada.globalState.timeOffsetInMiliSeconds = -60 * DAY_MS;
  expect(await enter(ada, PIN)).toBe(true);

  await startAhead(ada, 1);
  expect(await holdings(ada)).toEqual([1, 1]);
});

// Unlocking on day 5 moves the deadline from day 7 to day 12. The start on day 10 is past the old
// one, but not the new one.
test("an app that stays open for weeks and is unlocked every few days keeps its chats", async () => {
  const { ada, choose } = await chatting();
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("SELF_DESTRUCTION_TIME", Date.now() + 7 * DAY_MS);
  await ada.goOffline();
  vi.setSystemTime(Date.now() + 5 * DAY_MS);
  expect(await enter(ada, PIN)).toBe(true);

  vi.setSystemTime(Date.now() + 5 * DAY_MS);
  await start(ada);
  expect(await holdings(ada)).toEqual([1, 1]);
});

// Putting back saved data brings an old deadline with it. The server's note of when the device was
// last used has to outweigh that, whether the account is signed in or not.
test.each([
  ["is open", async () => {}],
  ["isn't signed in", async (ada: Guarded) => void (await register(ada, { userName: "Cleo" }))],
])(
  "an account that %s keeps chats that were in use since its phone's data was saved",
  async (_, leave) => {
    const { server, ada, choose } = await chatting();
    const here = { account: ada.userNumber, udid: ada.device.info.uniqueId };
    const begun = Date.now();
    choose("SELF_DESTRUCTION_ID", WEEK);
    vi.setSystemTime(begun + 5 * DAY_MS);
    expect(await enter(ada, PIN)).toBe(true);
    // The note must have reached the server before the account is left, because the later starts
    // depend on it.
    await eventually(() => server.store.devices.find(here)?.usedAt).toBeGreaterThan(begun);
    await leave(ada);
    // Restores the deadline of day 7, as if the PIN had not been entered on day 5.
    const putBack = () => choose("SELF_DESTRUCTION_TIME", begun + 7 * DAY_MS);

    // Somebody has started it there, and left it at its lock.
    for (const day of [8, 11]) {
      vi.setSystemTime(begun + day * DAY_MS);
      putBack();
      await start(ada);
      expect(await holdings(ada)).toEqual([1, 1]);
    }
    // Use on day 5 plus a week gives day 12. Days 8 and 11 were within that; day 13 is beyond it,
    // and the starts in between didn't count as use.
    vi.setSystemTime(begun + 13 * DAY_MS);
    putBack();
    await start(ada);
    expect(await holdings(ada)).toEqual([0, 0]);
  },
);

// The decoy PIN opens the app as well, so the test must look at the deadline and not at whether
// entry succeeds. The deadline is set one day ahead, so that a fresh week is plainly later.
test("only the real PIN puts a self-destruct off", async () => {
  const { ada, choose, setting } = await chatting();
  await switchOnDecoyPin(ada);
  choose("SELF_DESTRUCTION_ID", WEEK);
  const deadline = Date.now() + DAY_MS;
  choose("SELF_DESTRUCTION_TIME", deadline);
  async function deadlineAfter(pin: string): Promise<number> {
    expect(await enter(ada, typed(pin))).toBe(true);
    ada.openChatsUsed();
    return Number(setting("SELF_DESTRUCTION_TIME"));
  }
  expect(await deadlineAfter(DECOY_PIN)).toBe(deadline);
  expect(await deadlineAfter(PIN)).toBeGreaterThan(deadline);
});

// The PIN is entered on day 0 and isn't asked for during seven days. Opening the chats within that
// time moves the deadline, and so does staying in them beyond it. A new run after day 7 no longer
// does.
test("chats that open without the PIN are in use, until they are left after the time for which it isn't asked for", async () => {
  const { ada: first, choose } = await chatting();
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("DONT_ASK_HOURS", 7 * 24);
  // The same seven days as the setting above, here in minutes: 10,080.
  first.globalState.disablePinDuration = 7 * 24 * 60;
  await first.goOffline();
  expect(await enter(first, PIN, true)).toBe(true);
  const begun = Date.now();

  let ada = first;
  // Whole days from `day` to the stored deadline. A result of 7 means that this use has just
  // renewed it.
  async function daysLeftAt(day: number, isNewRun: boolean): Promise<number> {
    vi.setSystemTime(begun + day * DAY_MS);
    if (isNewRun) {
      // Later steps must act on the phone as it runs now, so the variable is replaced and not just
      // the call's result used.
      ada = await ada.restart();
      ada.checkSixDigit();
      await ada.entriesJudged();
    }
    ada.openChatsUsed();
    const deadline = ada.prefService.getSetting(`SELF_DESTRUCTION_TIME_${ada.userNumber}`);
    return Math.round((Number(deadline) - begun) / DAY_MS) - day;
  }
  // The deadline moves to day 10, then to day 13, and on day 8 to day 15, since that run began
  // while the PIN wasn't needed.
  expect(await daysLeftAt(3, true)).toBe(7);
  expect(await daysLeftAt(6, true)).toBe(7);
  // They may stay in view, and be written in each day.
  expect(await daysLeftAt(8, false)).toBe(7);
  // The deadline stays at day 15, which leaves 6 days. On day 5 below, the same deadline gives 10,
  // so setting the clock back has renewed nothing.
  expect(await daysLeftAt(9, true)).toBe(6);
  // Nor does it help a finder then to set the clock back.
  expect(await daysLeftAt(5, true)).toBe(10);
});

// Signing in from the remembered account proves nothing about who holds the phone, so the deadline
// must stay exactly as it was. Only the accepted PIN moves it.
test("a quick login leaves a self-destruct due, and the PIN that it asks for puts it off", async () => {
  const { server, ada } = await adaSignedIn();
  const { userNumber, prefs } = ada;
  server.store.accounts.update(userNumber, { isSelfDestruct: true, selfDestruct: String(WEEK) });
  const deadline = Date.now() + DAY_MS;
  prefs.SELF_DESTRUCTION_ID.of(userNumber).set(String(WEEK));
  prefs.SELF_DESTRUCTION_TIME.of(userNumber).set(deadline);
  await ada.signOut(true);

  await ada.authenticateUser({ ...(await ada.dbService.getRememberAccount(userNumber)) });
  expect(ada.globalState.currentUser).toBe(userNumber);
  expect(prefs.SELF_DESTRUCTION_TIME.of(userNumber).get()).toBe(deadline);
  expect(await ada.checkPin(ada.pin, "signIn")).toEqual({ kind: "accepted" });
  expect(prefs.SELF_DESTRUCTION_TIME.of(userNumber).get()).toBeGreaterThan(deadline);
});

// The remembered offset says day 60, but the phone's own clock still stands before the deadline on
// day 7. With no server to settle it, the two disagree and nothing is erased.
test("offline, a clock that was put right since the last connection erases nothing", async () => {
  const { ada, choose } = await chatting();
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("SELF_DESTRUCTION_TIME", Date.now() + 7 * DAY_MS);
  await ada.goOffline();
  await startAhead(ada, 60);
  expect(await holdings(ada)).toEqual([1, 1]);
});

// Three starts with rules that are already due. In the first the server doesn't answer, so both
// messages stay. In the second it says that neither rule holds any more. In the third it confirms
// the purge, which may then act.
test("what another device gave up while this one was off erases nothing, nor while nobody can say so", async () => {
  const { server, ada, ben, setting, choose } = await chatting();
  await saidLongAgo(ada, ben);
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("SELF_DESTRUCTION_TIME", Date.now() - DAY_MS);
  choose("PURGE_MESSAGE_ID", WEEK);
  server.store.accounts.update(ada.userNumber, { isSelfDestruct: false });

  const silence = vi.spyOn(ada.apiService, "getUserDetail");
  silence.mockRejectedValue(new ExpectedError("No answer"));
  await start(ada);
  expect(await textsOf(ada, ben)).toHaveLength(2);

  silence.mockRestore();
  const fullDisk = new DOMException("No room", "QuotaExceededError");
  // One write to storage fails, as on a full disk. The rules must still count as given up, both
  // for this start and in the settings read below.
  vi.spyOn(ada.corvelService, "set").mockRejectedValueOnce(fullDisk);
  await start(ada);
  expect(await textsOf(ada, ben)).toHaveLength(2);
  expect([setting("SELF_DESTRUCTION_ID"), setting("PURGE_MESSAGE_ID")]).toEqual(["", ""]);

  server.store.accounts.update(ada.userNumber, { isPurge: true, purge: String(WEEK) });
  choose("PURGE_MESSAGE_ID", WEEK);
  vi.spyOn(ada.corvelService, "set").mockRejectedValueOnce(fullDisk);
  await start(ada);
  // Only the message from long ago is older than a week, so "meet at nine" remains. The failed
  // write doesn't hold up a purge that the server confirms.
  expect(await textsOf(ada, ben)).toHaveLength(1);
});

// Neither the self-destruct nor the purge is still on at the server, but this phone has them
// stored and both are due. Since Cleo is signed in, the start has to learn that for an account
// which isn't the current one.
test.each([
  ["was signed out here", async () => {}],
  [
    "has left its chats here as it moved to another phone",
    async (ada: Guarded, server: TestServer) => {
      const { userNumber, device } = ada;
      const deviceUDID = device.info.uniqueId;
      server.store.devices.makePrimary({ account: userNumber, udid: "the next phone" });
      await ada.apiService.deleteNodeDeviceChangeData({ userNumber, deviceUDID });
    },
  ],
])("what its owner gave up elsewhere takes nothing of an account that %s", async (_, leave) => {
  const { server, ada, ben, choose } = await chatting();
  await saidLongAgo(ada, ben);
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("PURGE_MESSAGE_ID", WEEK);
  server.store.accounts.update(ada.userNumber, { isSelfDestruct: false });
  await leave(ada, server);
  const cleo = await register(ada, { userName: "Cleo" });
  choose("SELF_DESTRUCTION_TIME", Date.now() - DAY_MS);

  await start(ada);
  expect(ada.globalState.currentUser).toBe(cleo.userNumber);
  expect(await holdings(ada)).toEqual([1, 1]);
  await makeCurrent(ada, ada);
  expect(await textsOf(ada, ben)).toHaveLength(2);
});

// The server has both rules, but this phone only the purge. The start takes over the longer age
// for the rule it knows, and leaves the self-destruct, which `chatting` put on the server, unset
// here.
test("a rule that its owner has chosen only elsewhere doesn't begin here while nobody is signed in to it", async () => {
  const { server, ada, setting, choose } = await chatting();
  choose("PURGE_MESSAGE_ID", WEEK);
  server.store.accounts.update(ada.userNumber, { isPurge: true, purge: String(2 * WEEK) });
  await register(ada, { userName: "Cleo" });
  await start(ada);
  expect(setting("PURGE_MESSAGE_ID")).toBe(String(2 * WEEK));
  expect(setting("SELF_DESTRUCTION_ID")).toBeFalsy();
});

test("an account that is left before its rules are known keeps what they may no longer erase", async () => {
  const { ada, ben, choose } = await chatting();
  await saidLongAgo(ada, ben);
  choose("PURGE_MESSAGE_ID", WEEK);
  const { getUserDetail } = ada.apiService;
  vi.spyOn(ada.apiService, "getUserDetail").mockImplementationOnce(async () => {
    const reply = await getUserDetail();
    await ada.signoutProcess();
    return reply;
  });
  await start(ada);
  await ada.apiService.setAPIInstance();
  await makeCurrent(ada, ada);
  // The server no longer has the purge, so even the message from long ago must still be there.
  expect(await textsOf(ada, ben)).toHaveLength(2);
});

// The deadline is the present moment, so it has passed whichever clock is believed. Ada's data
// must go without disturbing Cleo, who remains signed in, and the setting notes that it was
// carried out.
test.each([
  ["isn't signed in", async () => {}],
  [
    "has left its chats here as it moved to another phone",
    ({ dbService, userNumber }: Guarded) => dbService.deleteRememberAccount(userNumber),
  ],
])("an account that %s destructs quietly", async (_, leave) => {
  const { ada, setting, choose } = await chatting();
  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("SELF_DESTRUCTION_TIME", Date.now());
  const cleo = await register(ada, { userName: "Cleo" });
  await leave(ada);

  await startAhead(ada, 1);

  expect(await holdings(ada)).toEqual([0, 0]);
  expect(setting("SELF_DESTRUCTION_EXECUTED")).toBe("true");
  expect(ada.globalState.currentUser).toBe(cleo.userNumber);
});

// Noting the erasure without beginning it leaves the phone as a kill would. The first start
// empties the chat and takes the mark away. If the mark stayed, the second start would also erase
// the words written since.
test("an erasure that a kill cut short is finished by the next start, and only by that", async () => {
  const { ada, ben } = await chatting();
  await ada.goOffline();
  await ada.noteErasureOwed(ada.userNumber);

  const restarted = await ada.restart();
  await start(restarted);
  expect(await textsOf(restarted, ben)).toEqual([]);

  await restarted.sendText({ to: ben.userNumber, text: "a new start" });
  await start(restarted);
  expect(await textsOf(restarted, ben)).toEqual(["a new start"]);
});

// The purge needs a message that is a week old by a time the phone can rely on. The preview shows
// whether it has run, since it has to go together with its message.
test("the purge takes old messages and their preview, from the account that chose it", async () => {
  const { server, ada, ben, choose } = await chatting();
  server.store.accounts.update(ada.userNumber, { isPurge: true, purge: String(WEEK) });
  await ada.sendText({ to: ada.userNumber, text: "a note" });
  await ada.dbService.updateConversationCountToZero(chatOf(ada, ben));
  choose("PURGE_MESSAGE_ID", WEEK);
  const preview = () =>
    ada.dbService.getLastMessageForChatInPreferences(chatOf(ada, ben), ada.userNumber);
  await register(ada, { userName: "Cleo" });

  // The server's clock has jumped, and this phone heard it.
  const begun = Date.now();
  const data = { statusCode: "MAINTENANCE_OFF", serverTime: begun + 8 * DAY_MS };
  const told = vi.spyOn(ada.apiService, "getNewMaintenanceStatus");
  // Only the next answer is false: it puts the server on day 8 while the phone is on day 0. The
  // purge mustn't act on that jump alone.
  told.mockResolvedValueOnce({ status: "ok", data });
  await start(ada);
  expect(preview()).not.toBeNull();
  vi.setSystemTime(begun + 6 * DAY_MS);
  // Clears the offset that the phone heard before. On day 6 the message is still too young; on day
  // 8 it is past its week.
  await startAhead(ada, 0);
  expect(preview()).not.toBeNull();
  vi.setSystemTime(begun + 8 * DAY_MS);
  await startAhead(ada, 0);
  expect(preview()).toBeNull();

  vi.useRealTimers();
  await makeCurrent(ada, ada);
  // Notes to oneself are exempt, so Ada's own note outlives a purge that empties the chat with
  // Ben.
  expect([await textsOf(ada, ben), await textsOf(ada, ada)]).toEqual([[], ["a note"]]);
});

// On day 15 the message is older than both ages, two weeks and one, so either would purge it if it
// took effect now.
test("an age that is chosen while a start asks the server erases nothing before the next", async () => {
  const { server, ada, ben, choose } = await chatting();
  server.store.accounts.update(ada.userNumber, { isPurge: true, purge: String(WEEK) });
  choose("PURGE_MESSAGE_ID", 2 * WEEK);
  vi.setSystemTime(Date.now() + 15 * DAY_MS);
  // Not awaited, so that the new age is chosen while this start is still under way. The account is
  // then on the list of those that chose since the start, and its age counts as empty until the
  // app runs anew.
  const started = start(ada);
  ada.choosePurgeAge(ada.userNumber, String(WEEK));
  await started;
  expect(await textsOf(ada, ben)).toHaveLength(1);

  // A restart forgets that list, so the stored age of one week applies.
  const restarted = await ada.restart();
  await start(restarted);
  expect(await textsOf(restarted, ben)).toEqual([]);
});

// Without a line, a purge waits because it would reach the backup too. A self-destruct still
// erases this phone, but must not sign out the account's other device.
test("a clock that was set ahead without a line erases nothing beyond this phone", async () => {
  const { server, ada, ben, choose } = await chatting();
  await noteDevices(ada, await ada.openSecondDevice());
  const signedIn = () => server.store.devices.holding(ada.userNumber).map((one) => one.signedIn);
  choose("PURGE_MESSAGE_ID", WEEK);
  await ada.goOffline();
  vi.setSystemTime(Date.now() + 30 * DAY_MS);
  await start(ada);
  // The backup would follow.
  expect(await textsOf(ada, ben)).toHaveLength(1);

  choose("SELF_DESTRUCTION_ID", WEEK);
  choose("SELF_DESTRUCTION_TIME", Date.now() - DAY_MS);
  // The phone has decided by now.
  ada.setBackupPurger(async () => {
    vi.useRealTimers();
    ada.line.restore();
    ada.device.setConnected(true);
  });
  // The line returns while the backups are being purged, after the phone has decided. The sign-out
  // reaches the server, yet only for this phone: the second device is still signed in.
  await start(ada);
  expect(await holdings(ada)).toEqual([0, 0]);
  expect(signedIn()).toEqual([false, true]);
});

/**
 * The friends are told first, because signing out closes the connection. The call logs go whatever
 * the server answers, and it isn't asked for a logout, as the account is closed there already.
 */
async function sayFarewell(ben: Guarded): Promise<void> {
  await ben.accountDeletedEmitter();
  await ben.deleteAllLogs({ isAccountClosed: true });
  await ben.signoutProcess({ skipServerLogout: true });
}

// In the second case Ben's phone says nothing after closing the account, so Ada can learn of it
// only from the server. The result has to be the same.
test.each([
  ["says so to all", sayFarewell],
  ["loses its line", (ben: Guarded) => ben.goOffline()],
])(
  "a friend who was away forgets an account that was deleted on a phone that %s",
  async (_, leave) => {
    const { ada, ben } = await chatting();
    const picture = `${ada.globalState.directoryUrl}/album.jpg`;
    await ada.device.files.write(picture, "bytes");
    // Reuses a stored row but turns it into an album that Ben sent, so that the deletion by sender
    // finds it and the picture's file has to go with it.
    await ada.dbService.addMessage({
      ...(await say(ada, ben, "and the pictures?")),
      user: ben.userNumber,
      isMine: false,
      created: "1",
      type: "multiImages",
      content: JSON.stringify(["Yarvo/album.jpg"]),
    });
    await ada.goOffline();

    await ben.apiService.deactivate();
    await leave(ben);
    await ada.goOnline();

    await eventually(() => holdings(ada)).toEqual([0, 0]);
    expect(await textsOf(ada, ben)).toEqual([]);
    await eventually(() => ada.device.files.exists(picture)).toBe(false);
  },
);

/** Ada's phone also has what the rows of its chats do. */
async function friendsWithRows() {
  const server = await openServer();
  const loadHome = async () => ({
    ...(await load()),
    ...(await import("@/ui/home/rows/loadRow")),
  });
  const ada = await openGuardedWith(server, loadHome);
  const ben = await openGuarded(server, "Ben");
  await befriend(ada, ben);
  return { server, ada, ben };
}

// Ada writes after the account is closed and before she hears of it; the short delay puts her
// message clearly later. Her friend entry goes when she connects.
test("words for somebody who had deleted his account by then leave no chat behind", async () => {
  const { server, ada, ben } = await friendsWithRows();
  await ada.goOffline();
  await ben.apiService.deactivate();
  await eventually(() => server.store.farewells.owed()).toEqual([]);
  await delay(5);
  await ada.sendText({ to: ben.userNumber, text: "are you there?" });
  await ada.goOnline();
  await eventually(async () => (await holdings(ada))[1]).toBe(0);

  // Looking up the partner finds nobody, and the chat that her message had left behind then goes
  // too.
  expect(await ada.loadPartner(chatOf(ada, ben))).toBeNull();
  await eventually(() => holdings(ada)).toEqual([0, 0]);
});

// Blocking comes before the deletion, and so the farewell must not remove the blocked person's
// entry, messages or calls. Waiting until Ada has caught up makes sure that it would have had its
// effect by now.
test("whoever had blocked an account that is deleted keeps its words and calls, also where it can't be looked up", async () => {
  const { server, ada, ben } = await friendsWithRows();
  await say(ben, ada, "meet at nine");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  await ada.dbService.addCallLog({ id: "call", from: ben.userNumber, receiver: ada.userNumber });
  await ada.messagesService.justBlockUser(ben);
  await ben.apiService.deactivate();
  await sayFarewell(ben);
  await eventually(() => server.store.farewells.owed()).toEqual([]);
  await caughtUp(server, ada);
  const kept = async () => [
    await textsOf(ada, ben),
    await ada.dbService.getTerminatedUserCallLogIds(ben.userNumber),
  ];
  expect(await holdings(ada)).toEqual([1, 1]);
  expect(await kept()).toEqual([["meet at nine"], ["call"]]);

  // A new phone has the chat from a backup, and not the person.
  await ada.dbService.deleteFriendByNumber(ben.userNumber);
  // Nobody is found, just as for a deleted friend, but this time the chat has to stay because the
  // account was blocked.
  expect(await ada.loadPartner(chatOf(ada, ben))).toBeNull();
  await allTold(ada);
  expect(await kept()).toEqual([["meet at nine"], ["call"]]);
});

// The message must not look as if it were still on its way or had arrived, although this phone
// knows nothing of the person any more.
test("on a new phone, words for a closed account that was blocked show as not delivered", async () => {
  const { server, ada, ben } = await friendsWithRows();
  await say(ben, ada, "meet at nine");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  await ada.messagesService.justBlockUser(ben);
  await ben.apiService.deactivate();
  await eventually(() => server.store.farewells.owed()).toEqual([]);
  // It has the chat from a backup, and not the person.
  await ada.dbService.deleteFriendByNumber(ben.userNumber);

  await ada.sendText({ to: ben.userNumber, text: "are you there?" });
  await eventually(() => rowWith(ada, ben, "are you there?")).toMatchObject({
    isMsgSent: false,
    isMessageDelivered: false,
  });
});

// Being offline isn't a refusal by the server, so the first call rejects before it touches the
// local log. With the account closed the same failure is only logged, and the deletion here goes
// on.
test("call logs stay while the server can't be told, unless the account is closed", async () => {
  const { ada, ben } = await guardedFriends();
  const call = { id: "call", from: ben.userNumber, receiver: ada.userNumber };
  await ada.dbService.addCallLog(call);
  const stored = () => ada.dbService.getTerminatedUserCallLogIds(ben.userNumber);
  await ada.goOffline();

  await expect(ada.deleteAllLogs()).rejects.toThrow();
  expect(await stored()).toEqual(["call"]);
  await ada.deleteAllLogs({ isAccountClosed: true });
  expect(await stored()).toEqual([]);
});
