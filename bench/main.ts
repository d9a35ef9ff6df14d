// npm run bench [-- <group>…] [--json]
import { readdirSync } from "node:fs";
import type { Figure, Measure } from "./figure";

const folder = new URL("./groups/", import.meta.url);
const groups = readdirSync(folder);

const args = process.argv.slice(2);
const asked = args.filter((arg) => !arg.startsWith("--"));
/**
 * Names are checked before anything is measured, so a mistyped one ends the run at once with code
 * 1.
 */
const unknown = asked.filter((group) => !groups.includes(group));
if (unknown.length > 0) {
  console.error(`There is no group "${unknown.join('", "')}". There are: ${groups.join(", ")}.`);
  process.exit(1);
}

const round = (value: number) => Math.round(value * 100) / 100;

function asJson({ name, value, unit, bare }: Figure): string {
  // JSON.stringify would drop an undefined `bare`, so null keeps the key in each line.
  return JSON.stringify({
    name,
    value: round(value),
    unit,
    bare: bare === undefined ? null : round(bare),
  });
}

function asLine({ name, value, unit, bare, goal }: Figure): string {
  return [
    name.padEnd(20),
    `${round(value)} ${unit}`.padEnd(20),
    (bare === undefined ? "" : `bare ${round(bare)}`).padEnd(16),
    goal ? `${goal.isMet ? "met" : "MISSED"}: ${goal.text}` : "",
  ].join("");
}

const missed: string[] = [];
// Without names, all groups run. Each is imported only when its turn comes, after the one before
// has finished.
for (const group of asked.length > 0 ? asked : groups) {
  const { measure }: { measure: Measure } = await import(new URL(`${group}/index.ts`, folder).href);
  for (const figure of await measure()) {
    console.log(args.includes("--json") ? asJson(figure) : asLine(figure));
    // A figure without a goal gives undefined here and never counts as missed.
    if (figure.goal?.isMet === false) missed.push(figure.name);
  }
}

if (missed.length > 0) {
  console.error(`Goals missed: ${missed.join(", ")}.`);
  // Setting the code instead of exiting lets pending output be written first.
  process.exitCode = 1;
}
