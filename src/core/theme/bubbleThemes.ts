/*
 * Turns short tables of gradient stops into full colour sets for chat bubbles, one set for the
 * sent and one for the received side of a theme. The whole list is built once, as the module
 * loads, and a stored theme name is later looked up in it. The received side takes its ground from
 * `globalState.theme` during that load, so the theme has to be set before the first import. The
 * lookup reads the theme again for its fallback.
 */
import { globalState } from "../globalState";
import type { TextKey } from "../texts";
import { isKeyOf } from "./isKeyOf";
import { forTheme } from "./themeName";

type Stops = readonly [from: string, to: string];

/** Sender gradients that carry white text. First stops are unique: old settings stored only them. */
const DEEP_THEMES = {
  originalDark: ["#4038E8", "#4038E8"],
  originalLight: ["#4038E9", "#4038E8"],
  ocean: ["#0A62C1", "#0B4C96"],
  lagoon: ["#11706E", "#0D5A66"],
  forest: ["#25703A", "#195430"],
  ember: ["#B4471A", "#9A2F1C"],
  ruby: ["#B8232F", "#8C1F45"],
  orchid: ["#A02E86", "#7429A8"],
  graphite: ["#474C5E", "#30343F"],
} as const satisfies Record<string, Stops>;

/** Sender gradients that carry dark text. */
const PALE_THEMES = {
  mintFrost: ["#CFF5E3", "#B9EBD6"],
  greyScale: ["#DADCE2", "#C9CCD4"],
  dustyPink: ["#F2CFD8", "#E8BDCA"],
  peachCream: ["#FFE0C9", "#FFD0B3"],
  seaFoam: ["#BFEDE6", "#A6E1DC"],
  softSky: ["#D3E7FF", "#C1DBFB"],
  lilac: ["#E4D0F7", "#D6BEF0"],
  lavenderMist: ["#DCDFFD", "#C9CFFB"],
  skyBreeze: ["#BDE6FB", "#A5D9F6"],
  paleHoney: ["#FFEFBE", "#FBE3A0"],
  pureSnow: ["#FFFFFF", "#F6F7FB"],
} as const satisfies Record<string, Stops>;

type ThemeKey = keyof typeof DEEP_THEMES | keyof typeof PALE_THEMES;

/**
 * The `Record` over `ThemeKey` makes the compiler ask for a name as soon as a theme is added to
 * either table. These are text keys, still to be translated where they are shown.
 */
const NAMES: Record<ThemeKey, TextKey> = {
  originalDark: "THEME_ORIGINAL",
  originalLight: "THEME_ORIGINAL",
  ocean: "THEME_OCEAN",
  lagoon: "THEME_LAGOON",
  forest: "THEME_FOREST",
  ember: "THEME_EMBER",
  ruby: "THEME_RUBY",
  orchid: "THEME_ORCHID",
  graphite: "THEME_GRAPHITE",
  mintFrost: "THEME_MINT_FROST",
  greyScale: "THEME_GREY_SCALE",
  dustyPink: "THEME_DUSTY_PINK",
  peachCream: "THEME_PEACH_CREAM",
  seaFoam: "THEME_SEA_FOAM",
  softSky: "THEME_SOFT_SKY",
  lilac: "THEME_LILAC",
  lavenderMist: "THEME_LAVENDER_MIST",
  skyBreeze: "THEME_SKY_BREEZE",
  paleHoney: "THEME_PALE_HONEY",
  pureSnow: "THEME_PURE_SNOW",
};

/**
 * Membership here decides between dark and white text, so moving a theme from one table to the
 * other flips the colours of its whole sender side.
 */
export const LIGHT_SENDER_THEMES: ReadonlySet<string> = new Set(Object.keys(PALE_THEMES));

/**
 * Both stops are equal, so the received bubble looks flat although it goes through the same
 * gradient fields as the sent one.
 */
const RECEIVED = { dark: ["#212C36", "#212C36"], light: ["#F0F0EE", "#F0F0EE"] } as const;

/** Every colour of one side follows from its ground and from whether that is pale. */
function colorSet(key: string, bg: Stops, isPale: boolean) {
  // The tail takes the last stop, while the voice icons take the first, as the colour that stands
  // out on an accent-coloured disc.
  const [ground, end] = bg;
  const text = isPale ? "#000000" : "#FFFFFF";
  // Text colour at a given strength, so that it blends with any ground: `ink(0.3)` is "rgba(0, 0,
  // 0, 0.3)" on a pale bubble and "rgba(255, 255, 255, 0.3)" on a deep one.
  const ink = (opacity: number) => `rgba(${isPale ? "0, 0, 0" : "255, 255, 255"}, ${opacity})`;
  const accent = isPale ? "#3631C6" : "#FFFFFF";
  return {
    key,
    bg,
    gradientAngle: 135,
    text,
    timeColor: ink(isPale ? 0.65 : 0.8),
    timeColorWithBg: "#FFFFFF",
    timeBg: "rgba(0, 0, 0, 0.55)",
    bubbleTimerIconColor: ink(0.8),
    messageTailColor: end,
    filledDot: text,
    unfilledDot: ink(0.3),
    groupInviteTextColor: accent,
    mentionTextColor: accent,
    secondaryBg: isPale ? ink(0.07) : "rgba(0, 0, 0, 0.2)",
    saveToGalleryBGColor: [ink(0.12), ink(0.3)] as const,
    saveToGalleryIconColor: text,
    savedIconColor: accent,
    voiceIconColor: ground,
    voiceIconBg: accent,
    voiceIconBorder: ink(0.2),
    voicePlayingIconBg: accent,
    voicePlayingIconBorder: ink(0.3),
    voicePlayingIconInnerBorder: ground,
    voicePlayingIconColor: ground,
    voicePausedIconBg: ink(0.14),
    voicePausedIconBorder: ink(0.2),
    voicePausedIconInnerBorder: accent,
    voicePausedIconInnerBorderWidth: 1.5,
    voicePausedIconColor: accent,
    voiceUploadingBgColor: ink(0.14),
    durationTextColor: ink(0.8),
    sliderFilledColor: accent,
    sliderUnfilledColor: ink(0.3),
    thumbColor: accent,
    basicContactBottomColor: ink(0.1),
    basicContactBottomTextColor: accent,
  };
}

export type BubbleColorSet = ReturnType<typeof colorSet>;

export interface BubbleColorTheme {
  /** What a person reads. The two defaults share one. */
  name: TextKey;
  key: string;
  /**
   * Follows the chosen theme's own stops and is the same in either app theme.
   */
  sender: BubbleColorSet;
  /**
   * Carries the theme's key as well, but its colours depend on the app theme alone.
   */
  receiver: BubbleColorSet;
}

/**
 * A missing name becomes "", which is no theme's key, so it counts as not light, and so does an
 * unknown name.
 */
export function isSenderThemeLight(name: string | null | undefined): boolean {
  return LIGHT_SENDER_THEMES.has(name ?? "");
}

function buildTheme(key: ThemeKey, sent: Stops, appTheme: string): BubbleColorTheme {
  return {
    name: NAMES[key],
    key,
    sender: colorSet(key, sent, isSenderThemeLight(key)),
    receiver: colorSet(key, forTheme<Stops>(appTheme, RECEIVED), appTheme !== "dark"),
  };
}

/**
 * Each default is tied to its own app theme instead of the running one: `originalDark` keeps the
 * received ground #212C36 even while the app is light.
 */
const originalDark = buildTheme("originalDark", DEEP_THEMES.originalDark, "dark");
const originalLight = buildTheme("originalLight", DEEP_THEMES.originalLight, "light");

/**
 * Also builds the two defaults, with the running theme; the list below replaces those with the
 * constants above, which is why they are spread in last.
 */
function buildThemes<Key extends ThemeKey>(table: Record<Key, Stops>): BubbleColorTheme[] {
  // Drops nothing at run time: `Object.keys` gives plain strings, and the check narrows them to
  // the table's keys.
  const keys = Object.keys(table).filter((key): key is Key => key in table);
  return keys.map((key) => buildTheme(key, table[key], globalState.theme));
}

/** Received bubbles keep the app theme's calm ground, whichever theme is chosen. */
export const bubbleColorList: Readonly<Record<string, BubbleColorTheme>> = {
  ...Object.fromEntries(
    [...buildThemes(DEEP_THEMES), ...buildThemes(PALE_THEMES)].map((theme) => [theme.key, theme]),
  ),
  originalDark,
  originalLight,
};

/** An unknown name, and either default's name, give the default of the app's theme. */
export function getChatBubbleColorTheme(name: string | null | undefined): BubbleColorTheme {
  // With `originalLight` stored and the app dark, the prefix rules the name out and the fallback
  // gives `originalDark`. The own-key check comes first, so `startsWith` runs only on a string.
  const isChosen = isKeyOf(bubbleColorList, name) && !name.startsWith("original");
  const fallback = forTheme(globalState.theme, { dark: originalDark, light: originalLight });
  return (isChosen && bubbleColorList[name]) || fallback;
}
