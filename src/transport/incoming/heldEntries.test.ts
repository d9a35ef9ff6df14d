import { ME, OTHER, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { removePrefsOfChat } from "@/core/prefs/owners";
import { heldConfiguration, holdConfiguration } from "./heldConfiguration";
import { completeInit, heldEntries } from "./heldEntries";

withFreshDatabase();

const chat = (chatId: string, updated = 1) => ({ chatId, updated });
const walkers = { groupId: "walkers", admins: "[]" };

/** What the phone makes of the server's two lists, on a new connection. */
function receive(conversations: object[], groups: object[] = []) {
  const init = { data: { timestamp: 1, conversations, groups } };
  const { data } = completeInit(init, heldEntries(ME), ME);
  return [...(data.conversations ?? []), ...(data.groups ?? [])];
}

test("an app names the configuration that it was given last, and only for the same account", () => {
  holdConfiguration(ME, "C1");
  expect(heldConfiguration(ME)).toBe("C1");
  // What this one is given replaces some of it, even if its line breaks before the end.
  expect(heldConfiguration(OTHER)).toBe("");
  expect(heldConfiguration(ME)).toBe("");
});

const named = (account = ME) => [...heldEntries(account).keys()].sort();

test("what the server leaves out of its list is filled in, and only what it still lists is held", () => {
  const all = [
    { ...chat("a"), digest: "A1" },
    { ...chat("b"), digest: "B1" },
    { ...chat("c"), digest: "C1" },
  ];
  expect(receive(all, [{ ...walkers, digest: "W1" }])).toEqual([
    ...["a", "b", "c"].map((id) => chat(id)),
    walkers,
  ]);
  expect(named()).toEqual(["A1", "B1", "C1", "W1"]);
  expect(named(OTHER)).toEqual([]);

  const changed = { ...chat("b", 2), digest: "B2" };
  expect(receive([{ digest: "A1" }, changed], [{ digest: "W1" }])).toEqual([
    chat("a"),
    chat("b", 2),
    walkers,
  ]);
  expect(named()).toEqual(["A1", "B2", "W1"]);

  removePrefsOfChat("a", ME);
  expect(named()).toEqual(["B2", "W1"]);
  // An earlier release of the server gives no digests.
  expect(receive([chat("b", 3)], [walkers])).toEqual([chat("b", 3), walkers]);
  expect(named()).toEqual([]);
});
