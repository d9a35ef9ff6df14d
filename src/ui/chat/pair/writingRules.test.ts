/*
 * Checks the three writing rules together against one table. Each row names a situation, gives its
 * differences from a plain chat between friends, and lists the expected area, allowance and note.
 * A change to the order of the rules shows up in the rows where several facts hold at once, such
 * as a limit together with a block.
 */
import { expect, test } from "vitest";
import { NO_LIMITS } from "./limits";
import {
  allowanceLeft,
  showsRequestNote,
  type WritingArea,
  type WritingFacts,
  writingAreaOf,
} from "./writingRules";

/**
 * The baseline: no limits, no blocks and no special role, so a row's result comes from its
 * differences alone.
 */
const FRIENDS: WritingFacts = {
  ...NO_LIMITS,
  imHisFriend: true,
  isStartedByMe: true,
  isBlockedByMe: false,
  isBlockedByFriend: false,
  isNoteToSelf: false,
  isSpamChat: false,
  isSpecial: false,
  isSupport: false,
  isEditing: false,
  isSelecting: false,
  hasPendingContact: false,
};

/**
 * Left is 1 here, so a row can tell a counted allowance from the 0 that means nothing to say.
 */
const stranger = { imHisFriend: false, isUnknown: true, left: 1 };
/**
 * Builds on the stranger and overrides left. Rows spread it first and add their own facts after
 * it, since the later value wins.
 */
const usedUp = { ...stranger, left: 0, isUnknownLimitReached: true };
const request = { isSpamChat: true, isStartedByMe: false };
/**
 * Either block closes the chat; the two together also silence the request note.
 */
const bothBlock = { isBlockedByMe: true, isBlockedByFriend: true };

// biome-ignore format: a table
const CASES: [string, Partial<WritingFacts>, area: WritingArea, left: number, note: boolean][] = [
  ["friends", {}, "composer", 0, false],
  ["a note to self", { ...stranger, ...bothBlock, isNoteToSelf: true }, "composer", 0, false],
  ["a stranger", stranger, "composer", 1, false],
  ["a stranger who has had enough", usedUp, "allowanceUsed", 0, false],
  ["one who has added me since", { ...usedUp, imHisFriend: true }, "composer", 0, false],
  ["an edit at the limit", { ...usedUp, isEditing: true }, "composer", 0, false],
  ["the limit and a block", { ...usedUp, isBlockedByMe: true }, "allowanceUsed", 0, false],
  ["my unanswered request", { imHisFriend: false, isMsgLimitExceeded: true }, "requestLimit", 0, false],
  ["their request", request, "composer", 0, true],
  ["their request, blocked", { ...request, isBlockedByMe: true }, "blockedByMe", 0, true],
  ["blocks both ways", { ...request, ...bothBlock }, "blockedByMe", 0, false],
  ["blocked by a stranger", { ...stranger, isBlockedByFriend: true }, "blockedByFriend", 0, false],
  ["an edit when blocked", { isEditing: true, isBlockedByFriend: true }, "blockedByFriend", 0, false],
  ["an official account", { ...request, ...stranger, isSpecial: true }, "nothing", 0, false],
  ["support", { ...stranger, isSupport: true }, "composer", 0, false],
  ["support that has yet to answer", { ...usedUp, isSupport: true }, "allowanceUsed", 0, false],
  ["a waiting card", { hasPendingContact: true }, "contactCard", 0, false],
  ["selecting", { isSelecting: true, isSpecial: true }, "selection", 0, false],
  ["selecting when blocked", { isSelecting: true, isBlockedByMe: true }, "selection", 0, false],
  ["selecting at the limit", { ...usedUp, isSelecting: true }, "nothing", 0, false],
];

// The rest parameter gathers the last three columns, so their order must match the array compared
// below.
test.each(CASES)("%s", (_, differences, ...expected) => {
  const facts = { ...FRIENDS, ...differences };
  expect([writingAreaOf(facts), allowanceLeft(facts), showsRequestNote(facts)]).toEqual(expected);
});
