/*
 * Drives the server through its endpoints and sockets, as phones would, to check who is let in
 * while an account moves to another device, signs out or changes its secrets. What a token is
 * worth is read from the status of a plain request made with it. Where replies show too little,
 * the tests look into the store or listen to the server's events. Much turns on `ada.token`, which
 * they swap to speak as an earlier or a later session.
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
  server,
  toAda,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { openRawDevice, pinPair, type RawDevice } from "@testing/raw/rawApi";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { createHash } from "@/wire/digest";
import { recordFrom } from "@/wire/json";
import { DAY } from "../time";

withAdaAndBob();

const NEW_PASSWORD = "1".repeat(64);

/**
 * A function, so that Ada's number and PIN are read at the call and not while the module loads.
 */
const byPin = () => ({ userNumber: ada.number, pin: ada.pin });
/**
 * Gives back the whole reply and leaves `ada.token` as it was, so a test can hold the former and
 * the new token side by side.
 */
const renew = (deviceUdid: unknown, password = ada.password) =>
  ada.ask("POST transporter/ntksync", { userNumber: ada.number, password, deviceUdid });

/**
 * Shows the token from a freshly opened device, so that Ada's own phone keeps the token it has.
 */
async function statusWith(token: unknown, endpoint = "GET userFriend/getall") {
  const device = await openRawDevice(server);
  device.token = String(token);
  return (await device.ask(endpoint)).status;
}

/** The app's steps on a new phone, up to where it asks for the mailed code. */
async function signInOnNewPhone(): Promise<RawDevice> {
  const next = await openRawDevice(server);
  const deviceUDID = await next.read("POST users/login", byPin(), "deviceID");
  await next.read("POST users/confirmlogin", byPin());
  // Ada's phone sends the password, but the token is issued for `next`, which speaks with it from
  // here on.
  next.token = String((await renew(next.udid)).data);
  await next.read("POST /api/device/changedevice", { deviceUDID, clearData: true });
  // Two keys in a row: `newer` has to win over `new`, also while both are only put aside.
  await next.read("PUT users", { userName: "Eve", allowMessages: "FRIENDS", publicKey: "new" });
  await next.read("POST settings/keychange", { publicKey: "newer" });
  return next;
}

describe("with a second step", () => {
  // What counts is the address at the time of `startSession`, which reads it to decide whether a
  // candidate owes a code.
  const switchOn = () =>
    server.store.accounts.update(ada.number, { twoStepEmail: "a@example.org" });

  test("the PIN alone changes nothing and evicts nobody; the code does what was asked", async () => {
    switchOn();
    const old = await connect(ada);
    const before = server.store.accounts.get(ada.number);
    const next = await signInOnNewPhone();
    expect(server.store.accounts.get(ada.number)).toEqual(before);
    // The new phone is shown the key that it has announced, though the account still has the old
    // one.
    expect(await next.read("GET users", undefined, "publicKey")).toBe("newer");
    await (await connect(bob)).ask("chatConfig", toAda("1"));
    expect(await heardBy(old, "chatConfig")).toHaveLength(1);
    expect(eventsOf(old)).not.toContain("DEVICE_CHANGED_EVENT");

    // A device that hears of `deviceMoved` erases its data.
    const couldBeUndone: boolean[] = [];
    // One phone is replaced here, so one `false` is expected: `passSecondStep` calls what
    // `settleMove` returned after its transaction. Told any earlier, the phone could erase its
    // chats for a move that is then rolled back.
    server.events.on("deviceMoved", () => {
      couldBeUndone.push(server.store.db.isInTransaction());
    });
    await next.read("POST UsersRecovery/getcode", {});
    expect(server.logged.pop()).toContain("a mail was put in");
    await next.read("POST UsersRecovery/verifycm", {
      code: await createHash(await server.lastMailedCode()),
    });
    // The order to erase was given before the code came. It waited as `toErase`, which
    // `settleMove` compares with the replaced device.
    await eventually(() => old.payloadsOf("DEVICE_CHANGED_EVENT")).toMatchObject([
      { clearData: true },
    ]);
    expect(couldBeUndone).toEqual([false]);
    expect(server.store.accounts.get(ada.number).publicKey).toBe("newer");
    expect(server.store.devices.primaryOf(ada.number)?.udid).toBe(next.udid);
  });

  test("switching it off lets nobody in who was waiting at it", async () => {
    switchOn();
    const next = await signInOnNewPhone();
    await ada.change("POST UsersRecovery/removenumber", {});
    // `sendCandidatesAway` removes the waiting phone together with its tokens, hence `401`.
    expect([await statusWith(ada.token), await statusWith(next.token)]).toEqual(["ok", "401"]);
  });

  test("a device that passed the PIN before it was switched on owes it too", async () => {
    await ada.change("POST users/changepassword", { Password: NEW_PASSWORD });
    const next = await openRawDevice(server);
    await next.read("POST users/confirmlogin", byPin());
    switchOn();
    // The PIN was passed before the switch, but `startSession` settles what is owed when it issues
    // the token. That token is known and merely not `full`, so the answer is `error` and not
    // `401`.
    expect(await statusWith((await renew(next.udid, NEW_PASSWORD)).data)).toBe("error");
  });
});

test("a lost phone is still told to erase itself after many moves to other phones, which have an end", async () => {
  const { devices } = server.store;
  const lost = await openRawDevice(server);
  devices.setRole({ account: ada.number, udid: lost.udid }, "replaced");
  devices.setClearData({ account: ada.number, udid: lost.udid }, true);
  // With the lost phone, 201 are replaced, written directly so that nothing is trimmed yet.
  // `admitCandidate` keeps 100 of them and drops the first 101 in an order that puts those with
  // `clearData` last. So the lost phone stays, though it came first.
  for (let move = 0; move < 200; move++) {
    devices.setRole({ account: ada.number, udid: `phone-${move}` }, "replaced");
  }
  await (await openRawDevice(server)).read("POST users/confirmlogin", byPin());
  const accounts = [ada.number];
  expect((await lost.ask("POST users/erasures", { accounts })).data).toEqual(accounts);
  expect(devices.all(ada.number).length).toBeLessThan(110);
});

test("a logout ends its own session, and not the next one that it arrives after", async () => {
  async function signIn(): Promise<string> {
    ada.token = await ada.read("POST auth/device", { udid: ada.udid });
    ada.token = await ada.read("POST users/confirmlogin", byPin(), "authToken");
    return ada.token;
  }
  async function leaveWith(token: string): Promise<boolean | undefined> {
    ada.token = token;
    await ada.read("POST users/logoutsync", {});
    return server.store.devices.find({ account: ada.number, udid: ada.udid })?.signedIn;
  }
  // Both sign-ins are on the same device, and `left` is the earlier one.
  const [left, next] = [await signIn(), await signIn()];
  // `revokeSession` reports that the device has returned, so `leaveSession` doesn't go on to
  // `endSession`, and `signedIn` stays true.
  expect(await leaveWith(left)).toBe(true);
  expect([await statusWith(left), await statusWith(next)]).toEqual(["401", "ok"]);

  ada.token = next;
  // A renewal is no new sign-in. The logout with `next` therefore ends the session for good, and
  // with it the token that the phone hasn't heard of yet.
  const { data: unheard } = await renew(ada.udid);
  expect(await leaveWith(next)).toBe(false);
  expect(await statusWith(unheard)).toBe("401");
});

test("a logout that fails half-way ends nothing, so the phone can repeat it", async () => {
  // `endSession` revokes the tokens before it comes to this call, so it takes the rollback to give
  // the phone back the token with which it repeats the logout. The second attempt reaches the real
  // method again.
  vi.spyOn(server.store.devices, "setSignedIn").mockImplementationOnce(() => {
    throw new Error("The disk fails for a moment");
  });
  expect((await ada.ask("POST users/logoutsync")).status).toBe("500");
  expect(takeFaults()).toHaveLength(1);
  expect((await ada.ask("POST users/logoutsync")).status).toBe("ok");
  const device = { account: ada.number, udid: ada.udid };
  expect(server.store.devices.find(device)?.signedIn).toBe(false);
});

test("once the clock was put back by a day, no token of that day passes for a new one", async () => {
  const { tokens } = server.store;
  expect(tokens.isNew(ada.token)).toBe(true);
  // Only `Date` is faked. Ada's token now seems to come from a day ahead, and an age below zero
  // mustn't count as young.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() - DAY });
  onTestFinished(() => void vi.useRealTimers());
  expect(tokens.isNew(ada.token)).toBe(false);
});

test("the password alone opens no account on a stranger's device, though the phone has signed out", async () => {
  await ada.change("POST users/changepassword", { Password: NEW_PASSWORD });
  await ada.read("POST users/logoutsync", {});
  const stranger = await openRawDevice(server);
  const enter = () =>
    stranger.ask("POST users/confirmation", { UserNumber: ada.number, Password: NEW_PASSWORD });
  expect((await enter()).data).toMatchObject({ loginStatus: "device_change" });
  // `startSession` refuses a device of which the account has no record, and the password makes
  // none. After the PIN below, the same password is enough.
  expect((await renew(stranger.udid, NEW_PASSWORD)).status).toBe("error");
  await stranger.read("POST users/login", byPin());
  expect((await enter()).data).toMatchObject({ data: { authToken: expect.any(String) } });
});

test("a replaced device can't pose as its successor", async () => {
  const old = await connect(ada);
  await signInOnNewPhone();
  await eventually(() => eventsOf(old)).toContain("DEVICE_CHANGED_EVENT");
  const { udid } = recordFrom(old.payloadsOf("DEVICE_CHANGED_EVENT")[0]);
  // Were this the successor's real udid, the call that gave `signInOnNewPhone` its token would
  // give the old phone one too, since both know the password.
  expect((await renew(udid)).status).toBe("error");
});

test.each([
  ["replaced", async () => (await openRawDevice(server)).read("POST users/confirmlogin", byPin())],
  ["signed out", () => ada.read("POST users/logoutsync", {})],
])("the open socket of a device that was %s hears nothing more", async (_, end) => {
  await ada.read("POST userFriend", { friendNumber: bob.number });
  await bob.read("POST userFriend", { friendNumber: ada.number });
  const old = await connect(ada);
  // Asks after Bob, so that his connecting below is one more thing that the socket could wrongly
  // hear.
  await old.ask("checkUserStatus", { userId: bob.number });
  const heardBefore = old.heard.length;

  await end();
  const friend = await connect(bob);
  await friend.ask("typing", { to: ada.number });
  await friend.ask("chatConfig", toAda("1"));
  // Whatever was sent to it arrives before its line is seen to close.
  const closed = new Promise((resolve) => old.socket.once("disconnect", resolve));
  // Silence has no moment at which it is proven. The restart closes the line and so gives the test
  // a definite end.
  await server.restart();
  await closed;
  expect(old.heard.slice(heardBefore)).toEqual([]);
});

test("an open phone hears that the account was taken, even if its successor died before it said so", async () => {
  // Faked before anybody connects, so that `advanceTimersByTime` can end the wait for the
  // successor's word. With `shouldAdvanceTime`, other timeouts still run by themselves.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const old = await connect(ada);
  const next = await openRawDevice(server);
  await next.read("POST users/confirmlogin", byPin());
  // Its app asks for a token before it says what becomes of the data here.
  await renew(next.udid);
  expect(eventsOf(old)).not.toContain("DEVICE_CHANGED_EVENT");
  vi.advanceTimersByTime(30_000);
  await eventually(() => old.payloadsOf("DEVICE_CHANGED_EVENT")).toMatchObject([
    { clearData: false },
  ]);
});

// Both ways set `NEW_PASSWORD`, the change of the PIN too, so the tests can renew with it after
// either.
describe.each([
  [
    "PIN",
    async () =>
      ada.change("POST users/changepin", {
        PIN: await pinPair("5678"),
        pinStatus: "FOUR",
        password: NEW_PASSWORD,
      }),
  ],
  ["password", () => ada.change("POST users/changepassword", { Password: NEW_PASSWORD })],
])("a change of the %s", (_, change) => {
  test("ends all tokens, the changer's own once it has renewed", async () => {
    const tablet = link(ada);
    const tabletSocket = await connect(tablet);
    const earlier = ada.token;
    ada.token = String((await renew(ada.udid)).data);
    const device = { account: ada.number, udid: ada.udid };
    const recovery = server.store.tokens.issue({ kind: "recovery", ...device });
    const backup = server.store.backupObjects.openSession(device);

    await change();
    expect(server.store.backupObjects.findSession(backup)).toBeNull();
    expect(await statusWith(earlier)).toBe("401");
    expect(await statusWith(tablet.token)).toBe("401");
    expect(await statusWith(recovery, "POST users/changepassword")).toBe("401");
    await eventually(() => eventsOf(tabletSocket).at(-1)).toBe("INVALID_TOKEN");
    // The changer's token ends with the renewal below and not with the change, so the phone can go
    // on until it has the next one.
    expect(await statusWith(ada.token)).toBe("ok");

    const renewed = (await renew(ada.udid, NEW_PASSWORD)).data;
    expect([await statusWith(ada.token), await statusWith(renewed)]).toEqual(["401", "ok"]);
  });

  test("isn't made once its phone has renewed, and so learnt that the old one holds", async () => {
    const renewed = String((await renew(ada.udid)).data);
    // `ada.token` is still the former one here, as in a request that the renewal has overtaken.
    await expect(change()).rejects.toThrow("401");
    ada.token = renewed;
    await change();
  });

  test("still lets a lost phone learn that it is to erase itself", async () => {
    const lostToken = ada.token;
    ada.token = (await signInOnNewPhone()).token;
    await change();
    // `findSession` looks for the role `replaced` before it turns outdated tokens away, so this
    // one still has the standing `moved`.
    ada.token = lostToken;
    expect(await ada.read("POST /api/device/checkDeviceChange", {}, "clearData")).toBe("true");
  });
});
