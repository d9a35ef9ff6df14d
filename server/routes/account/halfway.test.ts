/** Somebody is half way into an account, by a secret that its owner changes meanwhile. */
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
import { openRawSocket } from "@testing/raw/rawSocket";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { createHash, passwordDigest } from "@/wire/digest";
import { MOVE_AHEAD } from "@/wire/socket/moving";

/**
 * The secrets that Ada sets during setup. QId counts from 1 while questions counts from 0, so
 * "Rome" gets QId 2 and goes with questions[1]. Setting the answers takes ids, whereas choosing a
 * PIN by them takes the texts of the questions, hence the two lists.
 */
const PHRASE = "seven quiet herons";
const MAILBOX = "ada@example.org";
const PASSWORD = "correct horse 1";
const { questions } = textsIn("en");
const answers = ["Rex", "Rome", "red"].map((answer, index) => ({ QId: index + 1, answer }));
const otherAnswers = answers.map(({ QId }) => ({ QId, answer: "another" }));
const ANSWERS = answers.map(({ QId, answer }) => ({ question: questions[QId - 1], answer }));

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

/**
 * Takes the last code mailed by the whole server, to whichever mailbox. A way therefore has to
 * fetch its code inside begin, since two of the CHANGES have another one mailed.
 */
const mailedDigest = async () => createHash(await server.lastMailedCode());
const isOk = async (reply: ReturnType<RawDevice["ask"]>) => (await reply).status === "ok";
const isIn = (eve: RawDevice) => isOk(eve.ask("GET userFriend/getall"));

/**
 * Gets a fresh token for the device by the password it has kept. The reply's status isn't looked
 * at here: after a refusal, the request that follows shows that the device is out.
 */
async function renew(device: RawDevice, userNumber: string, password: string): Promise<void> {
  const kept = { userNumber, password, deviceUdid: device.udid };
  device.token = String((await device.ask("POST transporter/ntksync", kept)).data);
}

/** What the owner changes, once he suspects that somebody knows it. */
const CHANGES = {
  // The control: no way lists it under endsWith, so each must lead in when the owner does nothing.
  // Without it, a way that is broken for some other reason would pass as one that has ended.
  async nothing() {},
  "the PIN": async (ada: RawPerson) =>
    ada.change("POST users/changepin", { PIN: await pinPair("2580"), pinStatus: "FOUR" }),
  "the password": async (ada: RawPerson) =>
    ada.change("POST users/changepassword", { Password: await createHash("another") }),
  "the phrase": (ada: RawPerson) => ada.change("POST questions/phrase", { phrase: "another" }),
  "the answers": (ada: RawPerson) =>
    ada.change("POST questions/set", { Questions: JSON.stringify(otherAnswers) }),
  // Two steps, as the new mailbox has to be confirmed by the code that was just mailed to it. The
  // digest must be fetched after the first request, or it would be that of an earlier code.
  async "the mailbox for recoveries"(ada: RawPerson) {
    await ada.read("POST usersRecovery/recoemailcd", { Email: "new@example.org" });
    await ada.change("POST usersRecovery/recoemailvf", { Code: await mailedDigest() });
  },
  async "the mailbox for sign-ins"(ada: RawPerson) {
    await ada.read("POST usersRecovery/sendmailcd", { email: "new@example.org" });
    await ada.change("POST usersRecovery/verifyem", { code: await mailedDigest() });
  },
};
type Change = keyof typeof CHANGES;

interface HalfWay {
  /**
   * The changes after which the rest of the way must resolve with false. After each change that
   * isn't listed it must still resolve with true, so leaving one out is a claim too.
   */
  endsWith: Change[];
  /** Resolves with the rest of the way, which says whether it has led in. */
  begin(ada: RawPerson, eve: RawDevice): Promise<() => Promise<boolean>>;
}

const byPinOf = ({ number, pin }: RawPerson) => ({ userNumber: number, pin });
/**
 * Writes the mailbox straight into the store, without the requests and the mailed code that the
 * change of the mailbox for sign-ins goes through.
 */
const askForCode = (ada: RawPerson) =>
  server.store.accounts.update(ada.number, { twoStepEmail: MAILBOX });

/**
 * Eve gives the right PIN at once and keeps the password for later, so the owner's change falls
 * between the two requests. The password is copied into signIn beforehand, which makes it the one
 * that was valid when she began.
 */
async function showPin(ada: RawPerson, eve: RawDevice): Promise<() => Promise<boolean>> {
  await eve.read("POST users/confirmlogin", byPinOf(ada));
  const signIn = { UserNumber: ada.number, Password: ada.password };
  return async () => {
    const { data } = await eve.ask("POST users/confirmation", signIn);
    // The token lies in a second data within the reply's data. Where that is absent nothing
    // throws, and isIn gives the verdict.
    const { authToken } = (data as { data?: { authToken?: string } }).data ?? {};
    eve.token = authToken ?? "";
    return isIn(eve);
  };
}

/**
 * The proof is spread last, so a caller can add fields such as a password to those of the new PIN.
 * Whoever signs in with that PIN afterwards sends createHash("5678").
 */
async function choosePin(ada: RawPerson, device: RawDevice, proof: object): Promise<void> {
  const chosen = { userNumber: ada.number, PIN: await pinPair("5678"), pinStatus: "FOUR" };
  await device.read("POST users/resetpin", { ...chosen, ...proof });
}

async function replacePin(
  ada: RawPerson,
  eve: RawDevice,
  RecoveryType: string,
  RecoveryMeta: string,
): Promise<() => Promise<boolean>> {
  // Has to come before the PIN is chosen: with a mailbox for sign-ins set, the new PIN waits for
  // the mailed code instead of counting at once.
  askForCode(ada);
  await choosePin(ada, eve, { RecoveryType, RecoveryMeta });
  const byPin = { userNumber: ada.number, pin: await createHash("5678") };
  await eve.read("POST users/confirmlogin", byPin);
  const signIn = { UserNumber: ada.number, Password: ada.password };
  eve.token = await eve.read("POST users/confirmation", signIn, "data", "authToken");
  await eve.read("POST usersRecovery/getcode", {});
  const code = await mailedDigest();
  // There are two ways to have won: Eve's own session works, or the new PIN now opens the account
  // at a device that has had no part in this. The reply to the code isn't judged, as either result
  // shows whether it took effect.
  return async () => {
    await eve.ask("POST usersRecovery/verifycm", { code });
    const anybody = await openRawDevice(server);
    return (await isIn(eve)) || isOk(anybody.ask("POST users/login", byPin));
  };
}

const WAYS: Record<string, HalfWay> = {
  "a new password, for which the phrase was given": {
    endsWith: [
      "the PIN",
      "the password",
      "the phrase",
      "the answers",
      "the mailbox for recoveries",
      "the mailbox for sign-ins",
    ],
    async begin(ada, eve) {
      const proof = { userNumber: ada.number, phrase: PHRASE };
      eve.token = await eve.read("POST account/ssphrase", proof);
      // Success here is the changed password itself, not a session, so the reply to that request
      // decides.
      const Password = await createHash("eve's own");
      return () => isOk(eve.ask("POST users/changepassword", { Password }));
    },
  },
  "a recovery, for which a code was mailed": {
    endsWith: ["the mailbox for recoveries"],
    async begin(ada, eve) {
      server.store.accounts.update(ada.number, { recoveryEmail: MAILBOX });
      const asked = `userNumber=${ada.number}&email=${MAILBOX}`;
      await eve.read(`POST UsersRecovery/requestcode?${asked}`, {});
      // This route gets the code as it was mailed, whereas the others in these tests get its
      // digest. It is read before the owner's change, so a code mailed to his new mailbox can't
      // take its place.
      const proof = { userNumber: ada.number, Code: await server.lastMailedCode() };
      return () => isOk(eve.ask("POST UsersRecovery/validatecode", proof));
    },
  },
  "a sign-in that still owes the password": {
    endsWith: ["the PIN", "the password", "the mailbox for sign-ins"],
    begin: showPin,
  },
  "a sign-in that waits for the last phone's backup": {
    endsWith: ["the PIN", "the password", "the mailbox for sign-ins"],
    async begin(ada, eve) {
      const enter = await showPin(ada, eve);
      // From here on lastBackup finds a backup that is enabled, so the move waits for the phone
      // that has the account. The socket opened next is that phone's line.
      server.store.backups.save(ada.number, { isEnabled: true });
      const { socket, close } = await openRawSocket(server, ada);
      onTestFinished(close);
      // Listens before the sign-in goes on, or the request could arrive unheard. The promise
      // resolves with the function that acknowledges it, which is held back until the owner has
      // made his change.
      const asked = new Promise<() => void>((resolve) =>
        socket.once(MOVE_AHEAD, (_: unknown, answer: () => void) => resolve(answer)),
      );
      // Not awaited: it can't finish until the phone answers or its time is up, and the owner's
      // change has to happen in between.
      const entering = enter();
      const answer = await asked;
      return () => {
        answer();
        return entering;
      };
    },
  },
  "a sign-in that still owes the mailed code": {
    endsWith: ["the PIN", "the password", "the mailbox for sign-ins"],
    async begin(ada, eve) {
      askForCode(ada);
      // Runs showPin to its end, password included. Its result is of no use, since the sign-in
      // still owes the code.
      await (await showPin(ada, eve))();
      await eve.read("POST usersRecovery/getcode", {});
      const code = await mailedDigest();
      return async () =>
        (await isOk(eve.ask("POST usersRecovery/verifycm", { code }))) && isIn(eve);
    },
  },
  "a new PIN, chosen by the phrase, that waits for the mailed code": {
    endsWith: ["the PIN", "the password", "the phrase", "the mailbox for sign-ins"],
    begin: (ada, eve) => replacePin(ada, eve, "phrase", PHRASE),
  },
  "a new PIN, chosen by the answers, that waits for the mailed code": {
    endsWith: ["the PIN", "the password", "the answers", "the mailbox for sign-ins"],
    begin: (ada, eve) => replacePin(ada, eve, "questions", JSON.stringify(ANSWERS)),
  },
  "a device that is being linked": {
    endsWith: ["the PIN", "the password"],
    async begin(ada, eve) {
      // Ada's phone starts the link, and Eve's device completes it by renewing with the password
      // after the change. No code or phrase plays a part, so just the PIN and the password end it.
      await ada.change("POST users/device", { deviceUdid: eve.udid });
      return async () => {
        await renew(eve, ada.number, ada.password);
        return isIn(eve);
      };
    },
  },
  "a mailbox of somebody's own, at a laptop that the PIN has opened": {
    endsWith: ["the PIN", "the password"],
    async begin(ada, laptop) {
      await ada.change("POST users/device", { deviceUdid: laptop.udid });
      await renew(laptop, ada.number, ada.password);
      await laptop.read("POST usersRecovery/recoemailcd", { Email: "eve@example.org" });
      const Code = await mailedDigest();
      // Copied now, so the rest of the way uses the secrets as they were before the owner's
      // change.
      const secrets = { CurrentPassword: ada.password, CurrentPin: ada.pin };
      return async () => {
        // A new PIN or password ends the laptop's token, so it first tries to get another.
        // Otherwise the stale token alone could explain a refusal.
        await renew(laptop, ada.number, secrets.CurrentPassword);
        return isOk(laptop.ask("POST usersRecovery/recoemailvf", { Code, ...secrets }));
      };
    },
  },
};

/**
 * Crosses each way with each change: 9 ways and 7 changes make 63 tests. The recovery by a mailed
 * code, for example, "ends" after one change and "goes on" after the other six.
 */
const crossings = Object.entries(WAYS).flatMap(([way, { endsWith }]) =>
  (Object.keys(CHANGES) as Change[]).map((change) => ({
    way,
    change,
    leads: endsWith.includes(change) ? "ends" : "goes on",
  })),
);

test.each(crossings)("$way $leads after a change of $change", async ({ way, change, leads }) => {
  // Each case signs up an account of its own, because all share one server and a change would
  // spill over into the next case.
  const ada = await signUpRaw(server);
  const Password = await passwordDigest(ada.number, PASSWORD);
  await ada.change("POST users/changepassword", { Password });
  // Kept by hand, as the ways read ada.password when they sign in or renew. The renewal after it
  // replaces the token that the new password has ended.
  ada.password = Password;
  await renew(ada, ada.number, Password);
  await ada.change("POST questions/phrase", { phrase: PHRASE });
  await ada.change("POST questions/set", { Questions: JSON.stringify(answers) });
  const goOn = await WAYS[way]?.begin(ada, await openRawDevice(server));
  await CHANGES[change](ada);
  // Were a way missing, this would be undefined, which equals neither true nor false, so the test
  // would fail instead of passing unnoticed.
  expect(await goOn?.()).toBe(leads === "goes on");
});

test.each([
  { minutes: 5, isAllStored: true, clearData: true },
  { minutes: 60, isAllStored: true, clearData: false },
  // He was asked, and gave up whatever isn't stored.
  { minutes: 60, isAllStored: false, clearData: true },
])(
  "a code that comes $minutes minutes after the wish to erase the last phone, now off, still has it erased: $clearData (all was stored: $isAllStored)",
  async ({ minutes, isAllStored, clearData }) => {
    const ada = await signUpRaw(server);
    askForCode(ada);
    const next = await openRawDevice(server);
    next.token = await next.read("POST users/confirmlogin", byPinOf(ada), "authToken");
    const order = { deviceUDID: ada.udid, clearData: true, isAllStored };
    // As the sign-in still owes the code, the route merely defers the order, with the present time
    // as storedAt if all was stored and 0 if not. Whether to erase is settled when the code is
    // confirmed.
    await next.read("POST /api/device/changedevice", order);

    // Moves the date alone, 5 minutes being 300,000 ms, and leaves the timers real so that
    // requests still run. The code is asked for after the jump, so the order has aged but the code
    // hasn't.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + minutes * 60_000 });
    onTestFinished(() => void vi.useRealTimers());
    await next.read("POST usersRecovery/getcode", {});
    // Waits for the event before the code is sent, since it may fire before the reply is back.
    // once resolves with the list of arguments, hence the array around the expected one.
    const moved = once(server.events, "deviceMoved");
    await next.read("POST usersRecovery/verifycm", { code: await mailedDigest() });
    expect(await moved).toMatchObject([{ udid: ada.udid, clearData }]);
  },
);

test("a code that was mailed for a sign-in confirms no PIN that somebody has chosen there since", async () => {
  const ada = await signUpRaw(server);
  const phone = await openRawDevice(server);
  await ada.change("POST questions/phrase", { phrase: PHRASE });
  askForCode(ada);
  // The token from before the sign-in. It is put back further down, so that the PIN is chosen by a
  // device that isn't half way in.
  const stranger = phone.token;
  phone.token = await phone.read("POST users/confirmlogin", byPinOf(ada), "authToken");
  await phone.read("POST usersRecovery/getcode", {});
  const code = await mailedDigest();

  phone.token = stranger;
  const password = await passwordDigest(ada.number, "5678");
  await choosePin(ada, phone, { RecoveryType: "phrase", RecoveryMeta: PHRASE, password });
  const chosen = { userNumber: ada.number, pin: await createHash("5678") };
  // Signs in with the new PIN but asks for no other code, so the one sent next still belongs to
  // the first sign-in.
  phone.token = await phone.read("POST users/confirmlogin", chosen, "authToken");
  expect(await phone.ask("POST usersRecovery/verifycm", { code })).toMatchObject(
    refused("expired"),
  );
});

test.each<[string, (ada: RawPerson, next: RawDevice) => Promise<unknown>]>([
  [
    "a new PIN",
    async (ada, next) => {
      await ada.change("POST questions/phrase", { phrase: PHRASE });
      const password = await passwordDigest(ada.number, "5678");
      await choosePin(ada, next, { RecoveryType: "phrase", RecoveryMeta: PHRASE, password });
      // The login at the end of the test reads ada.pin through byPinOf and has to give the PIN
      // just chosen.
      ada.pin = await createHash("5678");
    },
  ],
  [
    "the wish to erase the last phone",
    async (ada, next) => {
      const stranger = next.token;
      next.token = await next.read("POST users/confirmlogin", byPinOf(ada), "authToken");
      await next.read("POST /api/device/changedevice", { deviceUDID: ada.udid, clearData: true });
      // With the earlier token back, the device returns as one that has yet to sign in, while its
      // deferred order stays in the store.
      next.token = stranger;
    },
  ],
])(
  "whoever comes back with %s that waits for the code is asked what becomes of the last phone",
  async (_, begin) => {
    const ada = await signUpRaw(server);
    askForCode(ada);
    const next = await openRawDevice(server);
    await begin(ada, next);
    expect(await next.read("POST users/login", byPinOf(ada), "loginStatus")).toBe("device_change");
  },
);

test.each([false, true])(
  "whoever has forgotten the PIN is told that only the words open the backup, before the last phone is erased (mailed code: %s)",
  async (hasCode) => {
    const ada = await signUpRaw(server);
    await ada.change("POST questions/phrase", { phrase: PHRASE });
    // needsWords asks for an enabled backup with lastCreated and recoveryPhrase, and these make it
    // depend on the PIN. At first cloudPassword is there and no new PIN waits, so it is false.
    const keys = { cloudPassword: "under the PIN", recoveryPhrase: "under the words" };
    server.store.backups.save(ada.number, { isEnabled: true, lastCreated: "today", ...keys });
    if (hasCode) askForCode(ada);
    const { socket, close } = await openRawSocket(server, ada);
    onTestFinished(close);
    socket.on(MOVE_AHEAD, (_: unknown, answer: (isAllStored: boolean) => void) => answer(true));

    const next = await openRawDevice(server);
    const ask = async (pin: string) =>
      (await next.ask("POST users/login", { userNumber: ada.number, pin, clearData: true })).data;
    expect(await ask(ada.pin)).toMatchObject({ isAllStored: true, needsWords: false });
    const password = await passwordDigest(ada.number, "5678");
    await choosePin(ada, next, { RecoveryType: "phrase", RecoveryMeta: PHRASE, password });
    // One that waits for the code would be a wrong PIN on the last phone.
    const answer = { isAllStored: false, needsWords: true, needsNewPin: !hasCode };
    // With a mailed code, deferred.newPin makes needsWords true and needsNewPin false. Without
    // one, needsWords is true because cloudPassword is gone, and the last phone is to get the new
    // PIN. isAllStored is false although the socket would answer true.
    expect(await ask(await createHash("5678"))).toMatchObject(answer);
  },
);
