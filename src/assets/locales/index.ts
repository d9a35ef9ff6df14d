import { en } from "./en";

export type TextKey = keyof typeof en;
/**
 * A language's texts by their keys. `npm run check` sees to it that each has all of them, with the same placeholders. The
 * compiler would name a new text once for every language, and bury its other errors.
 */
export type TextTable = Readonly<Record<string, string>>;

export const english: Readonly<Record<TextKey, string>> = en;
