/*
 * Checks the avatar rules with tables of records and expected results: the initial, whether a
 * picture is hidden, and which address `faceOf` picks for a size. The small pictures are mostly
 * headers from `jpegOf` with a chosen side, so no real image is needed.
 */
import { expect, test } from "vitest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { type AvatarOwner, faceOf, hidesPicture, initialOf } from "./avatarRules";

// Flags come as 1, true or text, and "0" counts as off, so that record falls back to its alias.
test.each<[AvatarOwner, string]>([
  [{ isInMyContacts: 1, userName: "bea", userAlias: "Zed" }, "B"],
  [{ isInMyContacts: true, friendName: "amara" }, "A"],
  [{ isInMyContacts: "0", userName: "bea", userAlias: "zed" }, "Z"],
  [{ userAlias: "🦊 Fox" }, "🦊"],
  [{ userAlias: "🇧🇷 Ana" }, "🇧🇷"],
  [{ userNumber: OFFICIAL_NUMBERS.support, userAlias: "Help" }, "Y"],
  [{}, ""],
])("the initial of %j is %j", (user, initial) => {
  expect(initialOf(user)).toBe(initial);
});

test.each<[AvatarOwner, boolean]>([
  [{ imHisFriend: true }, false],
  [{ imHisFriend: true, isBlockedByFriend: 1 }, true],
  [{ imHisFriend: "false" }, true],
  [{ userNumber: OFFICIAL_NUMBERS.marketing }, false],
])("the picture of %j is hidden: %s", (user, isHidden) => {
  expect(hidesPicture(user)).toBe(isHidden);
});

test.each(["../../library/log.png", "file:///cache/secret.png"])(
  "a peer's picture %j shows nothing",
  (imageUrl) => {
    // The empty text says that no small picture is stored. With `undefined` the result would be
    // empty even for a good address.
    expect(faceOf({ imageUrl }, "").picture).toBe("");
  },
);

/** The beginning of a picture, which says how large it is. `ahead` stands before that. */
function jpegOf(side: number, ahead = ""): string {
  // Side 75 is 4b in hex, padded to 004b and doubled to 004b004b for both dimensions.
  const frame = `ffc0001108${side.toString(16).padStart(4, "0").repeat(2)}03`;
  return `data:image/jpeg;base64,${Buffer.from(`ffd8${ahead}${frame}`, "hex").toString("base64")}`;
}

const SMALL = jpegOf(75);
const imageUrl = "https://a.example/whole.jpeg";

test.each([
  ["in a row", SMALL, 45, SMALL, undefined],
  ["in a row, before it is read", undefined, 45, "", undefined],
  ["in a row, without a small one", "", 45, imageUrl, undefined],
  ["on a profile", SMALL, 120, imageUrl, SMALL],
])("a friend's face %s", (_, atHand, size, picture, meanwhile) => {
  // 45 lies below the limit of 60 and 120 above it. `toEqual` treats a missing `meanwhile` like an
  // undefined one.
  expect(faceOf({ imageUrl }, atHand, size)).toEqual({ picture, meanwhile });
});

const TABLE = "ffdb0004ffff";
const SMALL_FRAME = "ffc0001108004b004b03";

// In the row of two sizes a small frame stands ahead of one of 16,000, and the picture must still
// be refused.
test.each([
  ["behind tables", jpegOf(75, TABLE), true],
  ["of a whole phone's memory", jpegOf(16_000, TABLE), false],
  ["of two sizes", jpegOf(16_000, `ff010004ffff${SMALL_FRAME}`), false],
  ["without a size", "data:image/jpeg;base64,/9j/AAAA", false],
  ["with blanks inside", SMALL.replace("/9j/", "/9j/ "), false],
  ["of another kind", "data:image/webp;base64,UklGRg==", false],
])("a friend's small picture %s is drawn: %s", (_, picture, isDrawn) => {
  expect(faceOf({}, picture).picture).toBe(isDrawn ? picture : "");
});
