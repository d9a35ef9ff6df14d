/*
 * Checks on small made-up source trees which functions `misplacedIn` reports. Each case maps paths
 * to source text, and nothing is read from disk. Most cases put the same function once among the
 * living files and once in an `uncalled.ts`, since a caller that makes one place right makes the
 * other wrong.
 */
import { expect, test } from "vitest";
import { misplacedIn } from "./uncalled";

const OFFERED = "src/db/uncalled.ts";
/**
 * The index has to import `./uncalled`, because only an offering file that some living file
 * imports is searched for called functions.
 */
const INDEX = 'import * as a from "./a";\nimport * as uncalled from "./uncalled";\n';
const GATHERED = "export const dbService = { ...a, ...uncalled };\n";
/**
 * A case may replace the index by giving its own text under the same path.
 */
const check = (files: Record<string, string>) =>
  misplacedIn(new Map(Object.entries({ "src/db/index.ts": INDEX + GATHERED, ...files })));

const READ = "export function read() {}\n";

test.each<[string, Record<string, string>]>([
  ["nobody", {}],
  ["a test", { "src/db/a.test.ts": 'import { read } from "./a";\nread();\n' }],
  ["a comment", { "src/app/b.ts": "/** As `read` does. */\n// dbService.read()\n" }],
  [
    "an index",
    { "src/db/b.ts": 'import { read } from "./a";\nexport const bService = { read };\n' },
  ],
])("what %s names isn't called, and stands apart", (_, files) => {
  expect(check({ "src/db/a.ts": READ, ...files })).toEqual([
    expect.stringContaining("src/db/a.ts: nothing in the app calls read"),
  ]);
  expect(check({ [OFFERED]: READ, ...files })).toEqual([]);
});

// The unpacked service names no origin, so it counts as a call to any `read`.
test.each<[string, string]>([
  ["an import", 'import { read } from "@/db/uncalled";\nread();\n'],
  ["another name", 'import { read as look } from "@/db/uncalled";\nlook();\n'],
  ["a service", "await dbService\n  .read();\n"],
  ["an unpacked service", "const { read } = dbService;\n"],
])("what is called by %s stands among the living", (_, caller) => {
  expect(check({ "src/db/a.ts": READ, "src/app/b.ts": caller })).toEqual([]);
  expect(check({ [OFFERED]: READ, "src/app/b.ts": caller })).toEqual([
    expect.stringContaining("src/app/b.ts calls read"),
  ]);
});

// With `read` alone, `a.ts` serves only the offers and may stay. Once `b.ts` calls its `write`,
// the file is living, and `read` has to move.
test("what only an uncalled.ts uses joins it, unless its whole file is there for that", () => {
  const offers = 'import { read } from "./a";\nexport const readAll = () => read();\n';
  const files = { [OFFERED]: offers, "src/app/b.ts": "dbService.write();\n" };
  expect(check({ ...files, "src/db/a.ts": READ })).toEqual([]);
  expect(check({ ...files, "src/db/a.ts": `${READ}export function write() {}\n` })).toEqual([
    expect.stringContaining("calls read"),
  ]);
});

test("a function isn't called where another room's of the same name is", () => {
  const files = { "src/db/a.ts": READ, "src/api/a.ts": READ };
  // The first caller names its room by the import path, the second by the folder where
  // `apiService` is gathered.
  const callers = [
    'import { read } from "@/api/a";\nread();\n',
    "export const apiService = { read };\napiService.read();\n",
  ];
  for (const caller of callers) {
    expect(check({ ...files, "src/api/index.ts": caller })).toEqual([
      expect.stringContaining("src/db/a.ts: nothing in the app calls read"),
    ]);
  }
});
