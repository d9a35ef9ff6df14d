/*
 * Pins down how a person's place in a group's lists turns into a status and a set of options. One
 * group holds somebody of each kind, and the tests look at them as an admin and as a plain member.
 * Smaller tests then alter a single list, to show which of them a right depends on.
 */
import { expect, test } from "vitest";
import { toChatDetails } from "@/wire/records/conversation";
import { listedMembers, memberOptions, memberStatus } from "./memberRules";

/**
 * The lists overlap on purpose. The person ending in 5 is in `users` but not in `chatContainIDs`,
 * so he is still only invited; 6 stands in `rejectedUsers` alone; 7 is in `users` and also in
 * `leftUsers`, which wins.
 */
const GROUP = toChatDetails({
  creator: "100000001",
  admin: ["100000001", "100000002"],
  chatContainIDs: ["100000001", "100000002", "100000003", "100000004"],
  users: ["100000001", "100000002", "100000003", "100000004", "100000005", "100000007"],
  invitedAdmins: ["100000004"],
  rejectedUsers: ["100000006"],
  leftUsers: ["100000007"],
});

/**
 * These come first for each person and `BLOCK` comes last, with the admin's means in between.
 */
const ANY = ["VIEW_PROFILE", "SHARE_CONTACT"];

test.each([
  ["the founder", "100000001", "ADMIN", []],
  ["an admin", "100000002", "ADMIN", ["REMOVE_AS_ADMIN", "REMOVE_FROM_GROUP"]],
  ["a member", "100000003", undefined, ["ADD_AS_ADMIN", "REMOVE_FROM_GROUP"]],
  [
    "a member asked to be admin",
    "100000004",
    "INVITED_ADMIN_TO_BECOME_ADMIN",
    ["REMOVE_FROM_GROUP"],
  ],
  ["somebody invited", "100000005", "PENDING_REQUEST", ["CANCEL_INVITATION"]],
  ["somebody who declined", "100000006", "REJECTED_THIS_GROUP", ["REMOVE_FROM_GROUP"]],
  ["somebody who has just left", "100000007", "LEFT_THIS_GROUP", []],
])("%s is named so, and an admin has the right means", (_who, userNumber, status, means) => {
  expect(memberStatus(GROUP, "100000002", userNumber)).toBe(status);
  expect(memberOptions(GROUP, "100000002", userNumber)).toEqual([...ANY, ...means, "BLOCK"]);
  // The same person seen by a plain member: the admin's means are gone, whatever his standing.
  expect(memberOptions(GROUP, "100000003", userNumber)).toEqual([...ANY, "BLOCK"]);
});

test("a founder who has come back without his right is a member like any other", () => {
  // `creator` is unchanged, so being the founder protects from removal only together with a place
  // in `admin`.
  const group = { ...GROUP, admin: ["100000002"] };
  const means = ["ADD_AS_ADMIN", "REMOVE_FROM_GROUP"];
  expect(memberOptions(group, "100000002", "100000001")).toEqual([...ANY, ...means, "BLOCK"]);
});

test("only admins see who was asked to be one", () => {
  // The admin in the table above gets `INVITED_ADMIN_TO_BECOME_ADMIN` for this same person.
  expect(memberStatus(GROUP, "100000003", "100000004")).toBeUndefined();
});

test("who has left is listed no more, and an admin who left has no say", () => {
  expect(listedMembers(GROUP)).not.toContain("100000007");
  // `users` has six entries; the one who left drops out and the one who declined is added, which
  // makes six again.
  expect(listedMembers(GROUP)).toHaveLength(6);
  // The viewer ending in 2 is still in `admin` but no longer in `chatContainIDs`, and a right
  // needs both.
  const after = { ...GROUP, chatContainIDs: ["100000001", "100000003"] };
  expect(memberOptions(after, "100000002", "100000003")).toEqual([...ANY, "BLOCK"]);
});
