/*
 * Checks how the server lets two devices find each other for linking, and what becomes of a device
 * whose linking has begun. Each test has a server of its own, started before it and stopped after
 * it. The first group talks over bare sockets: `connect` opens one and notes what it hears, while
 * `tell` sends an event to another socket by its id and waits for the answer. The second group
 * goes through the account's requests, with `begun` registering a laptop from Ada's phone, and
 * then looks up the laptop's role in the store.
 */
import { takeFaults } from "@testing/faults";
import { startTestServer, type TestServer } from "@testing/network/server";
import { openRawDevice, refused, signUpRaw } from "@testing/raw/rawApi";
import { openRawSocket, PATIENCE } from "@testing/raw/rawSocket";
import { io, type Socket } from "socket.io-client";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { LINKING_PATH } from "@/wire/socket/linking";
import { LIMITS } from "../../limits";
import { DAY } from "../../time";

let server: TestServer;
beforeEach(async () => {
  // Four sockets are enough for the tests with three devices, but fewer than the crowd further
  // down leaves open, so that test does run into this limit.
  server = await startTestServer({ limits: { socketsByAddress: 4 } });
});
afterEach(async () => {
  // A test may end with the clock still faked, so the real one comes back before the server is
  // stopped.
  vi.useRealTimers();
  await server.stop();
});

async function connect() {
  const socket = io(server.url, {
    path: LINKING_PATH,
    transports: ["websocket"],
    reconnection: false,
    forceNew: true,
  });
  onTestFinished(() => void socket.close());
  const heard: [string, unknown][] = [];
  socket.onAny((event, payload) => heard.push([event, payload]));
  // A refused connection rejects here, so that the test fails at once instead of waiting for a
  // "connect" that doesn't come.
  await new Promise<void>((resolve, reject) => {
    socket.once("connect", resolve).once("connect_error", reject);
  });
  return { socket, heard, id: String(socket.id) };
}
type Device = Awaited<ReturnType<typeof connect>>;

/**
 * `to` is spread last and can't be overridden by the payload, but a `from` in the payload goes out
 * as it is. The timeout rejects when no answer comes.
 */
const tell = ({ socket }: { socket: Socket }, event: string, to: Device, payload: object = {}) =>
  socket.timeout(PATIENCE).emitWithAck(event, { ...payload, to: to.id });

describe("linking two devices", () => {
  test("a scan joins the two, and nothing else reaches either of them", async () => {
    const [laptop, phone, stranger] = [await connect(), await connect(), await connect()];
    expect(await tell(phone, "offer", laptop)).toMatchObject({ status: "error" });

    // The phone claims to be the stranger. The laptop must still hear the phone's own id as
    // `from`, which is checked at the end.
    const scan = { userNumber: "111111111", from: stranger.id };
    expect(await tell(phone, "deviceScanned", laptop, scan)).toEqual({ status: "ok" });
    expect(await tell(stranger, "deviceScanned", laptop)).toMatchObject({ status: "error" });
    expect(await tell(stranger, "deviceInfo", phone)).toMatchObject({ status: "error" });
    expect(await tell(laptop, "candidate", stranger)).toMatchObject({ status: "error" });
    expect(await tell(laptop, "deviceInfo", phone, { from: stranger.id })).toEqual({
      status: "ok",
    });

    // The answer to the laptop and the event for the phone travel over different sockets, so the
    // phone may hear of it later than the laptop has its answer.
    await expect
      .poll(() => phone.heard.at(-1))
      .toEqual(["deviceInfo", { to: phone.id, from: laptop.id }]);
    // The length of the list counts in this comparison, so the refused offer and the stranger's
    // scan would show up here if they had been passed on.
    expect(laptop.heard).toMatchObject([
      ["deviceScanned", { userNumber: "111111111", from: phone.id }],
    ]);
    expect(stranger.heard).toEqual([]);
  });

  test("they get a relay for some minutes once an account's phone has registered one of them", async () => {
    const [laptop, phone, stranger] = [await connect(), await connect(), await connect()];
    await tell(phone, "deviceScanned", laptop);
    await tell(laptop, "deviceInfo", phone, { deviceUdid: "the laptop's" });
    const ada = await signUpRaw(server, "Ada");
    // Somebody registers a device, but not the one that the laptop has named to the phone. The
    // pair must get nothing from that, so the phone hears just the two relayed events.
    await ada.change("POST users/device", { deviceUdid: "another" });
    await tell(laptop, "candidate", phone);
    const heardBy = ({ heard }: Device) => heard.map(([event]) => event);
    expect(heardBy(phone)).toEqual(["deviceInfo", "candidate"]);

    await ada.change("POST users/device", { deviceUdid: "the laptop's" });
    for (const device of [laptop, phone]) {
      await expect.poll(() => heardBy(device).at(-1)).toBe("getToken");
    }
    expect(heardBy(stranger)).toEqual([]);
    const [{ urls, username }] = Object(phone.heard.at(-1)?.[1]).token.iceServers;
    expect(urls).toEqual([expect.stringMatching(/^turn:/)]);
    // The username begins with the time at which it expires, in seconds, and `parseInt` stops at
    // the first character that is no digit. The relay has to end within 1200 seconds.
    const secondsLeft = Number.parseInt(username, 10) - Date.now() / 1000;
    expect(secondsLeft).toBeLessThan(20 * 60);
  });

  test("a code that nobody waits behind is refused, and a crowd of strangers makes way", async () => {
    const gone = await connect();
    gone.socket.close();
    for (let count = 0; count < 10; count++) {
      // Each attempt opens one more socket, which stays open until the test ends. Polling also
      // covers the moment in which the server hasn't noticed yet that the first socket is gone.
      await expect
        .poll(async () => tell(await connect(), "deviceScanned", gone))
        .toMatchObject({ status: "error", data: { statusCode: "not_found" } });
    }
    const [laptop, phone] = [await connect(), await connect()];
    expect(await tell(phone, "deviceScanned", laptop)).toEqual({ status: "ok" });
  });
});

describe("a device that is being linked", () => {
  async function begun() {
    const ada = await signUpRaw(server, "Ada");
    const laptop = await openRawDevice(server);
    await ada.change("POST users/device", { deviceUdid: laptop.udid });
    // Looked up anew with each call, since the tests compare the role before and after something
    // happens.
    const device = () => server.store.devices.find({ account: ada.number, udid: laptop.udid });
    return { ada, laptop, device };
  }

  test("is dropped again when it never signs in", async () => {
    // `setTimeout` stays real, as polling needs it. The restart comes after the faking, so that
    // the server sets up its intervals on the faked clock.
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
    await server.restart();
    const { device } = await begun();
    const looks = vi.spyOn(server.store.devices, "halfLinked");
    // The first look at the devices fails. The second one, a minute later, shows that the failure
    // hasn't ended the looking.
    looks.mockImplementationOnce(() => {
      throw new Error("The disk fails for a moment");
    });
    vi.advanceTimersByTime(60_000);
    await expect.poll(takeFaults).toHaveLength(1);
    vi.advanceTimersByTime(60_000);
    await expect.poll(() => looks.mock.calls).toHaveLength(2);
    expect(device()?.role).toBe("linked");
    // Two minutes have passed and the device is still linked. With these fifteen it is seventeen,
    // so the patience of the server must end somewhere in between.
    vi.advanceTimersByTime(15 * 60_000);
    await expect.poll(() => device()?.role).toBe("replaced");
  });

  test("leaves no trace when its link broke off, and there are only so many in a day", async () => {
    const { ada } = await begun();
    const begin = async () => {
      const { udid } = await openRawDevice(server);
      return ada.ask("POST users/device", { deviceUdid: udid, CurrentPassword: ada.password });
    };
    // Counting starts at 1 because `begun` has already used up one link of the day. If five were
    // allowed, four more would follow here, and the next would be refused.
    for (let count = 1; count < LIMITS.newLinkedDevices.most; count++) await begin();
    expect(await begin()).toMatchObject(refused("too_many_requests"));
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 2 * DAY });
    server.store.sweep();
    const kept = server.store.devices.all(ada.number).map(({ role }) => role);
    expect(kept).toEqual(["primary", "linked"]);
  });

  test("has an id that the database gives back, or no message would reach the account any more", async () => {
    const { ada } = await begun();
    const named = { deviceUdid: "a\0b", CurrentPassword: ada.password };
    const reply = await ada.ask("POST users/device", named);
    expect(reply).toMatchObject({ status: "error" });
    expect(server.store.devices.linkedTo(ada.number)).toHaveLength(1);
  });

  test("loses the account when its key changes, which it may not change itself", async () => {
    const { ada, laptop, device } = await begun();
    const token = server.store.tokens.issue({
      kind: "user",
      account: ada.number,
      udid: laptop.udid,
    });
    Object.assign(laptop, { token, number: ada.number });
    expect(await laptop.ask("POST settings/keychange", { publicKey: "its own" })).toMatchObject({
      status: "error",
    });
    const changeKey = () => ada.ask("POST settings/keychange", { publicKey: "another" });
    // The first change of the key fails at taking the laptop's role. Saying the same key once more
    // has to finish the job, whatever the first attempt has left behind.
    vi.spyOn(server.store.devices, "setRole").mockImplementationOnce(() => {
      throw new Error("The disk is full for a moment");
    });
    await changeKey();
    expect(takeFaults()).toHaveLength(1);
    await changeKey();
    expect(device()?.role).toBe("replaced");
    // The old token still opens a socket, but all that the laptop hears on it is that it has been
    // logged out.
    const socket = await openRawSocket(server, { number: ada.number, udid: laptop.udid, token });
    await expect
      .poll(() => socket.heard)
      .toEqual([{ event: "LOGOUTUSER", payload: { deviceUdid: laptop.udid } }]);
  });
});
