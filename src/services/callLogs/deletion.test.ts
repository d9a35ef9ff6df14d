/*
 * Checks that deleted calls and erased chats stay gone on the phone, on the account's other
 * devices and, where it applies, on the server. Most tests let whole phones call each other over a
 * test server and force an awkward order by taking a phone offline, restarting it or holding back
 * what it sends. Whatever was held is then let through, and the databases are compared. Before
 * expecting that something is absent, a test waits until the phones have sent and received what
 * was under way, because an empty list would prove nothing while a notice is still travelling.
 */
import type { TestServer } from "@testing/network/server";
import { adaAndBen, type CallPhone, connect, dial, phaseOf } from "@testing/phones/calls";
import { allTold, caughtUp, chatOf, eventually, waitingOn } from "@testing/phones/chatting";
import { befriend, noteDevices, openServer } from "@testing/phones/messenger";
import { adaOnServer, openServices } from "@testing/phones/services";
import { expect, test, vi } from "vitest";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { CallLogRecord } from "@/wire/records/callLog";

/**
 * Needs no real calls: three are noted in the setting and processed. `placed` inherits the status
 * "missed", so it differs from the others by its direction alone. `left` gives the ids in the
 * list, the number of notices in the chat and the badge.
 */
async function adaWithCalls() {
  const { server, ada } = await adaOnServer();
  const ben = await openServices(server, "Ben");
  await befriend(ada, ben);
  const missed = { status: "missed", from: ben.userNumber, to: ada.userNumber, isOutgoing: false };
  const placed = { ...missed, from: ada.userNumber, to: ben.userNumber, isOutgoing: true };
  const calls = [
    { id: 1, startTime: 1000, ...missed },
    { id: 2, startTime: 2000, ...placed },
    { id: 3, startTime: 3000, ...missed },
  ];
  ada.prefService.setSetting("callLogData", JSON.stringify(calls));
  await ada.commonService.processStoredCallLogs();
  const { deleteCalls, deleteEveryCall } = ada.commonService;
  const left = async () => [
    (await ada.dbService.getAllCallLogs()).map(({ id }) => id),
    (await ada.dbService.getAllCallMessages()).length,
    ada.appStore.getState().callLogsCount,
  ];
  return { ada, left, deleteCalls, deleteEveryCall };
}

test("deleted calls leave the list, their chat and the badge", async () => {
  const { ada, left, deleteCalls, deleteEveryCall } = await adaWithCalls();
  // Calls 1 and 3 came in and were missed, so the badge is 2; call 2 was placed by Ada and doesn't
  // count.
  expect(await left()).toEqual([["3", "2", "1"], 3, 2]);
  const logs = await ada.dbService.getAllCallLogs();
  await deleteCalls(logs.filter(({ id }) => id === "3"));
  expect(await left()).toEqual([["2", "1"], 2, 1]);
  await deleteEveryCall({ isMissedOnly: true });
  // Call 2 survives although its status is "missed" too, because it was outgoing.
  expect(await left()).toEqual([["2"], 1, 0]);
  await deleteEveryCall({ isMissedOnly: false });
  expect(await left()).toEqual([[], 0, 0]);
});

test("a call that is deleted without a line goes from the server too, whatever comes between", async () => {
  const server = await openServer();
  const { ada, ben } = await adaAndBen(server);
  await dial(ben, ada);
  await phaseOf(ada).toBe("incoming");
  ben.controls.hangUp();
  await eventually(() => ada.dbService.getAllCallLogs()).toHaveLength(1);
  const keptFor = (phone: CallPhone) => server.store.calls.latest(phone.userNumber, 9, 0);
  expect(keptFor(ada)).toHaveLength(1);
  // The deletion is made offline and the app restarted before it can go out, so it has to be kept
  // on disk to reach the server.
  await ada.goOffline();
  await ada.deleteCalls(await ada.dbService.getAllCallLogs());
  const again = await ada.restart();
  await again.goOnline();
  // `ada` is the phone from before the restart, but only its number is used here.
  await eventually(() => keptFor(ada)).toEqual([]);
  // Ben's list of calls is his own.
  expect(keptFor(ben)).toHaveLength(1);
});

/** As a slow line does. */
function holdNotice({ socketService }: CallPhone, until: Promise<unknown>): void {
  // Taken before the spy is set, or the mock would end up calling itself.
  const { askServer } = socketService;
  vi.spyOn(socketService, "askServer").mockImplementation(async (...question) => {
    // Only this question waits for `until`; the others go through at once, so the rest of the call
    // runs normally.
    if (question[0] === EScoketEvents.checkConversationExists) await until;
    return askServer(...question);
  });
}

/**
 * When the chat was last written in, as the server has it for the first phone's account. An
 * unknown chat gives 0, so the tests can wait for the value to rise.
 */
const lastTold = ({ store }: TestServer, a: CallPhone, b: CallPhone) =>
  store.conversations.find(a.userNumber, chatOf(a, b))?.lastWritten ?? 0;

test.each(["before", "after"])(
  "a missed call that is deleted while the other device is away, %s its caller tells of it, never shows there",
  async (order) => {
    const server = await openServer();
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ada.openSecondDevice();
    await noteDevices(ada, tablet);
    await tablet.goOffline();
    await dial(ben, ada);
    await phaseOf(ada).toBe("incoming");
    let tell = () => {};
    // The executor runs at once, so `tell` is the real resolver from here on. Calling it a second
    // time has no effect, which lets both orders share the call further down.
    const mayTell = new Promise<void>((resolve) => {
      tell = resolve;
    });
    // Has to be in place before Ben hangs up, since that is what sets off the question.
    holdNotice(ben, mayTell);
    const hasTold = () => lastTold(server, ada, ben) > 0;
    ben.controls.hangUp();
    await eventually(() => ada.dbService.getAllCallMessages()).toHaveLength(1);
    if (order === "after") {
      tell();
      await eventually(hasTold).toBe(true);
    }
    await caughtUp(server, ada);
    await ada.deleteCalls(await ada.dbService.getAllCallLogs());
    // The deletion must have left Ada's phone before the tablet returns, so the tablet can learn
    // of it while Ben's word is still held in the "before" case.
    await allTold(ada);
    await tablet.goOnline();
    await caughtUp(server, tablet);
    tell();
    await eventually(hasTold).toBe(true);
    // Caught up once more, now that Ben has told of the call: a notice that wrongly came through
    // would be there by now.
    await caughtUp(server, tablet);
    expect(await tablet.dbService.getAllCallMessages()).toEqual([]);
  },
);

test.each([
  ["a call is deleted", (phone: CallPhone, logs: CallLogRecord[]) => phone.deleteCalls(logs)],
  ["all calls are deleted", (phone: CallPhone) => phone.deleteEveryCall({ isMissedOnly: false })],
  [
    "a chat is cleared of its calls",
    (phone: CallPhone, _: unknown, chatId: string) =>
      phone.clearConversationCallhistory(chatId, false),
  ],
])("the other device follows, though a kill cut it short: %s", async (_, removeFrom) => {
  const server = await openServer();
  const { ada, ben } = await adaAndBen(server);
  // A notice with `showLogInChat` set is left out, so in this count a set flag means that it no
  // longer shows.
  const shownOn = async (phone: CallPhone) =>
    (await phone.dbService.getAllCallMessages()).filter(({ showLogInChat }) => !showLogInChat);
  const tablet = await ada.openSecondDevice();
  await noteDevices(ada, tablet);
  await dial(ben, ada);
  await phaseOf(ada).toBe("incoming");
  ben.controls.hangUp();
  // The tablet must have the notice first, or its empty list at the end would prove nothing.
  for (const phone of [ada, tablet]) {
    await eventually(() => shownOn(phone)).toHaveLength(1);
  }
  const logs = await ada.dbService.getAllCallLogs();
  await ada.goOffline();
  // The server answers before the app is killed.
  vi.spyOn(ada.apiService, "deleteMyCallLogs").mockResolvedValue({ status: "ok", data: null });
  // Not awaited, as the restart is meant to interrupt it. The catch is attached at once, so a
  // failure caused by that doesn't surface as an unhandled rejection.
  const cutShort = removeFrom(ada, logs, chatOf(ada, ben)).catch(() => {});
  // Asks again without a pause, so the restart follows as closely as possible on the local
  // removal, when the other device may not have been told yet.
  while ((await shownOn(ada)).length > 0);
  const again = await ada.restart();
  await again.goOnline();
  await eventually(() => shownOn(tablet)).toEqual([]);
  // Awaited at the end so that nothing of it runs on into the next test.
  await cutShort;
});

test.each([
  [
    "all calls are deleted",
    (phone: CallPhone) => phone.deleteEveryCall({ isMissedOnly: false }),
    ["4"],
  ],
  [
    "the missed calls are deleted",
    (phone: CallPhone) => phone.deleteEveryCall({ isMissedOnly: true }),
    ["4", "2"],
  ],
  [
    "a chat is cleared of its calls",
    (phone: CallPhone, chatId: string) => phone.clearConversationCallhistory(chatId, false),
    ["4"],
  ],
])(
  "%s on a device that has few of them, and those go that the phone had by then",
  async (_, removeFrom, left) => {
    const server = await openServer();
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ada.openSecondDevice();
    // The tablet does the deleting here, while the calls are written straight into Ada's database
    // below.
    await noteDevices(tablet, ada);
    const conversationId = chatOf(ada, ben);
    // `created` defaults to the id, so calls 1 to 3 lie far in the past.
    const call = (id: string, type: EMsgTypes, created = id) => {
      const content = JSON.stringify({ logData: { id, from: ben.userNumber } });
      return { conversationId, created, time: created, type, content, user: ben.userNumber };
    };
    // Five seconds ahead, so call 4 counts as made after the deletion and must survive in all
    // three cases. Call 2 was accepted and stays only where just the missed calls go.
    const later = String(Date.now() + 5000);
    for (const made of [
      call("1", EMsgTypes.missedCall),
      call("2", EMsgTypes.acceptedCall),
      call("3", EMsgTypes.missedCall),
      call("4", EMsgTypes.missedCall, later),
    ]) {
      await ada.dbService.addMessage(made);
    }
    const shown = async () =>
      (await ada.dbService.getAllCallMessages())
        .filter(({ showLogInChat }) => !showLogInChat)
        .map(({ content }) => JSON.parse(content).logData.id);
    await removeFrom(tablet, conversationId);
    await eventually(shown).toEqual(left);
  },
);

test("a deleted call stays gone when the server hands over its notice again", async () => {
  const server = await openServer();
  const { ada, ben } = await adaAndBen(server);
  // The server can't drop what it has delivered, so the notice keeps waiting in Ada's inbox and is
  // handed over again after the restart.
  const lost = vi.spyOn(server.store.inbox, "remove").mockReturnValue(undefined);
  await dial(ben, ada);
  await phaseOf(ada).toBe("incoming");
  ben.controls.hangUp();
  await eventually(() => ada.dbService.getAllCallMessages()).toHaveLength(1);
  // Makes sure that there is something to hand over again; otherwise the test would pass without
  // trying anything.
  await eventually(() => waitingOn(server, ada)).not.toEqual([]);
  await ada.deleteCalls(await ada.dbService.getAllCallLogs());
  lost.mockRestore();

  const again = await ada.restart();
  await caughtUp(server, again);
  expect(await again.dbService.getAllCallMessages()).toEqual([]);
});

/** Two who have called each other before. */
async function acquaintances() {
  const server = await openServer();
  const { ada, ben } = await adaAndBen(server);
  const chatId = chatOf(ada, ben);
  // Counts all notices on a phone, and the first call has already left one. After a further call a
  // test therefore waits for 2.
  async function bothHave(notices: number) {
    for (const phone of [ada, ben]) {
      await eventually(() => phone.dbService.getAllCallMessages()).toHaveLength(notices);
    }
  }
  // Both phones must have sent everything before either is checked for having caught up, since
  // what one still has to send may be what the other is yet to receive.
  async function allIsSettled() {
    for (const phone of [ada, ben]) {
      const unsent = () => phone.dbService.getPendingSocketEvents(phone.userNumber);
      await eventually(unsent).toEqual([]);
    }
    for (const phone of [ada, ben]) await caughtUp(server, phone);
  }
  async function expectNothingAtBens() {
    await allIsSettled();
    expect(await ben.dbService.getConversationsbyId(chatId)).toBeNull();
    expect(await ben.dbService.getAllCallMessages()).toEqual([]);
  }
  await connect(ben, ada);
  ben.controls.hangUp();
  await bothHave(1);
  // Each phone announces the chat in its own time, and an erasure holds where the server knows the chat.
  await eventually(() => server.store.conversations.find(ben.userNumber, chatId)).toBeTruthy();
  await allIsSettled();
  return { server, phones: { ada, ben }, chatId, bothHave, expectNothingAtBens };
}

test.each([
  { away: "ada", erase: "eraseChatForMe" },
  { away: "ben", erase: "eraseChatForMe" },
  { away: "ada", erase: "eraseChatForEveryone" },
] as const)(
  "ben's chat stays gone after $erase, though $away was off the line as the call ended",
  async ({ away, erase }) => {
    const { phones, chatId, bothHave, expectNothingAtBens } = await acquaintances();
    const { ada, ben } = phones;
    await connect(ada, ben);
    // Taken offline while the call is running, so this phone learns of its end without the server
    // and tells of it only after the erasure.
    await phones[away].goOffline();
    ben.controls.hangUp();
    // Both phones note the call by themselves, even the one that is offline. Ben erases only after
    // that, so the notice is there to be erased.
    await bothHave(2);
    await ben[erase](chatId);
    await phones[away].goOnline();
    await expectNothingAtBens();
  },
);

test("a chat that is erased after a call stays gone, though the other phone is slow to tell of the call", async () => {
  const { server, phones, chatId, bothHave, expectNothingAtBens } = await acquaintances();
  const { ada, ben } = phones;
  await connect(ada, ben);
  await ada.recheckConversation(chatId);
  const before = lastTold(server, ada, ben);
  // Started but not awaited: it waits for the notices that the hanging up below brings about, and
  // its promise is what holds back Ada's question.
  const erased = bothHave(2).then(() => ben.eraseChatForMe(chatId));
  holdNotice(ada, erased);
  ben.controls.hangUp();
  await erased;
  // The value rises when Ada's delayed word has reached the server. Checking Ben's phone earlier
  // would miss the very case that is tested.
  await eventually(() => lastTold(server, ada, ben)).toBeGreaterThan(before);
  await expectNothingAtBens();
});

test("a chat that is erased for everyone during a call doesn't come back as the call ends", async () => {
  const { phones, chatId } = await acquaintances();
  const { ada, ben } = phones;
  await connect(ada, ben);
  // Read while the call is still running, because the id is needed after the end to find the log.
  const { id = "" } = ben.call() ?? {};
  await ben.eraseChatForEveryone(chatId);
  // The erasure must have reached Ada before the call ends, so that neither phone has the chat
  // when it comes to note the call.
  await eventually(() => ada.dbService.getConversationsbyId(chatId)).toBeNull();
  ben.controls.hangUp();
  for (const phone of [ada, ben]) {
    // The call still enters the list of calls on both phones; it just may not bring the chat back.
    await eventually(() => phone.dbService.getCallLogById(id)).toBeTruthy();
    expect(await phone.dbService.getConversationsbyId(chatId)).toBeNull();
  }
});

test.each(["before", "after"])(
  "a chat that is erased for oneself during a call doesn't come back as the call ends, nor the call on the other device, if the server hears of it %s the call",
  async (order) => {
    const { server, phones, chatId, expectNothingAtBens } = await acquaintances();
    const { ada, ben } = phones;
    const tablet = await ben.openSecondDevice();
    await noteDevices(ben, tablet);
    // The two have last been in touch long ago.
    await ben.deleteEveryCall({ isMissedOnly: false });
    vi.spyOn(ben.dbService, "getLastExchange").mockResolvedValue(1000);
    const before = lastTold(server, ada, ben);
    await connect(ada, ben);
    // For "after", what Ben's phone sends is held, so the server hears of the end of the call from
    // Ada before it hears of the erasure. For "before", the erasure is waited for instead, and
    // nothing is held.
    const letOut = order === "after" ? ben.line.hold("up") : undefined;
    await ben.eraseChatForMe(chatId);
    if (order === "before") await allTold(ben);
    ada.controls.hangUp();
    // Ada's word of the call has to be at the server before Ben's line is released, or the two
    // orders would no longer differ.
    await eventually(() => lastTold(server, ada, ben)).toBeGreaterThan(before);
    letOut?.();
    await expectNothingAtBens();
    // The tablet was online throughout and may have been given the call's notice before the
    // erasure, so it has to catch up before its list is judged.
    await caughtUp(server, tablet);
    await eventually(() => tablet.dbService.getAllCallMessages()).toEqual([]);
    expect(await tablet.dbService.getConversationsbyId(chatId)).toBeNull();
  },
);
