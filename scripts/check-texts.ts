/**
 * A text that lacks a value, shows its placeholder or says what the English said before would go
 * unseen by whoever reads no Hindi. `npm run translated` notes that the translations follow today's
 * English, with `-- de fr` those of two languages.
 */
import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { english } from "@/assets/locales";
import { fetchLocale, OFFERED } from "@/assets/locales/languages";

/** Short words are often the same in two languages; sentences aren't. */
const isSentence = (text: string) => (text.match(/\p{L}+/gu) ?? []).length > 2;

const placeholdersIn = (text: string) => [...new Set(text.match(/\{\d+\}/g))].sort().join(" ");

const originals = new Map<string, string>(Object.entries(english));

/** The English that each text was translated from. "KEY de" goes before "KEY", which is for all languages. */
const RECORD = "src/assets/locales/translatedFrom.json";
const translatedFrom: Record<string, string> = JSON.parse(readFileSync(RECORD, "utf8"));

const digestOf = (text: string) =>
  createHash("sha256").update(text).digest("base64url").slice(0, 8);

const follows = (code: string, key: string, text = "") =>
  (translatedFrom[`${key} ${code}`] ?? translatedFrom[key]) === digestOf(text);

function noteTranslated(codes: readonly string[]): void {
  const entries = [...originals].flatMap(([key, text]) => {
    const inStep = OFFERED.filter((code) => codes.includes(code) || follows(code, key, text));
    if (inStep.length === OFFERED.length) return [[key, digestOf(text)]];
    return [
      [key, translatedFrom[key]],
      ...inStep.map((code) => [`${key} ${code}`, digestOf(text)]),
    ];
  });
  writeFileSync(RECORD, `${JSON.stringify(Object.fromEntries(entries), null, 2)}\n`);
}

/** What is wrong with a text's translation, if anything. Either of the two may be missing. */
function faultIn(original: string | undefined, text: string | undefined): string | undefined {
  if (original === undefined) return "is no text of ours";
  if (text === undefined) return "is missing";
  if (!text.trim() && original.trim()) return "is empty";
  if (placeholdersIn(text) !== placeholdersIn(original)) {
    return `needs ${placeholdersIn(original) || "no placeholder"}`;
  }
  return text === original && isSentence(text) ? "is still English" : undefined;
}

const languages = (codes: readonly string[]) =>
  codes.length === OFFERED.length ? "every language" : codes.join(", ");

const [order, ...named] = process.argv.slice(2);
const asked = named.length > 0 ? named : OFFERED;

/** Each fault, with the languages that have it. */
const faults = new Map<string, string[]>();
const blame = (fault: string, code: string) =>
  faults.set(fault, [...(faults.get(fault) ?? []), code]);

for (const code of asked) {
  const { table = {} } = await fetchLocale(code);
  for (const key of new Set([...originals.keys(), ...Object.keys(table)])) {
    const original = originals.get(key);
    const fault = faultIn(original, table[key]);
    if (fault) blame(`${key} ${fault}`, code);
    else if (order !== "translated" && !follows(code, key, original)) {
      blame(`${key} says what the English said before`, code);
    }
  }
}
for (const [key, text] of originals) {
  if (/%[sd@]/.test(text))
    blame(`${key} needs "{0}" for a value, and "{1}" for the next one`, "en");
}

for (const [fault, codes] of faults) console.error(`${fault}, in ${languages(codes)}.`);
if (faults.size > 0) {
  console.error(
    'The translations lie in src/assets/locales. Once they are right, run "npm run translated".',
  );
  process.exitCode = 1;
} else if (order === "translated") noteTranslated(asked);
