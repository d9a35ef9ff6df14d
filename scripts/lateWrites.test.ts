/*
 * Gives `lateWritesIn` a map of one file for each row, with the row's code as the body of an async
 * function, and expects one fault or none.
 */
import { expect, test } from "vitest";
import { lateWritesIn } from "./lateWrites";

const WRITE = "await corvelService.set({ userName });";

test.each([
  [WRITE, false],
  [`await send(); ${WRITE}`, true],
  [`if (await send()) { ${WRITE} }`, true],
  [`await send(); if (isSameAccount()) ${WRITE}`, false],
  [`if (isSameAccount()) await send(); ${WRITE}`, true],
  [`if (isRefused) return await tell(); ${WRITE}`, false],
  [`await change({ apply: () => corvelService.set({ userName }) });`, false],
  [`later(async () => { await send(); }); ${WRITE}`, false],
])("%s is late: %s", (body, isLate) => {
  // The path must start with src/ and lack ".test.", or the file is skipped and every row
  // expecting no fault passes unexamined.
  const files = new Map([["src/settings/name.ts", `async function save() { ${body} }`]]);
  expect(lateWritesIn(files)).toHaveLength(isLate ? 1 : 0);
});
