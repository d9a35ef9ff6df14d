/*
 * Connects raw devices to a running server and checks what each one hears: the lists of a
 * greeting, the refusals, and the farewells of devices that have lost their place. A test first
 * brings the server's store into some state, then connects, and reads either the events that were
 * heard, in their order, or the store itself. Some tests emit the server's internal events or run
 * its timers by hand, so as to reach a moment that would otherwise have to be waited for. Since
 * pushes arrive asynchronously, most expectations on them poll through `eventually`.
 */
import { takeFaults } from "@testing/faults";
import {
  ada,
  bob,
  connect,
  eventsOf,
  eventually,
  heardBy,
  link,
  open,
  server,
  toAda,
  toBob,
  waitingFor,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { openRawDevice, refused } from "@testing/raw/rawApi";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { recordFrom } from "@/wire/json";
import { FEATURE_FLAG_EVENTS } from "@/wire/socket/featureFlags";
import { handleOf } from "../../security/deviceHandle";
import { DAY, HOUR, MINUTE } from "../../time";

withAdaAndBob();

describe("connecting", () => {
  test("an empty account is sent every list that the app waits for", async () => {
    const socket = await connect(ada, { isNewUserLoggedIn: true });
    expect(eventsOf(socket)).toEqual(expect.arrayContaining([...FEATURE_FLAG_EVENTS]));
    // The order counts here, unlike for the flags above. An empty array in `toMatchObject` matches
    // nothing but an empty array, while further fields of an object may pass.
    expect(socket.heard.slice(-5)).toMatchObject([
      { event: "INIT", payload: { data: { conversations: [], groups: [] } } },
      { event: "USER_SPAM_CONVERSATIONS", payload: [] },
      { event: "GET_USER_ALL_MESSAGES", payload: [] },
      { event: "GET_ALL_GROUP_MESSAGES", payload: { status: "ok", data: [] } },
      { event: "GET_PENDING_CALL", payload: { data: [] } },
    ]);
  });

  test("of the chats that a flood of strangers has opened, the newest are listed, and all that concern the owner", async () => {
    const { accounts, contacts, conversations, transaction } = server.store;
    const stranger = (index: number) => String(300_000_000 + index);
    // Over a thousand accounts and chats are written in one transaction, so they are committed
    // together rather than one by one.
    transaction(() => {
      for (let index = 0; index < 1004; index++) {
        accounts.create(stranger(index), "key", {});
        const chatId = conversations.open(stranger(index), ada.number);
        // Only the chat with index 0 is marked as one that Ada has written in. The chat with index
        // 1 gets its claim below, by a friendship.
        conversations.updateMember(chatId, ada.number, {
          isUnasked: true,
          hasWritten: index === 0,
        });
      }
      contacts.befriend(ada.number, stranger(1), "Friend");
    });
    const socket = await open(ada);
    await eventually(() => socket.payloadsOf("INIT")).toHaveLength(1);
    const listed = JSON.stringify(socket.payloadsOf("INIT"));
    const isListed = (index: number) => listed.includes(createChatID(ada.number, stranger(index)));
    // Indices 2 to 1003 make 1002 chats without any claim of their own. That 2 and 3 are left out
    // while 4 and 1003 are listed means that the newest 1000 of them are kept; 0 and 1 are older
    // still and stay because Ada wrote in one and befriended the other.
    expect([0, 1, 2, 3, 4, 1003].map(isListed)).toEqual([true, true, false, false, true, true]);
  });

  test("chats that aren't listed are passed over a few at a time, however many there are", () => {
    const { accounts, conversations, db, transaction } = server.store;
    transaction(() => {
      for (let number = 300_000_000; number < 300_001_000; number++) {
        accounts.create(String(number), "key", {});
        conversations.open(String(number), ada.number);
      }
      // Marks Ada's side of each chat as deleted, so that the listing has a thousand rows to go
      // through and nothing to hand out.
      db.run("UPDATE members SET isDeleted = 1 WHERE account = ?", ada.number);
    });
    // Spreading runs the listing to its end and keeps each batch that it yields, even an empty
    // one. An empty batch is a point at which the caller gets control back, so more than four of
    // them show that the thousand chats weren't passed over in one go.
    const pauses = [...conversations.listOf(ada.number)];
    expect(pauses.length).toBeGreaterThan(4);
    expect(pauses.flat()).toEqual([]);
  });

  test("a phone is told of the settings once a day, unless it has just signed in", async () => {
    onTestFinished(() => void vi.useRealTimers());
    // Noon in UTC, since whole days are counted from the epoch. An hour later is then still the
    // same day and `DAY` later is the next one, at whatever time the tests are run.
    const noon = Math.floor(Date.now() / DAY) * DAY + DAY / 2;
    // Without fake timers this replaces the date alone, so the real timers go on running for the
    // sockets and for `eventually`.
    vi.setSystemTime(noon);
    const [init] = (await connect(ada)).payloadsOf("INIT");
    const heldConfiguration = recordFrom(recordFrom(init).data).configuration;
    // The handshake is spread last, so a case can replace the held configuration, as the one with
    // "another" does.
    const isTold = async (handshake: object) =>
      eventsOf(await connect(ada, { heldConfiguration, ...handshake })).includes("GET_TOKEN");
    vi.setSystemTime(noon + HOUR);
    expect(await isTold({})).toBe(false);
    expect(await isTold({ isNewUserLoggedIn: true })).toBe(true);
    expect(await isTold({ heldConfiguration: "another" })).toBe(true);
    // The phone still names yesterday's configuration, which sufficed at 13:00 but no longer does
    // at noon of the next day.
    vi.setSystemTime(noon + DAY);
    expect(await isTold({})).toBe(true);
  });

  test("a phone that is greeted again after midnight still lacks the new day's settings", async () => {
    onTestFinished(() => void vi.useRealTimers());
    const noon = Math.floor(Date.now() / DAY) * DAY + DAY / 2;
    vi.setSystemTime(noon);
    const socket = await connect(ada);
    vi.setSystemTime(noon + DAY);
    // Has the same connection greeted a second time, now on the next day, without a new handshake.
    server.events.emit("secondStepPassed", { account: ada.number, udid: ada.udid });
    await eventually(() => socket.payloadsOf("INIT").length).toBe(2);
    // Index 1 is the greeting after midnight. If its value passed for the new day's settings, the
    // phone would name it on its next connection and would not be sent GET_TOKEN.
    const heldConfiguration = recordFrom(
      recordFrom(socket.payloadsOf("INIT")[1]).data,
    ).configuration;
    expect(eventsOf(await connect(ada, { heldConfiguration }))).toContain("GET_TOKEN");
  });

  // The table is evaluated while the tests are collected, before any setup has run, so the
  // credentials are wrapped in functions that are called within the test.
  test.each([
    ["an unknown token", () => ({ ...ada, token: "guess" })],
    ["another account's token", () => ({ ...ada, token: bob.token, udid: bob.udid })],
    ["another device's token", () => ({ ...link(ada), token: ada.token })],
  ])("%s gets in, is told so, and is served nothing", async (_, credentials) => {
    const intruder = await open(credentials());
    intruder.tell("chatConfig", toBob("1"));
    await eventually(() => eventsOf(intruder)).toEqual(["INVALID_TOKEN"]);
    // This message goes to the account that the unknown socket claims to be. Waiting for its
    // answer gives a wrong delivery time to show before the two checks: nothing waits for Bob, and
    // the socket has heard no more than its refusal.
    await (await connect(bob)).ask("chatConfig", toAda("2"));
    expect(await waitingFor(bob)).toEqual([]);
    expect(eventsOf(intruder)).toEqual(["INVALID_TOKEN"]);
  });

  // Expired tokens are answered by an event of their own, a blocked account under the name of the
  // event that it sent. Either way the message must not be stored for Bob.
  test.each([
    ["INVALID_TOKEN", () => server.expireTokens()],
    ["chatConfig", () => server.store.accounts.setBlocked(ada.number, true)],
  ])("a right that ends during a connection is answered with %s", async (event, end) => {
    const socket = await connect(ada);
    end();
    socket.tell("chatConfig", toBob("1"));
    await eventually(() => eventsOf(socket).at(-1)).toBe(event);
    expect(server.store.inbox.countFor({ account: bob.number, udid: bob.udid })).toBe(0);
  });

  test("whoever has had the time from a clock that is put right since connects anew", async () => {
    // The spy has to be in place before the restart, because the server sets its intervals while
    // it starts. Their callbacks can then be called directly instead of waiting a minute.
    const intervals = vi.spyOn(globalThis, "setInterval");
    await server.restart();
    const everyMinute = intervals.mock.calls.filter(([, ms]) => ms === MINUTE);
    intervals.mockRestore();
    const { socket, settle } = await connect(ada);
    // With the clock unchanged, a look must leave the connection alone. Without this check, a
    // server that dropped everybody each minute would pass, too.
    for (const [look] of everyMinute) look();
    expect(await settle()).toEqual({ status: "ok" });

    // The spy still calls through while its argument is evaluated, so the clock shows the real
    // time less an hour and stands still there. It is restored right after the callbacks, which
    // alone are to see it.
    vi.spyOn(Date, "now").mockReturnValue(Date.now() - HOUR);
    for (const [look] of everyMinute) look();
    vi.mocked(Date.now).mockRestore();
    await eventually(() => socket.connected).toBe(false);
  });

  test("nothing is shown or sent until the mailed code has been entered", async () => {
    const device = { account: bob.number, udid: bob.udid };
    // Leaves a message waiting for Bob before his second step is made pending, so that there is
    // something to withhold from him.
    await (await connect(ada)).ask("chatConfig", toBob("1"));
    server.store.devices.setSecondStepPending(device, true);
    const socket = await connect(bob);
    // INIT being the last event matters as much as its empty list: the lists of messages that
    // otherwise follow it are not sent.
    expect(socket.heard.at(-1)).toMatchObject({
      event: "INIT",
      payload: { data: { conversations: [] } },
    });
    expect(await socket.ask("chatConfig", toAda("2"))).toMatchObject(
      refused("second_step_required"),
    );
    expect(await socket.ask("reSyncFriends", { pageNumber: 1 })).toBeTypeOf("string");

    // The flag is cleared before the event is emitted, and the connection that is already open
    // then gets its messages without connecting anew.
    server.store.devices.setSecondStepPending(device, false);
    server.events.emit("secondStepPassed", device);
    // A greeting lets the phone's own events pass between its steps.
    const messages = () => socket.payloadsOf("GET_USER_ALL_MESSAGES");
    await eventually(messages).toMatchObject([[{ created: "1" }]]);
  });

  test("a device that lost the account hears of that and of no message", async () => {
    const old = await connect(bob);
    const next = await openRawDevice(server);
    const holder = { account: bob.number, udid: next.udid };
    server.store.devices.makePrimary(holder);
    // Here the successor has been seen and the move is announced, so the notice comes without any
    // timer being advanced. The next test does neither.
    server.store.devices.setLastSeen(holder, Date.now());
    const move = { account: bob.number, udid: bob.udid, newUdid: next.udid, clearData: false };
    server.events.emit("deviceMoved", move);
    await (await connect(ada)).ask("chatConfig", toBob("1"));
    // The old device is told the handle of its successor, not the id itself.
    expect(await heardBy(old, "DEVICE_CHANGED_EVENT")).toMatchObject([
      { udid: handleOf(next.udid) },
    ]);
    expect(eventsOf(old).at(-1)).toBe("DEVICE_CHANGED_EVENT");
    // A notice that waited for it would be taken for the order to erase its chats.
    const file = {
      account: bob.number,
      udid: bob.udid,
      conversationId: "chat",
      sender: ada.number,
    };
    server.events.emit("filesExpired", [{ ...file, created: "1" }]);
    // The exact list shows that a return brings the notice alone, without a greeting. The expired
    // file must not have been stored for this device either, as the count below confirms.
    expect(eventsOf(await connect(bob))).toEqual(["DEVICE_CHANGED_EVENT"]);
    expect(server.store.inbox.countFor(file)).toBe(0);
  });

  test("a device whose successor says nothing of its data hears of the loss all the same", async () => {
    // Only timeouts are faked, and they advance along with real time, so sockets and polling still
    // work while the test can leap ahead.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    const next = await openRawDevice(server);
    server.store.devices.makePrimary({ account: bob.number, udid: next.udid });
    const old = await connect(bob);
    expect(eventsOf(old)).toEqual([]);
    // Nothing has said whether the data is to be cleared. After thirty seconds the old device is
    // told all the same, with `clearData` false.
    vi.advanceTimersByTime(30_000);
    expect(await heardBy(old, "DEVICE_CHANGED_EVENT")).toMatchObject([{ clearData: false }]);
  });

  test("a linked device is told no id of another, not even by a backup or a farewell", async () => {
    const [here, other] = [link(ada), link(ada)];
    const socket = await connect(here);
    // Stores a backup under the primary device's real id, so that the answer about backups has an
    // id that it could give away.
    server.store.backups.snapshotStored(ada.number, { deviceName: "", deviceUdid: ada.udid });
    const headers = { Authorization: `Bearer ${here.token}` };
    const backup = await fetch(`${server.url}/api/backup/setting`, { method: "POST", headers });
    const devices = await socket.askBare("getUserDevices", {});
    await (await connect(ada)).ask("logoutUser", { deviceUdid: other.udid });
    const [farewell] = await heardBy(socket, "LOGOUTUSER");
    expect(farewell).toEqual({ deviceUdid: handleOf(other.udid) });
    const told = JSON.stringify([devices, await backup.json()]);
    // Finding the handle proves that the answers do speak of the primary device. Otherwise the
    // absence of the ids below could merely mean that the answers were empty.
    expect(told).toContain(handleOf(ada.udid));
    for (const { udid } of [ada, other]) expect(told).not.toContain(udid);
  });

  test("linked devices are signed out by the primary one alone, at once or when they return", async () => {
    const [here, away] = [link(ada), link(ada)];
    const [primary, linked] = [await connect(ada), await connect(here)];
    // A linked device that names the primary one and claims `isPrimary` is refused, so the claim
    // in the request doesn't decide.
    const coup = await linked.ask("logoutUser", { deviceUdid: ada.udid, isPrimary: true });
    expect(coup).toMatchObject(refused("not_allowed"));

    // Naming its own id with `isPrimary` signs out the linked devices and not the primary itself,
    // which the last expectation of this test confirms. Each linked device is told its own id.
    await primary.ask("logoutUser", { deviceUdid: ada.udid, isPrimary: true });
    await eventually(() => linked.payloadsOf("LOGOUTUSER")).toContainEqual({
      deviceUdid: here.udid,
    });
    // This device was never connected when the others were signed out, so it hears of it on its
    // return, and hears nothing else.
    const returned = await open(away);
    await eventually(() => returned.heard).toEqual([
      { event: "LOGOUTUSER", payload: { deviceUdid: away.udid } },
    ]);
    // The number of another account is passed over: the answer lists Ada's own devices, of which
    // only the primary one is left.
    expect(await primary.askBare("getUserDevices", { userNumber: bob.number })).toMatchObject([
      { deviceUdid: ada.udid },
    ]);
    expect(primary.payloadsOf("LOGOUTUSER")).not.toContainEqual({ deviceUdid: ada.udid });
  });

  test("a device that was unlinked as the server stopped learns of its loss all the same", async () => {
    const away = link(ada);
    await connect(ada);
    await (await connect(bob)).ask("chatConfig", toAda("1"));
    // Without listeners the unlinking is stored but nobody acts on it, as if the server had
    // stopped in between. After the restart, the notice can come only from what was stored.
    server.events.removeAllListeners("deviceUnlinked");
    await ada.ask("POST users/rmdevice", { Key: away.udid });
    await server.restart();
    const returned = await open(away);
    // The array has to match in length, so the message that Bob sent to Ada must not reach the
    // unlinked device.
    await eventually(() => returned.heard).toMatchObject([
      { event: "DEVICE_CHANGED_EVENT", payload: { clearData: true } },
    ]);
  });

  test("whoever leaves while the disk fails is seen offline soon after", async () => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    const phone = await connect(bob);
    // Fails once only, so the attempt after five seconds reaches the real method. Until then Bob
    // still counts as connected.
    vi.spyOn(server.store.devices, "setConnected").mockImplementationOnce(() => {
      throw new Error("The disk fails for a moment");
    });
    phone.close();
    await eventually(takeFaults).toHaveLength(1);
    expect(server.store.devices.isConnected(bob.number)).toBe(true);
    vi.advanceTimersByTime(5000);
    await eventually(() => server.store.devices.isConnected(bob.number)).toBe(false);
  });

  test("a phone that comes and goes while the disk is full is seen off once", async () => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    const phone = await connect(bob);
    // Fails at every call until it is restored, unlike the single failure above, so the visits
    // below fail as well.
    const noting = vi.spyOn(server.store.devices, "setConnected").mockImplementation(() => {
      throw new Error("The disk is full");
    });
    phone.close();
    await eventually(takeFaults).toHaveLength(1);
    for (let visit = 0; visit < 2; visit++) {
      await open(bob);
      // It is neither let in nor seen off.
      let faults = 0;
      // The two faults of a visit may come at different moments and `takeFaults` hands over those
      // since its last call, so they are added up.
      await eventually(() => (faults += takeFaults().length)).toBe(2);
    }
    noting.mockRestore();
    // A new spy counts from here. One departure and two failed visits must leave a single attempt
    // behind, not one for each.
    const seenOff = vi.spyOn(server.store.devices, "setConnected");
    vi.advanceTimersByTime(5000);
    await eventually(() => server.store.devices.isConnected(bob.number)).toBe(false);
    expect(seenOff).toHaveBeenCalledTimes(1);
  });

  test("a device is told to sign out until it has heard that, and is forgotten then", async () => {
    const away = link(ada);
    (await connect(away)).lag();
    await (await connect(ada)).ask("logoutUser", { deviceUdid: away.udid });
    // The first connection lagged when the sign-out was sent, so that doesn't count as heard and
    // the notice is repeated here. Only after this does the device disappear from the store.
    const returned = await open(away);
    await eventually(() => returned.heard).toEqual([
      { event: "LOGOUTUSER", payload: { deviceUdid: away.udid } },
    ]);
    const device = { account: ada.number, udid: away.udid };
    await eventually(() => server.store.devices.find(device)).toBeNull();
  });
});
