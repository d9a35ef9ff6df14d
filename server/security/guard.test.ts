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
import { DAY, MINUTE } from "../time";

const WRONG = "0".repeat(64);
const GUESSES_BY_ADDRESS = 10;

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer({
    limits: { wrongSecretsByAddress: GUESSES_BY_ADDRESS, missedLookupsByAddress: 3 },
  });
});
afterAll(() => server.stop());

const at = (host: number) => ({ url: server.url, address: `192.0.2.${host}` });
const signIn = (device: RawDevice, { number, pin }: RawPerson, guess = pin) =>
  device.ask("POST users/login", { userNumber: number, pin: guess });
const renew = (person: RawPerson) =>
  person.ask("POST transporter/ntksync", {
    userNumber: person.number,
    password: person.password,
    deviceUdid: person.udid,
  });

test("guesses sprayed from one address are stopped, whatever device they claim", async () => {
  const victims = await Promise.all([1, 2, 3, 4, 5, 6].map(() => signUpRaw(at(1))));
  const replies = await Promise.all(
    victims.map(async (victim) => {
      const guesser = await openRawDevice(at(1));
      return Promise.all([1, 2, 3, 4].map(() => signIn(guesser, victim, WRONG)));
    }),
  );
  const judged = replies.flat().filter((reply) => JSON.stringify(reply).includes("invalid-creds"));
  expect(judged).toHaveLength(GUESSES_BY_ADDRESS);

  for (const neighbour of victims) {
    expect((await renew(neighbour)).status).toBe("ok");
    expect((await signIn(await openRawDevice(at(2)), neighbour)).status).toBe("ok");
  }
});

test("the owner's renewals buy a stranger no guesses, and his guesses don't lock her phone out", async () => {
  const [ada, stranger] = [await signUpRaw(at(3)), await openRawDevice(at(4))];
  for (let guess = 0; guess < 5; guess++) {
    await signIn(stranger, ada, WRONG);
    expect((await renew(ada)).status).toBe("ok");
  }
  expect(await signIn(await openRawDevice(at(5)), ada)).toMatchObject(refused("account_locked"));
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
  expect(reply).toMatchObject(refused("invalid-creds"));
  expect((await renew(ada)).status).toBe("ok");
});

test("numbers and login IDs are asked for from one share, which a signed-in phone doesn't need", async () => {
  const [ada, eve] = [await signUpRaw(at(8)), await signUpRaw(at(8))];
  await eve.ask("POST users/vloginid", { loginID: "ada.quill" });
  await eve.ask("POST users/createid", { loginID: "eve.quill" });
  await eve.ask("GET userFriend/getuserreferral?friendNumber=000000999");
  expect(await eve.ask("POST users/recoveryopt", { userNumber: ada.number })).toMatchObject(
    refused("too_many_requests"),
  );
  expect((await renew(ada)).status).toBe("ok");
});
