import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { resolve } from "node:path";
import { FRIENDS, keptPath, openKept, VISITED } from "./kept";
import { buildSharedSite } from "./site";

/** Runs once before the browser tests, and makes what most of them begin with. */
export async function setup(): Promise<void> {
  await openKept();
  const files = await readdir("e2e", { recursive: true });
  const probes = files.filter((file) => /(^|\W)probe\.ts$/.test(file));
  await buildSharedSite(probes.map((file) => resolve("e2e", file)));
  if (!existsSync(keptPath(VISITED) ?? "")) await (await import("./visited")).keepVisited();
  // With them come the server and the browsers, which take seconds to load.
  if (!existsSync(keptPath(FRIENDS) ?? "")) await (await import("../steps/friends")).keepFriends();
}
