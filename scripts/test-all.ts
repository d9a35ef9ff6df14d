// Runs all tests, or those that the arguments name. Browser tests wait a lot, for pages and for each other's
// phones. So the unit tests run beside them, with a lower priority, and compute meanwhile.
import { spawn } from "node:child_process";
import { rmSync } from "node:fs";
import { constants, setPriority } from "node:os";

const REPORTS = ".artifacts/reports";
const { PRIORITY_NORMAL, PRIORITY_BELOW_NORMAL } = constants.priority;

/** Resolves with whether all has passed. The lines name their project, so those of two runs may mix. */
function vitest(args: readonly string[], priority = PRIORITY_NORMAL): Promise<boolean> {
  const run = spawn(process.execPath, ["node_modules/vitest/vitest.mjs", ...args], {
    stdio: ["ignore", "pipe", "inherit"],
    env: { ...(process.stdout.isTTY && { FORCE_COLOR: "1" }), ...process.env },
  });
  if (run.pid && priority !== PRIORITY_NORMAL) setPriority(run.pid, priority);
  run.stdout.pipe(process.stdout, { end: false });
  return new Promise((resolve) => run.once("close", (code) => resolve(code === 0)));
}

const reportAs = (name: string) => [
  ...["--reporter=default", "--reporter=blob"],
  `--outputFile.blob=${REPORTS}/${name}.json`,
];

async function runAll(): Promise<boolean> {
  rmSync(REPORTS, { recursive: true, force: true });
  const browser = ["run", "--project=e2e", ...reportAs("browser")];
  const unit = ["run", "--project=unit", "--project=late", "--maxWorkers=50%", ...reportAs("unit")];
  const passed = await Promise.all([vitest(browser), vitest(unit, PRIORITY_BELOW_NORMAL)]);
  // One account of both at the end: what has failed, and how many tests there were.
  await vitest([`--merge-reports=${REPORTS}`, "--reporter=minimal"]);
  return passed.every(Boolean);
}

const named = process.argv.slice(2);
const hasPassed = await (named.length > 0 ? vitest(["run", ...named]) : runAll());
process.exitCode = hasPassed ? 0 : 1;
