import { expect, test } from "vitest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { type AvatarOwner, faceOf, hidesPicture, initialOf } from "./avatarRules";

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
    expect(faceOf({ imageUrl }, "").picture).toBe("");
  },
);

const SMALL = "data:image/jpeg;base64,/9j/small";
const imageUrl = "https://a.example/whole.jpeg";

test.each([
  ["in a row", SMALL, 45, SMALL, undefined],
  ["in a row, before it is read", undefined, 45, "", undefined],
  ["in a row, without a small one", "", 45, imageUrl, undefined],
  ["on a profile", SMALL, 120, imageUrl, SMALL],
])("a friend's face %s", (_, atHand, size, picture, meanwhile) => {
  expect(faceOf({ imageUrl }, atHand, size)).toEqual({ picture, meanwhile });
});
