import type { Settings } from "@server/settings";
import { startTestServer } from "@testing/network/server";
import { ok } from "@testing/phones/accounts";
import { openMessenger } from "@testing/phones/messenger";
import { dropRequests, openAccountPhone } from "@testing/phones/signIn";
import { expect, onTestFinished, test } from "vitest";
import { passwordDigest } from "@/wire/digest";
import { newPasswordProblem } from "./password/setPassword";

const PHRASE = "seven quiet herons";
const PASSWORD = "correct horse 1";

async function load() {
  const { load: loadChatting } = await import("@testing/phones/chatting");
  const prove = await import("./proofs/prove");
  const { setForgottenPassword } = await import("./password/setPassword");
  return { ...(await loadChatting()), ...prove, setForgottenPassword };
}

/** Ada has a phrase, and has forgotten the rest. The phone is Ben's, who stays signed in. */
async function strandedAda(limits: Settings["limits"] = {}) {
  const server = await startTestServer({ limits });
  onTestFinished(() => server.stop());
  const ada = await openAccountPhone(server, "Ada");
  await ok(ada.apiService.setRecoveryPhrase({ phrase: PHRASE, PhraseHint: "" }));
  return { ada, phone: await openMessenger(server, "Ben", { load }) };
}

test("a proof wins one new password, and changes nothing of who is signed in here", async () => {
  const { ada, phone } = await strandedAda();
  const before = { ...phone.corvelService.get() };
  const verdict = await phone.proveByPhrase(ada.userNumber, PHRASE);
  const token = verdict.kind === "proven" ? verdict.won.token : "";
  const set = () => phone.setForgottenPassword(ada.userNumber, token, PASSWORD);

  const mend = dropRequests("POST users/changepassword");
  expect(await set()).toMatchObject({ kind: "failed" });
  mend();
  expect([await set(), await set()]).toMatchObject([{ kind: "changed" }, { kind: "expired" }]);
  expect(phone.corvelService.get()).toMatchObject(before);
  expect((await phone.apiService.getUserDetail()).data.userNumber).toBe(phone.userNumber);

  // Her own phone may have left by now, since its password is outdated.
  const question = {
    userNumber: ada.userNumber,
    Password: await passwordDigest(ada.userNumber, PASSWORD),
    udid: ada.device.info.uniqueId,
  };
  expect((await phone.apiService.verifyPasswordForForgotPin(question)).status).toBe("ok");
});

test("a new password is known to hold though the answer was lost, and with it the proof", async () => {
  const { ada, phone } = await strandedAda();
  const verdict = await phone.proveByPhrase(ada.userNumber, PHRASE);
  const token = verdict.kind === "proven" ? verdict.won.token : "";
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
  limits.wrongSecretsByDevice = 0;
  expect(await guess()).toMatchObject({ kind: "failed", text: /Too many attempts/ });
});

test.each([
  ["  ", "  ", "PASSWORD_CANNOT_BE_EMPTY"],
  ["correct horse 1 ", "correct horse 1 ", "PASSWORD_HAS_OUTER_BLANKS"],
  ["correct horse 1", "correct horse 1 ", "ALERT4"],
  ["correct", "correct", "PASS_STRENGTH_PROMPT"],
  ["correct horse 1", "correct horse 1", undefined],
])("of a new password %j, repeated as %j, is said: %s", (password, repeated, problem) => {
  expect(newPasswordProblem(password, repeated)).toBe(problem);
});
