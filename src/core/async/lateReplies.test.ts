/*
 * Checks when a reply has come too late: a guard compares turn and account, and `withUndo` takes a
 * failed change back only while the same account is signed in.
 */
import { beforeEach, expect, test } from "vitest";
import { globalState } from "../globalState";
import { createReplyGuard } from "./lateReplies";
import { withUndo } from "./undo";

const switchAccount = () => {
  globalState.currentUser = "222222222";
};

beforeEach(() => {
  globalState.currentUser = "111111111";
});

test("an answer is wanted until the question is asked again, dropped, or the account changes", () => {
  const guard = createReplyGuard();
  const [first, second] = [guard.begin(), guard.begin()];
  expect([first(), second()]).toEqual([false, true]);
  guard.cancel();
  expect(second()).toBe(false);
  const third = guard.begin();
  // Turns 1 and 2 were begun and `cancel` took 3, so turn 4 is still the latest here: only the
  // account makes it lapse.
  switchAccount();
  expect(third()).toBe(false);
});

test.each<[string, () => Promise<string>, string[]]>([
  ["accepted", async () => "ok", ["apply", "ok"]],
  ["refused", async () => "no", ["apply", "undo", "no"]],
  ["lost", () => Promise.reject(new Error()), ["apply", "undo", "failed"]],
  [
    "refused after a switch of accounts",
    async () => {
      // The account changes before the refusal is known, so no "undo" step may follow.
      switchAccount();
      return "no";
    },
    ["apply", "no"],
  ],
])("a change that is %s", async (_, request, expected) => {
  const steps: string[] = [];
  const outcome = await withUndo({
    apply: () => steps.push("apply"),
    request,
    undo: () => steps.push("undo"),
    isRefused: (reply) => reply === "no",
  }).catch(() => "failed");
  expect([...steps, outcome]).toEqual(expected);
});
