import { readdirSync, readFileSync } from "node:fs";
import { faultsIn } from "./floors";
import { lateWritesIn } from "./lateWrites";
import { misplacedIn } from "./uncalled";

const sources = ["src", "server", "testing", "e2e", "bench", "soak", "scripts"]
  .flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: "utf8" }).map(
      (path) => `${folder}/${path.replaceAll("\\", "/")}`,
    ),
  )
  .filter((path) => /\.tsx?$/.test(path));

const files = new Map(sources.map((path) => [path, readFileSync(path, "utf8")]));
const faults = [...faultsIn(files), ...misplacedIn(files), ...lateWritesIn(files)];
for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exitCode = 1;
