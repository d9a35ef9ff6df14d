import { join, relative, resolve } from "node:path";
import { type HtmlTagDescriptor, normalizePath, type Plugin, type Rolldown } from "vite";
import { precompress } from "./compress.ts";
import { clearForRelease, keepEarlierAssets } from "./earlier.ts";
import { keptFiles, needsOfTheRest } from "./kept.ts";
import { writeServiceWorker } from "./offline.ts";
import { type ModuleImports, planStages, RUN_WHOLE, STAGE_FILE } from "./stages.ts";

/** Files that the page itself names, beside its scripts. */
const OF_THE_PAGE = ["manifest.webmanifest", "icons/app-icon.svg"];

const pathOf = (moduleId: string) => normalizePath(relative(".", moduleId));

/** The boot script asks for the start only once the device is open: too late for a slow line. */
function preloadsOfStart(bundle: Rolldown.OutputBundle): HtmlTagDescriptor[] {
  const chunkOf = (path: string) =>
    Object.values(bundle).find(
      (file) => file.type === "chunk" && file.moduleIds.map(pathOf).includes(path),
    );
  const [boot, start] = ["src/app/boot/boot.ts", "src/app/start.tsx"].map(chunkOf);
  if (boot?.type !== "chunk" || start?.type !== "chunk") return [];
  const link = (file: string, attrs: Record<string, string>): HtmlTagDescriptor => ({
    tag: "link",
    attrs: { ...attrs, crossorigin: true, href: `/${file}` },
    injectTo: "head",
  });
  const styles = [...(start.viteMetadata?.importedCss ?? [])];
  const scripts = new Set([start.fileName, ...start.imports, ...boot.imports]);
  scripts.delete(boot.fileName);
  return [
    // Ahead of the page's own small script: the first file gets the connection that is open already.
    { ...link(boot.fileName, { rel: "modulepreload" }), injectTo: "head-prepend" },
    ...[...scripts].map((file) => link(file, { rel: "modulepreload" })),
    ...styles.map((file) => link(file, { rel: "preload", as: "style" })),
  ];
}

/** Vite's own code that asks for a module's files ahead of an `import()`. */
const PRELOADER = /vite\/preload-helper/;
const ASKS_FOR_MODULES = 'relList.supports("modulepreload")';

/** Once there is a service worker, modules are asked for as scripts. `forLaterStarts` there says why. */
function preloadAsScripts(code: string): string {
  if (!code.includes(ASKS_FOR_MODULES)) throw new Error("Vite asks for modules in another way now");
  return code.replace(
    ASKS_FOR_MODULES,
    `!navigator.serviceWorker?.controller && ${ASKS_FOR_MODULES}`,
  );
}

const LOADS = /export const (\w+) = function preload\(/;

/** An `import()` over a dead line would wait for ever, and so would every later one of the same file. */
function fetchFilesFirst(code: string): string {
  const name = LOADS.exec(code)?.[1];
  if (!name) throw new Error("Vite loads modules in another way now");
  return `import { fetchAhead } from "/src/app/offline/fetchAhead.ts";
    ${code.replace(LOADS, "const load = function preload(")};
    export const ${name} = async (module, files = []) => {
      await fetchAhead(files.map((file) => assetsURL(file)), ${STAGE_FILE});
      return load(module, files);
    };`;
}

/** Cuts the app into its stages, and makes of the result a release that can be stored and served. */
export function release({ compress }: { compress: boolean }): Plugin {
  let stages = new Map<string, string>();
  let clearFolder: () => void;
  const stageOf = (moduleId: string) => stages.get(pathOf(moduleId));
  return {
    name: "release",
    apply: "build",
    config: () => ({ build: { emptyOutDir: false } }),
    configResolved({ root, build }) {
      clearFolder = () => clearForRelease(resolve(root, build.outDir));
    },
    transform: {
      filter: { id: PRELOADER },
      handler: (code) => fetchFilesFirst(preloadAsScripts(code)),
    },
    buildEnd(error) {
      if (error) return;
      clearFolder();
      const graph = new Map<string, ModuleImports>();
      for (const id of this.getModuleIds()) {
        const { importedIds = [], dynamicallyImportedIds = [] } = this.getModuleInfo(id) ?? {};
        const lazyImports = dynamicallyImportedIds.map(pathOf);
        graph.set(pathOf(id), { imports: importedIds.map(pathOf), lazyImports });
      }
      stages = planStages(graph);
    },
    outputOptions: (options) => ({
      ...options,
      codeSplitting: {
        groups: [{ name: stageOf, debugName: "stages", includeDependenciesRecursively: false }],
      },
    }),
    generateBundle: {
      // The comment counts only as the first line, and Vite puts one of its own first.
      order: "post",
      handler(_, bundle) {
        for (const file of Object.values(bundle)) {
          if (file.type !== "chunk" || !RUN_WHOLE.test(file.name)) continue;
          file.code = `//# allFunctionsCalledOnLoad\n${file.code}`;
        }
      },
    },
    transformIndexHtml: { order: "post", handler: (_, { bundle = {} }) => preloadsOfStart(bundle) },
    async writeBundle({ dir }, bundle) {
      if (!dir) throw new Error("The build has no output folder");
      const kept = keptFiles(bundle, (id) => stageOf(id) !== undefined);
      const earlier = keepEarlierAssets(dir, new Set(Object.keys(bundle)));
      const stored = {
        kept: new Set([...kept, ...OF_THE_PAGE]),
        needs: needsOfTheRest(bundle, kept),
      };
      const files = await writeServiceWorker(dir, stored, earlier);
      if (!compress) return;
      await Promise.all(
        files.map((file) => precompress(join(dir, file), { isUrgent: kept.has(file) })),
      );
    },
  };
}
