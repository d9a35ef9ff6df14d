/*
 * Cuts a change of PIN or password short at different moments and checks that the phone and the
 * server end up with the same secret. A lost answer leaves the server with the new secret while
 * the phone has it only among the pending ones, so the phone has to ask before it can judge an
 * entry. The table test crosses secrets, moments and occasions, with a restart between the
 * interruption and the question. The single tests after it cover changes that are sent again, a
 * sign-out in between, the count of wrong guesses and a second device.
 */
import type { TestServer } from "@testing/network/server";
import { eventually, waitingOn } from "@testing/phones/chatting";
import { noteDevices, openServer } from "@testing/phones/messenger";
import { enter, load, openGuardedWith, PIN, WRONG_PIN } from "@testing/phones/security";
import { dropRequests } from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { typed } from "@/core/typed";

const NEW_PIN = typed("1357");

/**
 * Pass a server where the test has to look into it afterwards, as the one with the tablet does.
 * With `hasOwnPassword` the account starts out with "correct horse 1", which later changes give as
 * the current password.
 */
async function openAda(hasOwnPassword = false, server?: TestServer) {
  const ada = await openGuardedWith(server ?? (await openServer()), async () => ({
    ...(await load()),
    ...(await import("@/api/errors")),
    ...(await import("@/core/prefs")),
    ...(await import("@/account/changePin/savePin")),
    ...(await import("@/account/credentials/savePassword")),
    ...(await import("@/account/overlays/passwordLock")),
    ...(await import("@/core/state/proofs")),
    ...(await import("@/app/startup/refreshUser")),
    ...(await import("./secretChange")),
  }));
  if (hasOwnPassword) await ada.changePassword("correct horse 1");
  return ada;
}
type Phone = Awaited<ReturnType<typeof openAda>>;

/** Runs `then` on the request's answer, or as soon as the server has given it. */
function atAnswer(request: string, then: (answer: Response) => unknown): Promise<void> {
  const [method, path] = request.split(" ");
  // Taken before the spy replaces it, so that the spy can pass requests on without calling itself.
  const send = globalThis.fetch;
  return new Promise((resolve) => {
    const spy = vi.spyOn(globalThis, "fetch").mockImplementation(async (url, init) => {
      const answer = await send(url, init);
      // A request that is refused for its token is sent again.
      if (!answer.ok || init?.method !== method || !String(url).endsWith(`/${path}`)) return answer;
      // Restored before `then` runs, so the requests that `then` makes, and a second sending of
      // the same request, go through untouched.
      spy.mockRestore();
      // Resolved ahead of `then`, which may never settle: a test can wait for the server's answer
      // although the phone never gets it.
      resolve();
      return (await then(answer)) as Response;
    });
    onTestFinished(() => spy.mockRestore());
  });
}

const PIN_CHANGE = {
  request: "POST users/changepin",
  change: (ada: Phone) => ada.savePin(NEW_PIN),
};
/**
 * The first two make the same change. They differ in how the account begins: the table test gives
 * it a password of its own only for "the PIN beside a password".
 */
const SECRETS = {
  "the PIN": PIN_CHANGE,
  "the PIN beside a password": PIN_CHANGE,
  "the password": {
    request: "POST users/changepassword",
    change: (ada: Phone) => ada.changePassword("correct horse 2"),
  },
};

/**
 * `change` comes as a function because the trap for its request has to be set before the request
 * is sent.
 */
type Interruption = (ada: Phone, request: string, change: () => Promise<unknown>) => unknown;

/** Each leaves the phone as a kill at that moment does. */
const MOMENTS: Record<string, Interruption> = {
  async "before it arrived"(_, request, change) {
    const mend = dropRequests(request, "there");
    await change().catch(() => {});
    mend();
  },
  async "when its answer was lost"(_, request, change) {
    const mend = dropRequests(request, "back");
    await change().catch(() => {});
    mend();
  },
  // The answer is held for good, so `change` never settles. Awaiting it would hang the test, which
  // waits for the server's answer instead.
  async "while the answer was under way"(_, request, change) {
    const answered = atAnswer(request, () => new Promise(() => {}));
    void change();
    await answered;
  },
  // The disk fills up only once the server has answered. The pending secret was saved before the
  // request, while there was still room, so it is the new secret itself that can't be stored.
  async "as the disk filled up"(ada, request, change) {
    void atAnswer(request, (answer) => {
      ada.device.setDiskFull(true);
      return answer;
    });
    await change().catch(() => {});
  },
};

/** The occasions on which the phone finds out which secret holds. */
const OCCASIONS: Record<string, (ada: Phone, pin: typeof PIN) => unknown> = {
  "a renewal": (ada) => ada.apiService.getAuthToken(true),
  "a start": (ada) => ada.refreshUser(ada.corvelService.get()),
  "the lock": async (ada, pin) => expect(await enter(ada, pin)).toBe(true),
};

/**
 * Three secrets, four moments and three occasions make 36 cases, each on a server of its own.
 */
const cases = Object.keys(SECRETS).flatMap((secret) =>
  Object.keys(MOMENTS).flatMap((moment) =>
    Object.keys(OCCASIONS).map((occasion) => [secret, moment, occasion] as const),
  ),
);

test.each(cases)("%s, cut short %s, agrees with the server's after %s", async (...names) => {
  const [secret, moment, occasion] = names;
  const { request, change } = SECRETS[secret as keyof typeof SECRETS];
  const before = await openAda(secret === "the PIN beside a password");
  await MOMENTS[moment]?.(before, request, () => change(before));
  // Without a connection, which would renew the token by itself.
  before.device.setConnected(false);
  before.transport.disconnectSocket();
  // The restart drops what the first run held in memory, so the new secret can come only from the
  // disk or from the server.
  const ada = await before.restart();
  ada.device.setDiskFull(false);
  await ada.corvelService.init();

  const isMade = moment !== "before it arrived";
  // The PIN that must open the lock in the end. For "the PIN" and "when its answer was lost" that
  // is NEW_PIN. It stays PIN where the request never arrived, and throughout for "the password",
  // which leaves the PIN alone.
  const pin = isMade && secret !== "the password" ? NEW_PIN : PIN;
  await OCCASIONS[occasion]?.(ada, pin);

  // Another refresh after the change is settled: the phone must know the server's new PIN as its
  // own, not as one that was chosen elsewhere.
  await ada.refreshUser(ada.corvelService.get());
  expect(ada.globalState.isPinChanged).toBeFalsy();
  expect(await ada.apiService.nodeAuth(ada.corvelService.get())).toMatchObject({ status: "ok" });
  expect(await enter(ada, pin)).toBe(true);
});

// With the account gone, changeSecret returns before it stores anything. The pending secret has to
// outlive that, or nothing on the phone would tell of the PIN that the server now has.
test("a new PIN isn't forgotten where its answer finds the account signed out", async () => {
  const ada = await openAda(true);
  void atAnswer("POST users/changepin", async (answer) => {
    await ada.signoutProcess();
    return answer;
  });
  await ada.savePin(NEW_PIN).catch(() => {});
  expect(ada.secrets.pendingSecret.of(ada.userNumber).isStored()).toBe(true);
});

test("a new PIN holds that was sent again after a lost answer, and with a renewed token", async () => {
  const ada = await openAda(true);
  // The server has already made the change when the token is renewed and the answer fails, so the
  // second sending meets a server that has the new PIN.
  void atAnswer("POST users/changepin", async () => {
    await ada.apiService.getAuthToken(true);
    throw new TypeError("fetch failed");
  });
  await ada.savePin(NEW_PIN).catch(() => {});
  expect(await enter(ada, NEW_PIN)).toBe(true);
});

test.each([
  // So the server answers if the token is replaced while it hashes the PIN.
  { statusCode: "expired", one: "whose token was being renewed" },
  { statusCode: "server_busy", one: "for which the server had no time" },
])("and so does one $one as it was sent again", async ({ statusCode }) => {
  const ada = await openAda(true);
  const { changepin } = ada.apiService;
  // The first sending reaches the server through the real method, captured above, and only its
  // answer is lost. The second is refused without getting there. If that refusal were taken as the
  // last word, changeSecret would forget the pending PIN, though the server goes by it.
  const sending = vi.spyOn(ada.apiService, "changepin").mockImplementationOnce(async (change) => {
    await changepin(change);
    throw new ada.ApiError("network", "The answer was lost");
  });
  sending.mockRejectedValueOnce(new ada.RefusalError({ statusCode }));
  await ada.savePin(NEW_PIN).catch(() => {});
  expect(await enter(ada, NEW_PIN)).toBe(true);
});

test("nobody is told that his password was wrong because its change was sent again", async () => {
  const ada = await openAda(true);
  // The second sending still gives "correct horse 1" as the current password, while the server
  // already has "correct horse 2". Its refusal says nothing about what the person typed.
  void atAnswer("POST users/changepassword", async () => {
    await ada.apiService.getAuthToken(true);
    throw new TypeError("fetch failed");
  });
  const { text } = await ada.changePassword("correct horse 2", "correct horse 1");
  expect(text).toMatch(/^Couldn’t reach the server/);
  expect(await ada.checkPassword("correct horse 2")).toBe(true);
});

test("a new password whose answer was lost is no wrong guess at its lock, and opens that once there is a line", async () => {
  const before = await openAda(true);
  await before.corvelService.set({ isPassCodeEnabled: true });
  const answered = atAnswer("POST users/changepassword", () => new Promise(() => {}));
  void before.changePassword("correct horse 2", "correct horse 1");
  await answered;
  await before.goOffline();
  const ada = await before.restart();
  ada.forgetProofs();
  await enter(ada, PIN);
  // Without a line the pending password can be neither confirmed nor ruled out. The entries must
  // leave the app locked, but may not add up to a sign-out as wrong guesses could.
  for (let tries = 0; tries < 4; tries++) await ada.verifyPassCode(typed("correct horse 2"));
  expect([ada.globalState.currentUser, ada.isAppLocked()]).toEqual([ada.userNumber, true]);

  await ada.goOnline();
  await ada.verifyPassCode(typed("correct horse 2"));
  expect(ada.isAppLocked()).toBe(false);
});

test("a new PIN whose answer was lost is right where the open app asks for it", async () => {
  const ada = await openAda(true);
  const mend = dropRequests("POST users/changepin", "back");
  await ada.savePin(NEW_PIN).catch(() => {});
  mend();
  expect(await ada.provePin(NEW_PIN)).toEqual({ isRight: true });
});

test("a new PIN that the server never got is no wrong guess at the lock, and opens nothing", async () => {
  const ada = await openAda();
  // Every sending fails, not just the first, since a change without an answer is sent again.
  vi.spyOn(ada.apiService, "changepin").mockImplementation(async () => {
    // Otherwise the phone's question about the change could be answered ahead of the entry.
    ada.transport.disconnectSocket();
    throw new ada.ApiError("network", "The request was lost");
  });
  await ada.savePin(NEW_PIN).catch(() => {});
  // The entry matches the pending PIN, so settleTypedPin asks the server, learns that the old one
  // still holds, and returns false with an alert. No wrong attempt is noted, and the old PIN opens
  // the lock afterwards.
  expect(await enter(ada, NEW_PIN)).toBe(false);
  await eventually(() => ada.alerts().at(-1)).toMatch(/wasn’t changed/);
  expect(await ada.dbService.getLockedAccount(ada.userNumber)).toBeFalsy();
  expect(await enter(ada, PIN)).toBe(true);
});

test("two changes whose answers were lost both hold, and the other devices hear of the PIN", async () => {
  const server = await openServer();
  const ada = await openAda(false, server);
  const tablet = await ada.openSecondDevice();
  await noteDevices(ada, tablet);
  // While the tablet is away, the news of the PIN stays waiting at the server, where the last line
  // looks for it.
  await tablet.goOffline();
  const mend = dropRequests("POST users/changepin", "back");
  await ada.savePin(NEW_PIN).catch(() => {});
  mend();
  const mendNext = dropRequests("POST users/changepassword", "back");
  // An account has one place for a pending secret. The second change therefore settles the PIN
  // first, before it saves the password there.
  await ada.changePassword("correct horse 1");
  mendNext();

  await eventually(() => ada.checkPassword("correct horse 1")).toBe(true);
  await eventually(() => ada.secrets.pendingSecret.of(ada.userNumber).isStored()).toBe(false);
  const { password } = ada.corvelService.get();
  expect(await ada.dbService.getRememberAccount(ada.userNumber)).toMatchObject({ password });
  expect(await enter(ada, NEW_PIN)).toBe(true);
  await eventually(() => JSON.stringify(waitingOn(server, tablet))).toContain("pinChanged");
});

test("a new PIN that is settled without anybody forgives no guess, however often its last answer is held back", async () => {
  const before = await openAda();
  const mend = dropRequests("POST users/changepin", "back");
  await before.savePin(NEW_PIN).catch(() => {});
  mend();
  before.device.setConnected(false);
  before.transport.disconnectSocket();
  const ada = await before.restart();
  await ada.corvelService.init();
  const wrongCount = async () => (await ada.dbService.getLockedAccount(ada.userNumber))?.wrongCount;

  // Never mended, so noteChangeAsOwn can't finish and the pending change is kept. Each call of
  // settleSecretChange in the loop then settles the same PIN anew.
  dropRequests("GET users");
  for (const count of [1, 2]) {
    await enter(ada, WRONG_PIN);
    await ada.settleSecretChange();
    // If settling cleared the attempts, the count would be gone after each round instead of going
    // from 1 to 2. Only the right entry below clears it.
    expect(await wrongCount()).toBe(count);
  }
  expect(await enter(ada, NEW_PIN)).toBe(true);
  expect(await wrongCount()).toBeUndefined();
});
