import { createHash } from "node:crypto";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import { type Plugin, transformWithOxc } from "vite";

const WORKER_SOURCE = "src/app/offline/serviceWorker.ts";
const WORKER_FILE = "service-worker.js";

function filesIn(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, "/"))
    .sort();
}

/** Writes the service worker last, with the list of this release's files and a digest of them all. */
export function offlineRelease(): Plugin {
  return {
    name: "offline-release",
    apply: "build",
    async writeBundle({ dir }) {
      if (!dir) throw new Error("The build has no output folder");
      const files = filesIn(dir);
      const digest = createHash("sha256");
      for (const file of files) digest.update(file).update(readFileSync(join(dir, file)));
      const release = {
        version: digest.digest("hex").slice(0, 16),
        paths: files.map((file) => (file === "index.html" ? "/" : `/${file}`)),
      };
      const { code } = await transformWithOxc(readFileSync(WORKER_SOURCE, "utf8"), WORKER_SOURCE);
      writeFileSync(join(dir, WORKER_FILE), `const RELEASE = ${JSON.stringify(release)};\n${code}`);
    },
  };
}
