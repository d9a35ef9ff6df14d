import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { resolve } from "node:path";
import { FRIENDS, keptPath, makeBeforehand, openKept, VISITED } from "./kept";
import { buildSharedSite } from "./site";

/** Makes what most browser tests begin with. */
async function make(): Promise<void> {
  const files = await readdir("e2e", { recursive: true });
  const probes = files.filter((file) => /(^|\W)probe\.ts$/.test(file));
  await buildSharedSite(probes.map((file) => resolve("e2e", file)));
  // With them come the server and the browsers, which take seconds to load.
  await Promise.all([
    existsSync(keptPath(VISITED) ?? "") || import("./visited").then((it) => it.keepVisited()),
    existsSync(keptPath(FRIENDS) ?? "") ||
      import("../steps/friends").then((it) => it.keepFriends()),
  ]);
}

/** Runs once, before any test, so that nothing waits here: the unit tests can begin beside it. */
export async function setup(): Promise<() => Promise<void>> {
  await openKept();
  const made = makeBeforehand(make);
  return () => made;
}
