/** Nothing in the app calls these. They are part of what this room offers. */

import type { CSSProperties } from "react";
import { globalState } from "@/core/globalState";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { APP_ICONS } from "./icons/appIcons";
import { Icon } from "./icons/Icon";

const ONLY_IN: Partial<Record<keyof typeof APP_ICONS, string>> = {
  Check_D: "dark",
  YarvoChannelAdd: "dark",
  YarvoPostCreate: "dark",
  Check_L: "light",
  favoriteFilledIconChat: "light",
  favoriteUnFilledIconChat: "light",
};

interface ImageIconProps {
  name: unknown;
  size?: number;
  /** Draws as on that theme's ground, as over a wallpaper. */
  forceTheme?: "dark" | "light";
  style?: CSSProperties;
}

/** A pictogram whose name comes from outside, such as a server layout. Unknown names draw nothing. */
export function ImageIcon({ name, size, forceTheme, style }: ImageIconProps) {
  const theme = forceTheme ?? globalState.theme;
  if (!isKeyOf(APP_ICONS, name) || (ONLY_IN[name] ?? theme) !== theme) return null;
  const color = forceTheme && (forceTheme === "dark" ? "var(--on-action)" : "var(--on-bright)");
  return <Icon name={name} size={size} style={{ color, ...style }} />;
}
