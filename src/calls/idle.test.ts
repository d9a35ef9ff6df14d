/** What no button starts, against servers that play their part by a script. */
import { createServer } from "node:http";
import { startTestServer, type TestServer } from "@testing/network/server";
import { adaAndBen, type CallPhone, connect, openCaller, phaseOf } from "@testing/phones/calls";
import { eventually } from "@testing/phones/chatting";
import { Server } from "socket.io";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { recordFrom } from "@/wire/json";

/**
 * Each test gets a server of its own, so no account or call carries over from the one before.
 */
let server: TestServer;
beforeEach(async () => {
  server = await startTestServer();
});
afterEach(() => server.stop());

/** Hands the phones' signals straight to each other. */
function bridge(phones: CallPhone[]): void {
  for (const phone of phones) {
    // The real method has to be taken before the spy replaces it. Looked up inside the mock, it
    // would be the mock itself and call itself without end.
    const { askServer } = phone.socketService;
    vi.spyOn(phone.socketService, "askServer").mockImplementation(async (event, data, options) => {
      if (event !== "CALL") return askServer(event, data, options);
      const other = phones.find(({ userNumber }) => userNumber === recordFrom(data).to);
      // `from` stands after the spread, so it replaces one that the data may hold. A number that
      // none of the phones has is still answered with "ok", and its signal goes nowhere.
      other?.emitLocalEvent(other.EListners.call, { ...recordFrom(data), from: phone.userNumber });
      return { status: "ok" };
    });
  }
}

test("a call on the phones' own channel rings, connects and ends", async () => {
  const { ada, ben } = await adaAndBen(server);
  const eve = await openCaller(server, "Eve");
  bridge([ada, ben, eve]);
  for (const phone of [ada, ben, eve]) phone.channelCall.allEventsOfPageV2();
  await ada.channelCall.initCall(ben.userNumber, true);
  await phaseOf(ada).toBe("ringing");
  // Ben's phone is already taken by Ada's call, so Eve is turned away with "onAnotherCall". Ada's
  // call has to survive that, as the connection below shows.
  await eve.channelCall.initCall(ben.userNumber, true);
  await eventually(() => eve.call()?.end).toBe("onAnotherCall");

  await ben.channelCall.accepted();
  for (const phone of [ada, ben]) await phaseOf(phone).toBe("connected");
  ada.channelCall.endChannelCall();
  await eventually(() => ben.call()?.end).toBe("finished");
  // Eve is checked too: a call that never connected must also leave no camera or microphone open.
  for (const phone of [ada, ben, eve]) expect(phone.device.openMedia()).toEqual([]);
});

test("whoever is added to a call comes and goes without ending it", async () => {
  const { ada, ben } = await adaAndBen(server);
  const eve = await openCaller(server, "Eve");
  // With this setting off the call takes the "script" path, which the expectation below makes sure
  // of before anybody is added.
  ada.globalState.specialAccessYarvoNewCalling = "off";
  await connect(ada, ben);
  expect(ada.call()?.path).toBe("script");
  // It is a function so that `eventually` reads the participants anew at each try.
  const names = () => ada.call()?.participants.map(({ person }) => person.userNumber);
  const { id = "" } = ada.call() ?? {};
  // The event names Eve as its sender. The engine's handler for sign-outs ignores events with a
  // `from`, so this can only concern her part in the call.
  const say = (action: string) =>
    ada.emitLocalEvent(ada.EListners.callListners, { action, from: eve.userNumber, id });

  // Each round adds Eve again, so the list goes from Ben alone to both and back, once for either
  // farewell.
  for (const farewell of ["userBusy", "callFinished"]) {
    await ada.participants.onNewUserAdded({ user: eve.userNumber });
    expect(names()).toEqual([ben.userNumber, eve.userNumber]);
    say(farewell);
    await eventually(names).toEqual([ben.userNumber]);
  }
  expect(ada.call()?.phase).toBe("connected");
});

test("the group-call socket signs in by its handshake and hands rooms on", async () => {
  // Port 0 lets the system pick a free one, which is read from `address()` further down.
  const http = createServer().listen(0, "127.0.0.1");
  const io = new Server(http, { path: "/mediasoup" });
  onTestFinished(() => void io.close());
  const ada = await openCaller(server, "Ada");
  const address = http.address();
  // `address()` may also give a string or null. Since `typeof null` is "object" as well, the
  // optional chaining is needed.
  const port = typeof address === "object" ? address?.port : 0;
  ada.globalState.mediaSoupUrls = { socket: `http://127.0.0.1:${port}` };
  const rooms = ada.heardOn(ada.EListners.groupCallListners);
  // `startGroupCalls` runs right here, and the function it returns is what ends it after the test.
  onTestFinished(ada.groupCalls.startGroupCalls());

  // The handler is in place before `initSocket` is sent, so the first connection can't be missed.
  const connected = new Promise<{ query: object; auth: object }>((resolve) => {
    io.on("connection", (socket) => {
      resolve(socket.handshake);
      // The fields are loosely typed on purpose: "1", 0 and a list written as JSON text have to
      // arrive as true, false and a real array.
      const room = { roomName: "R", audio: "1", video: 0, connected: `["${ada.userNumber}"]` };
      socket.emit("PEER_REQUEST", { data: [room] });
      socket.on("echo", (data, answer) => answer(data));
    });
  });
  ada.mediasoupSocketEmitter({ type: "initSocket", payload: { initSocket: true } });
  const { auth, query } = await connected;
  expect(auth).toMatchObject({ userNumber: ada.userNumber, token: expect.stringMatching(/./) });
  // A query is part of the address and may land in logs, so the token may travel only in `auth`.
  expect(query).not.toHaveProperty("token");
  const room = { roomName: "R", audio: true, video: false, connected: [ada.userNumber] };
  await eventually(() => rooms).toMatchObject([{ showModal: true, room }]);
  const reply = vi.fn();
  ada.socketService.emitMediasoupSocketEvent("echo", 7, reply);
  // The server's `echo` handler hands 7 back through the acknowledgement, which shows that `reply`
  // is passed along and called once.
  await eventually(() => reply).toHaveBeenCalledExactlyOnceWith(7);
});

test("a call between several is announced as a room, and to nobody who takes none", async () => {
  const { ada, ben } = await adaAndBen(server);
  const friend = await ada.dbService.getFriendByNumber(ben.userNumber);
  if (!friend) throw new Error("Ben isn't stored");
  const rooms = ada.heardOn(ada.EListners.groupCallListners);
  // A friend who takes no video calls is tried with video first, then the unchanged friend with
  // audio.
  await ada.groupCalls.placeGroupCall({ ...friend, allowVideoCalls: "DISABLED" }, false);
  await ada.groupCalls.placeGroupCall(friend, true);
  const room = { connected: [ada.userNumber], ringing: [ben.userNumber], incoming: false };
  // An array in `toMatchObject` has to match in length too, so the single room also proves that
  // the first attempt announced nothing.
  expect(rooms).toMatchObject([{ room: { ...room, audio: true, video: false } }]);
});
