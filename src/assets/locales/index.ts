import { en } from "./en";

export type TextKey = keyof typeof en;
/** The licence agreement holds as it stands in English. */
type Translated = Exclude<TextKey, `EULA_${string}`>;

/** A language has every text, with the same placeholders, which `npm run check` sees to. */
export type TextTable = Readonly<Record<Translated, string>>;

export const english: Readonly<Record<TextKey, string>> = en;
