/*
 * Signs phones up against a test server and checks what both sides hold afterwards, also when an
 * answer is lost, the app is left or killed, or another account was there before. The server is
 * shared by all tests, while `newPhone` gives each test a phone with a reserved number and a
 * sign-up function of its own. `loseNextAnswer` replaces the global `fetch`, so it has to be
 * called after the phone is ready and before the try that should fail.
 */
import { startTestServer, type TestServer } from "@testing/network/server";
import { ok, openPhone, register } from "@testing/phones/accounts";
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { typed } from "@/core/typed";

/**
 * In seconds: 7 × 86,400.
 */
const WEEK = 604_800;

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());
// Also puts the real `fetch` back, without which a later test would still run on the replaced one.
afterEach(() => vi.restoreAllMocks());

async function newPhone() {
  // What the modules below export is then reached through the phone, as in
  // `phone.openChatsUsed()`.
  const phone = await openPhone(server, {
    load: async () => ({
      ...(await import("./registration")),
      ...(await import("./nameRules")),
      ...(await import("@/backup/login/loginFlow")),
      ...(await import("@/core/appLock")),
      ...(await import("@/core/corvel")),
      ...(await import("@/core/corvel/accountSettings")),
      ...(await import("@/messaging/receive/effects/changes")),
      ...(await import("@/services/erasing/deadline")),
      ...(await import("@/services/session/rememberedList")),
    }),
  });
  // The number must be reserved first, since a registration sends one that the server already
  // holds for the device.
  const choices = { userNumber: await phone.reserveNumber(), userName: "Ada", pin: typed("2580") };
  // `createRegistration` is called once per phone, because the function it returns remembers the
  // earlier try. Calling `signUp` twice is therefore one person trying again, with the same keys.
  return { ...phone, choices, signUp: phone.createRegistration() };
}

/** The server gets the next request for `path`, but its answer is lost. Returns all that were sent. */
function loseNextAnswer(path: string): string[] {
  // Kept before the spy is set. Calling `globalThis.fetch` inside the mock would call the mock
  // again.
  const send = globalThis.fetch;
  const sent: string[] = [];
  let isLost = false;
  vi.spyOn(globalThis, "fetch").mockImplementation(async (url, request) => {
    sent.push(String(url));
    // The request is really sent and answered before anything is thrown, so the server has already
    // acted on it when the phone sees a failure.
    const answer = await send(url, request);
    // Only the first request whose URL ends with `path` fails; the repeated one gets its answer.
    if (isLost || !String(url).endsWith(path)) return answer;
    isLost = true;
    // `fetch` itself rejects with a `TypeError` when the network fails.
    throw new TypeError("fetch failed");
  });
  // The caller gets the live array, which goes on filling with requests made later.
  return sent;
}

// If the answer to the registration is lost, the phone can't know it was accepted and sends it
// again, which makes 2. If the later token answer is lost, `isAccepted` is already set and the
// registration isn't repeated, which makes 1.
test.each([
  { lost: "users/register", registrations: 2 },
  { lost: "transporter/ntksync", registrations: 1 },
])(
  "after a lost answer to $lost the next try ends with the keys that the server has",
  async (trial) => {
    const phone = await newPhone();
    const sent = loseNextAnswer(trial.lost);
    await expect(phone.signUp(phone.choices)).rejects.toMatchObject({ reason: "network" });
    await phone.signUp(phone.choices);

    const { userNumber, publicKey } = phone.corvelService.get();
    expect(userNumber).toBe(phone.choices.userNumber);
    // The server's public key is compared with the one on the phone; a retry with fresh keys could
    // leave them different.
    expect(await ok(phone.apiService.getUserDetail())).toMatchObject({ userNumber, publicKey });
    expect(sent.filter((url) => url.endsWith("users/register"))).toHaveLength(trial.registrations);
  },
);

test("another PIN after a lost answer gives an account that opens with that PIN", async () => {
  const phone = await newPhone();
  loseNextAnswer("users/register");
  await expect(phone.signUp(phone.choices)).rejects.toThrow();
  // A changed PIN makes the sign-up reserve another number, so the checks below don't expect the
  // one in `choices`.
  await phone.signUp({ ...phone.choices, pin: typed("135790") });

  expect(phone.corvelService.get()).toMatchObject({ digitPin: [..."135790"], pinLength: 6 });
  expect(await ok(phone.apiService.getUserDetail())).toMatchObject({ userName: "Ada" });
});

test("the server knows a newcomer's language at once, since a code may be mailed in the first minutes", async () => {
  const phone = await newPhone();
  phone.prefs.defaultLanguage.set("de");
  await phone.signUp(phone.choices);
  // Read anew at each poll, because the language is told in the background and `signUp` doesn't
  // wait for it.
  const known = () => server.store.accounts.get(phone.choices.userNumber).profile.language;
  await expect.poll(known).toBe("de");
});

test("a newcomer's next start places calls in the way that the server was told", async () => {
  const phone = await newPhone();
  await phone.signUp(phone.choices);
  await phone.corvelService.init();
  const { callingMedium } = server.store.accounts.get(phone.choices.userNumber).profile;
  expect(phone.corvelService.get()).toMatchObject({ callingMedium });
});

test("a sign-up that ends after the app was left asks whoever is there for the PIN", async () => {
  const phone = await newPhone();
  // Not awaited yet: the watch for leaving starts synchronously inside this call, so the state
  // changes below fall within the sign-up.
  const signingUp = phone.signUp(phone.choices);
  for (const state of ["background", "active"] as const) phone.device.setAppState(state);
  await signingUp;
  // The account is there, but its chats stay closed, since `openChats` is skipped for somebody who
  // has left.
  expect([phone.corvelService.get().userName, phone.mayShowChats()]).toEqual(["Ada", false]);
});

test("whoever chooses Self-destruct on the day of the sign-up has a week from the last use, not from then", async () => {
  const phone = await newPhone();
  await phone.signUp(phone.choices);
  phone.turnOnSelfDestruction(String(WEEK), WEEK);
  // `Date.now()` already includes the earlier jump, so the calls add up: 6 and then 2 days make 8.
  const pass = (days: number) => vi.setSystemTime(Date.now() + days * 86_400_000);
  onTestFinished(() => void vi.useRealTimers());
  pass(6);
  phone.openChatsUsed();
  pass(2);
  // Eight days after the sign-up but two after the last use: a week counted from the sign-up would
  // be over.
  expect(phone.isSelfDestructDue()).toBe(false);
});

test("a newcomer's account is on offer here, though the app ended at the moment in which it opened", async () => {
  const phone = await newPhone();
  // Restarts the device as soon as the phone's own record changes, and resolves with what is left
  // of it.
  const killed = new Promise<typeof phone.device>((resolve) => {
    phone.ownRecord.subscribe(() => resolve(phone.device.restart()));
  });
  // The interrupted sign-up may reject, which must not fail the test as an unhandled rejection.
  const cutShort = phone.signUp(phone.choices).catch(() => {});
  const { dbService } = await openPhone(server, { device: await killed });
  await cutShort;
  const { userNumber } = phone.choices;
  expect(await dbService.getRememberAccount(userNumber)).toMatchObject({ userName: "Ada" });
});

test("the account that was signed in is left, and nothing of it is taken over", async () => {
  const phone = await newPhone();
  await register(phone, { userName: "Before" });
  // The record of a new account names no image, so this one would show through if the old record
  // were merged into it.
  await phone.corvelService.set({ imageUrl: "https://example.org/before.jpg" });
  const userNumber = await phone.reserveNumber();
  await phone.signUp({ ...phone.choices, userNumber });

  expect(phone.corvelService.get()).toMatchObject({ userNumber, userName: "Ada" });
  expect(phone.corvelService.get().imageUrl).toBeFalsy();
  expect(phone.getRememberedAccountList()).toEqual([{ userNumber, userName: "Ada" }]);
});

test("an account that has no token yet takes nobody's place", async () => {
  const phone = await newPhone();
  const { userNumber } = await register(phone, { userName: "Before" });
  const choices = { ...phone.choices, userNumber: await phone.reserveNumber() };
  // Loses the answer that brings the token, after the registration has been accepted.
  loseNextAnswer("transporter/ntksync");
  await expect(phone.signUp(choices)).rejects.toMatchObject({ reason: "network" });
  // The switch to the new account begins only once the token is there, so the earlier one is still
  // signed in.
  expect(phone.corvelService.get()).toMatchObject({ userNumber });

  await phone.signUp(choices);
  expect(await ok(phone.apiService.getUserDetail())).toMatchObject({ userName: "Ada" });
});

test("a name is refused if it could pass for the service, a number or a link", async () => {
  const { userNameProblem } = await newPhone();
  const refused = [
    " ",
    "\u200B\u200D\u200B",
    "A",
    "Q u o n",
    "YARVI",
    "Bob 123456789",
    "42",
    "...",
    "www.example.org",
  ];
  // Next to "Bob 123456789" above, this marks the limit: nine digits are refused, eight pass. One
  // letter is enough in some scripts, though "A" is refused.
  const taken = ["Ada", "Bob 12345678", "Я", "明"];
  // Keeps the accepted names in their order, so one comparison fails both for a refused name that
  // passes and for a good one that doesn't.
  expect([...refused, ...taken].filter((name) => !userNameProblem(name))).toEqual(taken);
});

test("a newcomer's phone waits for no backup, though its next start finds no server", async () => {
  const phone = await newPhone();
  await phone.signUp(phone.choices);
  // From here no request succeeds, so the outcome below can only come from what the sign-up stored
  // on the phone.
  vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("fetch failed"));
  await phone.settleLogin();
  expect(phone.outcomeIfMissing(phone.choices.userNumber)).toBe("done");
});
