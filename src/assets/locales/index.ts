import { en } from "./en";

export type TextKey = keyof typeof en;
export type TextTable = Readonly<Partial<Record<TextKey, string>>>;

export const english: Readonly<Record<TextKey, string>> = en;

/** The tables by language code. What a table lacks, or a language without one, reads in English. */
export const locales: Readonly<Record<string, TextTable>> = { en };
