import { expect, test } from "vitest";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { type AvatarOwner, hidesPicture, initialOf, smallPictureOf } from "./avatarRules";

test.each<[AvatarOwner, string]>([
  [{ isInMyContacts: 1, userName: "bea", userAlias: "Zed" }, "B"],
  [{ isInMyContacts: true, friendName: "amara" }, "A"],
  [{ isInMyContacts: "0", userName: "bea", userAlias: "zed" }, "Z"],
  [{ userAlias: "🦊 Fox" }, "🦊"],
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
    expect(smallPictureOf({ imageUrl })).toBe("");
  },
);
