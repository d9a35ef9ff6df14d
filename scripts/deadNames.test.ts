/*
 * Runs `deadNamesIn` on one document that names one thing, against a single code file and its
 * folder.
 */
import { expect, test } from "vitest";
import { deadNamesIn } from "./deadNames";

const FILE = "src/db/messages/read.ts";
const CODE = 'export const readRows = 1;\nimport "zod/mini";\n';
const check = (text: string) =>
  deadNamesIn(new Map([["docs/a.md", text]]), new Map([[FILE, CODE]]), ["src/db/messages", FILE]);

test.each(["readRows", "readRows()", "db/messages/read.ts", "@/db/messages/", "zod/mini", "word"])(
  "a document may name %s",
  (name) => expect(check(`See \`${name}\`.`)).toEqual([]),
);

// Only `readLines` is reported of `table.readLines`: words without an inner capital, like `table`,
// are ignored.
test.each(["readLines", "table.readLines", "db/messages/write.ts", "../db/people"])(
  "a document that names %s is found",
  (name) => expect(check(`See \`${name}\`.`)).toHaveLength(1),
);
