// Run by `buildSite`: the production build, with an empty page and a test's probe beside it.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "vite";
import { BLANK_PATH, PROBE_PATH } from "./site";

const BLANK_PAGE = `<!doctype html><meta charset="utf-8"><title>Blank</title>
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="/icons/app-icon.svg"><div id="root"></div>`;

const [folder = "", withApp, compressed, probe] = process.argv.slice(2);
const app = withApp === "true";

await build({
  logLevel: "error",
  mode: compressed === "true" ? "production" : "uncompressed",
  build: {
    outDir: folder,
    emptyOutDir: true,
    rolldownOptions: {
      input: { ...(app && { index: "index.html" }), ...(probe && { probe }) },
      preserveEntrySignatures: probe ? "allow-extension" : false,
      output: {
        entryFileNames: ({ name }) =>
          name === "probe" ? PROBE_PATH.slice(1) : "assets/[name]-[hash].js",
      },
    },
  },
});
writeFileSync(join(folder, BLANK_PATH), BLANK_PAGE);
if (!app) writeFileSync(join(folder, "index.html"), BLANK_PAGE);
