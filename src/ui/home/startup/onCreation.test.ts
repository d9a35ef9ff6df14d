/*
 * Signs an account in on a second phone while chosen requests are lost, then calls startHome and
 * checks that the home screen's chores make up for it. dropRequests makes a request fail until the
 * function it returns is called, so each test drops, signs in, mends and only then starts. The
 * modules under test are imported after the phone is opened, because an import gives those of the
 * phone opened last. What the old phone was told is read from its events or from the server's
 * record of the device.
 */
import type { TestServer } from "@testing/network/server";
import { backUp, backupFriends, signInOnNewPhone, switchOn } from "@testing/phones/backup";
import { eventually, say } from "@testing/phones/chatting";
import {
  adaSignedIn,
  dropRequests,
  openOtherPhone,
  type SignInPhone,
  signInOn,
} from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";

test("a backup that the server could not name at the sign-in is offered over the first chats", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "first");
  await switchOn(ada);
  await backUp(ada);

  // The loss covers the sign-in alone. Were it mended earlier, the offer could already stand
  // before startHome and the test would prove nothing.
  const mend = dropRequests("POST Backup/setting");
  const phone = await signInOnNewPhone(server, ada, ada.pin);
  mend();
  expect(phone.RestoreOfferStore.shouldShowGate()).toBe(false);
  // The modules of the phone that was opened last.
  const { startHome } = await import("./onCreation");
  startHome();
  await eventually(phone.RestoreOfferStore.shouldShowGate).toBe(true);
});

test("an order to the old phone to erase its data that was lost at the sign-in is given again", async () => {
  const { server, ada } = await adaSignedIn();
  // The old phone stays online here, so the repeated order reaches it as an event.
  const told = ada.heardOn(ada.EListners.DEVICE_CHANGE_EVENT);
  const phone = await openOtherPhone(server);
  // The sign-in succeeds without this request. No time passes before the start, so the order is
  // repeated without a question, unlike in the tests that let 20 minutes go by.
  const mend = dropRequests("POST device/changedevice");
  expect(await signInOn(phone, ada, true)).toEqual({ kind: "signedIn" });
  mend();
  const { startHome } = await import("./onCreation");
  startHome();
  await eventually(() => told).toMatchObject([{ clearData: true }]);
});

/**
 * Only Date is replaced, so timeouts and polling run on in real time. Twenty minutes put Date
 * 1,200,000 ms ahead, where it stands still until the test ends.
 */
function passMinutes(count: number): void {
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + count * 60_000 });
}

/** Ada has the old phone, now off, erased: all that was there is stored. */
async function signInToErase(phone: SignInPhone, ada: SignInPhone) {
  const signIn = new phone.SignIn(ada.userNumber);
  const asked = await signIn.onLoginPin(ada.pin);
  // Any other outcome goes back to the caller unchanged, so a test that expects "signedIn" or
  // "failed" shows what came instead.
  if (asked.kind !== "deviceChange") return asked;
  const names = { data: "", deviceID: "", deviceToken: "" };
  // The old phone is off and can't say what it has stored, so the answer is given here. It has to
  // be in place before the sign-in goes on.
  vi.spyOn(phone.apiService, "loginUserToErase").mockResolvedValue({
    status: "ok",
    data: { loginStatus: "device_change", ...names, isAllStored: true },
  });
  await signIn.isAllStored();
  return signIn.confirmDeviceChange({ ...asked.other, isDeleteData: true });
}

/**
 * A way has to leave the phone signed in and the server's record of the old one not yet marked for
 * erasure.
 */
type Way = (phone: SignInPhone, ada: SignInPhone, server: TestServer) => Promise<void>;

test.each<[string, Way]>([
  [
    "the mailed code came late",
    async (phone, ada, server) => {
      server.store.accounts.update(ada.userNumber, { twoStepEmail: "ada@example.org" });
      const { mailSignInCode, passSecondStep } = await import("@/account/twoStep/codes");
      await signInToErase(phone, ada);
      passMinutes(20);
      // The code is mailed after the clock has moved, so it is the sign-in that is 20 minutes old,
      // not the code.
      await mailSignInCode();
      expect(await passSecondStep(await server.lastMailedCode())).toEqual({ kind: "ok" });
    },
  ],
  [
    "the app was closed amid the sign-in",
    async (phone, ada) => {
      const mend = dropRequests("POST users/confirmlogin", "back");
      // The first attempt fails at its confirmation and the second goes through, without any time
      // passing in between.
      expect(await signInToErase(phone, ada)).toMatchObject({ kind: "failed" });
      mend();
      expect(await signInToErase(phone, ada)).toEqual({ kind: "signedIn" });
    },
  ],
  [
    "the line came back late",
    async (phone, ada) => {
      const mend = dropRequests("POST device/changedevice");
      expect(await signInToErase(phone, ada)).toEqual({ kind: "signedIn" });
      mend();
      passMinutes(20);
    },
  ],
])("whoever wanted the old phone erased is asked again if %s", async (_, signIn) => {
  const { server, ada } = await adaSignedIn();
  await ada.goOffline();
  const phone = await openOtherPhone(server);
  await signIn(phone, ada, server);
  // Reads the server's record of the old device. Without a record this is undefined, so the check
  // for false below also proves that the record is there.
  const isErased = () =>
    server.store.devices.find({ account: ada.userNumber, udid: ada.device.info.uniqueId })
      ?.clearData;
  expect(isErased()).toBe(false);

  const { startHome } = await import("./onCreation");
  startHome();
  const question = [expect.stringContaining("haven’t been erased")];
  await eventually(phone.alerts).toEqual(question);
  // A lock takes the question away, and is no answer.
  const { demandPin } = await import("@/services/lock/lock");
  // The lock clears the alert while the wish stays open, so the same question has to return once
  // the PIN is accepted.
  demandPin();
  expect(phone.alerts()).toEqual([]);
  expect(await phone.handlePinCallback(ada.pin)).toEqual({ isAccepted: true });
  await eventually(phone.alerts).toEqual(question);
  phone.press("Erase");
  await eventually(isErased).toBe(true);
  // Neither this start nor the next one asks again.
  startHome();
  // That nothing comes can't be polled for, so the chores get 200 ms in which a second question
  // would show.
  await delay(200);
  expect(phone.alerts()).toEqual([]);
});

/** Ada's phone, which asks on its first screen whether the old one is to be erased after all. */
async function askedAgain() {
  const { server, ada } = await adaSignedIn();
  await ada.goOffline();
  const phone = await openOtherPhone(server);
  const mend = dropRequests("POST device/changedevice");
  await signInToErase(phone, ada);
  mend();
  // The wait is what turns a silent repeat of the order into a question.
  passMinutes(20);
  const { startHome } = await import("./onCreation");
  const { untoldMove } = await import("@/account/login/flow/deviceMove");
  startHome();
  await eventually(phone.alerts).toHaveLength(1);
  const former = { account: ada.userNumber, udid: ada.device.info.uniqueId };
  const isErased = () => server.store.devices.find(former)?.clearData;
  // Reads the wish that is still stored for the account; it is undefined once no move is left to
  // report.
  const wantsErased = () => untoldMove(ada.userNumber)?.isDeleteData;
  return { phone, startHome, isErased, wantsErased };
}

test("a yes that doesn't get through is said to have failed, and holds at the next start", async () => {
  const { phone, startHome, isErased } = await askedAgain();
  // The request is dropped anew, since askedAgain has already mended the line.
  const mend = dropRequests("POST device/changedevice");
  phone.press("Erase");
  await eventually(phone.alerts).toEqual([expect.stringMatching(/connection/)]);
  mend();
  startHome();
  await eventually(isErased).toBe(true);
  // The one alert is still that of the failed attempt: the second start erases without asking
  // again.
  expect(phone.alerts()).toHaveLength(1);
});

test("a first screen that opens twice asks once, and the first question isn't answered by that", async () => {
  const { phone, startHome, wantsErased } = await askedAgain();
  // Spied on only now, so the call of the first start isn't counted and the single one expected
  // below belongs to the second.
  const telling = vi.spyOn(phone.apiService, "nodeChangeDevice");
  startHome();
  await delay(200);
  expect(phone.alerts()).toHaveLength(1);
  expect(telling).toHaveBeenCalledOnce();
  expect(wantsErased()).toBe(true);
});

test.each([
  ["signs out", {}],
  ["makes way for another", { isSilent: true, makesWay: true }],
])("the question goes unanswered with an account that %s", async (_, how) => {
  const { phone, wantsErased } = await askedAgain();
  await phone.signoutProcess(how);
  expect(phone.alerts()).toEqual([]);
  // The wish outlives the alert, so leaving the account counts neither as a yes nor as a no.
  expect(wantsErased()).toBe(true);
});

test("an earlier server, which doesn't say what the old phone keeps, is told of the move once", async () => {
  const { server, ada } = await adaSignedIn();
  const send = globalThis.fetch;
  // The request still reaches the server. Only a successful answer to the device change is cut
  // down to its status, while failures and other requests pass unchanged.
  const spy = vi.spyOn(globalThis, "fetch").mockImplementation(async (url, init) => {
    const answer = await send(url, init);
    return String(url).endsWith("/device/changedevice") && answer.ok
      ? Response.json({ status: "ok" })
      : answer;
  });
  onTestFinished(() => spy.mockRestore());
  const phone = await openOtherPhone(server);
  expect(await signInOn(phone, ada, true)).toEqual({ kind: "signedIn" });
  const { untoldMove } = await import("@/account/login/flow/deviceMove");
  // No move is left over, so a later start has nothing to report again.
  expect(untoldMove(ada.userNumber)).toBeUndefined();
});
