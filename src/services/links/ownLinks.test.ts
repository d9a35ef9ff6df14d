import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { isOwnInvitation } from "./ownLinks";

test.each([
  ["https://yarvo.example/invite/1f", true],
  ["HTTP://YARVO.example:8080/group/1f", true],
  ["https://yarvo.example.other.example/invite/1f", false],
  ["https://yarvo.example@other.example/invite/1f", false],
  ["https://other.example/?https://yarvo.example/invite/1f", false],
  ["https://yarvo.example/business/1f", false],
  ["https://yarvo.example/invite/", false],
  ["yarvo.example/invite/1f", false],
  ["javascript://yarvo.example/invite/1f", false],
  ["https://", false],
  ["plain text", false],
])("a scanned %s counts as an invitation: %s", (text, isInvitation) => {
  globalState.linksUrl = "https://yarvo.example";
  expect(isOwnInvitation(text)).toBe(isInvitation);
});

test("the phones of one machine accept each other's codes", () => {
  globalState.linksUrl = "http://phone-a.localhost:4600";
  expect(isOwnInvitation("http://localhost:4601/invite/1f")).toBe(true);
  expect(isOwnInvitation("http://localhost.example/invite/1f")).toBe(false);
});
