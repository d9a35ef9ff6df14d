/*
 * Checks the English text tables for stray keys, and the functions of `texts` for lookup, mixed
 * writing directions, name order and fallback. Tests that need another language load the module
 * through `loadPhone` with a device set to it, while the others use the copy imported at the top.
 */
import { loadPhone } from "@testing/phones/phone";
import { expect, test } from "vitest";
import { english } from "@/assets/locales";
import { createMemoryDevice } from "@/device/memory";
import { authoredText, findText, translateText } from "./texts";

const areas = import.meta.glob<Record<string, Record<string, string>>>(
  ["../assets/locales/en/*.ts", "!**/{index,atStart,atLock,atHome}.ts"],
  { eager: true },
);
/**
 * Goes from files to their exported tables and from those to the keys, keeping duplicates for the
 * next test to find.
 */
const keysOfAllAreas = Object.values(areas)
  .flatMap((area) => Object.values(area))
  .flatMap((table) => Object.keys(table));

test("every key stands in exactly one table, and every table is in use", () => {
  // `indexOf` gives the first position, so A, B, A yields the second A, and a failure names the
  // repeated key.
  expect(keysOfAllAreas.filter((key, index) => keysOfAllAreas.indexOf(key) !== index)).toEqual([]);
  expect(keysOfAllAreas.filter((key) => !(key in english))).toEqual([]);
});

test("keys are in upper case, or no computed key would find them", () => {
  expect(keysOfAllAreas.filter((key) => key !== key.toUpperCase())).toEqual([]);
});

test("a computed key finds its text in any case, and nothing when there is none", () => {
  expect(findText("matches", 1, 2)).toBe(translateText("MATCHES", 1, 2));
  // `__proto__` can be reached on ordinary objects, so a plain lookup would return something that
  // isn't a text.
  for (const key of ["no_such_code", "__proto__", "", undefined]) {
    expect(findText(key)).toBeUndefined();
  }
});

test("a Quon isn't turned round by the Arabic word beside it", async () => {
  const arabic = await loadPhone(createMemoryDevice({ language: "ar" }), () => import("./texts"));
  // Between ordinary blanks, an Arabic line shows the last three digits first.
  expect(arabic.notesText("482 905 317", "", "مشرف")).toMatch(/482\u00a0905\u00a0317.* · .*مشرف/);
});

test("an Arabic name and an English sentence keep their order", () => {
  // Else a number behind the name would stand in front of it, and a question mark at the other end.
  expect(translateText("MATCHES", "سارة", 3)).toBe("Match \u2068سارة\u2069 of 3");
  // The invisible marks U+2068 and U+2069 isolate the part whose direction may differ from the
  // text around it.
  expect(authoredText("سارة", "3 photos?")).toBe("سارة: \u20683 photos?\u2069");
});

test.each([
  ["de", ["ada", "Äpfel", "Bea", "Zoe"]],
  ["sv", ["ada", "Bea", "Zoe", "Äpfel"]],
])("names in %s stand as in its phone books", async (language, sorted) => {
  const { compareNames } = await loadPhone(
    createMemoryDevice({ language }),
    () => import("./texts"),
  );
  // German sorts Ä with A, Swedish after Z. Comparing character codes would put the lower-case ada
  // behind Zoe in both.
  expect(["Zoe", "Äpfel", "Bea", "ada"].sort(compareNames)).toEqual(sorted);
});

test("a language without a table reads English", async () => {
  const dutch = await loadPhone(createMemoryDevice({ language: "nl" }), () => import("./texts"));
  expect(dutch.translateText("MATCHES", 1, 3)).toBe("Match 1 of 3");
  expect(dutch.durationText(7, "day")).toBe("7 days");
});
