import type { TextTable } from ".";

type Loader = () => Promise<{ default: TextTable }>;

/** A phone fetches the one that its person reads, and English, which fills in. */
const LOADERS: Readonly<Record<string, Loader>> = {
  ar: () => import("./ar"),
  bn: () => import("./bn"),
  da: () => import("./da"),
  de: () => import("./de"),
  es: () => import("./es"),
  fa: () => import("./fa"),
  fr: () => import("./fr"),
  hi: () => import("./hi"),
  it: () => import("./it"),
  ja: () => import("./ja"),
  ko: () => import("./ko"),
  pl: () => import("./pl"),
  pt: () => import("./pt"),
  ro: () => import("./ro"),
  ru: () => import("./ru"),
  sv: () => import("./sv"),
  tr: () => import("./tr"),
  uk: () => import("./uk"),
  vi: () => import("./vi"),
  zhs: () => import("./zhs"),
  zht: () => import("./zht"),
};

export const OFFERED = Object.keys(LOADERS);

export interface LoadedLocale {
  code: string;
  /** English has none here: it is always there. */
  table?: TextTable;
}

const TAGS: Partial<Record<string, string>> = { zhs: "zh-Hans", zht: "zh-Hant" };

/** As the web writes it. */
export const languageTag = (code: string): string => TAGS[code] ?? code;

let locale: LoadedLocale = { code: "en" };

export const loadedLocale = (): LoadedLocale => locale;

/** Fetches a language's table. One that isn't offered has none. */
export async function fetchLocale(code: string): Promise<LoadedLocale> {
  const load = Object.hasOwn(LOADERS, code) ? LOADERS[code] : undefined;
  return load ? { code, table: (await load()).default } : { code: "en" };
}

/** Fixes the texts of this run. The modules that look them up as they load must come later. */
export async function loadLocale(code: string): Promise<void> {
  locale = await fetchLocale(code);
}
