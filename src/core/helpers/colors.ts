/**
 * Reads hex and rgb colours into numbers, so that a background can be judged light or dark, and
 * handles black and transparency by the text alone.
 */
function componentsOf(color: string): number[] {
  if (color.startsWith("rgb")) return (color.match(/\d+/g) ?? []).map(Number);
  if (!color.startsWith("#")) throw new Error("Invalid color format. Use hex or RGB format.");
  const digits = color.length === 4 ? color.slice(1).replace(/./g, "$&$&") : color.slice(1);
  if (digits.length !== 6) return [];
  return [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16));
}

export function isColorLightOrDark(color: string): "light" | "dark" {
  // A hex colour of another length has no components, so the sum is NaN, the comparison fails and
  // "#12" counts as dark.
  const [red = Number.NaN, green = Number.NaN, blue = Number.NaN] = componentsOf(color);
  return (299 * red + 587 * green + 114 * blue) / 1000 > 127.5 ? "light" : "dark";
}

const BLACK = /^(?:#000|#000000|rgba?\(\s*0\s*,\s*0\s*,\s*0\s*(?:,\s*(?:[01]|0?\.\d+)\s*)?\))$/i;

export function isBlackColor(color: unknown): boolean {
  return typeof color === "string" && BLACK.test(color.trim());
}

/** `alpha` runs from 0 to 1. */
export function addAlphaToHex(hex: string, alpha: number): string {
  // 0.5 gives 127.5, rounded to 128, hence "80"; padding keeps small values at two digits.
  const opacity = Math.round(alpha * 255)
    .toString(16)
    .padStart(2, "0");
  return `#${hex.replace(/^#/, "")}${opacity}`;
}
