import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { cp, mkdtemp, rename } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import type { Settings } from "@server/settings";

export const PROBE_PATH = "/probe.js";
export const BLANK_PATH = "/blank.html";

export interface SiteOptions {
  /** False leaves the app out: phones then open an empty page. */
  app?: boolean;
  /**
   * A module whose exported functions `phone.probe()` runs inside the page. It shares its imports
   * with the app, so it sees the running app's services.
   */
  probe?: URL;
  /** Where the server's settings differ from those of every test. */
  settings?: Partial<Settings>;
  /** With the precompressed files of a real release, which take seconds to make. */
  compressed?: boolean;
}

/** Builds in a process of its own: the test runner's NODE_ENV would make it a development build. */
async function build(folder: string, options: SiteOptions): Promise<void> {
  const { app = true, compressed = false, probe } = options;
  const builder = fileURLToPath(new URL("./buildSite.ts", import.meta.url));
  const args = [
    builder,
    folder,
    String(app),
    String(compressed),
    probe ? fileURLToPath(probe) : "",
  ];
  await promisify(execFile)(process.execPath, ["--import", "tsx", ...args], {
    env: { ...process.env, NODE_ENV: "production" },
  });
}

/** Puts a site into `folder`, the caller's own to change. A test run builds each kind only once. */
export async function buildSite(folder: string, options: SiteOptions): Promise<void> {
  const builds = process.env.TEST_BUILDS;
  if (!builds) return build(folder, options);
  const kind = `${options.app ?? true} ${options.compressed ?? false} ${options.probe}`;
  const shared = join(builds, kind.replace(/\W+/g, "-"));
  if (!existsSync(shared)) {
    const fresh = await mkdtemp(join(builds, "unfinished-"));
    await build(fresh, options);
    await rename(fresh, shared).catch((error: unknown) => {
      // Another test may have finished the same build first.
      if (!existsSync(shared)) throw error;
    });
  }
  await cp(shared, folder, { recursive: true });
}
