/*
 * Checks that both metadata filters clean a sender's file name alike, and that `deletedBy` is
 * dropped.
 */
import { expect, test } from "vitest";
import { remoteMediaMetaData, remoteMetaData } from "./safety";

// The long name keeps 100 letters from each end: 96 of x and the four of ".exe" make the last 100.
test.each([
  ["Invoice \u202efdp.exe", "Invoice fdp.exe"],
  ["a\u0000\r\n\u200f.pdf", "a.pdf"],
  ["👩‍🚀 نامه‌ها.docx", "👩‍🚀 نامه‌ها.docx"],
  [`${"x".repeat(150_000)}.exe`, `${"x".repeat(100)}…${"x".repeat(96)}.exe`],
])("a sender's file name %j can't hide what it is", (given, shown) => {
  expect(remoteMediaMetaData({ fileName: given })).toEqual({ fileName: shown });
  expect(remoteMetaData({ fileName: given })).toEqual({ fileName: shown });
});

test("a sender can't have the chat list say that his message was erased", () => {
  // `viewOnce` shows that the other fields survive.
  expect(remoteMetaData({ deletedBy: "1", viewOnce: true })).toEqual({ viewOnce: true });
});
