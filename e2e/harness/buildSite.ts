// Run by `build`: the production build, with an empty page and the tests' probes beside it.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "vite";
import { BLANK_PATH } from "./site";

const BLANK_PAGE = `<!doctype html><meta charset="utf-8"><title>Blank</title>
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="/icons/app-icon.svg"><div id="root"></div>`;

const [folder = "", what = "{}"] = process.argv.slice(2);
/**
 * `probes` maps names to entry files; `app` decides whether the real index.html is built as well.
 */
const { app, compressed, probes } = JSON.parse(what);

await build({
  logLevel: "error",
  mode: compressed ? "production" : "uncompressed",
  build: {
    outDir: folder,
    emptyOutDir: true,
    rolldownOptions: {
      input: { ...(app && { index: "index.html" }), ...probes },
      preserveEntrySignatures: Object.keys(probes).length > 0 ? "allow-extension" : false,
      output: {
        // Probes keep their plain names, so that their address is known without a hash.
        entryFileNames: ({ name }) => (name in probes ? "[name].js" : "assets/[name]-[hash].js"),
      },
    },
  },
});
// This has to follow the build, which empties the folder first.
writeFileSync(join(folder, BLANK_PATH), BLANK_PAGE);
// Without the app, the blank page also answers at the root.
if (!app) writeFileSync(join(folder, "index.html"), BLANK_PAGE);
