import { basename } from "node:path";
import { gzipSync } from "node:zlib";
import type { Rolldown } from "vite";

type Output = Rolldown.OutputBundle[string];

/** Files outside the collections, which have folders of their own: avatars, ringtones, wallpapers. */
const FURNITURE = /src\/assets\/(art\/(pictures\/)?|sounds\/)[^/]+$/;
const SMALL_BYTES = 40_000;
const DATABASE_ENGINE = /database\.worker|sqlite/;

/** Of what a kept file needs: code, styles, the database, and small pictures, sounds and workers. */
function comesAlong(file: Output): boolean {
  if (file.type === "chunk") return true;
  if (file.fileName.endsWith(".css") || DATABASE_ENGINE.test(file.fileName)) return true;
  const isPlain =
    file.fileName.endsWith(".js") || file.originalFileNames.some((name) => FURNITURE.test(name));
  return isPlain && gzipSync(file.source).length <= SMALL_BYTES;
}

function needsOf(file: Output, names: readonly string[]): string[] {
  if (file.type === "chunk") {
    const { importedCss = [], importedAssets = [] } = file.viteMetadata ?? {};
    return [...file.imports, ...importedCss, ...importedAssets];
  }
  // A worker is built apart, and only its text tells which files it loads.
  const text = file.fileName.endsWith(".js") ? Buffer.from(file.source).toString() : "";
  return names.filter((name) => text.includes(basename(name)));
}

const isPage = (file: Rolldown.OutputChunk) =>
  file.isEntry && file.facadeModuleId?.endsWith(".html") === true;

/** The files that a phone stores ahead of their use: the page's script, the stages, and what they need. */
export function keptFiles(
  bundle: Rolldown.OutputBundle,
  isStaged: (moduleId: string) => boolean,
): Set<string> {
  const kept = new Set<Output>(
    Object.values(bundle).filter(
      (file) => file.type === "chunk" && (isPage(file) || file.moduleIds.some(isStaged)),
    ),
  );
  for (const file of kept) {
    for (const name of needsOf(file, Object.keys(bundle))) {
      const needed = bundle[name];
      if (needed && !kept.has(needed) && comesAlong(needed)) kept.add(needed);
    }
  }
  return new Set([...kept].map(({ fileName }) => fileName));
}

/** What the other scripts can't load without, beside the kept files. */
export function needsOfTheRest(
  bundle: Rolldown.OutputBundle,
  kept: ReadonlySet<string>,
): Record<string, string[]> {
  const needs = Object.values(bundle).flatMap((file) => {
    if (file.type !== "chunk" || kept.has(file.fileName)) return [];
    const needed = [...file.imports, ...(file.viteMetadata?.importedCss ?? [])];
    const rest = needed.filter((name) => !kept.has(name)).map((name) => `/${name}`);
    return rest.length > 0 ? [[`/${file.fileName}`, rest] as const] : [];
  });
  return Object.fromEntries(needs);
}
