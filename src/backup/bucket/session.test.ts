/*
 * Checks how a bucket session is judged usable, both by the form and time of its expiry and by
 * whether its parts are complete. The function reads nothing but its argument and the clock, so no
 * stored account is needed. The expiries are built from Date.now() while isUsable asks
 * getAccurateTime(), so the cases hold as long as the two clocks lie close together.
 */
import { expect, test } from "vitest";
import { isUsable } from "./session";

/**
 * Complete but for the expiry, which each test adds. The four parts that must not be empty are
 * filled, so the expiry alone decides in the table below; the empty region plays no part in the
 * verdict.
 */
const SESSION = {
  bucketName: "backups",
  accessKey: "a",
  secretKey: "b",
  sessionToken: "c",
  region: "",
  accelerate: false,
};

/**
 * Gives milliseconds since 1970, with a negative argument for a time that has passed. The table
 * calls it while it is being built, a little before its cases run.
 */
const inSeconds = (seconds: number) => Date.now() + seconds * 1000;

// A session must outlast now by more than the margin of 60 seconds: with 55 left the end less the
// margin lies 5 seconds in the past, with 90 it lies 30 ahead. Plain digits below
// 1,000,000,000,000 are taken as seconds and multiplied by 1000, larger ones as milliseconds.
// Empty text and "soon" can't be read as a date, which counts as a session without an end.
test.each([
  ["a date", new Date(inSeconds(3600)).toISOString(), true],
  ["a date that has passed", new Date(inSeconds(-1)).toISOString(), false],
  ["seconds", String(Math.round(inSeconds(3600) / 1000)), true],
  ["seconds that have passed", String(Math.round(inSeconds(-1) / 1000)), false],
  ["milliseconds, with too little left", String(inSeconds(55)), false],
  ["milliseconds, with enough left", String(inSeconds(90)), true],
  ["nothing", "", true],
  ["no time at all", "soon", true],
])("a session whose end is given as %s", (_what, expiry, isStillUsable) => {
  expect(isUsable({ ...SESSION, expiry })).toBe(isStillUsable);
});

// The empty expiry would pass by itself, as the table shows, so the refusal here can come from
// nothing but the empty token.
test("half a session is none", () => {
  expect(isUsable({ ...SESSION, expiry: "", sessionToken: "" })).toBe(false);
});
