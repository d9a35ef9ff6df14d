import { en } from "./en";

export type TextKey = keyof typeof en;
/** A language has every text, with the same placeholders, which `npm run check` sees to. */
export type TextTable = Readonly<Record<TextKey, string>>;

export const english: TextTable = en;
