import { execFile } from "node:child_process";
import { cpSync, existsSync, renameSync, rmSync } from "node:fs";
import { symlink } from "node:fs/promises";
import { join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import type { Settings } from "@server/settings";
import { keptPath, makeOnce } from "./kept";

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

const ROOT = fileURLToPath(new URL("../..", import.meta.url));

/**
 * The probes, by the names of their scripts in the site. Builds in a process of its own: the test
 * runner's NODE_ENV would make it a development build.
 */
async function build(
  folder: string,
  probes: Record<string, string>,
  { app = true, compressed = false }: SiteOptions = {},
): Promise<void> {
  const builder = fileURLToPath(new URL("./buildSite.ts", import.meta.url));
  const what = JSON.stringify({ app, compressed, probes });
  await promisify(execFile)(process.execPath, ["--import", "tsx", builder, folder, what], {
    env: { ...process.env, NODE_ENV: "production" },
  });
}

/**
 * The site with the app and every probe of the browser tests. It comes in nearly twice as many files as the app alone,
 * so a first visit takes longer to store it. The soak, whose phones all begin with that, has a site of its own.
 */
const SHARED = "site";

const scriptOf = (probe: string) => `probes/${relative(ROOT, probe).replace(/\W+/g, "-")}`;

/** Where the shared site has the probe. */
export const sharedPathOf = (probe: URL) => `/${scriptOf(fileURLToPath(probe))}.js`;

/** Whether the shared site does for a test, which then needs no build of its own. */
export function usesSharedSite({ app = true, compressed = false, probe }: SiteOptions): boolean {
  const shared = keptPath(SHARED);
  if (!shared || !app || compressed) return false;
  return !probe || existsSync(join(shared, sharedPathOf(probe)));
}

/** Most tests go without a build of their own after this. */
export async function buildSharedSite(probes: readonly string[]): Promise<void> {
  const named = Object.fromEntries(probes.map((file) => [scriptOf(file), file]));
  const shared = keptPath(SHARED);
  if (shared) await makeOnce(shared, (folder) => build(folder, named));
}

/** Where a world's server finds its site, and its phones their probe. */
interface Site {
  /** The caller's own to change. While nobody asks for that, the server hands out what the tests share. */
  readonly folder: string;
  readonly probePath: string;
}

/** A site that others use too, until somebody asks for its folder. */
async function borrow(shared: string, folder: string, probePath: string): Promise<Site> {
  await symlink(shared, folder, "junction");
  let isOwn = false;
  return {
    probePath,
    get folder() {
      if (!isOwn) {
        cpSync(shared, `${folder}.own`, { recursive: true, preserveTimestamps: true });
        rmSync(folder);
        renameSync(`${folder}.own`, folder);
        isOwn = true;
      }
      return folder;
    },
  };
}

/** Puts a site into `folder`. A test run builds each kind only once. */
export async function openSite(folder: string, options: SiteOptions): Promise<Site> {
  const { app = true, compressed = false } = options;
  const probe = options.probe && fileURLToPath(options.probe);
  const probes: Record<string, string> = probe ? { probe } : {};
  const shared = keptPath(SHARED);
  if (!shared) {
    await build(folder, probes, options);
    return { folder, probePath: PROBE_PATH };
  }
  const script = options.probe ? sharedPathOf(options.probe) : PROBE_PATH;
  if (usesSharedSite(options)) return borrow(shared, folder, script);
  const own = `${shared}-${[app, compressed, script].join(" ").replace(/\W+/g, "-")}`;
  await makeOnce(own, (fresh) => build(fresh, probes, options));
  return borrow(own, folder, PROBE_PATH);
}
