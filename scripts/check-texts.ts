/**
 * A text that lacks a value, shows its placeholder or says what the English said before would go
 * unseen by whoever reads no Hindi. `npm run translated` notes that the translations follow today's
 * English, with `-- de fr` those of two languages.
 */
import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { english, type TextTable } from "@/assets/locales";
import { fetchLocale, OFFERED } from "@/assets/locales/languages";

/** Short words are often the same in two languages; sentences aren't. */
const WORDS_OF_A_SENTENCE = 3;
const SENTENCES_IN_COMMON = 5;

const placeholdersIn = (text: string) => [...new Set(text.match(/\{\d+\}/g))].sort().join(" ");

const originals = new Map<string, string>(Object.entries(english));

/** The English that each text was translated from. "KEY de" goes before "KEY", which is for all languages. */
const RECORD = "src/assets/locales/translatedFrom.json";
const translatedFrom: Record<string, string> = JSON.parse(readFileSync(RECORD, "utf8"));

const digestOf = (text: string) =>
  createHash("sha256").update(text).digest("base64url").slice(0, 8);

const follows = (code: string, key: string, text: string) =>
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

function faultsOf(table: TextTable): string[] {
  const faults: string[] = [];
  let same = 0;
  for (const [key, text] of Object.entries(table)) {
    const original = originals.get(key);
    if (original === undefined) faults.push(`${key} is no text of ours`);
    else if (!text.trim() && original.trim()) faults.push(`${key} is empty`);
    else if (placeholdersIn(text) !== placeholdersIn(original)) {
      faults.push(`${key} needs ${placeholdersIn(original) || "no placeholder"}`);
    }
    if (text === original && text.split(" ").length >= WORDS_OF_A_SENTENCE) same++;
  }
  if (same > SENTENCES_IN_COMMON) faults.push(`${same} sentences are English`);
  return faults;
}

const [order, ...named] = process.argv.slice(2);
if (order === "translated") noteTranslated(named.length > 0 ? named : OFFERED);
else {
  for (const code of OFFERED) {
    const { table } = await fetchLocale(code);
    for (const fault of table ? faultsOf(table) : ["has no table"]) {
      console.error(`src/assets/locales/${code}.ts: ${fault}`);
      process.exitCode = 1;
    }
  }
  for (const [key, text] of originals) {
    if (/%[sd@]/.test(text)) {
      console.error(`${key}: a value stands as "{0}", the next one as "{1}"`);
      process.exitCode = 1;
    }
    const behind = OFFERED.filter((code) => !follows(code, key, text));
    if (behind.length === 0) continue;
    const where = behind.length === OFFERED.length ? "every language" : behind.join(", ");
    console.error(`${key} has new English. Follow it in ${where}, then "npm run translated"`);
    process.exitCode = 1;
  }
}
