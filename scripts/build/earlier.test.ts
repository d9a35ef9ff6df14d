/*
 * Plays a series of releases in a temporary folder and checks which old assets remain beside the
 * new ones.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { clearForRelease, keepEarlierAssets } from "./earlier";

test("what only the last releases had stays beside the new one, and no more", () => {
  const dir = mkdtempSync(join(tmpdir(), "yarvo-releases-"));
  onTestFinished(() => rmSync(dir, { recursive: true }));
  function build(...names: string[]): { site: string[]; earlier: string[] } {
    clearForRelease(dir);
    for (const name of names) writeFileSync(join(dir, "assets", name), "");
    const earlier = keepEarlierAssets(dir, new Set(names.map((name) => `assets/${name}`)));
    // Compressed copies are written after the list is made, as leftovers that the next
    // `clearForRelease` has to remove.
    writeFileSync(join(dir, "index.html.br"), "");
    writeFileSync(join(dir, "assets", `${names[0]}.br`), "");
    return { site: readdirSync(join(dir, "assets")).sort(), earlier: [...earlier].sort() };
  }

  build("chat-1", "icon");
  expect(build("chat-2", "icon").earlier).toEqual(["assets/chat-1", "earlier.json"]);
  // Builds the same release again, and one that uses an old file again.
  build("chat-2", "icon");
  expect(build("chat-1", "icon").site).toEqual(["chat-1", "chat-1.br", "chat-2", "icon"]);
  for (const release of [3, 4, 5, 6]) build(`chat-${release}`, "icon");
  // `chat-1` was used again after `chat-2`, so it counts as the newer of the two. The list now
  // holds `chat-6` with `icon`, then `chat-5`, `chat-4`, `chat-3` and `chat-1`: five entries,
  // which leaves no place for `chat-2`.
  expect(build("chat-7").site).toEqual([
    ...["chat-1", "chat-3", "chat-4", "chat-5", "chat-6", "chat-7", "chat-7.br", "icon"],
  ]);
});
