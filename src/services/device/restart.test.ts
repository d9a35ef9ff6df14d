/*
 * Feeds theme picker answers to the handler in sequence and checks the stored theme after each,
 * first without a call, then during one.
 */
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { callState } from "@/core/state/calls";
import { handleThemCallback } from "./restart";

test("the last choice of a theme holds, also when it takes back one that waits for its restart", () => {
  const running = globalState.theme;
  const other = running === "dark" ? "light" : "dark";
  const storedAfter = (choice: string) => {
    handleThemCallback(choice);
    return prefs.colorScheme.get();
  };

  expect([other, "close", running].map(storedAfter)).toEqual([other, other, running]);
  // From here a differing theme is refused, so the stored value stays `running`.
  callState.set({ answerdCall: true });
  expect([other, running].map(storedAfter)).toEqual([running, running]);
});
