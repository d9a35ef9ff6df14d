/*
 * Pins down three rules about contacts with tables of cases: which entries a search finds, how a
 * person can be reached, and why somebody can't be asked into a group. In the search table the
 * numbers are places in `ENTRIES`, so inserting an entry shifts them.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { ECALLSTATES } from "@/wire/enums";
import { friendProfileFrom } from "@/wire/records/friend";
import { matching } from "./list/search";
import { reachOf } from "./lookup/reach";
import { refusalToJoin } from "./picker/invitable";

const ENTRIES = [
  { userName: "Mary Ann", userNumber: "123456789" },
  { userName: "Room 1 2345", userNumber: "987654321" },
  { groupName: "Annual trip" },
  { userName: "555 666 777", userNumber: "555666777", userAlias: "Zoë" },
  { userName: "Sis", userNumber: "555666888", userAlias: "Zoë", isInMyContacts: true },
  { userName: "علی\u200Cرضا Weiß" },
  { userName: "Jean-Luc O’Neill", userNumber: "700800900" },
  { userName: "Theo (417)" },
];

// "123 45" finds 0 by its number and 1 by the digits in its name, as spaces don't count. "ann123"
// finds nothing, because a name and a number aren't read as one text. "zoe" finds 3 but not 4,
// which has the same alias but is marked `isInMyContacts`.
test.for([
  ["123 45", [0, 1]],
  ["MARYANN", [0]],
  ["an n", [0, 2]],
  ["ann123", []],
  ["zoe", [3]],
  ["١٢٣ ٤٥", [0, 1]],
  ["\u2068123 45\u2069", [0, 1]],
  ["عليرضا weiss", [5]],
  ["jean luc", [6]],
  ["JEANLUC ONEILL", [6]],
  ["700-800", [6]],
  ["theo 417", [7]],
] as const)("a search for %s", ([text, places]) => {
  expect(matching(ENTRIES, text)).toEqual(places.map((place) => ENTRIES[place]));
});

test("thousands of names don't hold up whoever types", () => {
  const contacts = Array.from({ length: 1000 }, () => ({ userName: "Mary Ann" }));
  // Counts calls instead of measuring time: normalizing once per contact would make 1000 of them.
  const takeApart = vi.spyOn(String.prototype, "normalize");
  onTestFinished(() => takeApart.mockRestore());
  expect(matching(contacts, "ánn")).toHaveLength(1000);
  expect(takeApart.mock.calls.length).toBeLessThan(10);
});

// A chat opens the direct way only when it isn't spam; a spam chat still leads to "asRequest".
test.for([
  [ECALLSTATES.ALLOW_EVERYONE, false, null, "direct"],
  [ECALLSTATES.FRIENDS, false, null, "refused"],
  [ECALLSTATES.FRIENDS, true, null, "direct"],
  [ECALLSTATES.FRIENDS, false, { isSpam: false }, "direct"],
  [ECALLSTATES.ALLOW_CONTACT_REQ, false, null, "asRequest"],
  [ECALLSTATES.ALLOW_CONTACT_REQ, false, { isSpam: true }, "asRequest"],
  [ECALLSTATES.ALLOW_CONTACT_REQ, false, { isSpam: false }, "direct"],
] as const)("%s, has added me: %s, chat %o: %s", ([allowMessages, imHisFriend, chat, reach]) => {
  expect(reachOf({ allowMessages, imHisFriend }, chat)).toBe(reach);
});

test.for([
  [{}, null],
  [{ isBlockedByMe: true }, "blockedByMe"],
  [{ isBlockedByFriend: true }, "blocked"],
  [{ allowGroupsInvitation: ECALLSTATES.DISABLED }, "refuses"],
  [{ allowGroupsInvitation: ECALLSTATES.FRIENDS }, "contactsOnly"],
  [{ allowGroupsInvitation: ECALLSTATES.FRIENDS, imHisFriend: true }, null],
] as const)("whether %o can be asked into a group: %s", ([person, refusal]) => {
  expect(refusalToJoin(friendProfileFrom({ userNumber: "123456789", ...person }))).toBe(refusal);
});
