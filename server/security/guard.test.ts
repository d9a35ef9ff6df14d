/*
 * Sends raw requests to one running server, as phones and strangers would, and checks which
 * guesses are judged, which are refused, and who still gets in. All tests share that server and
 * its counts, so each one takes host numbers that no other uses; a new test needs fresh ones. The
 * limits by address are set low enough to be reached in a few requests. Some tests write to the
 * store directly or move the date, and those put the real clock back when they end.
 */
import { startTestServer, type TestServer } from "@testing/network/server";
import {
  openRawDevice,
  pinPair,
  type RawDevice,
  type RawPerson,
  refused,
  signUpRaw,
} from "@testing/raw/rawApi";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { createHash } from "@/wire/digest";
import { DAY, MINUTE } from "../time";

const WRONG = "0".repeat(64);
const GUESSES_BY_ADDRESS = 10;

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer({
    limits: {
      wrongSecretsByAddress: GUESSES_BY_ADDRESS,
      missedLookupsByAddress: 3,
      missedLookupsAmongMany: 1,
    },
  });
});
afterAll(() => server.stop());

const at = (host: number) => ({ url: server.url, address: `192.0.2.${host}` });
const signIn = (device: RawDevice, { number, pin }: RawPerson, guess = pin) =>
  device.ask("POST users/login", { userNumber: number, pin: guess });
/**
 * Sends what a phone has stored, without anybody typing a secret. The tests use it to see whether
 * the owner's phone still gets through.
 */
const renew = (person: RawPerson) =>
  person.ask("POST transporter/ntksync", {
    userNumber: person.number,
    password: person.password,
    deviceUdid: person.udid,
  });

test("guesses sprayed from one address are soon stopped, and its neighbours still get in", async () => {
  const victims = await Promise.all([1, 2, 3, 4, 5, 6].map(() => signUpRaw(at(1))));
  const guesser = await openRawDevice(at(1));
  const replies = await Promise.all(
    victims.flatMap((victim) => [1, 2, 3, 4].map(() => signIn(guesser, victim, WRONG))),
  );
  const judged = replies.filter((reply) => JSON.stringify(reply).includes("invalid-creds"));
  // Six victims with four guesses each make 24, of which ten are judged. No account gets more than
  // four, one short of the five that lock a PIN in the tests below, so it is the address that
  // stops the rest.
  expect(judged).toHaveLength(GUESSES_BY_ADDRESS);

  for (const victim of victims) expect((await renew(victim)).status).toBe("ok");
  const [neighbour, newPhone] = [await signUpRaw(at(2)), await openRawDevice(at(1))];
  // This reply isn't checked. What matters is that the right PIN still gets in after it, on a new
  // phone at the very address whose guesses are spent.
  await signIn(newPhone, neighbour, WRONG);
  expect((await signIn(newPhone, neighbour)).status).toBe("ok");
});

test("what a phone sends from its store signs it in, and buys whoever holds it no guesses", async () => {
  const ada = await signUpRaw(at(11));
  const quickLogin = () =>
    ada.ask("POST users/switch", { userNumber: ada.number, password: ada.password });
  const guess = (pin: string) => ada.ask("POST users/verifypin", { pin });
  for (let turn = 0; turn < 5; turn++) {
    expect((await quickLogin()).status).toBe("ok");
    expect(await guess(WRONG)).toMatchObject(refused("invalid-creds"));
  }
  // The five misses still add up although a quick login succeeded before each of them. If a stored
  // password forgave typed misses, this right PIN would be accepted, and a thief could go on
  // guessing for ever.
  expect(await guess(ada.pin)).toMatchObject(refused("account_locked"));
});

test("whoever has a phone and its phrase, and not the mailbox, finds no PIN by choosing one after the other, and no chosen one is refused", async () => {
  const ada = await signUpRaw(at(20));
  const phrase = "seven quiet herons";
  await ada.change("POST questions/phrase", { phrase });
  server.store.accounts.update(ada.number, { twoStepEmail: "ada@example.org" });
  const proof = { RecoveryType: "phrase", RecoveryMeta: phrase };
  const choose = async (digits: string) => {
    const chosen = { PIN: await pinPair(digits), pinStatus: "FOUR", password: ada.password };
    await ada.read("POST users/changepin", { ...proof, ...chosen });
  };
  const type = async (digits: string) =>
    ada.ask("POST users/verifypin", { pin: await createHash(digits) });

  // An owner who has really forgotten hers has guessed before. What she chooses then has to hold at many a start, until she
  // has the code.
  for (let miss = 0; miss < 4; miss++) await ada.ask("POST users/verifypin", { pin: WRONG });
  // Each start also compares the chosen PIN with the owner's own, which is a guess with a count of
  // its own. Two PINs at three starts make six such guesses, while the four misses above belong to
  // another count and take nothing from it.
  for (const digits of ["5670", "5671"]) {
    await choose(digits);
    for (let start = 0; start < 3; start++) {
      expect((await type(digits)).data).toMatchObject({ hasPassedSecondStep: false });
    }
  }
  // Her own. By now it is one guess too many, and waits for the code like any other.
  await choose("1234");
  // Had the count not run out, the comparison would have found that this is the owner's PIN and
  // lifted the wait for the code. The second step would then show as passed, and tell whoever
  // chose it that he had found hers.
  expect(await type("1234")).toMatchObject({
    status: "ok",
    data: { hasPassedSecondStep: false },
  });

  // The code makes it the account's PIN, and then none of those guesses counts any more.
  await ada.read("POST usersRecovery/getcode", {});
  // This request takes the digest of the code, while `validatecode` in the tests below takes the
  // code as it was mailed.
  const code = await createHash(await server.lastMailedCode());
  await ada.read("POST usersRecovery/verifycm", { code });
  await choose("1234");
  expect((await type("1234")).data).toMatchObject({ hasPassedSecondStep: true });
});

test("a stranger who locks one secret leaves the others, and the mailed code can't be locked", async () => {
  const [ada, eve, phone] = [
    await signUpRaw(at(12)),
    await openRawDevice(at(13)),
    await openRawDevice(at(14)),
  ];
  const [userNumber, email] = [ada.number, "ada@example.org"];
  await ada.change("POST questions/phrase", { phrase: "seven quiet herons" });
  server.store.accounts.update(userNumber, { recoveryEmail: email });
  const mail = (device: RawDevice, address: string) =>
    device.ask(`POST UsersRecovery/requestcode?userNumber=${userNumber}&email=${address}`, {});
  const enter = (device: RawDevice, Code: string) =>
    device.ask("POST UsersRecovery/validatecode", { userNumber, Code });

  for (let guess = 0; guess < 5; guess++) await signIn(eve, ada, WRONG);
  // The PIN is right, and this phone has missed nothing: the misses came from eve's device. The
  // phrase is counted apart from the PIN, so it still opens below.
  expect(await signIn(phone, ada)).toMatchObject(refused("account_locked"));
  const byPhrase = { userNumber, phrase: "seven quiet herons" };
  expect((await phone.ask("POST Account/ssphrase", byPhrase)).status).toBe("ok");

  // Neither the wrong addresses nor the wrong codes of somebody else count.
  for (let guess = 0; guess < 12; guess++) await mail(eve, `a${guess}@example.org`);
  expect((await mail(phone, email)).status).toBe("ok");
  const code = await server.lastMailedCode();
  // Eve even enters the right code, but a code belongs to the device that asked for it. Her six
  // entries neither use it up nor spend its tries.
  for (let guess = 0; guess < 6; guess++) await enter(eve, code);
  expect((await enter(phone, code)).status).toBe("ok");
});

test("a mailed code allows five tries, and then another is needed", async () => {
  const [ada, phone] = [await signUpRaw(at(15)), await openRawDevice(at(15))];
  server.store.accounts.update(ada.number, { recoveryEmail: "ada@example.org" });
  const asked = `userNumber=${ada.number}&email=ada@example.org`;
  const enter = (Code: string) =>
    phone.ask("POST UsersRecovery/validatecode", { userNumber: ada.number, Code });
  async function codeAfter(misses: number) {
    await phone.read(`POST UsersRecovery/requestcode?${asked}`, {});
    for (let miss = 0; miss < misses; miss++) await enter("wrong");
    // After five misses the right code comes sixth and finds it expired; after four it is the
    // fifth try and still counts. The second call asks for a new code, which starts with all its
    // tries.
    return enter(await server.lastMailedCode());
  }
  expect(await codeAfter(5)).toMatchObject(refused("expired"));
  expect((await codeAfter(4)).status).toBe("ok");
});

test("the owner's renewals buy a stranger no guesses, and his guesses don't lock her phone out", async () => {
  const [ada, stranger] = [await signUpRaw(at(3)), await openRawDevice(at(4))];
  for (let guess = 0; guess < 5; guess++) {
    await signIn(stranger, ada, WRONG);
    expect((await renew(ada)).status).toBe("ok");
  }
  // A third device, with the right PIN, shows that the stranger's five misses are all still there,
  // though the owner renewed after each one.
  expect(await signIn(await openRawDevice(at(5)), ada)).toMatchObject(refused("account_locked"));
  // Her own phone isn't held to the misses of devices that are strange to it.
  expect((await ada.ask("POST users/verifypin", { pin: ada.pin })).status).toBe("ok");
});

test("whoever has found out a phone's id doesn't keep it out by guessing, and what the phone itself has missed still counts", async () => {
  const ada = await signUpRaw(at(18));
  const thief = await openRawDevice(at(19));
  thief.token = await thief.read("POST auth/device", { udid: ada.udid });
  for (let guess = 0; guess < 5; guess++) {
    await signIn(thief, ada, WRONG);
    // Another password each turn, so none repeats an earlier one: 64 digits that end in the turn's
    // number.
    const password = `${guess}`.padStart(64, "0");
    await thief.ask("POST users/switch", { userNumber: ada.number, password });
  }
  expect(await signIn(thief, ada)).toMatchObject(refused("account_locked"));
  // The answer may be lost.
  await renew(ada);
  expect((await renew(ada)).status).toBe("ok");
  for (let guess = 0; guess < 5; guess++) await ada.ask("POST users/verifypin", { pin: WRONG });
  // The renewals that just succeeded have forgiven nothing: five misses typed on the phone itself
  // lock it, even for the right PIN.
  expect(await ada.ask("POST users/verifypin", { pin: ada.pin })).toMatchObject(
    refused("account_locked"),
  );
});

test("whoever has stolen a token locks nothing on the phone by guessing, and the phone renews and goes on", async () => {
  const ada = await signUpRaw(at(21));
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 11 * MINUTE });
  onTestFinished(() => void vi.useRealTimers());
  const block = (CurrentPassword: string) =>
    ada.ask("POST userFriend/block", { friendNumber: ada.number, CurrentPassword });
  const replies = [];
  for (const digit of "abcdef") {
    const pin = digit.repeat(64);
    replies.push(await block(pin), await ada.ask("POST users/verifypin", { pin }));
  }
  expect(replies[0]).toMatchObject(refused("invalid-creds"));
  // Twelve requests went out with the stolen token, and only the first was judged. The other
  // eleven, right or wrong, are turned away before they can count as misses, so they lock nothing.
  expect(new Set(replies.slice(1).map(({ status }) => status))).toEqual(new Set(["401"]));

  // The thief's last word.
  await ada.ask("POST users/logoutsync", {});
  const renewed = await renew(ada);
  expect(renewed.status).toBe("ok");
  ada.token = String(renewed.data);
  // And that once is enough.
  vi.setSystemTime(Date.now() + 30 * MINUTE);
  // She names herself as the friend, so the request needn't succeed. It only has to get past the
  // token, half an hour after the renewal.
  expect((await block(ada.password)).status).not.toBe("401");
  expect((await ada.ask("POST users/verifypin", { pin: ada.pin })).status).toBe("ok");
});

test("guesses made while the clock was a year ahead lock nobody out for a year", async () => {
  const [ada, phone] = [await signUpRaw(at(9)), await openRawDevice(at(10))];
  const now = Date.now();
  vi.useFakeTimers({ toFake: ["Date"], now: now + 365 * DAY });
  onTestFinished(() => void vi.useRealTimers());
  for (let guess = 0; guess < 5; guess++) {
    server.store.secrets.addWrongAttempt({ account: ada.number, udid: "stranger" }, "pin");
  }
  vi.setSystemTime(now);
  // With the clock set right, the misses lie a year ahead. After the sweep they still lock, but
  // for no longer than fresh ones would: two minutes later the right PIN gets in.
  server.store.sweep();
  expect(await signIn(phone, ada)).toMatchObject(refused("account_locked"));
  vi.setSystemTime(now + 2 * MINUTE);
  expect((await signIn(phone, ada)).status).toBe("ok");
});

test("what is made from the PIN is no password with which to reset it", async () => {
  const [ada, thief] = [await signUpRaw(at(6)), await openRawDevice(at(7))];
  const reply = await thief.ask("POST users/resetpin", {
    userNumber: ada.number,
    RecoveryType: "password",
    RecoveryMeta: ada.password,
    PIN: await pinPair("0000"),
    pinStatus: "FOUR",
    password: WRONG,
  });
  // Ada has set no password of her own, so hers is still made from the PIN. It is the correct one,
  // and is refused as a proof all the same.
  expect(reply).toMatchObject(refused("invalid-creds"));
  expect((await renew(ada)).status).toBe("ok");
});

test("numbers and login IDs are asked for from one share, which a signed-in phone doesn't need", async () => {
  const [ada, eve] = [await signUpRaw(at(8)), await signUpRaw(at(8))];
  await eve.ask("POST users/vloginid", { loginID: "ada.quill" });
  await eve.ask("POST users/createid", { loginID: "eve.quill" });
  await eve.ask("GET userFriend/getuserreferral?friendNumber=000000999");
  // The three requests above, each of another kind, have used up the address's share of three.
  // This one is refused although the number exists.
  expect(await eve.ask("POST users/recoveryopt", { userNumber: ada.number })).toMatchObject(
    refused("too_many_requests"),
  );
  expect((await renew(ada)).status).toBe("ok");
});

test("whoever looks for numbers that nobody has keeps no neighbour from signing in, or from a friend", async () => {
  const [ada, bob] = [await signUpRaw(at(17)), await signUpRaw(at(16))];
  const [eve, newPhone] = [await openRawDevice(at(16)), await openRawDevice(at(16))];
  const ask = (userNumber: string) => eve.ask("POST users/recoveryopt", { userNumber });
  for (const nobody of ["100000001", "100000002", "100000003"]) await ask(nobody);
  expect(await ask(ada.number)).toMatchObject(refused("too_many_requests"));
  // The address has no lookups left, but signing in and adding a friend by a number that exists
  // don't draw on them.
  expect((await signIn(newPhone, ada)).status).toBe("ok");
  expect((await bob.ask("POST userFriend", { friendNumber: ada.number })).status).toBe("ok");
});
