/*
 * Checks which route a signed-in account starts on, what `refreshUser` takes over from the server
 * and what it leaves alone, and what a start still settles after a sign-out or a kill. Most tests
 * open a phone with `openAda`, prepare the server's store or the phone's own record, and then run
 * the refresh or the start under test. Where the timing matters they wrap `updateUser`, so that
 * something changes on the phone between the server's answer and the moment the refresh sees it.
 */
import type { TestServer } from "@testing/network/server";
import { ok, signInRequest } from "@testing/phones/accounts";
import { eventually } from "@testing/phones/chatting";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import type { Corvel } from "@/core/corvel";
import { PINLENGTH } from "@/wire/enums";
import { startRouteOf } from "./startRoute";

// Revealing the app draws, which Node can't.
vi.mock("../firstScreen", () => ({ revealApp() {}, async firstScreenShown() {} }));

/**
 * Four digits and a digest with no second step: the plainest account that gets the lock.
 */
const READY: Corvel = { pin: "digest", digitPin: [..."2580"] };
/**
 * `is2FAVerified` is left out, and that is enough for the second step to count as owed.
 */
const SECOND_STEP: Corvel = { ...READY, isEnabledTwoFactor: 1, email: "ada@example.org" };

// After the name and the account come `isAfterKeyChange`, the expected `isLocked` and the expected
// `routeName`. The rows also fix the order of the checks: missing digits are dealt with before the
// second step is looked at, and a PIN that is missing or unconfirmed goes ahead of the mailed
// code.
test.each<[string, Corvel, boolean, boolean, string | undefined]>([
  ["a known PIN", READY, false, true, undefined],
  ["no digits", { pin: "digest", digitPin: [] }, false, false, "verifyPin"],
  ["a pending second step", SECOND_STEP, false, false, "twoFactorVerification"],
  ["that, for a new PIN", { ...SECOND_STEP, isPinUnconfirmed: true }, false, false, "verifyPin"],
  ["that, and no digest", { ...SECOND_STEP, pin: null }, false, false, "verifyPin"],
  [
    "one whose address isn't known here",
    { ...SECOND_STEP, email: "" },
    false,
    false,
    "twoFactorVerification",
  ],
  ["a key change just ended", READY, true, true, "messages"],
])("the start with %s", (_, user, isAfterKeyChange, isLocked, routeName) => {
  // `toEqual` treats an undefined property like an absent one, so the first row matches a plain `{
  // isLocked: true }`.
  expect(startRouteOf(user, isAfterKeyChange)).toEqual({ isLocked, routeName });
});

/**
 * A test that has to change the server's store passes its own server in; otherwise a new one is
 * opened. What `load` imports is spread into the same object as the phone's services, which is why
 * `ada.refreshUser` stands beside `ada.corvelService`.
 */
async function openAda(server?: TestServer) {
  return openMessenger(server ?? (await openServer()), "Ada", {
    load: async () => ({
      ...(await import("@/core/appLock")),
      ...(await import("./redirect")),
      ...(await import("./refreshUser")),
      ...(await import("./startAccount")),
      ...(await import("@/account/changePin/savePin")),
      ...(await import("@/messaging/keys/keyPairs")),
      ...(await import("@/messaging/keys/rotation")),
      ...(await import("@/services/security/ownPin")),
      ...(await import("@/services/session/completeLogin")),
      ...(await import("@/services/session")),
    }),
  });
}

test("the refresh takes the server's settings, keeps stored keys, and notices a foreign key", async () => {
  const ada = await openAda();
  const routes: unknown[] = [];
  ada.subscribeTo(ada.EListners.navigationListner, (request) => routes.push(request));
  // Puts the pair away before the record is touched; `getUserKeys` must still find its private key
  // there after the refresh.
  await ada.setUserKeys(ada);
  await ada.apiService.updateUser({ hideLastSeen: true });
  await ada.corvelService.set({ privateKey: "" });

  await ada.refreshUser(ada.corvelService.get());
  expect(ada.corvelService.get().hideLastSeen).toBe(true);
  expect(await ada.getUserKeys(ada.userNumber)).toMatchObject({ privateKey: ada.privateKey });
  expect(routes).toEqual([]);

  // Its data may have been put back by whoever has found it, and new keys take the linked devices away.
  await ada.corvelService.set({ publicKey: "another" });
  // With the chats shut, the refresh may notice the foreign key but must ask for no route yet.
  ada.shutChats();
  await ada.refreshUser(ada.corvelService.get());
  expect(routes).toEqual([]);
  ada.openChats(ada.userNumber, ada.pin);
  // Opening the chats is enough to bring the held request, without another refresh. It needn't
  // come at once, hence the poll.
  await expect.poll(() => routes).toHaveLength(1);
  expect(routes).toMatchObject([{ type: "reset", routeName: "DoNotCloseModal" }]);

  // The page has gone, also where the mailed code comes before the chats.
  ada.globalState.showedDoNotCloseModal = true;
  await ada.corvelService.set(SECOND_STEP);
  ada.redirectWithNormalFlow();
  expect(ada.globalState.showedDoNotCloseModal).toBe(false);
});

// The server knows the address while the phone's record doesn't. The refresh has to take over both
// that the step is on and that this phone has passed it, or the next start would send its owner to
// the mailed code.
test("two-step verification whose answer was lost leaves the phone that asked for it in", async () => {
  const server = await openServer();
  const ada = await openAda(server);
  server.store.accounts.update(ada.userNumber, { twoStepEmail: "ada@example.org" });
  await ada.refreshUser(ada.corvelService.get());
  expect(ada.corvelService.get()).toMatchObject({ isEnabledTwoFactor: true, is2FAVerified: true });
});

test("a PIN that is changed here during the refresh isn't taken for news from another device", async () => {
  const server = await openServer();
  const ada = await openAda(server);
  const before = { changedPinDT: "2020-01-01T00:00:00Z", changedPinBy: "yarvo" };
  server.store.accounts.update(ada.userNumber, before);
  // The phone keeps the moment as a string of seconds, here "1577836800" for the first of January
  // 2020. Both sides agree before the refresh, so only the change made during it could be mistaken
  // for news.
  await ada.corvelService.set({ changedPinDT: String(Date.parse(before.changedPinDT) / 1000) });
  const { updateUser } = ada.apiService;
  // The real reply is fetched first and the PIN is saved after that, so the refresh gets an answer
  // that is older than the phone's own PIN. Later calls go to the real `updateUser` again.
  vi.spyOn(ada.apiService, "updateUser").mockImplementationOnce(async (sent) => {
    const reply = await updateUser(sent);
    await ada.savePin("135790");
    return reply;
  });
  await ada.refreshUser(ada.corvelService.get());
  // Six is the length of "135790": the older reply hasn't put the former length back.
  expect(ada.globalState.digitPin).toBe(6);
  expect(ada.globalState.isPinChanged).toBeFalsy();
});

test("keys that are changed here during the refresh aren't taken for foreign ones", async () => {
  const ada = await openAda();
  const routes: unknown[] = [];
  ada.subscribeTo(ada.EListners.navigationListner, (request) => routes.push(request));
  const { updateUser } = ada.apiService;
  // The server has answered before the keys change, so the refresh must not measure that answer
  // against the keys as they were when it began.
  vi.spyOn(ada.apiService, "updateUser").mockImplementationOnce(async (sent) => {
    const reply = await updateUser(sent);
    await ada.initKeyChangeProcessV2();
    return reply;
  });
  await ada.refreshUser(ada.corvelService.get());
  expect(routes).toEqual([]);
});

test("a longer PIN from another device is asked for once the server has said so, at each start", async () => {
  const server = await openServer();
  let ada = await openAda(server);
  // Gives the record the phone's own four-digit PIN, so that the six expected below can come only
  // from the server.
  await ada.corvelService.set(await ada.pinFields([...ada.pin]));
  const change = { changedPinDT: new Date().toISOString(), changedPinBy: "yarvo" };
  const { accounts, secrets } = server.store;
  accounts.update(ada.userNumber, { ...change, pinStatus: PINLENGTH.SIX });
  // This phone's PIN is no longer the account's.
  secrets.save(ada.userNumber, { pin: secrets.hashOf(ada.userNumber, "password") ?? "" });
  server.store.devices.oweNewPin({ account: ada.userNumber, udid: "laptop" });
  expect(ada.globalState.digitPin).toBe(4);
  // The second round restarts the phone. Having been told once mustn't pass for having entered the
  // new PIN, which nobody does in between.
  for (const start of ["first", "next"]) {
    if (start === "next") ada = await ada.restart();
    await ada.corvelService.init();
    await ada.refreshUser(ada.corvelService.get());
    expect(ada.globalState).toMatchObject({ isPinChanged: true, digitPin: 6 });
  }
});

test("a PIN that was changed before the sign-in is no news at the next start", async () => {
  const server = await openServer();
  const ada = await openAda(server);
  const changed = { changedPinDT: "2020-01-01T00:00:00Z", changedPinBy: "yarvo" };
  server.store.accounts.update(ada.userNumber, changed);
  const outcome = await ok(ada.apiService.loginUser(await signInRequest(ada, ada)));
  // Only a successful outcome carries the record that `proceedUser` needs, so anything else stops
  // here with a clear message.
  if (outcome.loginStatus !== "success") throw new Error("The account is on another device");
  const { password, publicKey, privateKey } = ada;
  // The record comes from the server after the change of 2020 and already contains it. The refresh
  // below brings the same change once more, which must not count as new.
  await ada.proceedUser({
    record: outcome.data,
    digitPin: [...ada.pin],
    password,
    token: await ok(ada.apiService.nodeAuth(ada)),
    localUser: { publicKey, privateKey },
    deferSocket: true,
  });

  await ada.refreshUser(ada.corvelService.get());
  expect(ada.globalState.isPinChanged).toBeFalsy();
});

test("a reply that comes after the sign-out is saved nowhere", async () => {
  const ada = await openAda();
  const { updateUser } = ada.apiService;
  // `finally` passes the reply on unchanged, but only after the account has been cleared. A
  // refresh that saved it then would fill the emptied record again.
  vi.spyOn(ada.apiService, "updateUser").mockImplementation((body) =>
    updateUser(body).finally(ada.corvelService.clear),
  );
  await ada.refreshUser(ada.corvelService.get());
  expect(ada.corvelService.get()).toEqual({});
});

test("the business link that started the app is followed once, however often it starts over", async () => {
  const ada = await openAda();
  // The device names the same link at each call, so only the app's own memory can keep the second
  // start from looking it up again.
  vi.spyOn(ada.device.links, "getInitialURL").mockReturnValue("https://y.example/business/key");
  const lookedUp = vi.spyOn(ada.apiService, "getBizLinkInfo");
  await ada.sessionOperations.signoutProcess();
  ada.startSignedOut();
  ada.startSignedOut();
  expect(lookedUp).toHaveBeenCalledOnce();
});

test("files that a kill has left of what was erased go at the next start, also if nobody signs in", async () => {
  const ada = await openAda();
  const file = `${ada.globalState.directoryUrl}/letter.pdf`;
  await ada.device.files.write(file, "bytes");
  await ada.dbService.addMediaUpdates({ created: "1", type: "document", content: file });
  await ada.sessionOperations.signoutProcess();
  // Nobody is signed in by now, so the clearing can't lean on a current account. It may go on
  // after the call has returned, hence `eventually`.
  ada.startSignedOut();
  await eventually(() => ada.device.files.exists(file)).toBe(false);
});

test("the friends of an account whose deletion a kill cut short are told by the next start", async () => {
  const server = await openServer();
  const ada = await openAda(server);
  const ben = await openMessenger(server, "Ben");
  await befriend(ada, ben);
  const { userNumber } = ada;
  // Builds what a kill leaves half done: the deletion is asked for, the server has deactivated the
  // account, and the removal is still noted as owed.
  await ada.prefs.DELETION_ASKED.of(userNumber).save(true);
  await ada.apiService.deactivate();
  await ada.prefs.REMOVAL_OWED.of(userNumber).save(true);

  const later = await ada.restart();
  // The restarted phone is taken off the line first, so that what reaches Ben is the work of
  // `startSignedIn` and not of the restart.
  later.transport.disconnectSocket();
  later.transport.holdOffline();
  await later.startSignedIn(later.corvelService.get());
  await eventually(() => ben.dbService.getFriendByNumber(userNumber)).toBeFalsy();
  expect(await later.dbService.getUserByYarvoNumber(userNumber)).toBeNull();
});
