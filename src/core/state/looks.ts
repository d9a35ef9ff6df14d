/** How the app looks in this run: theme, fonts, colours and wallpaper. */
import { device, type Insets } from "@/device";
import { prefService, prefs } from "../prefs";
import { recordOrNull } from "../prefs/shapes";
import { language } from "../texts";
import { friendColor, groupColors } from "../theme/friendColors";
import { buildPalette, type Palette } from "../theme/palette";
import type { ColorPair, ThemeName } from "../theme/themeName";

interface Looks {
  /** Fixed for the run: the theme screen stores its choice and restarts the app. */
  theme: ThemeName;
  colors: Palette;
  SlideHeight: number;
  fontScale: number;
  defaultInsets: Insets;
  /** The system's bold-text setting. */
  isBold?: boolean;
  appFontFamily: Record<
    "HelveticaNeueLight" | "AvenirNext" | "System" | "ForceHelveticaNeueLight",
    string
  >;
  maxFontSizeMultiplierMax: number;
  maxFontSizeMultiplierMin: number;
  maxFontSizeMultiplierSmall: number;
  currentStatusColors: Record<"Away" | "Active" | "DND", string>;
  currrentNavigationColor: string;
  /** The key of the bubble colours in force; empty for the default ones. */
  globalChatColors?: string;
  /** The photo behind all chats; empty for none. */
  globalTheme?: string;
  currentWallpaper: Record<string, unknown> | "default";
  friendColor: readonly ColorPair[];
  /** How many friend colours have been handed out. */
  friendsColorCount: number;
  /** Name colours by a member's position in the group. */
  groupColors: readonly ColorPair[];
  solidBackgroundColors: readonly string[];
}

const theme = prefService.getColorScheme();
const startingWallpaper = recordOrNull.read(
  prefs.globalWallpaper.of(prefs.currentUser.get()).get(),
);

export const looks: Looks = {
  theme,
  colors: buildPalette(theme),
  SlideHeight: device.display.getWindowSize().height,
  fontScale: device.display.getFontScale(),
  defaultInsets: device.display.getInsets(),
  appFontFamily: {
    HelveticaNeueLight: language === "ar" || language === "fa" ? "arial" : "System",
    AvenirNext: "Avenir Next",
    System: "System",
    ForceHelveticaNeueLight: "HelveticaNeue-Light",
  },
  maxFontSizeMultiplierMax: 1.5,
  maxFontSizeMultiplierMin: 1.2,
  maxFontSizeMultiplierSmall: 1.1,
  currentStatusColors: { Away: "#ccc", Active: "rgb(116,181,126)", DND: "rgb(117,22,23)" },
  currrentNavigationColor: theme === "dark" ? "#000" : "#fff",
  currentWallpaper: startingWallpaper ?? "default",
  friendColor,
  friendsColorCount: prefs.FRIEND_COLOR.get(),
  groupColors,
  solidBackgroundColors: [
    "#F4EFE6",
    "#E6F0E9",
    "#E3EDF7",
    "#ECE8F8",
    "#F8E8EA",
    "#FFF1CC",
    "#FCE0D0",
    "#E9EAEC",
    "#C4D8C2",
    "#AFCFE4",
    "#C5BEEE",
    "#EBBBC6",
    "#E9C46A",
    "#E8A27C",
    "#8FC1B5",
    "#9AA7D9",
    "#7A4B6B",
    "#2F6F73",
    "#3B5B92",
    "#4B3F9E",
    "#0F3B44",
    "#14233A",
    "#221D3D",
    "#1B1D21",
  ],
};
