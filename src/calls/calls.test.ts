/** Two phones with the whole app, the real server between them, and calls without sound. */
import { readSettings } from "@server/settings";
import { startTestServer, type TestServer } from "@testing/network/server";
import { register } from "@testing/phones/accounts";
import {
  adaAndBen,
  type CallPhone,
  connect,
  dial,
  endOf,
  openCaller,
  phaseOf,
  redial,
} from "@testing/phones/calls";
import { caughtUp, chatOf, eventually } from "@testing/phones/chatting";
import { befriend, noteDevices, openServer, storeFriend } from "@testing/phones/messenger";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { ECALLSTATES, EScoketEvents, PINLENGTH } from "@/wire/enums";

/**
 * Flags of the global state, any one of which holds an incoming call back. A test further down
 * runs once for each.
 */
const LOCKS = ["showedPinModal", "showedFaceID", "showedStealthCover"] as const;

/**
 * Tests outside the describe block that assign this stop the server through onTestFinished, those
 * inside it through afterEach.
 */
let server: TestServer;

/** Nothing is left that would ring, listen or keep the phone busy. */
async function expectFree(...phones: CallPhone[]): Promise<void> {
  // Phase and media are polled, because both settle some time after a call's end. The two state
  // checks are read once, so the states must be cleared by the time that the phase is "ended" and
  // the media are closed.
  for (const phone of phones) {
    await phaseOf(phone).toBe("ended");
    await eventually(() => phone.device.openMedia()).toEqual([]);
    expect(phone.callState.get()).toMatchObject({
      answerdCall: false,
      isCallConnected: false,
      isIncomingCallData: null,
      currentCallUDID: null,
    });
    expect(phone.appStore.getState()).toMatchObject({
      isCallButtonsDisabled: false,
      callStartTimer: null,
    });
  }
}

/**
 * Call logs and the notices in the chats are read separately, and a call should leave one of each:
 * { logs: ["completed"], notices: 1 }. A call that was noted twice would show as a second entry or
 * a count of 2.
 */
const logOf = async (phone: CallPhone) => {
  const logs = await phone.dbService.getAllCallLogs();
  const notices = await phone.dbService.getAllCallMessages();
  return { logs: logs.map(({ status }) => status), notices: notices.length };
};

test.each<[string, (phone: CallPhone) => unknown]>([
  ["the app has locked", (phone) => phone.shutChats()],
  ["somebody else has signed in", (phone) => register(phone, { userName: "Eve" })],
])("whoever has been asked for the microphone calls nobody once %s", async (_, change) => {
  const { ada, ben } = await adaAndBen(await openServer());
  await ben.apiService.updateUser({ allowCalls: ECALLSTATES.ALLOW_EVERYONE });
  // A placeholder until the permission is asked for. The mock then puts the resolver of its own
  // promise here, so the test decides when the answer comes.
  let allow = () => {};
  const asked = vi.spyOn(ada.device.permissions, "request").mockImplementation(async () => {
    await new Promise<void>((resolve) => (allow = resolve));
    return "granted";
  });
  const dialling = dial(ada, ben);
  // The change has to fall between question and answer, so the test waits for the question first.
  // The answer is "granted" in both cases, which leaves the change as the one thing that can stop
  // the call.
  await eventually(() => asked.mock.calls).toHaveLength(1);
  await change(ada);
  allow();
  await dialling;
  expect(ada.call()).toBeNull();
});

test("a caller isn't told that nobody answers while the phone that has accepted opens its microphone", async () => {
  server = await startTestServer();
  onTestFinished(() => server.stop());
  const { ada, ben } = await adaAndBen(server);
  // Taken before the spy replaces it, so the delayed version can still open the real microphone of
  // the test device. The delay applies to the first opening only.
  const { open } = ben.device.callMedia;
  let openMicrophone = () => {};
  vi.spyOn(ben.device.callMedia, "open").mockImplementationOnce(async () => {
    await new Promise<void>((resolve) => (openMicrophone = resolve));
    return open();
  });
  const timers = vi.spyOn(globalThis, "setTimeout");
  const stopped = vi.spyOn(globalThis, "clearTimeout");
  await dial(ada, ben);
  // The spy still starts real timers and records them. The position of the 30-second one among the
  // calls is also its position among the results, where its handle is found. That handle must have
  // been passed to clearTimeout by the time the caller is "connecting", while Ben's microphone is
  // still closed.
  const unanswered = timers.mock.calls.findIndex(([, ms]) => ms === 30_000);
  await phaseOf(ada).toBe("ringing");
  await ben.controls.answerCall();
  await phaseOf(ada).toBe("connecting");
  expect(stopped).toHaveBeenCalledWith(timers.mock.results[unanswered]?.value);

  openMicrophone();
  for (const phone of [ada, ben]) await phaseOf(phone).toBe("connected");
});

test("a caller hears that nobody has answered when the phone that accepted never opens its microphone", async () => {
  server = await startTestServer();
  onTestFinished(() => server.stop());
  const { ada, ben } = await adaAndBen(server);
  // This promise never settles, as with a device that neither opens its microphone nor reports an
  // error. Ben's phone can therefore accept but never finish connecting.
  vi.spyOn(ben.device.callMedia, "open").mockReturnValue(new Promise(() => {}));
  await dial(ada, ben);
  await phaseOf(ben).toBe("incoming");
  // The spy starts after the phone rings, so it records just the timers that accepting sets off.
  // The last one of 30 seconds is then run by hand, which spares the test the wait.
  const timers = vi.spyOn(globalThis, "setTimeout");
  await ben.controls.answerCall();
  await phaseOf(ada).toBe("connecting");
  const [runOut] = timers.mock.calls.findLast(([, ms]) => ms === 30_000) ?? [];
  runOut?.();
  await endOf(ada).toBe("notAnswered");
  await endOf(ben).toBe("missed");
});

test("whoever calls while the server comes back is connected by the relay that it has now", async () => {
  server = await startTestServer();
  onTestFinished(() => server.stop());
  const { ada, ben } = await adaAndBen(server);
  const former = ada.callState.get().PC_CONFIG;
  await server.pause();
  await eventually(() => ada.socketState.get()).not.toBe("connected");
  const connecting = vi.spyOn(ada.device.callMedia, "connect");
  await dial(ada, ben);
  // With the microphone open, the dialling has got as far as it can while the server is paused. If
  // the server came back earlier, the call might never have had to wait for it.
  await eventually(() => ada.device.openMedia()).toEqual(["microphone"]);
  await server.resume();
  await Promise.all([ada.goOnline(), ben.goOnline()]);
  await phaseOf(ben).toBe("incoming");
  const { PC_CONFIG } = ada.callState.get();
  expect(PC_CONFIG).not.toEqual(former);
  // Comparing the whole list of configurations proves two things: there was one attempt to
  // connect, and it used the relay settings fetched after the server's return, not the former
  // ones.
  expect(connecting.mock.calls.map(([configuration]) => configuration)).toEqual([PC_CONFIG]);
});

// Everything in this block runs twice. The server's isServiceOn setting decides which way calls
// take, and the call itself carries the same word in its path.
describe.each(["device", "script"] as const)("by the %s", (path) => {
  beforeEach(async () => {
    const isServiceOn = path === "device";
    server = await startTestServer({ calls: { ...readSettings({}).calls, isServiceOn } });
  });
  // Spies on global functions such as setTimeout and Date.now go back before the server is
  // stopped, so the next test doesn't start with them.
  afterEach(async () => {
    vi.restoreAllMocks();
    await server.stop();
  });

  test("a call rings, connects, mutes and ends, and stands once in each log", async () => {
    const { ada, ben } = await adaAndBen(server);
    // The last argument makes this a video call, as the isAudio: false below shows. That is why
    // Ben's phone has to open a camera as well as a microphone.
    await connect(ada, ben, false);
    expect(ada.call()).toMatchObject({
      path,
      isOutgoing: true,
      isAudio: false,
      isCameraOff: false,
    });
    expect(ben.device.openMedia()).toEqual(["microphone", "camera"]);
    await eventually(() => ben.call()?.participants[0].stream).toBeTruthy();

    ada.controls.setMuted(true);
    ada.controls.setCameraOff(true);
    await eventually(() => ben.call()?.participants[0]).toMatchObject({
      person: { userName: "Ada" },
      isMuted: true,
      isCameraOff: true,
    });
    // Losing the media in mid-call brings up an alert but doesn't end the call. The hang-up that
    // follows is still an ordinary one, with "finished" as its end.
    ben.device.loseMedia();
    await eventually(() => ben.alerts()).toEqual([expect.stringMatching(/can’t be used/)]);

    ben.controls.hangUp();
    await expectFree(ada, ben);
    expect(ada.call()?.end).toBe("finished");
    for (const phone of [ada, ben]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["completed"], notices: 1 });
    }
  });

  test("a declined call is busy for its caller, and one missed call for both, read on all devices at once", async () => {
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ben.openSecondDevice();
    await dial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    ben.controls.declineCall();
    await endOf(ada).toBe("busy");
    await expectFree(ada, ben);
    for (const phone of [ada, ben, tablet]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["missed"], notices: 1 });
    }
    expect(ben.appStore.getState().callLogsCount).toBe(1);
    // The missed call counts as unread on the tablet too. Ben then reads the chat on his phone,
    // and the tablet's count has to fall to 0 without anybody touching the tablet.
    expect(await tablet.dbService.getTotalConversationsCount()).toBe(1);
    ben.markRead(chatOf(ada, ben));
    await eventually(() => tablet.dbService.getTotalConversationsCount()).toBe(0);
    // The question what to leave for him must not meet the next account.
    ada.emitLocalEvent(ada.EListners.callListners, { action: "signOutDuringACall" });
    expect(ada.call()).toBeNull();
  });

  test("whoever answers while the caller's chat is being looked for talks", async () => {
    const { ada, ben } = await adaAndBen(server);
    await dial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    const ringing = ben.call();
    // Started but not awaited, so that the answer overtakes the search for the chat. When the
    // search is done, the call is no longer ringing and mustn't be declined any more, or the talk
    // that has just begun would end.
    const writing = ringing && ben.declineAndWrite(ringing);
    await ben.controls.answerCall();
    await writing;
    await phaseOf(ada).toBe("connected");
    expect(ben.call()?.end).toBeNull();
  });

  test("a caller who gives up, at whatever moment, leaves nothing ringing", async () => {
    const { ada, ben } = await adaAndBen(server);
    await dial(ada, ben, false);
    ada.controls.hangUp();
    await expectFree(ada);
    // Waiting for the server's reply puts a round trip between the hang-up and the check. A ring
    // that was still on its way would have had time to show.
    await ada.socketService.askServer("UPDATE_SENT_STATUS");
    expect(ben.call()).toBeNull();

    await redial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    // Not awaited until Ada has hung up, so that answer and hang-up cross. Afterwards Ben calls
    // Ada, which shows that neither phone still believes itself busy.
    const answering = ben.controls.answerCall();
    ada.controls.hangUp();
    await answering;
    await expectFree(ada, ben);
    await redial(ben, ada);
    await phaseOf(ada).toBe("incoming");
  });

  test("two who call each other at once can both call again", async () => {
    const { ada, ben } = await adaAndBen(server);
    // Each call leaves before the other's can arrive: else that would ring, now or once this one is over.
    const leaving: (() => void)[] = [];
    for (const { socketService } of [ada, ben]) {
      const { askServer } = socketService;
      vi.spyOn(socketService, "askServer").mockImplementation(async (...question) => {
        // Holds back the first two call requests, one from each phone. push returns the new
        // length: the first request gets 1 and waits, the second gets 2 and releases both. From
        // then on the length is no longer below 2, so the later redial passes straight through.
        if (question[0] === EScoketEvents.REQUEST && leaving.length < 2) {
          await new Promise<void>((leave) => {
            if (leaving.push(leave) === 2) for (const go of leaving) go();
          });
        }
        return askServer(...question);
      });
    }
    await Promise.all([dial(ada, ben), dial(ben, ada)]);
    await expectFree(ada, ben);
    await redial(ada, ben);
    await phaseOf(ben).toBe("incoming");
  });

  test("the others of an account stop ringing when one answers, a third caller is busy, and all log it", async () => {
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ben.openSecondDevice();
    await dial(ada, ben);
    // Both of Ben's devices have to ring before one answers. Otherwise the tablet might have
    // nothing to stop, and "elsewhere" would prove little.
    await phaseOf(tablet).toBe("incoming");
    await phaseOf(ben).toBe("incoming");
    await ben.controls.answerCall();
    await endOf(tablet).toBe("elsewhere");
    await expectFree(tablet);
    await phaseOf(ada).toBe("connected");

    const eve = await openCaller(server, "Eve");
    await befriend(eve, ben);
    await dial(eve, ben);
    await endOf(eve).toBe("busy");
    expect(ada.call()?.phase).toBe("connected");
    ben.controls.hangUp();
    for (const phone of [ben, tablet]) {
      // Sorted, because the order in which two calls are listed isn't the point here: "completed"
      // comes before "missed" whichever was stored first.
      await eventually(async () => (await logOf(phone)).logs.toSorted()).toEqual([
        "completed",
        "missed",
      ]);
    }
  });

  // The first device refuses the permission, the second has it but fails to open the microphone.
  // They show different alerts, so the button that closes each one is given along.
  test.each<[string, (device: CallPhone["device"]) => unknown, button: string]>([
    ["may not use its microphone", (it) => it.permissions.refused.add("microphone"), "Cancel"],
    ["has none", (it) => vi.spyOn(it.callMedia, "open").mockRejectedValue(new Error("")), "OK"],
  ])("a call rings on when it is accepted on a device that %s", async (_, lose, button) => {
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ben.openSecondDevice();
    await noteDevices(tablet, ben);
    lose(tablet.device);
    await dial(ada, ben);
    for (const phone of [ben, tablet]) await phaseOf(phone).toBe("incoming");
    // Accepting waits until the alert is closed, so awaiting it here, before the button is
    // pressed, would hang.
    const accepting = tablet.controls.answerCall();
    await eventually(() => tablet.alerts()).toEqual([expect.stringMatching(/microphone/i)]);
    tablet.press(button);
    await accepting;
    await expectFree(tablet);
    // At each connection the server names what still rings.
    await tablet.goOffline();
    await tablet.goOnline();
    await caughtUp(server, tablet);
    await expectFree(tablet);
    expect(ben.call()?.phase).toBe("incoming");
    // The tablet gave up on the call while Ben's phone still rings, so nothing is over yet and
    // nothing may be logged. After the real end both devices must have the same single entry.
    expect(await logOf(tablet)).toEqual({ logs: [], notices: 0 });

    await ben.controls.answerCall();
    await phaseOf(ada).toBe("connected");
    ada.controls.hangUp();
    for (const phone of [ben, tablet]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["completed"], notices: 1 });
    }
  });

  test("who calls a phone that talks and has lost its line is busy once that is back", async () => {
    const { ada, ben } = await adaAndBen(server);
    const eve = await openCaller(server, "Eve");
    await befriend(eve, ben);
    // Does something while Ben has no line and then brings him back, so his phone learns of it
    // from what the server tells it on connecting. It is used once while Ada's call still rings
    // and once while the two are talking.
    const throughDeadLine = async (act: () => Promise<void>) => {
      await ben.goOffline();
      await act();
      await ben.goOnline();
    };
    await dial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    // What rings here all along stands in the server's list as well, ahead of Eve's call.
    await throughDeadLine(() => dial(eve, ben));
    await endOf(eve).toBe("busy");
    expect(ben.call()).toMatchObject({
      phase: "incoming",
      participants: [{ person: { userName: "Ada" } }],
    });

    await ben.controls.answerCall();
    await phaseOf(ada).toBe("connected");
    await throughDeadLine(() => redial(eve, ben));
    await endOf(eve).toBe("busy");
    expect(ada.call()?.phase).toBe("connected");
  });

  test("a phone whose line is just coming back can call, and answer", async () => {
    const { ada, ben } = await adaAndBen(server);
    /** As in somebody's hand who has opened the app a moment ago. */
    async function reconnecting(phone: CallPhone, act: () => Promise<void>): Promise<void> {
      phone.line.cut();
      await eventually(() => phone.socketState.get()).not.toBe("connected");
      // The action begins while the line is down and may itself wait for it. It is therefore
      // awaited together with the return of the line: awaited before, it could block the very step
      // that it needs.
      const acted = act();
      await Promise.all([acted, phone.goOnline()]);
    }
    await reconnecting(ada, () => dial(ada, ben));
    await phaseOf(ben).toBe("incoming");
    await reconnecting(ben, () => ben.controls.answerCall());
    await phaseOf(ada).toBe("connected");
  });

  test("a stranger's call opens no more than a request where strangers have to ask", async () => {
    const [ada, ben] = [await openCaller(server, "Ada"), await openCaller(server, "Ben")];
    const { ALLOW_EVERYONE: allowCalls, ALLOW_CONTACT_REQ: allowMessages } = ECALLSTATES;
    await ben.apiService.updateUser({ allowCalls, allowMessages });
    await ada.engine.newInitCall(null, ben.userNumber, true);
    await phaseOf(ben).toBe("incoming");
    // Only Ben's phone still knows of this call, and begins no chat for it.
    const restarted = await ada.restart();
    // Ada's restarted app no longer has the call, so Ben's phone must end the ringing without a
    // hang-up from her. The second call is given up properly, and it brings both logs to "missed"
    // and the notices to 2.
    await endOf(ben).toBe("missed");
    await restarted.engine.newInitCall(null, ben.userNumber, true);
    await phaseOf(ben).toBe("incoming");
    restarted.controls.hangUp();
    await eventually(() => logOf(ben)).toEqual({ logs: ["missed", "missed"], notices: 2 });
    // Polled as a function, since the chat may not exist yet when first asked for. Once it does,
    // isSpam marks it as a request and not as an open chat.
    const chatAtBens = () => ben.dbService.getConversationsbyId(chatOf(ada, ben));
    await eventually(chatAtBens).toMatchObject({ isSpam: true });
  });

  test("somebody from a group, who told nobody of his settings, is called by those that he has now", async () => {
    const [ada, ben] = [await openCaller(server, "Ada"), await openCaller(server, "Ben")];
    const choose = (allowCalls: ECALLSTATES) => ben.apiService.updateUser({ allowCalls });
    await choose(ECALLSTATES.DISABLED);
    // Ada's phone stores Ben between his two choices, so whatever it kept from that moment is out
    // of date when she dials. The second half turns this round: calls were allowed at the last
    // call and aren't any more.
    await storeFriend(ada, ben);
    await choose(ECALLSTATES.ALLOW_EVERYONE);
    await dial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    ada.controls.hangUp();
    await expectFree(ada, ben);

    await choose(ECALLSTATES.DISABLED);
    await redial(ada, ben);
    // Read once and not polled: by the time redial returns, the call must already be over and the
    // explanation on the screen.
    expect(ada.call()?.phase).toBe("ended");
    expect(ada.modals.at(-1)).toMatchObject({ modalName: "CallNotAnsweredModal" });
  });

  test("a stranger's call is a request and on all his devices, also when it was ended for him", async () => {
    const [ada, ben] = [await openCaller(server, "Ada"), await openCaller(server, "Ben")];
    const tablet = await ada.openSecondDevice();
    const { ALLOW_EVERYONE: allowCalls, ALLOW_CONTACT_REQ: allowMessages } = ECALLSTATES;
    await ben.apiService.updateUser({ allowCalls, allowMessages });
    const { callMedia } = ben.device;
    const { connect: join } = callMedia;
    // A browser takes seconds to notice that the other phone has gone, and hears of the end before.
    vi.spyOn(callMedia, "connect").mockImplementation((...way) => ({
      ...join(...way),
      close() {},
    }));
    await ada.engine.newInitCall(null, ben.userNumber, true);
    await phaseOf(ben).toBe("incoming");
    await ben.controls.answerCall();
    await phaseOf(ada).toBe("connected");
    ben.controls.hangUp();
    const chatAtBens = () => ben.dbService.getConversationsbyId(chatOf(ada, ben));
    await eventually(chatAtBens).toMatchObject({ isSpam: true });
    await eventually(async () => (await logOf(tablet)).notices).toBe(1);
  });

  test("a stranger who finds the line busy shows as a missed call at once, on all devices", async () => {
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ben.openSecondDevice();
    const { ALLOW_EVERYONE: allowCalls, ALLOW_CONTACT_REQ: allowMessages } = ECALLSTATES;
    await ben.apiService.updateUser({ allowCalls, allowMessages });
    await connect(ada, ben);
    const eve = await openCaller(server, "Eve");
    await eve.engine.newInitCall(null, ben.userNumber, true);
    await endOf(eve).toBe("busy");
    for (const phone of [ben, tablet]) {
      // The call with Ada still runs here, so the one entry can only be Eve's. It has to appear
      // right away on both devices, not once the line is free.
      await eventually(() => phone.appStore.getState().callLogsCount).toBe(1);
      expect(await logOf(phone)).toMatchObject({ logs: ["missed"], notices: 1 });
    }
  });

  test("a stranger whose line is gone as the call ends still opens the chat for it", async () => {
    const [ada, ben] = [await openCaller(server, "Ada"), await openCaller(server, "Ben")];
    const { ALLOW_EVERYONE } = ECALLSTATES;
    await ben.apiService.updateUser({ allowCalls: ALLOW_EVERYONE, allowMessages: ALLOW_EVERYONE });
    await ada.engine.newInitCall(null, ben.userNumber, true);
    await phaseOf(ben).toBe("incoming");
    await ada.goOffline();
    ada.controls.hangUp();
    const unsent = () => ada.dbService.getPendingSocketEvents(ada.userNumber);
    // Waiting for the stored event before the line returns makes sure that it really was kept for
    // later and not sent directly. The list is searched as text, so the place of the word inside
    // an event doesn't matter.
    await eventually(async () => JSON.stringify(await unsent())).toContain("acceptedCall");
    await ada.goOnline();
    await eventually(() => ben.dbService.getConversationsbyId(chatOf(ada, ben))).toBeTruthy();
  });

  test("a laptop that wakes doesn't go on ringing for a call of hours ago", async () => {
    const { ada, ben } = await adaAndBen(server);
    await dial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    await ben.goOffline();
    // Moves the clock on by 3 × 3,600,000 ms, which is three hours, and holds it there, while
    // timers keep their own pace. Ben is offline, so his phone has to conclude from the clock
    // alone that the call is over.
    const waking = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 3 * 3_600_000);
    onTestFinished(() => waking.mockRestore());
    await endOf(ben).toBe("missed");
  });

  test("a clock that is set during a call neither ends it nor adds to its length", async () => {
    const { ada, ben } = await adaAndBen(server);
    await connect(ada, ben);
    for (const phone of [ada, ben]) {
      phone.globalState.singleActiveCallDuration = 60;
      // The corrected clock jumps by three hours, which would be far over the limit of 60 if it
      // were counted as talking time. Going to the background and back makes each phone take
      // another look at the call, and it must still stand with a length of 0 hours and 0 minutes.
      phone.globalState.timeOffsetInMiliSeconds += 3 * 3_600_000;
      phone.device.setAppState("background");
      phone.device.setAppState("active");
    }
    expect([ada.call()?.phase, ben.call()?.phase]).toEqual(["connected", "connected"]);
    ada.controls.hangUp();
    for (const phone of [ada, ben]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["completed"], notices: 1 });
      const [notice] = await phone.dbService.getAllCallMessages();
      expect(JSON.parse(notice?.content ?? "")).toMatchObject({
        callDuration: { mins: 0, hours: 0 },
      });
    }
  });

  test("a call on phones that have slept is dated by when it was", async () => {
    const { ada, ben } = await adaAndBen(server);
    // Taken before the spy is set, because a mock that called Date.now itself would call itself
    // without end.
    const { now } = Date;
    // The page's own timer has stood meanwhile.
    const awake = vi.spyOn(Date, "now").mockImplementation(() => now() + 5 * 60_000);
    onTestFinished(() => awake.mockRestore());
    await connect(ada, ben);
    ada.controls.hangUp();
    for (const phone of [ada, ben]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["completed"], notices: 1 });
      const [notice] = await phone.dbService.getAllCallMessages();
      // The clock is five minutes ahead, which is 300,000 ms. A notice dated by a timer that had
      // stood still would be off by that much, well outside the 60,000 ms that are allowed here.
      expect(Math.abs(Number(notice?.created) - Date.now())).toBeLessThan(60_000);
    }
  });

  test("a phone that was off learns of the call that it missed, and not how its caller keeps its owner", async () => {
    const { ada, ben } = await adaAndBen(server);
    const [userNumber, userName] = [ben.userNumber, "Ben, never pays"];
    // Ada's own name for Ben goes to the server and into her database, the two places from which
    // it could slip into what is sent to him. She must still find it in her log, while the whole
    // text of his call messages is searched for it.
    await ada.apiService.updateFriend({ Number: userNumber, Name: userName });
    await ada.dbService.updateFriend({ userNumber, userName });
    await ben.goOffline();
    await dial(ada, ben);
    // The hang-up waits until the call has an id. A call that was given up earlier is another
    // case, with a test of its own.
    await eventually(() => ada.call()?.id).toMatch(/\d/);
    ada.controls.hangUp();
    await eventually(() => logOf(ada)).toEqual({ logs: ["missed"], notices: 1 });
    await ben.goOnline();
    await eventually(() => ben.appStore.getState().callLogsCount).toBe(1);
    expect(await ada.dbService.getAllCallLogs()).toMatchObject([{ receiverName: userName }]);
    expect(JSON.stringify(await ben.dbService.getAllCallMessages())).not.toContain(userName);
  });

  test("a call waits for no line in which the phone hears that its PIN was changed elsewhere", async () => {
    const { ada, ben } = await adaAndBen(server);
    const placed = vi.spyOn(server.store.calls, "add");
    await ada.goOffline();
    await dial(ada, ben);
    await phaseOf(ada).toBe("calling");
    // The try to connect that came with the call has failed.
    await eventually(() => ada.socketState.get()).not.toBe("connected");
    const changedPinDT = new Date().toISOString();
    // The news of the PIN has to come while the call still waits for the line. Once the line is
    // back the call must have been dropped, so the server's store is never asked to add it.
    ada.followPin({ changedPinDT, changedPinBy: "yarvo", pinStatus: PINLENGTH.FOUR });
    await ada.goOnline();
    await expectFree(ada);
    expect(placed).not.toHaveBeenCalled();
  });

  test("a call that was given up before the line came back isn't placed, and the account's devices log it alike", async () => {
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ada.openSecondDevice();
    const placed = vi.spyOn(server.store.calls, "add");
    ada.line.cut();
    await eventually(() => ada.socketState.get()).not.toBe("connected");
    const dialled = dial(ada, ben);
    await phaseOf(ada).toBe("calling");
    // An open microphone shows that dialling has got past the device and now waits for the line.
    // Hanging up at this point tests that the waiting request is withdrawn, not just that it was
    // never prepared.
    await eventually(() => ada.device.openMedia()).not.toEqual([]);
    ada.controls.hangUp();
    // Both are awaited at once, since the dialling may depend on the line that is just returning.
    // The question to the server afterwards leaves time for a request that had wrongly survived to
    // reach the store.
    await Promise.all([dialled, ada.goOnline()]);
    await ada.socketService.askServer("UPDATE_SENT_STATUS");
    expect(placed).not.toHaveBeenCalled();
    await expectFree(ada);
    // The device's service notes only what it has asked somebody's phone for.
    const notices = path === "script" ? 1 : 0;
    for (const phone of [ada, tablet]) {
      await eventually(async () => (await logOf(phone)).notices).toBe(notices);
    }
  });

  // A promise that never settles stands for an app that is closed: whatever should come after that
  // step doesn't happen. The full disk differs in that the step fails, and the code after it can
  // still react.
  const never = () => new Promise<never>(() => {});
  const full = () => Promise.reject(new DOMException("Full", "QuotaExceededError"));
  // Each row breaks one step at the end of a call and returns the spy on it. The test waits until
  // that step has been reached before it restarts the app, so the interruption falls exactly
  // there.
  test.each<[string, (ada: CallPhone) => { mock: { calls: unknown[] } }]>([
    ["the disk is full", (ada) => vi.spyOn(ada.dbService, "addMessage").mockImplementation(full)],
    ["the app is closed", (ada) => vi.spyOn(ada.dbService, "addMessage").mockImplementation(never)],
    [
      "the app is closed before anybody hears of it,",
      (ada) => vi.spyOn(ada.apiService, "getUserReferral").mockImplementation(never),
    ],
  ])("a call that nobody answers is on both phones, though %s as it ends", async (_, stop) => {
    const { ada, ben } = await adaAndBen(server);
    await ben.goOffline();
    await dial(ada, ben);
    await eventually(() => ada.call()?.id).toMatch(/\d/);
    const stopped = stop(ada);
    ada.controls.hangUp();
    await eventually(() => stopped.mock.calls).not.toEqual([]);
    const restarted = await ada.restart();
    // The restarted app has to finish from storage what the first one couldn't. One entry on each
    // phone means that the call was neither lost nor written again for a part that had already
    // been done.
    await restarted.processStoredCallLogs();
    await ben.goOnline();
    for (const phone of [restarted, ben]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["missed"], notices: 1 });
    }
  });

  test("a call is logged on the account's devices, though the line went as its chat was being made", async () => {
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ada.openSecondDevice();
    await dial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    const { getUserReferral } = ada.apiService;
    const asking = vi.spyOn(ada.apiService, "getUserReferral");
    // Cuts the line and then sends the request all the same, so it fails as it would in a tunnel.
    // The replacement holds for one call, and a later try goes through the real function.
    asking.mockImplementationOnce((number) => {
      ada.line.cut();
      return getUserReferral(number);
    });
    ada.controls.hangUp();
    // The line may come back only after the request has really failed. Restored earlier, it could
    // let the request succeed, and the test would show nothing about trying again.
    await eventually(() => asking.mock.settledResults[0]?.type).toBe("rejected");
    await ada.goOnline();
    await eventually(async () => (await logOf(tablet)).notices).toBe(1);
  });

  test("when the way between the phones is lost, the call finds it again or ends", async () => {
    const { ada, ben } = await adaAndBen(server);
    await connect(ada, ben);
    // The start of the call is kept to compare it later: finding the way again continues the same
    // call, so its length mustn't begin at zero.
    const { since } = ada.call() ?? {};
    // Two separate ways are cut, the line to the server and the one between the phones. Both
    // return before the call is expected to be connected again.
    ada.line.cut();
    ada.device.setCallLine(false);
    await phaseOf(ada).toBe("reconnecting");
    await phaseOf(ben).toBe("reconnecting");
    ada.line.restore();
    ada.device.setCallLine(true);
    await phaseOf(ada).toBe("connected");
    await phaseOf(ben).toBe("connected");
    expect(ada.call()?.since).toBe(since);
    // The end of the longest call that the server allows is announced a few minutes before.
    ada.globalState.singleActiveCallDuration = 4;
    await eventually(ada.toast).toMatch(/^This call ends in a few minutes/);
    // Lowering the limit stands in for waiting: at 4 the announcement is due, at 0 the time is up
    // and the call ends for both.
    ada.globalState.singleActiveCallDuration = 0;
    await expectFree(ada, ben);
    for (const phone of [ada, ben]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["completed"], notices: 1 });
    }
  });

  test.each([
    ["at once", true],
    ["after a while", false],
  ])(
    "an app that is killed lets the other phone go as it starts again %s, and both log the call",
    async (_, isUp) => {
      const { ada, ben } = await adaAndBen(server);
      await connect(ada, ben);
      // With the call line up or down, Ben's phone may notice the loss of the other app sooner or
      // later. Either way it must be free again, and the restarted app must log a call that it
      // never ended itself.
      ada.device.setCallLine(isUp);
      const restarted = await ada.restart();
      await expectFree(ben);
      for (const phone of [restarted, ben]) {
        await eventually(() => logOf(phone)).toEqual({ logs: ["completed"], notices: 1 });
      }

      await redial(restarted, ben);
      await phaseOf(ben).toBe("incoming");
      // The app is killed a second time, now while the call still rings. The restarted phone then
      // holds two notices, one of the call that was completed and one of this one.
      const again = await restarted.restart();
      await endOf(ben).toBe("missed");
      await eventually(async () => (await logOf(again)).notices).toBe(2);
    },
  );

  test.each(LOCKS)("a call waits while %s", async (lock) => {
    const { ada, ben } = await adaAndBen(server);
    ben.globalState[lock] = true;
    await dial(ada, ben);
    // The phone knows of the call and who it is from, but has no call to show. It may vibrate
    // meanwhile. Only when the flag is gone and the app resumes does the call go on to ring for
    // Ada.
    await eventually(() => ben.callState.get().isIncomingCallData?.friendId).toBe(ada.userNumber);
    expect(ben.call()).toBeNull();
    await eventually(() => ben.device.acts).toContainEqual(["smallVibrate", "incomingCall"]);
    ben.globalState[lock] = false;
    ben.resumeAfterUnlock();
    await phaseOf(ada).toBe("ringing");
    ben.controls.declineCall();
    await expectFree(ada, ben);
  });

  test("a call names nobody while a page that mustn't be left stands in place of the password lock", async () => {
    const { ada, ben } = await adaAndBen(server);
    // The password is still owed, but another modal is up in place of its lock. The call has to be
    // held back all the same, so the phone can't go by the visible lock alone.
    ben.noteProofs(ben.userNumber, { isPasswordOwed: true });
    ben.globalState.showedDoNotCloseModal = true;
    await dial(ada, ben);
    await phaseOf(ada).toBe("ringing");
    expect(ben.callState.get().isIncomingCallData?.friendId).toBe(ada.userNumber);
    expect(ben.call()).toBeNull();
    ada.controls.hangUp();
    await expectFree(ada);
  });

  test.each([
    { isPassCodeEnabled: false, does: "rings at once", phase: "incoming" },
    { isPassCodeEnabled: true, does: "names nobody ahead of the password", phase: undefined },
  ])("at a start without the PIN, a call $does", async ({ isPassCodeEnabled, phase }) => {
    const { ada, ben } = await adaAndBen(server);
    await ben.corvelService.set({ digitPin: [...ben.pin], isPassCodeEnabled });
    await ben.openSkipWindow();
    ben.noteProofs(ben.userNumber, { hasPin: false });
    await dial(ada, ben);
    await phaseOf(ada).toBe("ringing");
    // Where no call is shown, call() gives null and the optional access turns that into undefined.
    // The second row therefore expects undefined, which stands for no call and not for an unknown
    // phase.
    expect(ben.call()?.phase).toBe(phase);
    ada.controls.hangUp();
    await expectFree(ada);
  });

  test("a call that waits behind the lock falls silent when the account is signed out", async () => {
    const { ada, ben } = await adaAndBen(server);
    ben.globalState.showedPinModal = true;
    await dial(ada, ben);
    // The vibration must have begun before the sign-out, or the stop that is looked for afterwards
    // would have nothing to silence.
    await eventually(() => ben.device.acts).toContainEqual(["smallVibrate", "incomingCall"]);
    await ben.signoutProcess();
    expect(ben.device.acts).toContainEqual(["stopVibrating"]);
    ada.controls.hangUp();
    await expectFree(ada);
  });

  test("a call that comes while the account is being signed out rings for nobody", async () => {
    const { ada, ben } = await adaAndBen(server);
    const { deleteAllUserDevices } = ben.dbService;
    const leaving = vi.spyOn(ben.dbService, "deleteAllUserDevices");
    // Places the call in the middle of signing out: the step is held until Ben's phone rings, and
    // then does its real work. A call that was cleared away at the start of the sign-out would be
    // too early for this one, so it has to be looked for again later.
    leaving.mockImplementationOnce(async (account) => {
      await dial(ada, ben);
      await phaseOf(ben).toBe("incoming");
      return deleteAllUserDevices(account);
    });
    await ben.signoutProcess();
    expect(ben.call()).toBeNull();
    ada.controls.hangUp();
    await expectFree(ada);
  });

  test("a call waits for a phone that was away", async () => {
    const { ada, ben } = await adaAndBen(server);
    await ben.goOffline();
    await dial(ada, ben);
    await eventually(() => ada.call()?.id).toMatch(/\d/);
    // Collects the addresses of all sounds that Ada's phone has started. While Ben is away she may
    // hear something, but not the ringtone, which would tell her that his phone is ringing.
    const heard = () =>
      ada.device.acts.flatMap(([act, url]) => (act === "start" ? [String(url)] : []));
    expect(heard()).not.toContainEqual(expect.stringContaining("ringtone"));
    await ben.goOnline();
    await phaseOf(ben).toBe("incoming");
    await eventually(heard).toContainEqual(expect.stringContaining("ringtone"));
    // The hang-up can't reach Ben while his line is cut, so his phone goes on ringing until the
    // line is restored and it hears that the call is over.
    ben.line.cut();
    ada.controls.hangUp();
    await expectFree(ada);
    ben.line.restore();
    await expectFree(ben);
  });

  test("the decoy PIN silences a call that waits for the real one, and ends one that runs", async () => {
    const { ada, ben } = await adaAndBen(server);
    ben.globalState.showedPinModal = true;
    await dial(ada, ben);
    await phaseOf(ada).toBe("ringing");
    ben.setConcealing(true);
    await eventually(() => ben.device.acts).toContainEqual(["stopVibrating"]);
    expect(ben.callState.get().isIncomingCallData).toBeNull();

    // Leads from the first half to the second: the old call is ended, the chats are opened with
    // the real PIN and the lock is taken away. The next call can then be answered, and concealing
    // has to end a running call, not a waiting one.
    ada.controls.hangUp();
    ben.openChats(ben.userNumber, ben.pin);
    ben.globalState.showedPinModal = false;
    await redial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    await ben.controls.answerCall();
    await phaseOf(ada).toBe("connected");
    ben.setConcealing(true);
    expect(ben.call()).toBeNull();
    await expectFree(ada);
  });

  test("a call that comes while a decoy is on its way falls silent as that opens", async () => {
    const { ada, ben } = await adaAndBen(server);
    ben.globalState.showedPinModal = true;
    ben.setConcealing(true, "decoy");
    await dial(ada, ben);
    // The lock still stands, so the phone vibrates although a decoy has been chosen. Unlocking
    // would normally let the call ring, but here it opens the decoy, and the vibration has to
    // stop.
    await eventually(() => ben.device.acts).toContainEqual(["smallVibrate", "incomingCall"]);
    ben.setPinLockShown(false);
    ben.resumeAfterUnlock();
    expect(ben.device.acts).toContainEqual(["stopVibrating"]);
    ada.controls.hangUp();
    await expectFree(ada);
  });

  test("nothing rings without a microphone, in a decoy, and for whoever is blocked", async () => {
    const { ada, ben } = await adaAndBen(server);
    ada.device.permissions.refused.add("microphone");
    // Not awaited, because dialling stays open until the alert about the microphone is closed
    // further down.
    void dial(ada, ben);
    await eventually(() => ada.alerts()).toEqual(["Yarvo needs the microphone for calls."]);
    ada.press("Cancel");
    ada.device.permissions.refused.clear();
    vi.spyOn(ada.device.callMedia, "open").mockRejectedValueOnce(new Error("In use"));
    await redial(ada, ben);
    await endOf(ada).toBe("noMedia");
    await eventually(() => ada.alerts()).toEqual([expect.stringMatching(/can’t be used/)]);

    const announced = ben.heardOn(ben.incomingCallChannel);
    ben.globalState.reversPinEnabled = true;
    await redial(ada, ben);
    // The announcement has to arrive and then be dropped by the phone. Without the count of 1, an
    // empty state could also mean that the call never came.
    await eventually(() => announced).toHaveLength(1);
    await eventually(() => ben.callState.get().isIncomingCallData).toBeNull();
    expect(ben.call()).toBeNull();

    ada.controls.hangUp();
    server.store.contacts.block(ben.userNumber, ada.userNumber);
    await redial(ada, ben);
    // For all that its caller can see, the call is on its way.
    await eventually(() => ada.call()?.id).toMatch(/\d/);
    // Still 1, the announcement from before: the call of somebody who is blocked isn't announced
    // to Ben's phone at all, in contrast to the decoy, where it came and was dropped.
    expect(announced).toHaveLength(1);
  });

  test("a call that rings out on a device without a line, and is answered on another, isn't missed", async () => {
    const { ada, ben } = await adaAndBen(server);
    const tablet = await ben.openSecondDevice();
    await ben.goOffline();
    const timers = vi.spyOn(globalThis, "setTimeout");
    await dial(ada, ben);
    await phaseOf(tablet).toBe("incoming");
    const ringsFor = path === "device" ? 60_000 : 50_000;
    const [ringOut] = timers.mock.calls.findLast(([, ms]) => ms === ringsFor) ?? [];
    // The tablet loses its line before its ringing runs out, so it can't know that the call may
    // still be answered elsewhere, and logs it as missed by itself.
    await tablet.goOffline();
    ringOut?.();
    await eventually(() => logOf(tablet)).toEqual({ logs: ["missed"], notices: 1 });

    await ben.goOnline();
    await phaseOf(ben).toBe("incoming");
    await ben.controls.answerCall();
    await phaseOf(ada).toBe("connected");
    await tablet.goOnline();
    const unsent = () => tablet.dbService.getPendingSocketEvents(tablet.userNumber);
    // The tablet first hands over what it had stored while offline. With that done before the call
    // ends, its "missed" can't arrive afterwards and replace the "completed" on the other devices.
    await eventually(unsent).toEqual([]);
    await caughtUp(server, ada);
    ada.controls.hangUp();
    for (const phone of [ada, ben, tablet]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["completed"], notices: 1 });
    }
    // The correction has to reach the counters as well, or a call that was answered would go on
    // standing there as something to look at.
    await eventually(() => tablet.appStore.getState().callLogsCount).toBe(0);
    await eventually(() => tablet.dbService.getTotalConversationsCount()).toBe(0);
  });

  test("a caller whose app was killed as it rang hears that nobody has answered", async () => {
    const { ada, ben } = await adaAndBen(server);
    const timers = vi.spyOn(globalThis, "setTimeout");
    await dial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    const { calls } = timers.mock;
    // The device's service rings for as long as the server lets it, which began earlier.
    const [ringOut] =
      (path === "device"
        ? calls.find(([, ms]) => ms === 60_000)
        : calls.findLast(([, ms]) => ms === 50_000)) ?? [];
    // The line goes first, so the app can't tell the server anything as it is killed. The timer is
    // then run by hand while Ada is still offline, and she learns of the outcome when she connects
    // again.
    await ada.goOffline();
    const restarted = await ada.restart();
    ringOut?.();
    await endOf(ben).toBe("missed");
    await restarted.goOnline();
    await eventually(() => logOf(restarted)).toEqual({ logs: ["missed"], notices: 1 });
  });

  test("a call that rings behind the lock as its caller's app is killed is on both phones", async () => {
    const { ada, ben } = await adaAndBen(server);
    // Ben's chats are shut, so his phone can't show the call. The restart on Ada's side must still
    // leave one missed call on both phones, though his never showed who rang and hers never ended
    // it.
    ben.shutChats();
    await dial(ada, ben);
    await phaseOf(ada).toBe("ringing");
    const restarted = await ada.restart();
    for (const phone of [ben, restarted]) {
      await eventually(() => logOf(phone)).toEqual({ logs: ["missed"], notices: 1 });
    }
  });

  test("a camera that is turned off while it still opens stays off", async () => {
    const { ada, ben } = await adaAndBen(server);
    await dial(ada, ben, false);
    await phaseOf(ben).toBe("incoming");
    // Awaited only after the camera has been switched off, so the choice is made while the devices
    // are still opening. If the opening finished with the state it began with, the camera would
    // come on against the person's wish.
    const answering = ben.controls.answerCall();
    ben.controls.setCameraOff(true);
    await answering;
    await phaseOf(ben).toBe("connected");
    expect(ben.call()?.isCameraOff).toBe(true);
    await eventually(() => ada.call()?.participants[0].isCameraOff).toBe(true);
  });

  test.each([
    ["open", false],
    ["locked", true],
  ])(
    "a call that is missed while the %s app is hidden leaves a notice outside it",
    async (_, isLocked) => {
      const { ada, ben } = await adaAndBen(server);
      ben.device.answers.notificationPermission = 1;
      if (isLocked) ben.shutChats();
      await dial(ada, ben);
      await phaseOf(ada).toBe("ringing");
      ben.device.setAppState("background");
      ada.controls.hangUp();
      // Picks the third entry of each recorded notification, its text, in the order shown. The
      // expected texts are the same for the open and the locked app, and neither contains the
      // caller's name.
      const told = () =>
        ben.device.acts.flatMap(([act, , text]) => (act === "showNotification" ? [text] : []));
      await eventually(told).toEqual(["Incoming voice call", "Missed voice call"]);
    },
  );

  test("a call that was declined without a line doesn't ring again with it", async () => {
    const { ada, ben } = await adaAndBen(server);
    await dial(ada, ben);
    await phaseOf(ben).toBe("incoming");
    await ben.goOffline();
    // Listening starts after the first ring and before the line returns, so whatever is collected
    // can only be a second announcement. Ada's "busy" shows that the decline has arrived, and the
    // check for silence comes after that.
    const announced = ben.heardOn(ben.incomingCallChannel);
    ben.controls.declineCall();
    await ben.goOnline();
    await endOf(ada).toBe("busy");
    await caughtUp(server, ben);
    expect(announced).toEqual([]);
    await expectFree(ada, ben);
  });

  test("an answer that was given while the caller was off the line reaches him later", async () => {
    const { ada, ben } = await adaAndBen(server);
    await dial(ada, ben);
    await phaseOf(ada).toBe("ringing");
    await ada.goOffline();
    // The server must have noticed that Ada is gone before Ben answers. Otherwise the answer could
    // still go out to her old connection, and nothing would have to be kept for her.
    await eventually(() => server.store.devices.isConnected(ada.userNumber)).toBe(false);
    await ben.controls.answerCall();
    // Ben's own stream shows that his side is ready while Ada is still away. When she returns, the
    // answer therefore already lies behind her and has to be delivered afterwards.
    await eventually(() => ben.call()?.ownStream).toBeTruthy();
    await ada.goOnline();
    await phaseOf(ada).toBe("connected");
  });
});
