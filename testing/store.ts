/*
 * Opens a store in a temporary folder, both gone once the calling test finishes.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openStore, type Store } from "@server/store";
import { onTestFinished } from "vitest";

/** The server's store, empty, for one test. */
export async function newStore(): Promise<Store> {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const store = openStore(folder);
  // Runs before the removal above, since Vitest calls these hooks last first.
  onTestFinished(store.close);
  return store;
}
