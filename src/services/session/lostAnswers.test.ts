/*
 * Plays out changes that the server has made though the phone never hears so, and checks that the
 * phone still ends up with what the server holds. The answer gets lost in one of three ways:
 * `losingAnswer` drops it on the way back, a mocked method throws after the real call, or a
 * replaced `fetch` turns it into a 502. The last test instead holds back an outdated answer.
 * Phones catch up in their own time, so their records are polled with `eventually`.
 */
import { watchOutputs } from "@testing/outputs";
import { eventually, textsOf } from "@testing/phones/chatting";
import { befriend, type Messenger, openServer } from "@testing/phones/messenger";
import { load, openGuardedWith } from "@testing/phones/security";
import { dropRequests } from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { formatNumber } from "@/wire/numbers";

/**
 * The imports run at the call, not as the test file loads. Ben mostly needs no more than the plain
 * `load`.
 */
async function loadMore() {
  return {
    ...(await load()),
    ...(await watchOutputs()),
    ...(await import("@/services/security/ownPin")),
    ...(await import("@/services/security/protections")),
    ...(await import("@/account/changePin/decoyPin")),
    ...(await import("@/account/changePin/savePin")),
    ...(await import("@/account/credentials/savePassword")),
    ...(await import("@/account/loginId/saveLoginId")),
    ...(await import("@/account/recovery/setup/saveMeans")),
    ...(await import("@/account/twoStep/codes")),
    ...(await import("@/services/contacts")),
    ...(await import("@/services/contacts/addByNumber")),
    ...(await import("@/services/contacts/blocking")),
    ...(await import("@/services/contacts/saveContact")),
    ...(await import("@/messaging/friends/lookup")),
    ...(await import("@/settings/profile/saveName")),
  };
}

/** The request arrives, and its answer is lost. Gives how the change ended for its caller. */
async function losingAnswer(request: string, change: () => Promise<unknown>): Promise<unknown> {
  const mend = dropRequests(request, "back");
  // A rejection becomes the text "failed", so the line is mended either way and callers can
  // compare outcomes.
  const outcome = await change().catch(() => "failed");
  mend();
  return outcome;
}

// The rows run in order on one account: the decoy PIN has to be on before switching it off can
// show as a change.
test("a change to the account that the server made without an answer is soon read here", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  const ben = await openGuardedWith(server, load, "Ben");
  await befriend(ada, ben);
  const email = "ada@example.org";
  const answers = [0, 1, 2].map((index) => ({ index, answer: "blue" }));

  for (const [request, change, held] of [
    ["PUT users", () => ada.saveName("Countess"), { userName: "Countess" }],
    ["POST users/createid", () => ada.saveLoginId("ada.quill"), { userLoginID: "ada.quill" }],
    [
      "POST users/reversepin",
      () => ada.setProtection("isReversePinEnabled", true),
      { isReversePinEnabled: true },
    ],
    ["PUT users", () => ada.saveDecoyPin("1111"), { isDecoyPinEnabled: true }],
    ["PUT users", () => ada.switchOffDecoyPin(), { isDecoyPinEnabled: false }],
  ] as const) {
    await losingAnswer(request, change);
    await eventually(ada.corvelService.get).toMatchObject(held);
  }
  // The new name has to reach Ada's friends too, although her phone never heard that it was
  // accepted.
  await eventually(() => ben.dbService.getFriendByNumber(ada.userNumber)).toMatchObject({
    userAlias: "Countess",
  });

  // Whoever sent a used-up code again would be refused.
  await ada.apiService.sendRecoveryEmailCode({ Email: email });
  // Read before the next mail goes out, as only the latest code can be asked for.
  const recoveryCode = await server.lastMailedCode();
  await ada.mailSetUpCode(email);
  // Without this wait, the recovery code could be read a second time and pass for the set-up code.
  await eventually(server.lastMailedCode).not.toBe(recoveryCode);
  const setUpCode = await server.lastMailedCode();
  for (const [request, change, outcome] of [
    ["POST questions/set", () => ada.saveQuestions(answers), undefined],
    ["POST UsersRecovery/recoemailvf", () => ada.saveEmail(email, recoveryCode), undefined],
    ["POST UsersRecovery/verifyem", () => ada.confirmSetUp(email, setUpCode), { kind: "ok" }],
  ] as const) {
    // These callers must not notice the loss: a rejection would give "failed" here instead of the
    // row's outcome. The request is the message that names the failing row.
    expect(await losingAnswer(request, change), request).toEqual(outcome);
  }
  // The same code once more: it is used up by now, yet the caller still has to get "ok".
  expect(await ada.confirmSetUp(email, setUpCode)).toEqual({ kind: "ok" });
  await ada.mailSetUpCode(email);
  // The counterpart: with two-step already on, a wrong code must still be refused and not taken
  // for a repeated success.
  expect(await ada.confirmSetUp(email, "000000")).toMatchObject({ kind: "refused" });
  expect(ada.corvelService.get()).toMatchObject({
    isRecoverySQAdded: true,
    isRecoveryEmailAdded: true,
    isEnabledTwoFactor: true,
  });
});

test("a new PIN or password whose answer is lost leaves no phone with the old one", async () => {
  const ada = await openGuardedWith(await openServer(), loadMore);
  const { apiService } = ada;
  const { ApiError } = await import("@/api/errors");
  const { changepin, getAuthToken } = apiService;
  // The real method runs first, so the server has the new PIN before the caller sees a network
  // error.
  vi.spyOn(apiService, "changepin").mockImplementationOnce(async (change) => {
    await changepin(change);
    throw new ApiError("network", "The answer was lost");
  });
  expect(await ada.savePin("1357")).toEqual({ isStored: true });

  // The first answer that tells which password holds is lost too. The old token has ended with the change.
  vi.spyOn(apiService, "getAuthToken").mockImplementationOnce(async (force) => {
    await getAuthToken(force);
    throw new ApiError("network", "The answer was lost");
  });
  const password = "correct horse 1";
  const change = () => ada.changePassword(password);
  // With both answers lost, the caller is told that nothing changed, and the phone has to find out
  // later that the new password holds.
  expect(await losingAnswer("POST users/changepassword", change)).toMatchObject({
    isChanged: false,
  });
  await eventually(() => ada.checkPassword(password)).toBe(true);
  // Passes by not throwing. It would also fail if the mocked loss above were still unused, as this
  // call would then run into it.
  await apiService.getAuthToken(true);
});

test("what a proxy says as the server goes down isn't taken for the server's answer", async () => {
  const ada = await openGuardedWith(await openServer(), loadMore);
  // Each entry is struck off at its first match, so one answer per request is lost and a repeat
  // gets through.
  const unheard = new Set(["PUT users", "POST users/changepassword"]);
  const send = globalThis.fetch;
  const spy = vi.spyOn(globalThis, "fetch").mockImplementation(async (url, init) => {
    // Sent before the answer is swapped, so the server has already acted. A PUT to ".../api/users"
    // becomes the key "PUT users".
    const answer = await send(url, init);
    const isLost = unheard.delete(`${init?.method} ${String(url).split("/api/")[1]}`);
    return isLost ? new Response("Bad Gateway", { status: 502 }) : answer;
  });
  onTestFinished(() => spy.mockRestore());

  // Saving a name reports the 502 to its caller, while the password change below settles the
  // question itself and reports success.
  await expect(ada.saveName("Countess")).rejects.toThrow("502");
  await eventually(ada.corvelService.get).toMatchObject({ userName: "Countess" });
  expect(await ada.changePassword("correct horse 1")).toMatchObject({ isChanged: true });
  // An empty set proves that both answers were really lost, so the checks above didn't pass on an
  // undisturbed line.
  expect(unheard).toEqual(new Set());
});

test("both phones soon know how the server keeps a contact, though it never said so", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  const ben = await openGuardedWith(server, load, "Ben");
  const { userNumber } = ben;
  // Gives a function, not a record, so that `eventually` can read the database afresh at each try.
  const known = (phone: Messenger, other: Messenger) => () =>
    phone.dbService.getFriendByNumber(other.userNumber);
  async function toggleBlock(button: string): Promise<unknown> {
    // Not awaited yet: the change goes on only once the button is pressed, and waiting for it
    // first would hang.
    const asking = ada.toggleBlock(ben);
    await eventually(() => ada.press(button)).toBeUndefined();
    return asking;
  }

  // Asked for once more, this does all that was left undone.
  const add = () => ada.addByNumber({ userNumber, name: "Benny", sendRequest: true });
  // The loss shows as a status here, not as a rejection, and the contact has to be added again by
  // hand.
  expect(await losingAnswer("POST userFriend", add)).toMatchObject({ status: "ERROR" });
  expect(await add()).toMatchObject({ status: "OK" });
  // Two tries must leave a single text in the chat, not one for each.
  await eventually(() => textsOf(ben, ada)).toHaveLength(1);
  async function removeAll(): Promise<unknown> {
    await ada.saveContact(userNumber, "Benny");
    // The row before has already made this false. Unless Ben sees it true again, the final check
    // could pass without the removal having reached him.
    await eventually(known(ben, ada)).toMatchObject({ imHisFriend: true });
    const removing = ada.friendsService.removeAllContacts();
    await eventually(() => ada.press("Yes")).toBeUndefined();
    return removing;
  }

  // `here` is what Ada's phone must hold of Ben, `there` what Ben's must hold of Ada. Each row
  // starts from the state the last one left: "Benjamin" is blocked, unblocked and then removed,
  // which turns his name back into the formatted number.
  for (const [request, change, here, there] of [
    [
      "PUT UserFriend",
      () => ada.renameContact(userNumber, "Benjamin"),
      { userName: "Benjamin" },
      { imHisFriend: true },
    ],
    [
      "POST UserFriend/block",
      () => toggleBlock("Block"),
      { isBlockedByMe: true },
      { isBlockedByFriend: true },
    ],
    [
      "POST UserFriend/unblock",
      () => toggleBlock("Yes"),
      { isBlockedByMe: false },
      { isBlockedByFriend: false },
    ],
    [
      "POST UserFriend/unfreind",
      () => ada.friendsService.removeFriend(ben, { isDelete: true, skipConfirm: true }),
      { isInMyContacts: false, userName: formatNumber(userNumber) },
      { imHisFriend: false },
    ],
    [
      "POST userFriend/unfriendall",
      removeAll,
      { isInMyContacts: false, userName: formatNumber(userNumber) },
      { imHisFriend: false },
    ],
  ] as const) {
    // The outcome is ignored, as it may differ from row to row; what counts is what both phones
    // store.
    await losingAnswer(request, change);
    await eventually(known(ada, ben)).toMatchObject(here);
    await eventually(known(ben, ada)).toMatchObject(there);
  }
});

test("a contact isn't taken to be kept as before by a question from before the change", async () => {
  const server = await openServer();
  const ada = await openGuardedWith(server, loadMore);
  const ben = await openGuardedWith(server, load, "Ben");
  await befriend(ada, ben);
  const { userNumber } = ben;
  // A genuine answer from before the rename, kept to be delivered after it.
  const before = await ada.apiService.getUserReferral(userNumber);
  let answer = () => {};
  const answered = new Promise<typeof before>((resolve) => {
    answer = () => resolve(before);
  });
  // Only the next call gets the held answer; those after it reach the server.
  vi.spyOn(ada.apiService, "getUserReferral").mockReturnValueOnce(answered);
  // Left pending on purpose: it can't finish before `answer` is called, by which time the rename
  // is through.
  const earlier = ada.getFriendFromServer(userNumber);
  await losingAnswer("PUT UserFriend", () => ada.renameContact(userNumber, "Benjamin"));
  // Gives the phone time to ask, and to get the same answer.
  await delay(100);
  answer();
  // The outdated answer has to be dealt with before the name is checked, or the check could pass
  // before any harm is done.
  await earlier;
  await eventually(() => ada.dbService.getFriendByNumber(userNumber)).toMatchObject({
    userName: "Benjamin",
  });
});
