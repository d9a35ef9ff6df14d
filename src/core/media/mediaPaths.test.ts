/*
 * Checks that `pathFinder` gives one result for different spellings of a media file, and the empty
 * text for what leads out of the folder or names the folder itself, both as a plain path and as a
 * file URL.
 */
import { expect, test } from "vitest";
import { globalState } from "../globalState";
import { pathFinder } from "./mediaPaths";

const media = globalState.directoryUrl;

test.each(["a.jpg", "Yarvo/a.jpg", "./x/../a.jpg", `${media}/a.jpg`, `file://${media}/a.jpg`])(
  "%s names the file in the media folder",
  (path) => {
    expect(pathFinder(path)).toBe(`${media}/a.jpg`);
    expect(pathFinder(path, { asDocumentUrl: true })).toBe(`${globalState.docDirectory}a.jpg`);
  },
);

// "../Yarvo-other/a.jpg" ends up beside the media folder under a name that begins alike; only the
// slash in the prefix comparison keeps it out.
test.each([
  "../../databases/Yarvo.sqlite",
  "x/../../DEBUG_LOGS.txt",
  "../Yarvo-other/a.jpg",
  `${media}/../a.jpg`,
  "file:///library/a.jpg",
  "/var/a.jpg",
  "..\\a.jpg",
  "a.jpg\0",
  "https://example.test/a.jpg",
  ".",
  "x/..",
  "",
])("%j names no media file", (path) => {
  expect(pathFinder(path)).toBe("");
  expect(pathFinder(path, { asDocumentUrl: true })).toBe("");
});
