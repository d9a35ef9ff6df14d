import { readdirSync, readFileSync } from "node:fs";

const RULES = [
  {
    // Type in px ignores the font size that a person has set in the browser.
    fault: /(?<![\w-])(?:font|font-size|line-height):[^;]*\dpx/g,
    message: "sets type in px. Use a --type-* token, or rem",
  },
  {
    // The browser tries such a selector on every element, and styles a whole list anew whenever a
    // row comes or goes.
    fault: /(?<![\w.#[\]-])(?:[a-z][a-z1-6]*|\*)(?::[\w-]+(?:\([^()]*\))?)*\s*[+~]\s+[^\d\s]/g,
    message: "looks for the neighbour of a bare tag. Name a class, or use :first-child",
  },
  {
    // With a single `:has()`, each row that a list gains or loses costs half as much again.
    fault: /:has\(/g,
    message:
      "asks what an element holds. Let its component say so, with a class, marksFocus or marksAround",
  },
];

const sheets = readdirSync("src", { recursive: true, encoding: "utf8" })
  .filter((path) => path.endsWith(".css"))
  .map((path) => `src/${path}`);

for (const sheet of sheets) {
  const css = readFileSync(sheet, "utf8");
  for (const { fault, message } of RULES) {
    for (const { index } of css.matchAll(fault)) {
      const line = css.slice(0, index).split("\n").length;
      console.error(`${sheet}:${line} ${message}.`);
      process.exitCode = 1;
    }
  }
}
