/*
 * Resolves each ringtone on offer to its address; two sharing one, or a missing file, fail the
 * test.
 */
import { expect, test } from "vitest";
import { RINGTONES } from "@/core/helpers/ringtones";
import { ringtoneUrl } from "./ringtones";

test("every ringtone on offer has a file of its own", () => {
  expect(new Set(RINGTONES.map(ringtoneUrl)).size).toBe(RINGTONES.length);
});
