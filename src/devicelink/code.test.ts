/*
 * Checks that a print planted inside the socket id doesn't count: reading up to the last dot
 * leaves that of `AA:02` as the one to be proven.
 */
import { expect, test } from "vitest";
import { codeFrom, isProvenBy, readCode } from "./code";

test("a server that names a device after its own certificate doesn't pass for that device", () => {
  const [serversPrint, devicesPrint] = ["BB:01", "AA:02"];
  const { print } = readCode(codeFrom("id", serversPrint));
  const code = readCode(codeFrom(`id.${print}`, devicesPrint));
  const proves = (fingerprint: string) => isProvenBy(`a=fingerprint:sha-256 ${fingerprint}`, code);
  expect([devicesPrint, serversPrint].map(proves)).toEqual([true, false]);
});
