import { execFile } from "node:child_process";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";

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
}

/** Builds in a process of its own: the test runner's NODE_ENV would make it a development build. */
export async function buildSite(folder: string, { app = true, probe }: SiteOptions): Promise<void> {
  const builder = fileURLToPath(new URL("./buildSite.ts", import.meta.url));
  const args = [builder, folder, String(app), probe ? fileURLToPath(probe) : ""];
  await promisify(execFile)(process.execPath, ["--import", "tsx", ...args], {
    env: { ...process.env, NODE_ENV: "production" },
  });
}
