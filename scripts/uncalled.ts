/** Keeps what the app calls apart from what a room only offers, which stands in an `uncalled.ts`. */
import { posix } from "node:path";

/** Their callers are no source files of the app. */
const ELSEWHERE: readonly string[] = [
  // The phone that tests hold.
  "src/device/memory/",
  // Opened by its own page.
  "src/ui/kit/gallery/",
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
const GATHERING = /^export const \w+(?:Operations|Service|Srv) = \{[\s\S]*?\};?$/gm;
const ENTRY = /(?<=[{,]\s*)\w+(?=\s*[,}])/g;
const WORD = /\w+/g;
const RENAMED = /(\w+) as \w/g;
/** What is taken from an object, or named in a text. */
const MEMBER = /[."](\w+)/g;
const UNPACKED = /\{([^{}()]*)\}\]? = /g;

interface Source {
  file: string;
  functions: string[];
  /** How often each word stands in the code, apart from imports. */
  words: ReadonlyMap<string, number>;
  /** What it may call in other files. */
  reached: ReadonlySet<string>;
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

function read([file, text]: readonly [string, string]): Source {
  const code = text.replace(COMMENT, "");
  const imports = (code.match(IMPORT) ?? []).join("\n");
  const body = code
    .replace(IMPORT, "")
    .replace(GATHERING, (gathered) => gathered.replace(ENTRY, ""));
  const words = new Map<string, number>();
  for (const word of body.match(WORD) ?? []) words.set(word, (words.get(word) ?? 0) + 1);
  const reached = new Set([
    ...(imports.match(WORD) ?? []).filter((name) => words.has(name)),
    ...firstGroups(imports, RENAMED),
    ...firstGroups(body, MEMBER),
    ...firstGroups(body, UNPACKED).flatMap((names) => names.match(WORD) ?? []),
  ]);
  const modules = firstGroups(code, IMPORT).map((source) => moduleOf(file, source));
  return { file, functions: firstGroups(code, FUNCTION), words, reached, modules };
}

type CallerOf = (name: string, file: string) => string | undefined;

function findCallers(living: readonly Source[]): CallerOf {
  const callers = new Map<string, string[]>();
  for (const { file, reached } of living) {
    for (const name of reached) callers.set(name, [...(callers.get(name) ?? []), file]);
  }
  return (name, file) => callers.get(name)?.find((one) => one !== file);
}

function uncalledAmong(living: readonly Source[], offers: readonly Source[], callerOf: CallerOf) {
  return living.flatMap(({ file, functions, words }) => {
    if (ELSEWHERE.some((folder) => file.startsWith(folder))) return [];
    // A file that serves nothing but an uncalled.ts is a part of that.
    const isServant = functions.every((name) => !callerOf(name, file));
    const serves = (name: string) => isServant && offers.some(({ reached }) => reached.has(name));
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
  const callerOf = findCallers(living);
  return [...uncalledAmong(living, offers, callerOf), ...calledAmong(offers, living, callerOf)];
}
