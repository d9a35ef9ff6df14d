/** Finds texts that lack a value or show their placeholder: somebody who reads no Hindi wouldn't see them. */
import { english, type TextTable } from "@/assets/locales";
import { fetchLocale, OFFERED } from "@/assets/locales/languages";

/** Short words are often the same in two languages; sentences aren't. */
const WORDS_OF_A_SENTENCE = 3;
const SENTENCES_IN_COMMON = 5;

const placeholdersIn = (text: string) => [...new Set(text.match(/\{\d+\}/g))].sort().join(" ");

const originals = new Map<string, string>(Object.entries(english));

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

const asked = process.argv.slice(2);
for (const code of asked.length > 0 ? asked : OFFERED) {
  const { table } = await fetchLocale(code);
  for (const fault of table ? faultsOf(table) : ["has no table"]) {
    console.error(`src/assets/locales/${code}.ts: ${fault}`);
    process.exitCode = 1;
  }
}
