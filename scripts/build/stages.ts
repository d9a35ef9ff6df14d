/**
 * Which code a chat of texts and photos needs, and the few files in which it arrives. All else loads
 * at first use.
 */

export interface ModuleImports {
  imports: readonly string[];
  lazyImports: readonly string[];
}

/** Modules by their path in the project. */
export type ModuleGraph = ReadonlyMap<string, ModuleImports>;

/** The page's own script, which runs as it loads: so nothing that others import joins its file. */
const PAGE = /^(index\.html|src\/app\/boot\/main\.ts)$/;

/**
 * In the order in which a new person needs them: these modules, and all that they import. The service worker knows
 * the files of all that a daily start needs by these names (`forLaterStarts`).
 */
const STAGES = {
  pad: /^src\/app\/boot\/main\.ts$|vite\/preload-helper/,
  // It fills the device's stores, which every later module reads as it loads.
  boot: /^src\/app\/boot\/boot\.ts$/,
  start: /^src\/(app\/start|.*\/InitializingPage|.*\/InitSelectionPage)\.tsx$/,
  lock: /^src\/app\/lock\.tsx$/,
  list: /^src\/.*\/(Home|HomeScreen|listFirst)\.tsx?$/,
  engines: /^src\/(app\/(engines\.tsx|startup\/startAccount\.ts)|services\/lock\/opening\.ts)$/,
  signUp: /^src\/account\/.*\/(RegisterNumber|LoginNumber|AvatarScreen)\.tsx$/,
  socket: /node_modules\/socket\.io-client\//,
  home: /^src\/(ui\/home\/deeds|app\/views\/homeErrands|.*\/Setting)\.tsx?$/,
  chat: /^src\/ui\/chat\/pair\/Chat\.tsx$/,
  photos:
    /^src\/(messaging\/media\/engine|ui\/chat\/.*\/(Chat(Image|Media)Modal|(Multi)?Images?Message))\.tsx?$/,
};

/** By their names, the files of all stages. */
export const STAGE_FILE = new RegExp(`/(more-\\w+|${Object.keys(STAGES).join("|")})-[^/]+$`);

/**
 * Nearly all of these is run, by each start or by the first tap on a chat. So the browser is told to compile them whole,
 * and keeps that, in place of compiling each function anew as it is first called.
 */
export const RUN_WHOLE = /^(boot|lock|list|home|chat)$/;

/**
 * A first visit waits for the start page, and a PIN that is typed at once for the lock's stage. So up to there comes
 * what counts and judges a guess, and nothing of what follows. These bring in hundreds of modules each.
 */
const AFTER_LOCK =
  /^src\/(db\/(index|messages\/.*)|api\/index|(messaging|transport|groups|calls|backup)\/.*)\.tsx?$/;
/** Small files of those rooms, which the chat list draws with. */
const DRAWN_IN_LIST =
  /^src\/(messaging\/chats\/(lines|muted|tabs)|groups\/standing|backup\/backupState)\.ts$/;

/**
 * The rooms of a chat with texts and photos, and those whose pages must open without a line: of calls, and of the
 * settings, where a contact's page is. What they load lazily makes one more stage for each.
 */
const ROOMS = ["account", "ui", "contacts", "groups", "calls", "settings", "app"];
const MEDIA = /\/media\//;

const libraryOf = (path: string) => /.*node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(path)?.[1];

function withImports(graph: ModuleGraph, roots: readonly string[]): string[] {
  const found = new Set(roots);
  for (const path of found) for (const next of graph.get(path)?.imports ?? []) found.add(next);
  return [...found];
}

/** How one of the roots comes to import the module: the shortest way. */
function wayTo(graph: ModuleGraph, roots: readonly string[], module: string): string[] {
  const ways = new Map(roots.map((root) => [root, [root]]));
  for (const [path, way] of ways) {
    if (path === module) return way;
    for (const next of graph.get(path)?.imports ?? []) {
      if (!ways.has(next)) ways.set(next, [...way, next]);
    }
  }
  return [];
}

function keepStartSmall(graph: ModuleGraph, stages: ReadonlyMap<string, string>): void {
  for (const [stage, pattern] of Object.entries(STAGES)) {
    const isStray = (path: string) =>
      AFTER_LOCK.test(path) && !(stage === "list" && DRAWN_IN_LIST.test(path));
    const stray = [...stages].find(([path, its]) => its === stage && isStray(path))?.[0];
    if (stray) {
      const roots = [...graph.keys()].filter((path) => pattern.test(path));
      const way = wayTo(graph, roots, stray).join("\n  → ");
      throw new Error(
        `The "${stage}" stage would bring in ${stray}. Load it with import():\n  ${way}`,
      );
    }
    if (stage === "list") return;
  }
}

/** The stage of each module that has one. A build without the app has none. */
export function planStages(graph: ModuleGraph): Map<string, string> {
  const matching = (pattern: RegExp) => [...graph.keys()].filter((path) => pattern.test(path));
  const stages = new Map<string, string>();
  if (matching(PAGE).length === 0) return stages;

  function add(stage: string, roots: readonly string[]): void {
    for (const path of withImports(graph, roots)) {
      if (!PAGE.test(path) && !stages.has(path)) stages.set(path, stage);
    }
  }

  const ofHome = new Set(withImports(graph, matching(STAGES.home)));
  for (const [stage, pattern] of Object.entries(STAGES)) {
    const roots = matching(pattern);
    if (roots.length === 0) throw new Error(`No module is left of the stage "${stage}"`);
    if (stage === "signUp") {
      // What the chat list shares with it comes earlier, or a daily start would load the whole sign-up.
      const shared = withImports(graph, roots).filter((path) => ofHome.has(path));
      add("engines", shared);
    }
    add(stage, roots);
  }

  keepStartSmall(graph, stages);

  const libraries = new Set([...stages.keys()].map(libraryOf));
  const isLight = (root: string) =>
    !MEDIA.test(root) && withImports(graph, [root]).every((path) => libraries.has(libraryOf(path)));

  // This walk includes modules that are added on the way. Modules behind a heavy one are never reached.
  const reached = new Set(stages.keys());
  const light = new Set<string>();
  for (const path of reached) {
    for (const root of graph.get(path)?.lazyImports ?? []) {
      if (!ROOMS.some((room) => root.startsWith(`src/${room}/`)) || !isLight(root)) continue;
      light.add(root);
      for (const next of withImports(graph, [root])) reached.add(next);
    }
  }
  for (const room of ROOMS) {
    const roots = [...light].filter((root) => root.startsWith(`src/${room}/`));
    add(`more-${room}`, roots);
  }
  return stages;
}
