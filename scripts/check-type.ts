import { readdirSync, readFileSync } from "node:fs";

// Type in px ignores the font size that a person has set in the browser.
const TYPE_IN_PX = /(?<![\w-])(?:font|font-size|line-height):[^;]*\dpx/g;

const sheets = readdirSync("src", { recursive: true, encoding: "utf8" })
  .filter((path) => path.endsWith(".css"))
  .map((path) => `src/${path}`);

for (const sheet of sheets) {
  const css = readFileSync(sheet, "utf8");
  for (const { index } of css.matchAll(TYPE_IN_PX)) {
    const line = css.slice(0, index).split("\n").length;
    console.error(`${sheet}:${line} sets type in px. Use a --type-* token, or rem.`);
    process.exitCode = 1;
  }
}
