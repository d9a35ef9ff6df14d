/*
 * Drives the account routes of a running test server as devices do: sign-in, change of phone,
 * linked devices, PIN, decoy PIN, password, recovery and closing. One server serves all tests, and
 * each test begins with a new account in `ada`, which the helpers read at the time of the call.
 * The usual path is to prove something with one device, put the token from the reply into its
 * `token` by hand, and see what that opens there and on the other devices. Where the way to a
 * state doesn't matter, a test writes it to `server.store` directly. Some move the clock ahead,
 * and it is put back after each.
 */
import { once } from "node:events";
import { textsIn } from "@server/seed/texts";
import { startTestServer, type TestServer } from "@testing/network/server";
import {
  openRawDevice,
  pinPair,
  type RawDevice,
  type RawPerson,
  refused,
  signUpRaw,
} from "@testing/raw/rawApi";
import { addDevice, openRawSocket } from "@testing/raw/rawSocket";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { z } from "zod";
import { createHash, passwordDigest } from "@/wire/digest";
import { MINUTE } from "../../time";

let server: TestServer;
let ada: RawPerson;
beforeAll(async () => {
  // With a limit of one, a second linked device is already one too many.
  server = await startTestServer({ linkedDeviceLimit: 1 });
});
beforeEach(async () => {
  ada = await signUpRaw(server);
});
afterEach(() => vi.useRealTimers());
afterAll(() => server.stop());

/**
 * A function, because `ada` is another account in each test.
 */
const byPin = () => ({ userNumber: ada.number, pin: ada.pin });
/**
 * The body that replaces a PIN with the recovery phrase as proof. `pinStatus` follows the length:
 * "567890" gives SIX, "5678" gives FOUR. The password is derived from the number and the PIN, as
 * it is for an account without a password of its own.
 */
const newPinByPhrase = async (pin: string, phrase = "seven quiet herons") => ({
  ...{ RecoveryType: "phrase", RecoveryMeta: phrase, PIN: await pinPair(pin) },
  pinStatus: pin.length === 6 ? "SIX" : "FOUR",
  password: await passwordDigest(ada.number, pin),
});
/**
 * Takes the latest mail of the whole server, so it must be read before anything sends another.
 * Most routes want the digest; `validatecode` is given the code as mailed.
 */
const mailedDigest = async () => createHash(await server.lastMailedCode());
/**
 * Ada's device sends the request, but the token is for the device named in `deviceUdid`. So a test
 * can get one for a device that has none yet. Nothing is stored: the caller puts `data` into the
 * device's `token`, and on failure it holds the error's text.
 */
const renew = (deviceUdid: string, password = ada.password, userNumber = ada.number) =>
  ada.ask("POST transporter/ntksync", { userNumber, password, deviceUdid });

test("an account moves with its waiting messages, and the old device may only learn of it", async () => {
  // Waits for the old phone, and has to be found under the new one after the move.
  const item = { created: "1", conversationId: "c", sender: "s", kind: "message", body: {} };
  server.store.inbox.put({ account: ada.number, udid: ada.udid }, item);
  const next = await openRawDevice(server);
  expect(await next.read("POST users/login", byPin(), "data")).toBe("Ada's phone");
  const deviceUDID = await next.read("POST users/login", byPin(), "deviceID");

  next.token = await next.read("POST users/confirmlogin", byPin(), "authToken");
  // Listens before the request goes out, or the event could pass unheard. `once` resolves with the
  // list of arguments, hence the array below.
  const moved = once(server.events, "deviceMoved");
  await next.read("POST /api/device/changedevice", { deviceUDID, clearData: true });
  expect(await moved).toMatchObject([{ udid: ada.udid, newUdid: next.udid, clearData: true }]);
  expect(server.store.inbox.waitingFor({ account: ada.number, udid: next.udid })).toHaveLength(1);

  // The old phone still gets a token. It is refused the friends with 401, yet may ask whether it
  // was replaced and whether to clear its data. Once it has deleted that notice, it gets no token
  // either.
  ada.token = String((await renew(ada.udid)).data);
  expect((await ada.ask("GET userFriend/getall")).status).toBe("401");
  expect(await ada.read("POST /api/device/checkDeviceChange", {}, "clearData")).toBe("true");
  await ada.read("POST /api/device/deleteDeviceChange", {});
  expect((await renew(ada.udid)).status).toBe("error");
  expect((await next.ask("GET userFriend/getall")).status).toBe("ok");
});

test("where there is a password, the PIN alone wins nothing", async () => {
  const Password = await passwordDigest(ada.number, "a long password");
  await ada.change("POST users/changepassword", { Password });
  await ada.read("POST users/enticekey", { PIN: ada.pin, EnticeKey: await createHash("9999") });
  const next = await openRawDevice(server);

  // The right PIN is answered, but with an empty token and no decoy: the reply says that a
  // password is needed.
  expect((await next.ask("POST users/confirmlogin", byPin())).data).toMatchObject({
    isPsdChange: true,
    authToken: "",
    enticeKey: "",
  });
  // `ada.password` is still the digest made from the PIN, which anybody who knows the PIN can
  // compute. It must have stopped working when the password was set.
  expect((await renew(next.udid)).status).toBe("error");
  expect((await ada.ask("GET users")).status).toBe("ok");

  // The password completes the move: the decoy is handed over, and the former phone is signed out.
  const reply = await next.ask("POST users/confirmation", { UserNumber: ada.number, Password });
  expect(reply.data).toMatchObject({ data: { enticeKey: await createHash("9999") } });
  expect((await ada.ask("GET users")).status).toBe("401");
});

test("until the mailed code is entered, not even a renewed token opens the account", async () => {
  await ada.read("POST UsersRecovery/sendmailcd", { email: "ada@example.org" });
  await ada.change("POST UsersRecovery/verifyem", { code: await mailedDigest() });
  const next = await openRawDevice(server);
  await next.read("POST users/confirmlogin", byPin());
  // Replaces the token from the sign-in by a renewed one. The debt must hang on the device and not
  // on the token, or a renewal would shed it.
  next.token = String((await renew(next.udid)).data);

  // The last of these switches two-step verification off, so it too must wait for the code, or it
  // would be a way round it.
  for (const endpoint of [
    "GET userFriend/getall",
    "GET /api/getAllCallMetaData/50/1",
    "POST UsersRecovery/removenumber",
  ]) {
    expect(await next.ask(endpoint)).toMatchObject(refused("second_step_required"));
  }
  await next.read("POST UsersRecovery/getcode", {});
  const code = await mailedDigest();
  await next.read("POST UsersRecovery/verifycm", { code });
  expect((await next.ask("GET userFriend/getall")).status).toBe("ok");
  // A code works once: the same one is refused after its first use.
  expect(await next.ask("POST UsersRecovery/verifycm", { code })).toMatchObject(refused("expired"));
});

test("a linked device leaves the account its key, also while it owes the mailed code", async () => {
  const laptop = await openRawDevice(server);
  await ada.change("POST users/device", { deviceUdid: laptop.udid });
  await renew(laptop.udid);
  // Set after the link, so that it is the sign-in on the next line that owes a code.
  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  laptop.token = await laptop.read("POST users/login", byPin(), "data", "authToken");
  const change = (publicKey: string) => laptop.ask("POST settings/keychange", { publicKey });
  // A key other than the account's is refused, while sending the one that it has already succeeds
  // and changes nothing.
  expect(await change("its own")).toMatchObject(refused("not_allowed"));
  expect((await change("key of Ada")).status).toBe("ok");
  await laptop.read("POST UsersRecovery/getcode", {});
  await laptop.read("POST UsersRecovery/verifycm", { code: await mailedDigest() });
  expect(await laptop.read("GET users", undefined, "publicKey")).toBe("key of Ada");
});

test("with two-step verification, a PIN that replaces a forgotten one waits for the mailed code", async () => {
  const { accounts, secrets } = server.store;
  accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  const next = await openRawDevice(server);
  // Signs in by PIN, on the device that chose the new one unless another is named.
  const enter = async (digits: string, device: RawDevice = next) =>
    device.ask("POST users/confirmlogin", {
      userNumber: ada.number,
      pin: await createHash(digits),
    });
  expect((await enter("1111")).status).toBe("error");
  await next.read("POST users/resetpin", {
    userNumber: ada.number,
    ...(await newPinByPhrase("567890")),
  });
  const verify = async (digits: string) =>
    (await ada.ask("POST users/verifypin", { pin: await createHash(digits) })).status;
  // The new PIN only waits. On the owner's phone the old one still holds, and any other device
  // that tries the new one is wrong.
  expect([await verify("1234"), await verify("567890")]).toEqual(["ok", "error"]);
  expect((await enter("567890", await openRawDevice(server))).status).toBe("error");

  // On the device that chose it, the waiting PIN is accepted. The count of wrong ones stays at
  // two: "1111" from this device and "567890" from one that hadn't chosen it. What the owner's
  // phone got wrong isn't among them.
  expect((await enter("567890")).data).toMatchObject({ pinStatus: "SIX" });
  // He could guess at the owner's PIN for ever, if his own forgave him.
  expect(secrets.wrongAttemptsByStrangers(ada.number, "pin")?.count).toBe(2);
  next.token = String((await renew(next.udid, await passwordDigest(ada.number, "567890"))).data);
  await next.read("POST UsersRecovery/getcode", {});
  // Asking for the code changes nothing yet; entering it does.
  expect([await verify("1234"), await verify("567890")]).toEqual(["ok", "error"]);
  await next.read("POST UsersRecovery/verifycm", { code: await mailedDigest() });
  expect(await next.read("GET users", undefined, "pinStatus")).toBe("SIX");
  // A device with no part in the change shows that the new PIN now holds for the whole account.
  const third = await openRawDevice(server);
  expect((await enter("1234", third)).status).toBe("error");
  expect((await enter("567890", third)).status).toBe("ok");
});

/** On a device that owes the mailed code, as it does with two-step verification. */
async function replacePinByPhrase(device: RawDevice, digits: string): Promise<void> {
  // Comes before the reset, or the new PIN would hold at once. This way it waits, and counts only
  // on `device`.
  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  await device.read("POST users/resetpin", {
    userNumber: ada.number,
    ...(await newPinByPhrase(digits)),
  });
}

test("whoever gets his phone back, on which somebody chose a new PIN by a proof, keeps his own", async () => {
  const signedOut = await openRawDevice(server);
  // This token is for the udid of Ada's own phone with nobody signed in. To the server it is that
  // same phone, in other hands.
  signedOut.token = await signedOut.read("POST auth/device", { udid: ada.udid });
  await replacePinByPhrase(signedOut, "5678");
  const verify = async (digits: string) =>
    (await ada.ask("POST users/verifypin", { pin: await createHash(digits) })).status;
  // What the phone sends by itself isn't the owner's word.
  await ada.ask("POST users/verifypin", { PIN: ada.pin, usernumber: ada.number });
  expect(await verify("5678")).toBe("ok");
  // The parts of the array run in turn. The owner's own PIN, typed on the phone, discards the
  // waiting one, so "5678" fails right after it has worked.
  expect([await verify("1234"), await verify("5678")]).toEqual(["ok", "error"]);

  // He still owes the code, which would have confirmed the other PIN.
  await ada.read("POST UsersRecovery/getcode", {});
  await ada.read("POST UsersRecovery/verifycm", { code: await mailedDigest() });
  // With nothing left waiting, the code has no PIN to put in force.
  expect([await verify("1234"), await verify("5678")]).toEqual(["ok", "error"]);
});

test("whoever switches two-step verification off keeps his PIN, though a laptop's new one waits for the code", async () => {
  const laptop = await openRawDevice(server);
  // The role is set in the store, so no link has to be made and finished first.
  server.store.devices.setRole({ account: ada.number, udid: laptop.udid }, "linked");
  await replacePinByPhrase(laptop, "5678");
  await ada.change("POST UsersRecovery/removenumber");
  // Without a second step nothing could confirm the laptop's PIN any more. It must be dropped and
  // not put in force.
  expect((await ada.ask("POST users/verifypin", { pin: ada.pin })).status).toBe("ok");
  // The renewal goes by the password of the owner's PIN, so the laptop is back on that one.
  expect((await renew(laptop.udid)).status).toBe("ok");
});

// Linking again has to discard the waiting PIN both while the laptop is still linked and after it
// was removed, as the two may leave different rows behind.
test.each([false, true])(
  "a laptop that is linked anew goes by its owner's PIN, whatever was to replace it there (unlinked before: %s)",
  async (isUnlinked) => {
    const laptop = await openRawDevice(server);
    server.store.devices.setRole({ account: ada.number, udid: laptop.udid }, "linked");
    await replacePinByPhrase(laptop, "5678");
    if (isUnlinked) await ada.read("POST users/rmdevice", { Key: laptop.udid });
    await ada.change("POST users/device", { deviceUdid: laptop.udid });
    expect((await renew(laptop.udid)).status).toBe("ok");
    const replaced = await passwordDigest(ada.number, "5678");
    // The password that belongs to the waiting PIN opens nothing here any more.
    expect((await renew(laptop.udid, replaced)).status).toBe("error");
  },
);

test("a phone isn't asked for the PIN that it has changed since it asked for a token", async () => {
  const { number: userNumber, pin, udid: deviceUdid } = ada;
  const password = await passwordDigest(userNumber, "a long password");
  // With a password of its own, the account keeps the same one when the PIN changes. So the late
  // request below still has the right password, and only its PIN is out of date.
  await ada.change("POST users/changepassword", { Password: password });
  ada.token = String((await renew(deviceUdid, password)).data);
  const change = { PIN: await pinPair("2580"), pinStatus: "FOUR", CurrentPassword: password };
  await ada.read("POST users/changepin", change);
  // It was late on its way, and so has the former PIN.
  const late = { userNumber, password, pin, deviceUdid };
  // The same body is sent twice. The first time the former PIN is excused, since it may have left
  // before the change; the second time the record has `newPin`, and the phone must ask for it. A
  // field that isn't there reads as "undefined".
  ada.token = String((await ada.ask("POST transporter/ntksync", late)).data);
  expect(await ada.read("GET users", undefined, "newPin")).toBe("undefined");
  // A phone whose data was put back has it as well.
  await ada.ask("POST transporter/ntksync", late);
  expect(await ada.read("GET users", undefined, "newPin")).not.toBe("undefined");
});

test("a new PIN is told to each device that hasn't shown it, and to no other", async () => {
  const Password = await passwordDigest(ada.number, "a long password");
  await ada.change("POST users/changepassword", { Password });
  // `renew` falls back on this, so it has to follow the change of password.
  ada.password = Password;
  const laptop = await openRawDevice(server);
  const devices = { ada, laptop };
  // Names the devices whose record announces a new PIN, with the phone before the laptop. It also
  // gives both a fresh token, and the laptop's requests further down depend on that.
  async function told(): Promise<string[]> {
    const names: string[] = [];
    for (const [name, device] of Object.entries(devices)) {
      device.token = String((await renew(device.udid)).data);
      if ((await device.read("GET users", undefined, "newPin")) !== "undefined") names.push(name);
    }
    return names;
  }
  const link = () => ada.change("POST users/device", { deviceUdid: laptop.udid });
  // What a device sends by itself to show which PIN it goes by.
  const show = async (digits: string) =>
    ada.ask("POST users/verifypin", { PIN: await createHash(digits), usernumber: ada.number });
  await link();
  expect(await told()).toEqual([]);

  const change = { PIN: await pinPair("2580"), pinStatus: "FOUR", CurrentPassword: Password };
  await laptop.read("POST users/changepin", change);
  // The laptop made the change and so knows the PIN; the phone has yet to hear of it.
  expect(await told()).toEqual(["ada"]);
  await show("1234");
  // Showing the former PIN settles nothing.
  expect(await told()).toEqual(["ada"]);
  // The laptop gets the PIN that the phone goes by.
  await link();
  // The phone still goes by "1234" and passes that on, so now both have to be told.
  expect(await told()).toEqual(["ada", "laptop"]);
  await show("2580");
  // The phone has shown the PIN in force. That settles it for the phone alone.
  expect(await told()).toEqual(["laptop"]);
  // It stays linked if this link breaks off, and has the former PIN until it is through.
  await link();
  expect(await told()).toEqual(["laptop"]);
  // After a removal the link starts afresh, from a phone that has the new PIN by now, so neither
  // is told.
  await ada.read("POST users/rmdevice", { Key: laptop.udid });
  await link();
  expect(await told()).toEqual([]);

  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  const proof = { RecoveryType: "phrase", RecoveryMeta: "seven quiet herons" };
  const chosen = { PIN: await pinPair("5678"), pinStatus: "FOUR", ...proof };
  await laptop.read("POST users/changepin", chosen);
  // Chosen by a proof, this PIN waits for the code, and nobody may be told of it before it holds.
  expect(await told()).toEqual([]);
  await laptop.read("POST UsersRecovery/getcode", {});
  await laptop.read("POST UsersRecovery/verifycm", { code: await mailedDigest() });
  // The code puts it in force. The laptop chose it, so only the phone is behind.
  expect(await told()).toEqual(["ada"]);
});

test("a password that is chosen while a new PIN waits for the mailed code holds beside that", async () => {
  const next = await openRawDevice(server);
  await replacePinByPhrase(next, "5678");
  // The device's own token is set aside, because the phrase gives one that is good for setting a
  // password and not for signing in.
  const { token } = next;
  const proof = { userNumber: ada.number, phrase: "seven quiet herons" };
  next.token = await next.read("POST account/ssphrase", proof);
  const Password = await createHash("correct horse 1");
  await next.read("POST users/changepassword", { Password });
  next.token = token;

  const pin = await createHash("5678");
  // The waiting PIN is right on this device, but the account has a password by now, so the sign-in
  // is completed with that below.
  await next.read("POST users/confirmlogin", { userNumber: ada.number, pin });
  const signIn = { UserNumber: ada.number, Password };
  next.token = await next.read("POST users/confirmation", signIn, "data", "authToken");
  await next.read("POST UsersRecovery/getcode", {});
  await next.read("POST UsersRecovery/verifycm", { code: await mailedDigest() });
  // The reset brought a password made from "5678" along. Entering the code must not put that in
  // place of the one chosen later.
  expect((await renew(next.udid, Password)).status).toBe("ok");
});

test("a phone takes the PIN that holds once another has the account, whatever was to replace it there", async () => {
  const [old, next] = [await openRawDevice(server), await openRawDevice(server)];
  // The old phone is linked when it chooses "5678", and that PIN waits on it alone.
  server.store.devices.setRole({ account: ada.number, udid: old.udid }, "linked");
  await replacePinByPhrase(old, "5678");
  // The next phone signs in with the owner's PIN and pays the code itself, so the account is its
  // own from here on.
  next.token = await next.read("POST users/confirmlogin", byPin(), "authToken");
  await next.read("POST UsersRecovery/getcode", {});
  await next.read("POST UsersRecovery/verifycm", { code: await mailedDigest() });
  // The old phone is measured by the PIN of the account again; its waiting one is gone.
  expect((await old.ask("POST users/login", byPin())).status).toBe("ok");
});

test("a decoy chosen while a new PIN waits for the mailed code holds beside that too", async () => {
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  const laptop = await openRawDevice(server);
  await ada.change("POST users/device", { deviceUdid: laptop.udid });
  laptop.token = String((await renew(laptop.udid)).data);
  // Ada chooses by the phrase on her own phone, and with two-step verification on this PIN has to
  // wait as well.
  const wait = async (pin: string) => ada.read("POST users/changepin", await newPinByPhrase(pin));
  // Proves itself with the PIN in force, while another is waiting.
  const choose = async (decoy: string) =>
    laptop.ask("POST users/enticekey", { PIN: ada.pin, EnticeKey: await createHash(decoy) });
  // Pays the code and returns the record as it is stored afterwards.
  async function giveCode() {
    await ada.read("POST usersRecovery/getcode", {});
    await ada.read("POST usersRecovery/verifycm", { code: await mailedDigest() });
    return server.store.accounts.get(ada.number).profile;
  }

  await wait("5678");
  // A waiting PIN bars decoys as if it held already: "5678" itself and "8765", the same backwards.
  // Otherwise the code would bring in a PIN that is also the decoy.
  expect(await choose("5678")).toMatchObject(refused("decoy_pin_cannot_be_yarvo_pin"));
  expect(await choose("8765")).toMatchObject(refused("decoy_pin_cannot_be_yarvo_pin_reverse"));
  expect((await choose("3333")).status).toBe("ok");
  await laptop.read("PUT users", { IsEnticeKey: true });
  const decoy = { isEnticeKey: true, enticeKey: await createHash("3333") };
  expect(await giveCode()).toMatchObject(decoy);

  // "5678" holds now, and the password made from it is the one to renew with.
  ada.token = String((await renew(ada.udid, await passwordDigest(ada.number, "5678"))).data);
  await wait("135790");
  // While the six digits wait, the decoy of four stays in use. Only the code ends it, since it no
  // longer has the length of the PIN.
  expect(server.store.accounts.get(ada.number).profile).toMatchObject(decoy);
  expect(await giveCode()).toMatchObject({ isEnticeKey: false, enticeKey: "" });
});

describe("once the owner has changed it, nothing is won", () => {
  const email = "old@example.org";

  // The owner puts another mailbox in place and confirms it with the code sent there. The routes
  // differ in the name of the field for the code, so it is passed in.
  async function confirm(ask: string, field: object, confirmation: string, name: string) {
    await ada.read(`POST usersRecovery/${ask}`, field);
    await ada.change(`POST usersRecovery/${confirmation}`, { [name]: await mailedDigest() });
  }

  test("with the code that was mailed for a recovery", async () => {
    server.store.accounts.update(ada.number, { recoveryEmail: email });
    const eve = await openRawDevice(server);
    const asked = `userNumber=${ada.number}&email=${email}`;
    await eve.read(`POST UsersRecovery/requestcode?${asked}`, {});
    // Read before `confirm`, which sends a mail of its own and would make that the latest.
    const proof = { userNumber: ada.number, Code: await server.lastMailedCode() };
    await confirm("recoemailcd", { Email: "new@example.org" }, "recoemailvf", "Code");
    expect(await eve.ask("POST UsersRecovery/validatecode", proof)).toMatchObject(
      refused("expired"),
    );
  });

  test("with the code that was mailed as the second step", async () => {
    server.store.accounts.update(ada.number, { twoStepEmail: email });
    const eve = await openRawDevice(server);
    const byPin = { userNumber: ada.number, pin: ada.pin };
    eve.token = await eve.read("POST users/confirmlogin", byPin, "authToken");
    await eve.read("POST usersRecovery/getcode", {});
    // Kept from here for the same reason: the next mail is the owner's.
    const code = await mailedDigest();
    await confirm("sendmailcd", { email: "new@example.org" }, "verifyem", "code");
    expect(await eve.ask("POST usersRecovery/verifycm", { code })).toMatchObject(
      refused("expired"),
    );
  });

  test("with the token that was given for the phrase", async () => {
    const phrase = "seven quiet herons";
    await ada.change("POST questions/phrase", { phrase });
    const eve = await openRawDevice(server);
    eve.token = await eve.read("POST Account/ssphrase", { userNumber: ada.number, phrase });
    // Replacing the phrase also has to end the token that was given for the old one, even though
    // it hasn't been used.
    await ada.change("POST questions/phrase", { phrase: "another" });
    const Password = await passwordDigest(ada.number, "eve's own");
    expect((await eve.ask("POST users/changepassword", { Password })).status).toBe("401");
  });
});

test("a recovery token sets one password, soon, and does nothing else", async () => {
  await ada.read("POST UsersRecovery/recoemailcd", { Email: "ada@example.org" });
  await ada.change("POST UsersRecovery/recoemailvf", { Code: await mailedDigest() });
  const next = await openRawDevice(server);
  // Each recovery overwrites `next.token` with one for the password alone, so the device's own is
  // kept for asking again.
  const deviceToken = next.token;
  const request = `POST UsersRecovery/requestcode?userNumber=${ada.number}&email=`;
  async function recover() {
    next.token = deviceToken;
    await next.read(`${request}ada@example.org`, {});
    const proof = { userNumber: ada.number, Code: await server.lastMailedCode() };
    next.token = await next.read("POST UsersRecovery/validatecode", proof);
  }
  const Password = await passwordDigest(ada.number, "new");
  const change = async () => (await next.ask("POST users/changepassword", { Password })).status;

  // An address other than the account's is refused at the request, before any code is needed.
  expect(await next.ask(`${request}eve@example.org`, {})).toMatchObject(refused("not_matched"));
  await recover();
  // Eleven minutes are too long for the token. The clock stays ahead, and the second recovery
  // starts from there.
  vi.setSystemTime(Date.now() + 11 * 60_000);
  expect(await change()).toBe("401");

  await recover();
  expect((await next.ask("GET users")).status).toBe("401");
  // The two changes run in turn with one token: the first uses it up, and the second meets 401.
  expect([await change(), await change()]).toEqual(["ok", "401"]);
  expect((await renew(ada.udid, Password)).status).toBe("ok");
});

test("the answers reset a forgotten PIN, whatever blanks surround them", async () => {
  // The ids are out of order on purpose, as the server has to give the questions back in the order
  // chosen. They count from one and the list of texts from zero, hence `QId - 1`.
  const chosen = [4, 1, 2].map((QId) => ({ QId, answer: `answer ${QId}` }));
  await ada.change("POST questions/set", { Questions: JSON.stringify(chosen) });
  const given = chosen.map(({ QId, answer }) => ({
    question: textsIn().questions[QId - 1],
    answer: ` ${answer} `,
  }));
  const asked = await ada.ask(`GET account/ssquestion?userNumber=${ada.number}`);
  // Whoever asks gets the questions alone, without a trace of the answers.
  expect(asked.data).toEqual(given.map(({ question }) => ({ question })));

  const password = await passwordDigest(ada.number, "567890");
  await ada.read("POST users/resetpin", {
    userNumber: ada.number,
    RecoveryType: "questions",
    RecoveryMeta: JSON.stringify(given),
    PIN: await pinPair("567890"),
    pinStatus: "SIX",
    password,
  });
  // The reset signs out even the phone that sent it; the renewal with the new password lets it in
  // again.
  expect((await ada.ask("GET users")).status).toBe("401");
  const next = await openRawDevice(server);
  expect(await next.ask("POST users/login", byPin())).toMatchObject(refused("invalid-creds"));
  expect((await renew(ada.udid, password)).status).toBe("ok");
});

test("an answer counts whatever its capitals, and one from before that as it was", async () => {
  const next = await openRawDevice(server);
  const ids = [1, 2, 4];
  // Answers all three questions with the same word and their id, and tells whether the server
  // takes that as proof.
  async function prove(word: string) {
    const { questions } = textsIn();
    const given = ids.map((id) => ({ question: questions[id - 1], answer: `${word} ${id}` }));
    const proof = { UserNumber: ada.number, Questions: JSON.stringify(given) };
    return (await next.ask("POST Account/ssquestionvf", proof)).status;
  }
  const chosen = ids.map((QId) => ({ QId, answer: `Elm Row ${QId}` }));
  await ada.change("POST questions/set", { Questions: JSON.stringify(chosen) });
  // Capitals don't matter, but a different word still does.
  expect([await prove("elm row"), await prove("elm rows")]).toEqual(["ok", "error"]);

  // Makes a hash of the answers in the older form, with their capitals. The list of ids and
  // answers is saved as a phrase, and its hash is then copied to where that of the answers is
  // kept.
  const phrase = JSON.stringify(ids.map((id) => [id, `Elm Row ${id}`]));
  await ada.change("POST questions/phrase", { phrase });
  const { secrets } = server.store;
  secrets.save(ada.number, { answers: secrets.hashOf(ada.number, "phrase") ?? "" });
  expect(await prove("Elm Row")).toBe("ok");
});

test("whoever resets the PIN isn't handed the backup's key as it lies under the old one", async () => {
  const { backups } = server.store;
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  // Two copies of the key, one locked by the PIN and one by the words.
  await ada.change("POST /api/Backup/recovery/add", {
    CloudPassword: "by PIN",
    RecoveryPhrase: "by words",
  });
  const next = await openRawDevice(server);
  await next.read("POST users/resetpin", {
    userNumber: ada.number,
    ...(await newPinByPhrase("5678")),
  });
  // The first copy must go, as the new PIN can't open it and who resets isn't to have it. The
  // second doesn't depend on the PIN and stays.
  expect(backups.find(ada.number)).toMatchObject({ cloudPassword: "", recoveryPhrase: "by words" });
});

test("whoever resets the PIN by a password, and changes that before the mailed code, has no place any more", async () => {
  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  const phrase = "seven quiet herons";
  await ada.change("POST questions/phrase", { phrase });
  const next = await openRawDevice(server);
  const { token } = next;
  // Sets a password on the strength of the phrase and returns its digest. The device's token is
  // put back, because the one for the phrase does no more than this.
  async function choosePassword(text: string): Promise<string> {
    const Password = await createHash(text);
    next.token = await next.read("POST account/ssphrase", { userNumber: ada.number, phrase });
    await next.read("POST users/changepassword", { Password });
    next.token = token;
    return Password;
  }
  // The body is put together before the request leaves, so the password "one" is in place when the
  // reset names it as proof.
  await next.read("POST users/resetpin", {
    userNumber: ada.number,
    RecoveryType: "password",
    RecoveryMeta: await choosePassword("one"),
    PIN: await pinPair("5678"),
    pinStatus: "FOUR",
  });
  // He would win the account with the owner's PIN still in force, and the backup's key as it lies under that.
  const signIn = { UserNumber: ada.number, Password: await choosePassword("another") };
  // The answer is the one for a device that would still have to take the account over. With the
  // password changed, the reset that rested on the former one no longer counts.
  expect(await next.read("POST users/confirmation", signIn, "loginStatus")).toBe("device_change");
});

test("until the mailed code is entered, the record names neither the mailbox nor the decoy PIN", async () => {
  server.store.accounts.update(ada.number, {
    twoStepEmail: "ada@example.org",
    isEnticeKey: true,
    enticeKey: await createHash("9999"),
  });
  const next = await openRawDevice(server);
  const { data } = await next.ask("POST users/confirmlogin", byPin());
  next.token = String((await renew(next.udid)).data);
  // The record comes in two ways, with the reply to the sign-in and by a renewed token, and both
  // must hide the same. Of the mailbox, the first letter and the domain remain.
  for (const record of [data, (await next.ask("GET users")).data]) {
    expect(record).toMatchObject({ recoveryEmail: "a•••@example.org", enticeKey: "" });
  }
});

test("a stranger learns nothing of the reverse PIN, and no new PIN reads the same backwards", async () => {
  const eve = await signUpRaw(server, "Eve");
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  // Two routes that tell a stranger something about an account. Their whole replies are compared,
  // so any field that follows the setting would show.
  const ask = async () => [
    await eve.ask("POST users/recoveryopt", { userNumber: ada.number }),
    await eve.ask(`GET UserFriend/getuserreferral?friendNumber=${ada.number}`),
  ];
  const before = await ask();
  await ada.read("POST users/reversepin", { Reversepin: true });
  expect(await ask()).toEqual(before);
  // The phrase is right, so it is the PIN that is refused: "1221" turned round is "1221" and
  // couldn't be told from its reverse.
  const reply = await eve.ask("POST users/resetpin", {
    userNumber: ada.number,
    ...(await newPinByPhrase("1221")),
  });
  expect(reply).toMatchObject(refused("alert30"));
});

test("no PIN takes the place of the decoy, and what ends it has it forgotten", async () => {
  // Reads the store anew at each call, so it shows the state after the latest request.
  const decoy = () => server.store.accounts.get(ada.number).profile;
  async function chooseDecoy() {
    await ada.read("POST users/enticekey", { PIN: ada.pin, EnticeKey: await createHash("9876") });
    await ada.read("PUT users", { IsEnticeKey: true });
  }
  await chooseDecoy();
  await ada.read("PUT users", { IsEnticeKey: false });
  // Switching the decoy off also deletes its digest; switching it on again takes a new choice.
  expect(decoy()).toMatchObject({ isEnticeKey: false, enticeKey: "" });

  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  await chooseDecoy();
  const next = await openRawDevice(server);
  const reset = async (pin: string) =>
    next.ask("POST users/resetpin", {
      userNumber: ada.number,
      ...(await newPinByPhrase(pin)),
    });

  // "9876" is the decoy, and "6789" is the decoy backwards, which the reverse PIN would make the
  // same.
  expect(await reset("9876")).toMatchObject(refused("is_decoy_pin"));
  expect(await reset("6789")).toMatchObject(refused("is_decoy_pin"));
  expect((await reset("1357")).status).toBe("ok");
  // Four digits for four: the decoy stays. The six digits below end it.
  expect(decoy()).toMatchObject({ isEnticeKey: true });
  expect((await reset("135790")).status).toBe("ok");
  expect(decoy()).toMatchObject({ isEnticeKey: false, enticeKey: "" });
});

test("no device that has yet to hear of a new PIN takes it for the reverse PIN", async () => {
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  const laptop = await openRawDevice(server);
  await ada.change("POST users/device", { deviceUdid: laptop.udid });
  laptop.token = String((await renew(laptop.udid)).data);
  const next = await openRawDevice(server);
  const reset = async (pin: string, phrase = "seven quiet herons") =>
    next.ask("POST users/resetpin", {
      userNumber: ada.number,
      ...(await newPinByPhrase(pin, phrase)),
    });
  const backwards = refused("decoy_pin_cannot_be_yarvo_pin_reverse");
  // The proof is judged first. With a wrong phrase the reply must not give away that "4321" is the
  // PIN backwards.
  expect(await reset("4321", "a guess")).toMatchObject(refused("not_matched"));
  // Ada's PIN is "1234". A device that still goes by it would take "4321" for its reverse.
  expect(await reset("4321")).toMatchObject(backwards);
  // It waits for the mailed code then, and the owner may look for that on the phone.
  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  expect(await reset("4321")).toMatchObject(backwards);
  server.store.accounts.update(ada.number, { twoStepEmail: "" });

  // The phone moves on to "1357" while the laptop stays behind. From then on two PINs count:
  // "7531" is the reverse of the one, "4321" of the other.
  const [PIN, password] = [await pinPair("1357"), await passwordDigest(ada.number, "1357")];
  await ada.change("POST users/changepin", { PIN, pinStatus: "FOUR", password });
  // The laptop still goes by the first one.
  for (const pin of ["7531", "4321"]) expect(await reset(pin)).toMatchObject(backwards);
  ada.token = String((await renew(ada.udid, password)).data);
  const decoy = { PIN: await createHash("1357"), EnticeKey: await createHash("4321") };
  // The same rule for decoys: one that is an older PIN backwards would be taken for the reverse
  // PIN on the laptop.
  expect(await ada.ask("POST users/enticekey", decoy)).toMatchObject(backwards);
  laptop.token = String((await renew(laptop.udid, password)).data);
  // The laptop shows that it has the new PIN. Now no device goes by "1234", and its reverse is
  // free.
  await laptop.read("POST users/verifypin", { pin: await createHash("1357") });
  expect((await reset("4321")).status).toBe("ok");
});

test("nor does a phone that has lost the account and kept its chats", async () => {
  const next = await openRawDevice(server);
  // The account moves to the next phone by this sign-in. Ada's phone keeps what it has, with
  // "1234" as its PIN.
  next.token = await next.read("POST users/confirmlogin", byPin(), "authToken");
  async function change(from: string, to: string) {
    const CurrentPassword = await passwordDigest(ada.number, from);
    const password = await passwordDigest(ada.number, to);
    const PIN = await pinPair(to);
    const sent = { CurrentPassword, PIN, pinStatus: "FOUR", password };
    const reply = await next.ask("POST users/changepin", sent);
    // The password changes with the PIN, so the token has to be renewed by the new one. After a
    // refusal the old token is kept.
    if (reply.status === "ok") next.token = String((await renew(next.udid, password)).data);
    return reply;
  }
  expect((await change("1234", "1357")).status).toBe("ok");
  // The phone in use has moved on to "1357", but the lost one may still go by "1234", so that PIN
  // backwards stays barred.
  expect(await change("1357", "4321")).toMatchObject(
    refused("decoy_pin_cannot_be_yarvo_pin_reverse"),
  );
});

test("whoever has a proof can't find out the PIN by choosing new ones that wait for the mailed code", async () => {
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  const thief = await openRawDevice(server);
  const choose = async (pin: string) =>
    thief.ask("POST users/resetpin", {
      userNumber: ada.number,
      ...(await newPinByPhrase(pin)),
    });
  // A phone that has lost the answer asks again.
  for (const pin of ["4316", "4316", "4317", "4318", "4319"]) await choose(pin);
  // The fifth different choice: 4316, 4317, 4318, 4319 and 4320. The repeated "4316" hasn't
  // counted, or this one would be refused.
  expect(await choose("4320")).toMatchObject({ status: "ok" });
  await server.restart();
  // The sixth would be the owner's PIN backwards and would get a telling answer. The lock comes
  // first, and the count has outlasted the restart.
  expect(await choose("4321")).toMatchObject(refused("account_locked"));

  // Nor keep the owner from replacing a forgotten one on his own phone.
  const own = await newPinByPhrase("1357");
  expect((await ada.ask("POST users/changepin", own)).status).toBe("ok");
});

/**
 * Changes the PIN by the password made from the current one, without any recovery proof. It needs
 * an account that has no password of its own, and leaves `ada` with a token for the new PIN.
 */
async function changeOwnPin(from: string, to: string) {
  const CurrentPassword = await passwordDigest(ada.number, from);
  const password = await passwordDigest(ada.number, to);
  const sent = { CurrentPassword, PIN: await pinPair(to), pinStatus: "FOUR", password };
  await ada.read("POST users/changepin", sent);
  ada.token = String((await renew(ada.udid, password)).data);
}

test("whoever knows each of her PINs changes it as often as she likes, though her laptop is off", async () => {
  const laptop = await openRawDevice(server);
  await ada.change("POST users/device", { deviceUdid: laptop.udid });
  // Ten changes, from "1234" to "1244", twice the five that a proof allows. The arguments are
  // evaluated from left to right, so the first call goes from "1234" to "1235".
  let pin = 1234;
  while (pin < 1244) await changeOwnPin(String(pin), String(++pin));
});

test("whoever had the phone and the phrase doesn't keep its owner from choosing a new PIN by her own", async () => {
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  const laptop = await openRawDevice(server);
  await ada.change("POST users/device", { deviceUdid: laptop.udid });
  // The laptop is off, and goes by the first one.
  await changeOwnPin("1234", "1357");
  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  const choose = async (pin: string) => ada.ask("POST users/changepin", await newPinByPhrase(pin));
  // Five choices by the phrase, made on the owner's own phone, use up what a proof allows.
  for (const pin of ["4316", "4317", "4318", "4319", "4320"]) await choose(pin);
  expect(await choose("4322")).toMatchObject(refused("account_locked"));

  // Typing her PIN discards the one that waits, and the change by her own password goes through in
  // spite of the lock.
  await ada.read("POST users/verifypin", { pin: await createHash("1357") });
  await changeOwnPin("1357", "2468");
  // Her change must not open the lock for the phrase, or the guessing could start over.
  expect(await choose("4323")).toMatchObject(refused("account_locked"));
});

test("a new PIN that an app that was open for hours sends again for want of an answer is taken again", async () => {
  const laptop = await openRawDevice(server);
  await ada.change("POST users/device", { deviceUdid: laptop.udid });
  // Builds the body once, so that the very same one can be sent again.
  async function newPin(from: string, to: string) {
    const CurrentPassword = await passwordDigest(ada.number, from);
    const password = await passwordDigest(ada.number, to);
    return { CurrentPassword, PIN: await pinPair(to), pinStatus: "FOUR", password };
  }
  // The laptop is off, and goes by the first one.
  const first = await newPin("1234", "1357");
  await ada.read("POST users/changepin", first);
  ada.token = String((await renew(ada.udid, first.password)).data);
  // Moves only the date, as faked timers would also stop the ones that requests may need. It comes
  // after the token was renewed, so the session is eleven minutes old at the change.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 11 * MINUTE });
  const sent = await newPin("1357", "2468");
  // At the second round "1357" is no longer the PIN, so `CurrentPassword` is out of date. The
  // repeat must still be known for what it is and succeed.
  for (const _ of ["lost", "heard"]) {
    expect(await ada.ask("POST users/changepin", sent)).toMatchObject({ status: "ok" });
  }
});

test("whoever has replaced the PIN by a proof can't find out the one before by choosing decoys", async () => {
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  const thief = await openRawDevice(server);
  const chosen = await newPinByPhrase("1357");
  // Without two-step verification the new PIN holds at once, and the thief signs in with it below.
  await thief.read("POST users/resetpin", { userNumber: ada.number, ...chosen });
  const PIN = await createHash("1357");
  thief.token = await thief.read(
    "POST users/confirmlogin",
    { userNumber: ada.number, pin: PIN },
    "authToken",
  );
  const choose = async (decoy: string) =>
    thief.ask("POST users/enticekey", { PIN, EnticeKey: await createHash(decoy) });
  // Four decoys pass, 4317 to 4320. The next is "1234" backwards, and it must meet the lock and
  // not the answer that would betray the former PIN.
  for (let pin = 4317; pin < 4321; pin++) expect((await choose(String(pin))).status).toBe("ok");
  expect(await choose("4321")).toMatchObject(refused("account_locked"));
});

test("reversed digits are a wrong PIN until their owner switches them on", async () => {
  const pin = await createHash("4321");
  expect((await ada.ask("POST Users/verifypin", { pin })).status).toBe("error");
  await ada.read("POST users/reversepin", { Reversepin: true });
  // With the setting on, both directions are accepted, and `rpin` tells which of the two was
  // entered.
  expect(await ada.read("POST Users/verifypin", { pin }, "rpin")).toBe("true");
  expect(await ada.read("POST Users/verifypin", { pin: ada.pin }, "rpin")).toBe("false");
});

test("a login ID belongs to one account, in whatever case it is typed", async () => {
  const bob = await signUpRaw(server, "Bob");
  await ada.read("POST users/createid", { loginID: "Ada.Quill" });
  // An ID that somebody else has gives a text, while the owner's own gives an empty one.
  expect(await bob.read("POST users/verifylid", { loginID: "ada.quill" })).not.toBe("");
  expect(await ada.read("POST users/verifylid", { loginID: "ada.quill" })).toBe("");
  expect(await bob.ask("POST users/editid", { newID: "ADA.QUILL" })).toMatchObject(
    refused("login_id_taken"),
  );
  // Finds the account by its ID in lower case, though it was created with capitals; the number
  // comes back as `quon`.
  expect(await bob.read("POST users/recoveryid", { loginId: "ada.quill" }, "quon")).toBe(
    ada.number,
  );
});

test("linked devices are limited, and lose their tokens when they are removed", async () => {
  const tablet = await openRawDevice(server);
  // An empty answer means that the link may go ahead.
  expect(await ada.change("POST users/device", { deviceUdid: tablet.udid })).toBe("");
  tablet.token = String((await renew(tablet.udid)).data);
  // This link is never finished, and the tablet keeps its place.
  const again = await ada.change("POST users/device", { deviceUdid: tablet.udid });
  expect(again).toBe("linked-before");
  // The tablet fills the single place. Linking it twice hasn't taken a second, but another device
  // finds none.
  expect(await ada.change("POST users/device", { deviceUdid: "third" })).toBe("device-limit");
  // A linked device can't remove the phone that has the account.
  expect((await tablet.ask("POST users/rmdevice", { Key: ada.udid })).status).toBe("error");
  await ada.read("POST users/rmdevice", { Key: tablet.udid });
  expect((await tablet.ask("GET users")).status).toBe("401");
});

test("a closed account is gone at once, and its rows after the farewell", async () => {
  const bob = await signUpRaw(server, "Bob");
  await ada.read("POST userFriend", { friendNumber: bob.number });
  const { db, reports } = server.store;
  // Two kinds of report, to show that closing deletes the client's log and keeps the one about
  // abuse.
  for (const kind of ["abuse", "clientLog"] as const) reports.add(kind, ada.number, {});
  await ada.change("POST users/deactive");
  const kept = "SELECT kind FROM reports WHERE account = ?";
  expect(db.all(z.object({ kind: z.string() }), kept, ada.number)).toEqual([{ kind: "abuse" }]);

  expect(await bob.ask(`GET UserFriend/getuserreferral?friendNumber=${ada.number}`)).toMatchObject(
    refused("friend_deleted"),
  );
  expect(await bob.ask("POST users/login", byPin())).toMatchObject(refused("user_not_found"));
  // For a while the phone that closed the account may still delete its calls, though its record is
  // already refused with 401.
  expect((await ada.ask("GET /api/deleteAllMyCallRecord")).status).toBe("ok");
  expect((await ada.ask("GET users")).status).toBe("401");

  // Past that time the sweep also takes the devices and contacts, which had stayed for the
  // farewell.
  vi.setSystemTime(Date.now() + 11 * 60_000);
  server.store.sweep();
  expect(server.store.devices.all(ada.number)).toEqual([]);
  expect(server.store.contacts.friendNumbersOf(ada.number)).toEqual([]);
});

test("a renewal says that an account is gone only if it was closed, not if all data is missing", async () => {
  await ada.change("POST users/deactive");
  expect((await renew(ada.udid)).data).toMatch(/^No account/);
  // A number that the server doesn't know gets the reply for a wrong password, so a lost database
  // never looks like a closed account.
  expect((await renew(ada.udid, ada.password, "999999999")).data).toMatch(/password is wrong/);
});

test.each(["by then", "before"])(
  "a laptop that was away all night hears of it if it was linked %s the account was closed",
  async (time) => {
    // Put into the store directly, without a link; the second run then removes it again before the
    // account is closed.
    const laptop = addDevice(server.store, ada.number, "linked");
    if (time === "before") await ada.read("POST users/rmdevice", { Key: laptop.udid });
    await ada.change("POST users/deactive");
    vi.setSystemTime(Date.now() + 10 * 3_600_000);
    // Ten hours later the sweep has to spare the row of a laptop that hasn't heard yet. It goes
    // once the notice was delivered, as the last line checks.
    server.store.sweep();
    const { heard } = await openRawSocket(server, laptop);
    const notice = { event: "LOGOUTUSER", payload: { deviceUdid: laptop.udid } };
    await expect.poll(() => heard).toEqual([notice]);
    await expect.poll(() => server.store.devices.all(ada.number)).toEqual([]);
  },
);

test.each([true, false])(
  "a lost phone hears whether it is to erase its chats (%s), though the account was closed since",
  async (clearData) => {
    const next = await openRawDevice(server);
    next.token = await next.read("POST users/confirmlogin", byPin(), "authToken");
    // Names the lost phone together with the wish to clear it or not, which has to outlive the
    // account.
    await next.read("POST /api/device/changedevice", { deviceUDID: ada.udid, clearData });
    await next.ask("POST users/deactive", { CurrentPassword: ada.password });
    vi.setSystemTime(Date.now() + 10 * 3_600_000);
    server.store.sweep();
    // Ada's phone still has its old token, and ten hours after the closing that must be enough for
    // this one question. The answer is read as text.
    expect(await ada.read("POST /api/device/checkDeviceChange", {}, "clearData")).toBe(
      String(clearData),
    );
  },
);

test("one that was signed out before hears of it at its next start, for a week after the account was closed", async () => {
  const lost = { account: ada.number, udid: ada.udid };
  // The steps of a move in order: another phone takes the account, the old one is to be cleared,
  // and its tokens end. Then the account is closed.
  server.store.devices.makePrimary({ ...lost, udid: "the next phone" });
  server.store.devices.setClearData(lost, true);
  server.store.tokens.revokeForDevice(lost);
  server.store.closeAccount(ada.number);
  const ordered: string[] = [];
  // The days add up, as each round starts from the clock of the one before: the first asks after
  // one day, the second after nine, when the order has lapsed.
  for (const days of [1, 8]) {
    vi.setSystemTime(Date.now() + days * 24 * 3_600_000);
    server.store.sweep();
    // A token for the device alone, with no account behind it, is enough to ask about erasures.
    ada.token = await ada.read("POST auth/device", { udid: ada.udid });
    ordered.push(await ada.read("POST users/erasures", { accounts: [ada.number] }));
  }
  expect(ordered).toEqual([ada.number, ""]);
});

test("a laptop on which somebody else is signed in hears at its next start that the account has moved", async () => {
  const laptop = await openRawDevice(server);
  server.store.devices.setRole({ account: ada.number, udid: laptop.udid }, "linked");
  server.store.devices.makePrimary({ account: ada.number, udid: "the next phone" });
  // The linked laptop is told to erase the account. The former phone gets an empty answer, as no
  // `setClearData` was made for it here.
  for (const [device, ordered] of [[laptop, ada.number] as const, [ada, ""] as const]) {
    device.token = await device.read("POST auth/device", { udid: device.udid });
    expect(await device.read("POST users/erasures", { accounts: [ada.number] })).toBe(ordered);
  }
});

test("a block on the account or the device ends its sessions", async () => {
  server.store.accounts.setBlocked(ada.number, true);
  // The token was given before the block and must stop working at once, not just at its next
  // renewal.
  expect((await ada.ask("GET users")).status).toBe("401");
  expect(await ada.ask("POST users/login", byPin())).toMatchObject(refused("user_blocked"));
  // This block goes by the device and not by the account, so even a token without an account is
  // refused.
  server.store.devices.block(ada.udid);
  expect(await ada.ask("POST auth/device", { udid: ada.udid })).toMatchObject(
    refused("device_blocked"),
  );
});
