/*
 * Pins down the wording a person reads when work fails: sample errors go through `failureText` and
 * two sign-in and set-up counterparts, and the server's own list of refusal reasons is compared
 * with the app's texts.
 */
import { REASONS } from "@server/refusal";
import { expect, test } from "vitest";
import { signInFailureText } from "@/account/login/flow/refusals";
import { stepFailureText } from "@/account/widgets/stepFailureText";
import { DeadlineError } from "@/core/async/deadline";
import { findText } from "@/core/texts";
import { SqlError, SqlErrorCode } from "@/device/errors";
import { SocketDownError } from "@/transport";
import { ApiError, RefusalError } from "./errors";
import { failureText } from "./refusalText";

// The "not-sent" row counts as a fault of the line in `isFaultOfLine`, yet `failureText` must not
// blame the connection, since nothing left the device. A refusal that is plain text comes through
// unchanged, hence the anchored pattern.
test.each([
  [/connection/, new ApiError("network", "no line")],
  [/^That didn’t work/, new ApiError("not-sent", "The PIN was changed on another device")],
  [/connection/, new SocketDownError()],
  [/connection/, new DeadlineError("The server took over 10 ms")],
  [/^Too old$/, new RefusalError("Too old")],
  [/Free some space/, new SqlError(SqlErrorCode.quota, "database or disk is full")],
  [/Free some space/, new DOMException("The disk is full.", "QuotaExceededError")],
  [/^That didn’t work/, new SqlError(SqlErrorCode.constraint, "UNIQUE constraint failed")],
])("a person reads %s after %s", (text, error) => {
  expect(failureText(error)).toMatch(text);
});

test.each([
  (error: unknown) => stepFailureText("Setting the account up", error),
  signInFailureText,
])("nobody is told to free space because the server was slow", (textOf) => {
  expect(textOf(new DeadlineError("The server took over 10 ms"))).toMatch(/connection/);
});

test("every refusal that a person may read is in his language", () => {
  const isForAppAlone = ["key_changed", "push_not_possible"];
  const unworded = Object.keys(REASONS).filter((reason) => findText(reason) === undefined);
  // `toEqual` also compares order, so the exceptions must stand as `REASONS` lists them. A new
  // reason without a text fails here.
  expect(unworded).toEqual(isForAppAlone);
});
