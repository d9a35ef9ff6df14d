/*
 * Checks which offers are made for six kinds of profile. Each case gives the facts and the
 * expected offer names in one string, and the test joins the names whose flag is true to compare
 * them.
 */
import { expect, test } from "vitest";
import { offersOf, type ProfileFacts } from "./offers";

const FRIEND: ProfileFacts = {
  kind: "person",
  isInMyContacts: true,
  isNamed: true,
  hasChat: true,
  isFromChat: true,
  isLocked: false,
  isClosed: false,
};
/**
 * This still says `isFromChat: true` from the friend, so the case that uses it overrides that.
 */
const STRANGER = { ...FRIEND, isInMyContacts: false, isNamed: false, hasChat: false };
const IN_CHAT = "shortcuts search rename favorite offlineLock theme";
const PERSONAL =
  "sharing voiceFilter blockUponScreenshot verification mute erasing parting clearing deletion";

test.each<[string, ProfileFacts, string]>([
  ["a friend", FRIEND, `${IN_CHAT} ${PERSONAL}`],
  [
    "a friend whose chat a screenshot has locked",
    { ...FRIEND, isLocked: true, isClosed: true },
    `${IN_CHAT.replace("shortcuts search ", "")} ${PERSONAL}`,
  ],
  [
    "a stranger from a contact card",
    { ...STRANGER, isFromChat: false },
    "shortcuts adding sharing blockUponScreenshot parting",
  ],
  ["the team's account", { ...FRIEND, kind: "official" }, "search caution contactUs mute erasing"],
  [
    "the support's account",
    { ...FRIEND, kind: "support" },
    "shortcuts search caution theme verification mute erasing",
  ],
  ["the note to self", { ...FRIEND, kind: "self", isFromChat: false }, "offlineLock theme"],
])("%s", (_who, facts, expected) => {
  // `Object.entries` follows the order in which the properties are written, so moving one in
  // `offersOf` can fail a case even though no flag has changed.
  const offered = Object.entries(offersOf(facts)).flatMap(([name, is]) => (is ? [name] : []));
  expect(offered.join(" ")).toBe(expected);
});
