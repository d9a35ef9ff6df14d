/*
 * Renders the progress display to static markup and checks what its status region, the part a
 * screen reader announces, holds.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { BackupProgress } from "./BackupProgress";

test("a screen reader is told what is under way, and not each percent", () => {
  const regionAt = (percent: number) =>
    renderToStaticMarkup(createElement(BackupProgress, { label: "Backing up", percent })).match(
      /<(\w+)[^>]* role="status".*?<\/\1>/,
    )?.[0];
  expect(regionAt(12)).toContain("Backing up");
  // Equal markup at 12 and 13 shows the number stays outside the region.
  expect(regionAt(13)).toBe(regionAt(12));
});
