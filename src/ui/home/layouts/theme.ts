/** The colours and other tokens that a server's layout may refer to. */
import { globalState } from "@/core/globalState";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { isRecord } from "@/wire/json";

/**
 * What `applyTheme` looks values up in: `name` picks the side of a pair, while `colors` and
 * `tokens` answer the references.
 */
export interface SlotTheme {
  name: "dark" | "light";
  isDark: boolean;
  colors: object;
  tokens: object;
}

const DEEPEST_REFERENCE = 8;

/**
 * `{ light: "only" }` is a pair. An empty record isn't, and neither is one with any further key,
 * which is treated as an ordinary record.
 */
function isPair(value: unknown): value is { light?: unknown; dark?: unknown } {
  const keys = isRecord(value) ? Object.keys(value) : [];
  return keys.length > 0 && keys.every((key) => key === "light" || key === "dark");
}

/** A token that held several references would multiply the work at every step. */
function isSingleValue(token: unknown): boolean {
  // Each side of a pair is checked by itself, so a list or record on one side drops the whole
  // token.
  const values = isPair(token) ? Object.values(token) : [token];
  return values.every((value) => value === null || typeof value !== "object");
}

/**
 * Tokens that aren't a record count as none, so the theme can be built from whatever the server
 * sent.
 */
export function buildTheme(tokens: unknown = {}): SlotTheme {
  const isDark = globalState.theme === "dark";
  const given = isRecord(tokens) ? Object.entries(tokens) : [];
  return {
    name: isDark ? "dark" : "light",
    isDark,
    colors: globalState.colors,
    tokens: Object.fromEntries(given.filter(([, token]) => isSingleValue(token))),
  };
}

function referenceIn(text: string, theme: SlotTheme): unknown {
  const [tableName, entry] = text.split(".", 2);
  const tables = { $colors: theme.colors, $tokens: theme.tokens };
  if (!isKeyOf(tables, tableName)) return undefined;
  const table = tables[tableName];
  return isKeyOf(table, entry) ? table[entry] : undefined;
}

/** Follows "$colors.x", "$tokens.x" and light/dark pairs. What leads nowhere stays as it is. */
export function applyTheme(value: unknown, theme: SlotTheme, depth = 0): unknown {
  // `depth` counts followed references and pairs, not nesting: lists and records pass it on
  // unchanged. Past 8 the value is returned as it stands, so a token that names itself can't
  // recurse for ever.
  if (depth > DEEPEST_REFERENCE) return value;
  if (isPair(value)) {
    // A side that is missing or null falls back to light, then to dark.
    return applyTheme(value[theme.name] ?? value.light ?? value.dark, theme, depth + 1);
  }
  if (typeof value === "string") {
    const found = referenceIn(value, theme);
    return found === undefined ? value : applyTheme(found, theme, depth + 1);
  }
  if (Array.isArray(value)) return value.map((item) => applyTheme(item, theme, depth));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [key, applyTheme(field, theme, depth)]),
  );
}
