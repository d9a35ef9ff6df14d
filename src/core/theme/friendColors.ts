import { recordFrom } from "@/wire/json";
import { type ColorPair, forTheme } from "./themeName";

const COLOR_COUNT = 216;
/** Neighbours in the table land far apart on the colour wheel. */
const GOLDEN_ANGLE = 137.508;
const READABLE_CONTRAST = 4.5;

const FIRST: readonly ColorPair[] = [
  { dark: "#A2FFB5", light: "#47CB4D" },
  { dark: "#82FFF7", light: "#2F8E8C" },
  { dark: "#7597E8", light: "#256D52" },
  { dark: "#8CD69D", light: "#32A55C" },
];
const LAST: ColorPair = { dark: "#68FF8C", light: "#1A4EA8" };

export function toHexColor(channels: readonly number[]): string {
  return `#${channels.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`;
}

function fromHsl(hue: number, saturation: number, lightness: number): number[] {
  const spread = saturation * Math.min(lightness, 1 - lightness);
  return [0, 8, 4].map((offset) => {
    const sector = (offset + hue / 30) % 12;
    const level = lightness - spread * Math.max(-1, Math.min(sector - 3, 9 - sector, 1));
    return Math.round(level * 255);
  });
}

function contrastWithWhite(channels: readonly number[]): number {
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => {
    const level = channel / 255;
    return level <= 0.04045 ? level / 12.92 : ((level + 0.055) / 1.055) ** 2.4;
  });
  return 1.05 / (0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05);
}

function darkenUntilReadable(channels: readonly number[]): readonly number[] {
  return contrastWithWhite(channels) >= READABLE_CONTRAST
    ? channels
    : darkenUntilReadable(channels.map((channel) => Math.floor(channel * 0.94)));
}

/** Worked out only where it is used: each start makes the whole table. */
function pairAt(index: number): ColorPair {
  const hue = (index * GOLDEN_ANGLE) % 360;
  const shade = (index % 3) * 0.03;
  return {
    get dark() {
      return toHexColor(fromHsl(hue, 0.74, 0.76 + shade));
    },
    get light() {
      return toHexColor(darkenUntilReadable(fromHsl(hue, 0.58, 0.46 - shade)));
    },
  };
}

/** The colours that friends get in turn. */
export const friendColor: readonly ColorPair[] = Array.from(
  { length: COLOR_COUNT },
  (_, index) => FIRST[index] ?? (index === COLOR_COUNT - 1 ? LAST : pairAt(index)),
);

/** The colours by which a group's members are told apart. The first few are too alike for that. */
export const groupColors = friendColor.slice(FIRST.length);

/**
 * The colour to draw from a record's `color`, a pair or its JSON text. Records of group members come
 * from peers, so only a hex colour passes. In the light theme it is darkened as far as a name on
 * white, or a white initial on it, needs.
 */
export function friendColorOf(color: unknown, theme: string): string | undefined {
  const { dark, light } = recordFrom(color);
  const stored = forTheme(theme, { dark, light });
  const match = typeof stored === "string" && /^#(\w\w)(\w\w)(\w\w)$/.exec(stored.trim());
  const channels = match ? match.slice(1).map((digits) => Number(`0x${digits}`)) : [];
  if (channels.length === 0 || channels.some(Number.isNaN)) return undefined;
  return toHexColor(theme === "dark" ? channels : darkenUntilReadable(channels));
}
