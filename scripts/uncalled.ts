/** Keeps what the app calls apart from what a room only offers, which stands in an `uncalled.ts`. */
import { posix } from "node:path";

/** Their callers are no source files of the app. */
const ELSEWHERE: readonly string[] = [
  // The phone that tests hold.
  "src/device/memory/",
  // Opened by its own page.
  "src/ui/kit/gallery/",
  // Ahead of every `import()`, by the build.
  "src/app/offline/fetchAhead.ts",
];
/** By these, tests wait for what goes on by itself. */
const FOR_TESTS: readonly string[] = ["flushLog"];

const isOfTheApp = (file: string) => /^(?:src|server)\//.test(file) && !/\.test\.tsx?$/.test(file);
const isUncalled = (file: string) => /\/uncalled(?:\.tsx?$|\/)/.test(file);

const COMMENT = /^\s*(?:\/\/|\/?\*).*$/gm;
const IMPORT = /^(?:import|export)\s[^;"=()]*?\sfrom\s"([^"]+)";$/gm;
const FUNCTION =
  /^export (?:(?:async )?function\*? (\w+)|const (\w+)(?:: [^=]+)? =\s(?:async )?(?:[(<]|\w+ =>))/gm;
/** An object that only gathers a room's operations. To stand in one isn't to be called. */
const GATHERING = /^export const (\w+(?:Operations|Service|Srv)) = \{[\s\S]*?\};?$/gm;
const ENTRY = /(?<=[{,]\s*)\w+(?=\s*[,}])/g;
const WORD = /\w+/g;
const RENAMED = /(\w+) as \w/g;
/** What is taken from an object, or named in a text. */
const MEMBER = /(?:(\w+)\s*)?[."](\w+)/g;
const UNPACKED = /\{([^{}()]*)\}\]? = /g;

/** The name of what a file may call in others, and the module or the object that it is taken from. */
interface Call {
  name: string;
  from?: string;
}

interface Source {
  file: string;
  functions: string[];
  /** The objects in which this file gathers a room's operations. */
  services: string[];
  /** How often each word stands in the code, apart from imports. */
  words: ReadonlyMap<string, number>;
  calls: readonly Call[];
  /** The modules that it imports, without their endings. */
  modules: string[];
}

const firstGroups = (text: string, pattern: RegExp) =>
  [...text.matchAll(pattern)].map(([, one = "", other]) => one || (other ?? ""));

function moduleOf(file: string, source: string): string {
  return source.startsWith(".")
    ? posix.join(posix.dirname(file), source)
    : source.replace("@/", "src/");
}

const namesIn = (text: string): string[] => text.match(WORD) ?? [];

function read([file, text]: readonly [string, string]): Source {
  const code = text.replace(COMMENT, "");
  const body = code
    .replace(IMPORT, "")
    .replace(GATHERING, (gathered) => gathered.replace(ENTRY, ""));
  const words = new Map<string, number>();
  for (const word of namesIn(body)) words.set(word, (words.get(word) ?? 0) + 1);
  const imported = [...code.matchAll(IMPORT)].flatMap(([statement, source = ""]) => {
    const used = namesIn(statement).filter((name) => words.has(name));
    const from = moduleOf(file, source);
    return [...used, ...firstGroups(statement, RENAMED)].map((name) => ({ name, from }));
  });
  const members = [...body.matchAll(MEMBER)].map(([, from = "", name = ""]) => ({ name, from }));
  const unpacked = firstGroups(body, UNPACKED).flatMap(namesIn);
  return {
    file,
    functions: firstGroups(code, FUNCTION),
    services: firstGroups(code, GATHERING),
    words,
    calls: [...imported, ...members, ...unpacked.map((name) => ({ name }))],
    modules: firstGroups(code, IMPORT).map((source) => moduleOf(file, source)),
  };
}

const isWithin = (file: string, place: string) =>
  file.startsWith(`${place}/`) || file.replace(/\.tsx?$/, "") === place;

type CallerOf = (name: string, file: string) => string | undefined;

function findCallers(living: readonly Source[], all: readonly Source[]): CallerOf {
  const homes = new Map(
    all.flatMap(({ file, services }) => services.map((name) => [name, posix.dirname(file)])),
  );
  const owners = new Map<string, string[]>();
  for (const { file, functions } of all) {
    for (const name of functions) owners.set(name, [...(owners.get(name) ?? []), file]);
  }
  const callers = new Map<string, { file: string; place: string }[]>();
  for (const { file, calls } of living) {
    for (const { name, from = "" } of calls) {
      if (!owners.has(name)) continue;
      const known = callers.get(name) ?? [];
      known.push({ file, place: homes.get(from) ?? from });
      callers.set(name, known);
    }
  }
  /** Several rooms may have a function of that name. A place that has none passes on another's. */
  const means = (place: string, name: string, file: string) =>
    isWithin(file, place) || !owners.get(name)?.some((owner) => isWithin(owner, place));
  return (name, file) =>
    callers.get(name)?.find((one) => one.file !== file && means(one.place, name, file))?.file;
}

function uncalledAmong(living: readonly Source[], offers: readonly Source[], callerOf: CallerOf) {
  return living.flatMap(({ file, functions, words }) => {
    if (ELSEWHERE.some((folder) => file.startsWith(folder))) return [];
    // A file that serves nothing but an uncalled.ts is a part of that.
    const isServant = functions.every((name) => !callerOf(name, file));
    const serves = (name: string) =>
      isServant && offers.some(({ calls }) => calls.some((call) => call.name === name));
    return functions
      .filter((name) => !callerOf(name, file) && words.get(name) === 1 && !serves(name))
      .filter((name) => !FOR_TESTS.includes(name))
      .map((name) => `${file}: nothing in the app calls ${name}. Move it to an uncalled.ts.`);
  });
}

function calledAmong(offers: readonly Source[], living: readonly Source[], callerOf: CallerOf) {
  const imported = new Set(living.flatMap(({ modules }) => modules));
  return offers
    .filter(({ file }) => imported.has(file.replace(/\.tsx?$/, "")))
    .flatMap(({ file, functions }) =>
      functions.flatMap((name) => {
        const caller = callerOf(name, file);
        return caller ? [`${file}: ${caller} calls ${name}. Move it to the living.`] : [];
      }),
    );
}

/** One line for each function that stands on the wrong side. */
export function misplacedIn(files: ReadonlyMap<string, string>): string[] {
  const sources = [...files].filter(([file]) => isOfTheApp(file)).map(read);
  const living = sources.filter(({ file }) => !isUncalled(file));
  const offers = sources.filter(({ file }) => isUncalled(file));
  const callerOf = findCallers(living, sources);
  return [...uncalledAmong(living, offers, callerOf), ...calledAmong(offers, living, callerOf)];
}
