/*
 * Runs the recovery code on simulated phones against a test server. Most tests begin with
 * strandedAda, which gives Ada a recovery phrase and opens Ben's phone, from which her account is
 * then proven and given a new password. dropRequests cuts chosen requests, and the server's limits
 * and store are changed directly to bring about answers that are hard to get otherwise. The last
 * test needs no server and checks the wording key for a bad new password.
 */
import type { Settings } from "@server/settings";
import { startTestServer } from "@testing/network/server";
import { watchOutputs } from "@testing/outputs";
import { ok } from "@testing/phones/accounts";
import { eventually } from "@testing/phones/chatting";
import { openMessenger, openServer } from "@testing/phones/messenger";
import { dropRequests, openAccountPhone } from "@testing/phones/signIn";
import { expect, onTestFinished, test, vi } from "vitest";
import { passwordDigest } from "@/wire/digest";
import { newPasswordProblem } from "./password/setPassword";

const PHRASE = "seven quiet herons";
const PASSWORD = "correct horse 1";

/**
 * What these modules export is spread into one object, which openMessenger puts on the phone it
 * opens. That is how a test calls phone.proveByPhrase or ada.saveEmail.
 */
async function load() {
  const { load: loadChatting } = await import("@testing/phones/chatting");
  const prove = await import("./proofs/prove");
  const { setForgottenPassword } = await import("./password/setPassword");
  return {
    ...(await loadChatting()),
    ...(await import("@/core/appLock")),
    ...(await import("@/core/typed")),
    ...(await import("./setup/saveMeans")),
    ...(await import("../twoStep/codes")),
    ...(await watchOutputs()),
    ...prove,
    setForgottenPassword,
  };
}

/** Ada has a phrase, and has forgotten the rest. The phone is Ben's, who stays signed in. */
async function strandedAda(limits: Settings["limits"] = {}) {
  // The server keeps reading this very object, so a test that holds on to it can tighten a limit
  // while the server runs.
  const server = await startTestServer({ limits });
  onTestFinished(() => server.stop());
  const ada = await openAccountPhone(server, "Ada");
  await ok(ada.apiService.setRecoveryPhrase({ phrase: PHRASE, PhraseHint: "" }));
  return { ada, phone: await openMessenger(server, "Ben", { load }) };
}

test("a proof wins one new password, and changes nothing of who is signed in here", async () => {
  const { ada, phone } = await strandedAda();
  // Copied, so that a later change to the record can't also change what it is compared with.
  const before = { ...phone.corvelService.get() };
  const verdict = await phone.proveByPhrase(ada.userNumber, PHRASE);
  const token = verdict.kind === "proven" ? verdict.won.token : "";
  const set = () => phone.setForgottenPassword(ada.userNumber, token, PASSWORD);

  // The first try never gets an answer and must not cost the proof: the same token still works
  // once the connection is mended.
  const mend = dropRequests("POST users/changepassword");
  expect(await set()).toMatchObject({ kind: "failed" });
  mend();
  // The two calls run one after the other. The first uses up the token, so the second finds it
  // expired.
  expect([await set(), await set()]).toMatchObject([{ kind: "changed" }, { kind: "expired" }]);
  expect(phone.corvelService.get()).toMatchObject(before);
  expect((await phone.apiService.getUserDetail()).data.userNumber).toBe(phone.userNumber);

  // Her own phone may have left by now, since its password is outdated.
  const question = {
    userNumber: ada.userNumber,
    Password: await passwordDigest(ada.userNumber, PASSWORD),
    udid: ada.device.info.uniqueId,
  };
  // Ben's phone asks about Ada's number and her device, so an "ok" shows that the server now holds
  // the digest of her new password.
  expect((await phone.apiService.verifyPasswordForForgotPin(question)).status).toBe("ok");
});

test("a new password is known to hold though the answer was lost, and with it the proof", async () => {
  const { ada, phone } = await strandedAda();
  const verdict = await phone.proveByPhrase(ada.userNumber, PHRASE);
  const token = verdict.kind === "proven" ? verdict.won.token : "";
  // Here the request arrives and only its answer is lost, so "changed" has to be found out some
  // other way than from that answer.
  dropRequests("POST users/changepassword", "back");
  expect(await phone.setForgottenPassword(ada.userNumber, token, PASSWORD)).toEqual({
    kind: "changed",
  });
});

test("only what the server has judged counts as wrong", async () => {
  const limits: Settings["limits"] = {};
  const { ada, phone } = await strandedAda(limits);
  const guess = () => phone.proveByPhrase(ada.userNumber, "a guess");

  expect(await guess()).toMatchObject({ kind: "refused", text: /doesn’t match/ });
  const mend = dropRequests("POST Account/ssphrase");
  expect(await guess()).toMatchObject({ kind: "failed", text: /Check your connection/ });
  mend();
  // The guess is as wrong as before, but a limit has its own text, and prove.ts turns a refusal
  // with such a text into "failed" instead of "refused".
  limits.wrongSecretsByDevice = 0;
  expect(await guess()).toMatchObject({ kind: "failed", text: /Too many attempts/ });
});

test("whoever changes the recovery email hears that two-step codes still go to the old one", async () => {
  const server = await openServer();
  const ada = await openMessenger(server, "Ada", { load });
  const old = { recoveryEmail: "old@example.org", twoStepEmail: "old@example.org" };
  // Both addresses start out the same, so changing only the recovery email leaves two-step
  // verification on the old one.
  server.store.accounts.update(ada.userNumber, old);
  async function changeTo(Email: string): Promise<void> {
    await ok(ada.apiService.sendRecoveryEmailCode({ Email }));
    await ada.saveEmail(Email, await server.lastMailedCode());
  }
  const notice = expect.stringMatching(/still sends its codes to your old email/);
  await changeTo("new@example.org");
  await eventually(ada.alerts).toEqual([notice]);
  ada.press("Go to settings");
  await eventually(() => ada.moves).toMatchObject([{ routeName: "twoFactorVerification" }]);
  // As that page does, while two-step verification is on.
  await ada.mailSetUpCode("safe@example.org");
  const code = await server.lastMailedCode();
  expect(await ada.confirmSetUp("safe@example.org", code)).toEqual({ kind: "ok" });

  await changeTo("newer@example.org");
  expect(ada.alerts()).toEqual([]);

  // A decoy opens before the answer comes, and whoever uses it hears of no mailbox.
  server.store.accounts.update(ada.userNumber, old);
  const { verifyRecoveryEmail } = ada.apiService;
  // The server's real reply is passed on, but concealing begins before saveEmail sees it. The
  // offer must then wait, and must still come once the chats are opened.
  vi.spyOn(ada.apiService, "verifyRecoveryEmail").mockImplementationOnce(async (sent) => {
    const reply = await verifyRecoveryEmail(sent);
    ada.setConcealing(true, "decoy");
    return reply;
  });
  await changeTo("new@example.org");
  expect(ada.alerts()).toEqual([]);
  ada.openChats(ada.userNumber, ada.typed("2580"));
  await eventually(ada.alerts).toEqual([notice]);
});

// The rows also fix the order of the checks. Two blanks count as empty, not as outer blanks, and a
// blank at the end of the repetition alone counts as a mismatch.
test.each([
  ["  ", "  ", "PASSWORD_CANNOT_BE_EMPTY"],
  ["correct horse 1 ", "correct horse 1 ", "PASSWORD_HAS_OUTER_BLANKS"],
  ["correct horse 1", "correct horse 1 ", "ALERT4"],
  ["correct", "correct", "PASS_STRENGTH_PROMPT"],
  ["correct horse 1", "correct horse 1", undefined],
])("of a new password %j, repeated as %j, is said: %s", (password, repeated, problem) => {
  expect(newPasswordProblem(password, repeated)).toBe(problem);
});
