// Runs the tests that lie nearest to what differs from the last commit. Nearly every test imports
// half of the app, so asking which ones a change reaches would name them all.
import { execFileSync, spawnSync } from "node:child_process";
import { existsSync, readdirSync } from "node:fs";
import { dirname, join } from "node:path";

const isTest = (file: string) => /\.test\.tsx?$/.test(file);

function git(...args: string[]): string[] {
  return execFileSync("git", args, { encoding: "utf8" }).split("\0").filter(Boolean);
}

const testsIn = (folder: string): string[] =>
  existsSync(folder)
    ? readdirSync(folder)
        .filter(isTest)
        .map((name) => join(folder, name))
    : [];

function firstAbove(file: string, testsOf: (folder: string) => string[]): string[] {
  let folder = dirname(file);
  while (folder !== "." && testsOf(folder).length === 0) folder = dirname(folder);
  return testsOf(folder);
}

/**
 * The tests in the file's own folder, else in the first folder above it that has any, and those that its room keeps in a
 * folder named "tests".
 */
function testsNear(file: string): string[] {
  if (isTest(file)) return existsSync(file) ? [file] : [];
  // A browser test takes too long to run for each step that it shares with others.
  if (file.startsWith("e2e/")) return [];
  return [
    ...firstAbove(file, testsIn),
    ...firstAbove(file, (above) => testsIn(join(above, "tests"))),
  ];
}

const changed = [
  ...git("diff", "--name-only", "--relative", "-z", "HEAD"),
  ...git("ls-files", "--others", "--exclude-standard", "-z"),
];
const tests = new Set(changed.flatMap(testsNear));
if (tests.size === 0) {
  console.log("No test lies near what has changed.");
} else {
  const vitest = ["node_modules/vitest/vitest.mjs", "run", ...tests];
  const env = { ...process.env, SHORTEST_FIRST: "1" };
  process.exitCode = spawnSync(process.execPath, vitest, { stdio: "inherit", env }).status ?? 1;
}
