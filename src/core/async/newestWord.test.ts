/*
 * Checks that an answer is stored only if nothing newer is known of its thing, by one counter that
 * questions and changes share.
 */
import { expect, test } from "vitest";
import { askForNewest, askingNow, createNewestWord, LONG_AGO, OutrunError } from "./newestWord";

test("of answers and changes the newest counts, whatever comes last", async () => {
  const words = createNewestWord();
  words.take("name", LONG_AGO);
  const [first, second] = [askingNow(), askingNow()];
  words.take("name", second);
  // It was asked at 1, but "name" is known at 2, so this throws. "picture" has no entry, counts as
  // 0, and takes the same answer.
  expect(() => words.take("name", first)).toThrow(OutrunError);
  words.take("picture", first);

  // It changes while the server is asked, and while the answer is stored.
  let questions = 0;
  await askForNewest(async (asked) => {
    // The first two questions are outrun by the change noted after they left, and the third gets
    // through.
    if (++questions < 3) words.noteChange("name");
    words.take("name", asked);
  });
  expect(questions).toBe(3);
  const endless = askForNewest(async () => {
    throw new OutrunError();
  });
  await expect(endless).rejects.toThrow(OutrunError);
});

test("a change waits for the one before it, and outruns what was asked before its answer", async () => {
  const words = createNewestWord();
  const steps: string[] = [];
  let lose = () => {};
  const lost = words.change("block", async () => {
    await new Promise<void>((_, reject) => {
      lose = () => reject(new Error("No answer"));
    });
  });
  const next = words.change("block", async () => steps.push("lifted"));
  await words.change("name", async () => steps.push("renamed"));
  const asked = askingNow();
  lose();
  await expect(lost).rejects.toThrow("No answer");
  await next;
  expect(steps).toEqual(["renamed", "lifted"]);
  // Both changes of "block" ended after `asked`, and a failed one is noted too.
  expect(words.isOutrun("block", asked)).toBe(true);
});
