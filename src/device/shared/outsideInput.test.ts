/*
 * Checks that `confine` resolves a path to its plain form or throws, and that `openURL` throws at
 * once for links of these schemes.
 */
import { expect, test } from "vitest";
import { createMemoryDevice } from "../memory";
import { confine } from "./files";

test.each([
  ["file:///documents//a/./b.jpg", "/documents/a/b.jpg"],
  ["/documents/a/../../cache/b/", "/cache/b"],
])("%s is the path %s", (given, path) => expect(confine(given)).toBe(path));

// A path that climbs out is refused even if it ends inside again, and "/documentsX" doesn't pass
// as "/documents".
test.each([
  "",
  "/",
  "documents/a",
  "/documents/..",
  "/documents/../databases",
  "/documents/../../documents/a",
  "/documents/..\\databases",
  "/documentsX/a",
  "/documents/a\0",
])("the path %j is refused", (path) => expect(() => confine(path)).toThrow("outside"));

test.each(["javascript:alert(1)", " JavaScript:alert(1)", "data:text/html,x", "blob:http://a/b"])(
  "the link %j is not opened",
  (url) => expect(() => createMemoryDevice().links.openURL(url)).toThrow(),
);
