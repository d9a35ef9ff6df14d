/*
 * Checks which texts count as invitations of the host in globalState.linksUrl, and which link is
 * picked out of a message. Every test sets linksUrl first, because the hosts are compared with it.
 */
import { expect, onTestFinished, test } from "vitest";
import { globalState } from "@/core/globalState";
import { invitationIn, isOwnInvitation } from "./ownLinks";

// Only the host name is compared, so capitals and a port don't matter. A longer host, or the own
// name before an @, is a different host.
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

test("an iPhone before iOS 17 knows an invitation too", () => {
  // Kept so that it can be put back even if the expectation fails.
  const { canParse } = URL;
  onTestFinished(() => void Object.assign(URL, { canParse }));
  Reflect.deleteProperty(URL, "canParse");
  globalState.linksUrl = "https://yarvo.example";
  expect(isOwnInvitation("https://yarvo.example/invite/1f")).toBe(true);
});

test("the phones of one machine accept each other's codes", () => {
  // hostOf shortens phone-a.localhost to localhost and ignores the ports, so 4600 and 4601 match.
  globalState.linksUrl = "http://phone-a.localhost:4600";
  expect(isOwnInvitation("http://localhost:4601/invite/1f")).toBe(true);
  expect(isOwnInvitation("http://localhost.example/invite/1f")).toBe(false);
});

test("an invitation is found in the message that was copied with it, and no other link is", () => {
  globalState.linksUrl = "https://yarvo.example";
  // The first link is skipped for its host, and the full stop after the second isn't taken along.
  const message =
    "Write to me, or see https://other.example/invite/2e\n\nhttps://yarvo.example/invite/1f.\n";
  expect(invitationIn(message)).toBe("https://yarvo.example/invite/1f");
  expect(invitationIn("My Quon is 123 456 789: https://other.example/invite/2e")).toBeUndefined();
});
