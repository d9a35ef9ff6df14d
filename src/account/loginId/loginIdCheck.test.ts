/*
 * Pins down which rule `brokenRule` reports for each sample, or `undefined` for none. Some samples
 * sit right at a limit: 33 letters are one more than the longest allowed.
 */
import { expect, test } from "vitest";
import { brokenRule } from "./loginIdCheck";

test.each([
  ["quiet.otter", undefined],
  ["quiet_otter-7", undefined],
  ["otters", "SHOULD_BE_MINIMUM_7_CHARACTERS"],
  [".1234567", "CANNOT_START_END_DOT"],
  ["quiet.otter.", "CANNOT_START_END_DOT"],
  ["o".repeat(33), "LOGINID_EXCEEDING_32"],
  ["1234567", "MUST_CONTAIN_AT_LEAST_ONE_ALPHABET"],
  ["quiet otter", "SHOULD_BE_ALPHANUMERICS"],
  ["quiet..otter", "CANNOT_CONTAIN_CONSECUTIVE_DOT"],
])("the login ID %j breaks the rule %s", (loginId, rule) => {
  expect(brokenRule(loginId)).toBe(rule);
});
