/*
 * Runs whole phones against a test server and judges the transport by what the other side hears
 * and what stays stored. Most event tests let Ada emit notes to Ben, close with a marker note, and
 * compare the list that Ben's listener has gathered. Since the outbox sends in order, that one
 * comparison shows losses, repeats and overtaking alike. Outages are made by pausing the server,
 * cutting the line or taking a phone offline, and a restart opens the app again on what it had
 * stored. The ping tests stand apart and move a faked clock by hand.
 */
import { Refusal } from "@server/refusal";
import { openProxy } from "@testing/network/proxy";
import type { TestServer } from "@testing/network/server";
import { type Messenger, openFriends, openMessenger, openServer } from "@testing/phones/messenger";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { recordFrom } from "@/wire/json";
import { startPings } from "./connectionTest";

const HOUR_MS = 60 * 60 * 1000;
/** The server relays every event of this type, so one that is sent twice is heard twice. */
const NOTE = "UPDATE_USER_REAL_TIMEINFO";

let server: TestServer;
beforeEach(async () => {
  server = await openServer();
});

/**
 * Without an argument the query leaves out rows stored for another account, so the foreign row in
 * the restart test has to be asked for by its number.
 */
const pendingOf = (phone: Messenger) => phone.dbService.getPendingSocketEvents();
const isOnline = (phone: Messenger) => phone.globalState.isSocketConnected;

async function twoFriends() {
  const { ada, ben } = await openFriends(server);
  const heard: unknown[] = [];
  ben.socketService.listenSocketEvent(NOTE, (event) =>
    heard.push(recordFrom(recordFrom(event).data).text),
  );
  // The image only serves to make a note large, and so slower to cipher.
  const note = (text: string, base64Image = "") => ({
    type: "PROFILE_IMAGE",
    from: ada.userNumber,
    to: ben.userNumber,
    data: { text, base64Image },
  });
  /** All that Ben has heard once one more note has made it through behind the others. */
  async function allHeardFrom(sender: Messenger) {
    // The marker takes its turn in the outbox behind every note emitted before it, so once it is
    // heard, nothing emitted earlier is still to come.
    await sender.socketService.emitAndWait(NOTE, note("end"));
    // The server's answer to Ada may come before Ben's phone has deciphered the note, hence the
    // poll.
    await expect.poll(() => heard.at(-1)).toBe("end");
    // Drops the marker. The list is never emptied, so a second call in one test would find the
    // first marker among the notes.
    return heard.slice(0, -1);
  }
  return { ada, ben, note, allHeardFrom };
}

describe("the connection", () => {
  it("leaves a right clock alone, however long the server's time was under way", async () => {
    const ada = await openMessenger(server, "Ada");
    // Exactly zero: a plain difference between the server's time and the phone's would show the
    // milliseconds of the journey.
    expect(ada.globalState.timeOffsetInMiliSeconds).toBe(0);
  });

  it("is made once for requests that come together, and answers each", async () => {
    const ada = await openMessenger(server, "Ada", { connect: false });
    const onConnect = vi.fn();
    ada.subscribeTo(ada.EListners.socketConnectionSuccessListner, onConnect);
    // Starts the clock an hour off, so that connecting has something to correct. The check below
    // allows 3,600,000 / 60 = 60,000 ms, which is one minute.
    ada.globalState.timeOffsetInMiliSeconds = HOUR_MS;

    expect(await Promise.all([ada.transport.InitSocket(), ada.transport.initSocket(true)])).toEqual(
      [false, false],
    );
    // A request on a standing connection resolves too, without announcing a second connection.
    expect(await ada.transport.InitSocket()).toBe(false);
    expect(onConnect).toHaveBeenCalledOnce();
    expect(Math.abs(ada.globalState.timeOffsetInMiliSeconds)).toBeLessThan(HOUR_MS / 60);
    await expect.poll(() => ada.callState.get().PC_CONFIG).not.toBeNull();
  });

  it("comes back by itself after the server was gone, with its subscriptions", async () => {
    const { ada, ben, note, allHeardFrom } = await twoFriends();
    await server.pause();
    await expect.poll(() => isOnline(ada) || isOnline(ben)).toBe(false);
    expect(ben.socketState.get()).toBe("connecting");
    // A caller who asks during the outage gets a rejection and isn't left hanging, while the
    // phone's own retries go on.
    await expect(ada.transport.InitSocket()).rejects.toThrow(ada.transport.SocketDownError);
    await server.resume();

    // Ben's phone was never told to connect again, and its listener isn't registered anew, so the
    // note that it hears proves both the retry and the kept subscription.
    await expect.poll(() => isOnline(ada) && isOnline(ben)).toBe(true);
    ada.socketService.emitSocketEvent(NOTE, note("back"));
    expect(await allHeardFrom(ada)).toEqual(["back"]);
  });

  it("is tried once a minute by an app that nobody sees, and at once when it is opened", async () => {
    const ada = await openMessenger(server, "Ada");
    // Holds the random part of the pauses still, so that they can be compared with exact numbers.
    vi.spyOn(Math, "random").mockReturnValue(0.5);
    // The spy only records the delays and lets the timers run, so a pause of a minute is seen when
    // it is set and needn't be waited for.
    const timers = vi.spyOn(globalThis, "setTimeout");
    const pauses = () => timers.mock.calls.map(([, ms]) => ms);
    ada.device.setAppState("background");
    await server.pause();
    await expect.poll(pauses).toContain(60_000);
    expect(pauses()).not.toContain(2500);
    await server.resume();
    // Asking outright connects at once, though the timer of a minute is still pending.
    await expect(ada.transport.initSocket(true)).resolves.toBe(false);

    const otherUser = { userNumber: "123456789", userName: "Ben", imageUrl: "" };
    const call = { otherUser, friendId: otherUser.userNumber, id: "1", isAudioCall: true };
    // The app stays in the background. The incoming call alone brings back the short pauses.
    ada.callState.set({ isIncomingCallData: { ...call, isReceivingCall: true } });
    await server.pause();
    // The server has hung up on all phones, so they come back one after the other.
    await expect.poll(pauses).toContain(5000);
    await expect.poll(pauses).toContain(2500);
  });

  it("replaces a refused token, and loses nothing that was sent meanwhile", async () => {
    const { ada, note, allHeardFrom } = await twoFriends();
    ada.transport.disconnectSocket();
    await ada.corvelService.set({ x_access_token: "stale" });
    ada.subscribeTo(ada.EListners.socketConnectionSuccessListner, () => {
      // The success event also fires on the connection that is about to be refused. The check lets
      // the note out on that one only, since a second note after the renewal would spoil the
      // count.
      if (ada.corvelService.get().x_access_token !== "stale") return;
      ada.socketService.emitSocketEvent(NOTE, note("refused"));
    });

    // The attempt with the stale token is lost to its caller. The renewal and the next connection
    // follow without another request.
    await expect(ada.transport.InitSocket()).rejects.toThrow("token refused");
    await expect.poll(() => isOnline(ada)).toBe(true);
    expect(await allHeardFrom(ada)).toEqual(["refused"]);
  });

  it("replaces a refused token, whatever becomes of the one that the account before it had", async () => {
    const ada = await openMessenger(server, "Ada", { connect: false });
    await ada.corvelService.set({ x_access_token: "stale" });
    const unanswered = new Promise<never>(() => {});
    // Only the first renewal hangs for ever; later calls reach the real service. If the second
    // attempt joined the renewal begun before the socket was closed, the phone would never come
    // online.
    vi.spyOn(ada.apiService, "getAuthToken").mockReturnValueOnce(unanswered);
    await expect(ada.transport.InitSocket()).rejects.toThrow("token refused");
    ada.transport.closeSocket();
    await expect(ada.transport.InitSocket()).rejects.toThrow("token refused");
    await expect.poll(() => isOnline(ada)).toBe(true);
  });

  it("signs out, and says why, once the password has been changed elsewhere", async () => {
    const load = () => import("@/core/alerts");
    const ada = await openMessenger(server, "Ada", { connect: false, load });
    const shown = vi.spyOn(ada.plainAlerts, "show");
    // A refresh date of 1 makes the token due, so connecting has to ask for a new one with a
    // password that the server doesn't accept.
    await ada.corvelService.set({ password: "0".repeat(64), authTokenRefreshDate: "1" });
    await expect(ada.transport.InitSocket()).rejects.toThrow();
    // This very phone might be changing the password.
    expect(ada.globalState.currentUser).toBe(ada.userNumber);

    onTestFinished(() => void vi.useRealTimers());
    // Without fake timers this moves only the date, so sockets and timeouts keep running in real
    // time. A refusal that is repeated ten seconds later is no longer put down to a password
    // change in progress.
    vi.setSystemTime(Date.now() + 10_000);
    await expect(ada.transport.InitSocket()).rejects.toThrow();
    await expect.poll(() => shown.mock.lastCall?.[0]).toMatch(/Log in again/);
    expect(ada.globalState.currentUser).toBeFalsy();
  });

  it("renews a token that is due before it connects", async () => {
    const ada = await openMessenger(server, "Ada", { connect: false });
    await ada.corvelService.set({ x_access_token: "stale", authTokenRefreshDate: "1" });
    // Resolving at the first attempt shows that the renewal came first: the stale token would have
    // been refused, as in the tests above.
    await expect(ada.transport.InitSocket()).resolves.toBe(false);
  });

  it("stays down once it is closed, even half way up", async () => {
    const ada = await openMessenger(server, "Ada", { connect: false });
    const onConnect = vi.fn();
    ada.subscribeTo(ada.EListners.socketConnectionSuccessListner, onConnect);
    const connecting = ada.transport.InitSocket();
    ada.transport.closeSocket();

    await expect(connecting).rejects.toThrow(ada.transport.SocketDownError);
    // Ben's whole way up gives Ada's abandoned attempt time to finish, if it were still alive.
    // Without it, the check below would pass merely by being early.
    await openMessenger(server, "Ben");
    expect(onConnect).not.toHaveBeenCalled();
  });
});

describe("events", () => {
  it("keep their order, however long each takes to cipher", async () => {
    const { ada, note, allHeardFrom } = await twoFriends();
    const names = Array.from({ length: 20 }, (_, index) => `note ${index}`);
    for (const [index, name] of names.entries()) {
      // Notes 0, 2, 4 and so on carry 20,000 characters and the odd ones none, so an odd note
      // would overtake its neighbour if ciphering weren't done in turn.
      ada.socketService.emitSocketEvent(NOTE, note(name, index % 2 ? "" : "x".repeat(20_000)));
    }
    expect(await allHeardFrom(ada)).toEqual(names);
  });

  it("emitted while down arrive once, ahead of newer ones, and are answered", async () => {
    const { ada, note, allHeardFrom } = await twoFriends();
    await ada.goOffline();
    const onReply = vi.fn();
    ada.socketService.emitSocketEvent(NOTE, note("first"), onReply);
    // Not awaited yet, since the reply can only come after the phone is online again.
    const second = ada.socketService.emitAndWait(NOTE, note("second"));
    // A question is never stored, so it fails at once, and "asked" must be missing from what Ben
    // hears.
    await expect(ada.socketService.askServer(NOTE, note("asked"))).rejects.toThrow(
      ada.transport.SocketDownError,
    );
    // Emitted while the connection is just opening, when the stored notes haven't been replayed
    // yet. It has to queue behind them.
    ada.subscribeTo(ada.EListners.socketConnectionSuccessListner, () =>
      ada.socketService.emitSocketEvent(NOTE, note("third")),
    );
    await ada.goOnline();

    expect(await second).toMatchObject({ status: "ok" });
    expect(await allHeardFrom(ada)).toEqual(["first", "second", "third"]);
    // The callback survives the wait in storage, because the outbox remembers the sender by its
    // row, and forgetting the row lets it go.
    expect(onReply).toHaveBeenCalledOnce();
    await expect.poll(() => pendingOf(ada)).toEqual([]);
  });

  it("keep nobody waiting once their account has left, who would go on in the name of the next", async () => {
    const { ada, note } = await twoFriends();
    await ada.goOffline();
    const answer = ada.socketService.emitAndWait(NOTE, note("late"));
    ada.corvelService.clear();
    // The wait would also end at its deadline of 15 seconds, so the message is checked to tell the
    // two apart.
    await expect(answer).rejects.toThrow("The account has left");
  });

  it("outlast a restart for two days, or for good with a change, and only for their own account", async () => {
    const { ada, ben, note, allHeardFrom } = await twoFriends();
    await ada.goOffline();
    // Name, age in hours, owner, and whether it tells of a change. News lives 48 hours, so 49 is
    // too old and 47 is not, while a change of 5000 hours still goes out.
    const stored = [
      ["expired", 49, ada, false],
      ["change", 5000, ada, true],
      ["old", 47, ada, false],
      ["foreign", 0, ben, false],
    ] as const;
    for (const [name, hours, { userNumber }, tellsOfChange] of stored) {
      // Written straight to the database, since emitting would date the rows as of now.
      await ada.dbService.addPendingsocketEvents({
        eventName: NOTE,
        eventData: JSON.stringify(note(name)),
        eventFor: userNumber,
        hasCallback: false,
        dateAdded: Date.now() - hours * HOUR_MS,
        tellsOfChange,
      });
    }
    ada.socketService.emitSocketEvent(NOTE, note("new"));
    // The row has to be on disk before the restart, which would otherwise take the note with it.
    await expect.poll(async () => JSON.stringify(await pendingOf(ada))).toContain("new");

    const restarted = await ada.restart();
    await restarted.goOnline();
    await expect.poll(() => pendingOf(restarted)).toEqual([]);
    expect(await restarted.dbService.getPendingSocketEvents(ben.userNumber)).toHaveLength(1);
    // The second restart replays whatever is still stored, so a row that wasn't forgotten would be
    // heard twice.
    expect(await allHeardFrom(await restarted.restart())).toEqual(["change", "old", "new"]);
  });

  it("that a dying connection swallowed are sent again", async () => {
    const { ada, note, allHeardFrom } = await twoFriends();
    ada.line.cut();
    // The phone still believes itself online here, so the note is sent into the dead line. Its row
    // stays for lack of an answer, and the next connection starts with no rows marked as sent.
    ada.socketService.emitSocketEvent(NOTE, note("swallowed"));
    await expect.poll(() => isOnline(ada)).toBe(false);
    await ada.goOnline();
    expect(await allHeardFrom(ada)).toEqual(["swallowed"]);
  });

  it("that a silent connection swallowed outlast the app", async () => {
    const { ada, note, allHeardFrom } = await twoFriends();
    // The server then neither relays the event nor acknowledges it, while the connection itself
    // stands.
    const deaf = vi.spyOn(server.store, "transaction").mockReturnValue(undefined);
    ada.socketService.emitSocketEvent(NOTE, note("unanswered"));
    // Storing comes before sending for this event, so the row is there although the phone is
    // online and no loss has been noticed.
    expect(JSON.stringify(await pendingOf(ada))).toContain(NOTE);
    deaf.mockRestore();

    const restarted = await ada.restart();
    await expect.poll(() => pendingOf(restarted)).toEqual([]);
    expect(await allHeardFrom(restarted)).toEqual(["unanswered"]);
  });

  it("that tell of a change are stored and sent with it, or not at all", async () => {
    const { ada, note, allHeardFrom } = await twoFriends();
    const { dbService, socketService, transport } = ada;
    const tell = (name: string) => () => socketService.emitSocketEvent(NOTE, note(name));
    // Returns a function, so that the write begins inside the commit and not while the arguments
    // are being prepared.
    const put = (version: unknown) => () =>
      dbService.ExecuteQuery("WRITE", "INSERT INTO version VALUES (?)", [String(version)]);

    await transport.commitAndTell(put(901), tell("made"));
    // The first write is valid and the second fails. Both have to vanish, along with the event
    // stored in the same commit.
    const halfMade = () => Promise.all([put(902)(), put("no number")()]);
    await expect(transport.commitAndTell(halfMade, tell("failed"))).rejects.toThrow();
    // The events are collected before the change begins, so when the wording throws, 903 is never
    // written.
    const untold = transport.commitAndTell(put(903), () => {
      throw new Error("It can't be worded");
    });
    await expect(untold).rejects.toThrow("worded");

    expect(await allHeardFrom(ada)).toEqual(["made"]);
    const made = await dbService.ExecuteQuery("READ", "SELECT * FROM version WHERE version > 900");
    expect(made.rows).toEqual([{ version: 901 }]);
  });

  it("that tell of a change are sent again when the server had too many", async () => {
    const { ada, note, allHeardFrom } = await twoFriends();
    // The outbox takes this refusal as a request to try later: the row stays, and is sent again
    // after a pause or on the next connection.
    const failing = vi.spyOn(server.store, "transaction").mockImplementation(() => {
      throw new Refusal("too_many_requests");
    });
    await ada.transport.commitAndTell(
      () => ada.dbService.ExecuteQuery("WRITE", "INSERT INTO version VALUES (901)"),
      () => ada.socketService.emitSocketEvent(NOTE, note("change")),
    );
    // Queued behind the change, so its answer shows that the change has been refused by now. A
    // refusal is an answer too and ends this wait; as a question it isn't stored, and Ben never
    // hears it.
    await ada.socketService.askServer(NOTE, note("behind it"));
    failing.mockRestore();
    expect(await allHeardFrom(await ada.restart())).toEqual(["change"]);
  });

  it("that were answered on a full phone aren't sent again, behind those that came later", async () => {
    const { ada, note, allHeardFrom } = await twoFriends();
    const forgetting = vi.spyOn(ada.dbService, "deletePendingSocketEvent");
    // Fails the first deletion only, which is that of "early". Its row stays on disk, but the
    // outbox remembers that it was answered.
    forgetting.mockRejectedValueOnce(new DOMException("Full", "QuotaExceededError"));
    for (const text of ["early", "late"]) await ada.socketService.emitAndWait(NOTE, note(text));
    await expect.poll(() => pendingOf(ada)).toHaveLength(1);

    await ada.goOffline();
    // The replay finds the answered row and only deletes it, this time with success. Sending it
    // again would give early, late, early, and the older state would win.
    await ada.goOnline();
    expect(await allHeardFrom(ada)).toEqual(["early", "late"]);
    await expect.poll(() => pendingOf(ada)).toEqual([]);
  });

  it("reach a second device of the account on a connection of its own", async () => {
    const ada = await openMessenger(server, "Ada");
    const tablet = await ada.openSecondDevice();
    expect(await tablet.socketService.getUserDevice(ada.userNumber)).toHaveLength(2);
    // The second device doesn't push the first one off its connection.
    expect(isOnline(ada)).toBe(true);
  });
});

it("pings measure the way to the server, and not how long it was away", async () => {
  const OUTAGE_MS = 60_000;
  // setTimeout stays real, so polling and the network go on while the intervals and the measured
  // time move only by hand.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  const answers: number[] = [];
  onTestFinished(await startPings(`http://127.0.0.1:${server.port}`, (ms) => answers.push(ms)));
  async function nextAnswer(): Promise<void> {
    const before = answers.length;
    // advanceTimersByTime returns vi, which is truthy, so the expression gives the count of
    // answers after each step of five seconds.
    const pingAgain = () => vi.advanceTimersByTime(5000) && answers.length;
    await expect.poll(pingAgain, { interval: 500 }).toBeGreaterThan(before);
  }

  await nextAnswer();
  await server.pause();
  await delay(200);
  // A minute passes on the measuring clock while the server is away. A ping timed across the
  // outage would read at least 60,000 ms.
  vi.advanceTimersByTime(OUTAGE_MS);
  await server.resume();
  await nextAnswer();
  // Half the outage leaves room for the steps of 5000 ms in which the clock moves while an answer
  // is under way.
  expect(Math.max(...answers)).toBeLessThan(OUTAGE_MS / 2);
});

it("pings get through where WebSockets are refused, as all else does", async () => {
  // The measuring clock is left real, since this test only counts answers.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const answered = vi.fn();
  const proxy = await openProxy(server.url, { webSockets: "refused" });
  onTestFinished(await startPings(proxy, answered));
  const pingAgain = () => vi.advanceTimersByTime(5000) && answered.mock.calls.length;
  await expect.poll(pingAgain, { interval: 500 }).toBeGreaterThan(0);
});

describe("server deletes", () => {
  it("of one burst go out together, each under the account that it was for", async () => {
    const ada = await openMessenger(server, "Ada");
    // Offline, the deletes end up in storage, where the lists can be read.
    await ada.goOffline();
    const remove = ada.transport.createBufferedSocketEmitter(10);
    const item = (id: string) => ({ id, conversationId: "chat" });
    remove(item("1"));
    remove(item("2"));
    // An account given outright must not be merged into the list of the one that is signed in.
    remove(item("3"), "222222222");

    // The emitter hands over its list as JSON text, and the outbox turns that into JSON once more,
    // hence the two parses.
    const listsOf = async (account: string) =>
      (await ada.dbService.getPendingSocketEvents(account))
        .filter(({ eventName }) => eventName === "DELETE_MULTIPLE_MESSAGES")
        .map(({ eventData }) => JSON.parse(JSON.parse(eventData)));
    await expect.poll(() => listsOf("222222222")).toEqual([[item("3")]]);
    // One list of two items, where two lists of one would mean that the burst had been split.
    expect(await listsOf(ada.userNumber)).toEqual([[item("1"), item("2")]]);
  });
});
