/*
 * Runs four checks over the project's sources and documents, prints each fault and marks the
 * process as failed if there are any. The folders are relative, so it has to start from the
 * project's root.
 */
import { readdirSync, readFileSync } from "node:fs";
import { deadNamesIn } from "./deadNames";
import { faultsIn } from "./floors";
import { lateWritesIn } from "./lateWrites";
import { misplacedIn } from "./uncalled";

const paths = ["src", "server", "testing", "e2e", "bench", "soak", "scripts", "docs"].flatMap(
  (folder) =>
    readdirSync(folder, { recursive: true, encoding: "utf8" }).map(
      (path) => `${folder}/${path.replaceAll("\\", "/")}`,
    ),
);
const read = (ending: RegExp) =>
  new Map(
    paths.filter((path) => ending.test(path)).map((path) => [path, readFileSync(path, "utf8")]),
  );

const files = read(/\.tsx?$/);
/**
 * `paths` holds folders too, so a document may name one.
 */
const faults = [
  ...faultsIn(files),
  ...misplacedIn(files),
  ...lateWritesIn(files),
  ...deadNamesIn(read(/\.md$/), files, paths),
];
for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exitCode = 1;
