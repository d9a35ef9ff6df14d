import { afterEach, expect, test, vi } from "vitest";
import { watchNetwork } from "./states";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["nothing of its line", undefined, false],
  ["only its speed", { effectiveType: "4g" }, false],
  ["that it is mobile", { type: "cellular" }, true],
])("is the line known of a browser that tells %s?", (_, connection, isKnown) => {
  vi.stubGlobal("addEventListener", () => {});
  vi.stubGlobal("navigator", { onLine: true, connection });
  const network = watchNetwork();
  expect(network.knowsLine()).toBe(isKnown);
  // Otherwise such a browser would never upload a file.
  expect(network.state()).toMatchObject({ type: isKnown ? "cellular" : "wifi" });
});
