/*
 * Checks that values put into a path stay inside their segment or query value, and that joining
 * refuses whatever would climb out of the endpoint.
 */
import { expect, test } from "vitest";
import { joinUrl, path } from "./path";

const BASE = "https://example.test/api/";

test.each([
  "000000123",
  "chat_room_111111111_222222222",
  "3f2c1c9e-8a55-4c1b-9d0e-6f1f0f6a7b11",
  "ada.l-ace_1@example.org",
])("%s travels letter for letter", (value) => {
  expect(path`a/${value}?b=${value}`).toBe(`a/${value}?b=${value}`);
});

test.each([
  "../../deleteAllMyCallRecord",
  "..\\..\\deleteAllMyCallRecord",
  "%2e%2e/x",
  ".\t.",
  "a?b=c&userNumber=1#d",
  "ada+chat@example.org",
  "100% ünï 🙂",
])("%j stays one segment and one query value", (value) => {
  // Parsed as a URL, because only the parser shows whether a value breaks out: "%2e%2e/x" leaves
  // as "%252e%252e%2Fx" and decodes to itself.
  const url = new URL(joinUrl(BASE, path`calls/${value}?key=${value}`));
  expect(url.pathname.split("/").map(decodeURIComponent)).toEqual(["", "api", "calls", value]);
  expect([...url.searchParams]).toEqual([["key", value]]);
});

test("half a surrogate pair doesn't throw", () => {
  // `encodeURIComponent` throws on a lone surrogate, so U+FFFD takes its place, whose UTF-8 bytes
  // are EF BF BD.
  expect(path`a/${"\uD83D"}`).toBe("a/%EF%BF%BD");
});

test.each([
  path`calls/${".."}`,
  path`calls/${"."}/x`,
  "../x",
  "a/%2E%2e/x",
  "a\\..\\x",
  "a/.\n./x",
  "a/.. ",
])("%j is refused, since no escaping keeps it under its endpoint", (climbing) => {
  expect(() => joinUrl(BASE, climbing)).toThrow(/segment/);
});

// Dots after the "?" climb nowhere, and an empty path leaves the base as it is.
test.each([
  [BASE, "/users", "https://example.test/api/users"],
  ["https://example.test/api", "users?url=a/../b", "https://example.test/api/users?url=a/../b"],
  [BASE, "", BASE],
])("%s and %j join with one slash", (base, relative, url) => {
  expect(joinUrl(base, relative)).toBe(url);
});
