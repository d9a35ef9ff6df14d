/** What the chat theme screen shows before it is saved. */
import { bubbleColorList } from "@/core/theme/bubbleThemes";
import { forTheme, type ThemeName } from "@/core/theme/themeName";
import type { ChatLooks } from "@/services/wallpapers/choice";
import type { WallpaperDescriptor } from "@/services/wallpapers/descriptor";

/**
 * The opacity is the shade that gets painted; thumbPosition is where the slider's thumb stands,
 * kept so that it can be put back there.
 */
export type Dimmer = Pick<WallpaperDescriptor, "opacity" | "thumbPosition">;

/**
 * The wallpaper's own opacity and thumbPosition may be out of date while the draft is edited. The
 * dimmer is what counts, and looksIn writes it over them.
 */
export interface ThemeDraft extends ChatLooks {
  dimmer: Dimmer;
  theme: ThemeName;
  /**
   * Decides whether the screen's back button cancels or leaves.
   */
  isChanged: boolean;
}

const UNDIMMED: Dimmer = { opacity: 0, thumbPosition: 0 };

/**
 * A stored wallpaper puts the slider where it was saved; without one it starts at 0.
 */
const dimmerOf = (wallpaper: WallpaperDescriptor | null): Dimmer =>
  wallpaper ? { opacity: wallpaper.opacity, thumbPosition: wallpaper.thumbPosition } : UNDIMMED;

const standardColors = (theme: ThemeName) =>
  forTheme(theme, { dark: "originalDark", light: "originalLight" });

/**
 * Goes by name so that the standard colours count as standard under either key. After a switch to
 * light the draft holds originalLight, and a switch back to dark must still recognise it.
 */
const isStandard = (colors: string) =>
  bubbleColorList[colors]?.name === bubbleColorList.originalDark?.name;

export function draftOf(looks: ChatLooks, theme: ThemeName): ThemeDraft {
  return { ...looks, dimmer: dimmerOf(looks.wallpaper), theme, isChanged: false };
}

/** The standard colours of the other theme aren't offered. */
export function offeredColors({ theme }: ThemeDraft) {
  // For a dark draft the other theme is light, so originalLight is left out.
  const hidden = standardColors(forTheme(theme, { dark: "light", light: "dark" }));
  return Object.values(bubbleColorList).filter(({ key }) => key !== hidden);
}

export function withColors(draft: ThemeDraft, colors: string, opening: ChatLooks): ThemeDraft {
  return { ...draft, colors, isChanged: colors !== opening.colors };
}

/** The standard colours follow the theme; chosen ones stay. */
export function withTheme(draft: ThemeDraft, theme: ThemeName, appTheme: ThemeName): ThemeDraft {
  // From dark to light, originalDark becomes originalLight, while "ocean" stays "ocean".
  const colors = isStandard(draft.colors) ? standardColors(theme) : draft.colors;
  return { ...draft, colors, theme, isChanged: theme !== appTheme };
}

export function withDimmer(draft: ThemeDraft, dimmer: Dimmer): ThemeDraft {
  return { ...draft, dimmer, isChanged: true };
}

/** The dimmer stays where it is. */
export function withWallpaper(draft: ThemeDraft, wallpaper: WallpaperDescriptor): ThemeDraft {
  return { ...draft, wallpaper, isChanged: true };
}

/** Back to the standard: for one chat, with the wallpaper of all chats. */
export function reverted(
  draft: ThemeDraft,
  wallpaper: WallpaperDescriptor | null,
  theme: ThemeName,
): ThemeDraft {
  const colors = standardColors(draft.theme);
  // The dimmer comes from the given wallpaper and is 0 without one. A reset counts as a change
  // because it still has to be saved.
  return { colors, wallpaper, dimmer: dimmerOf(wallpaper), theme, isChanged: true };
}

export function looksIn({ wallpaper, dimmer, colors }: ThemeDraft): ChatLooks {
  // The dimmer is spread last so that it wins: a wallpaper with opacity 0 and a dimmer at 0.5 is
  // saved with 0.5. Without a wallpaper the result holds null and the dimmer is dropped.
  return { wallpaper: wallpaper && { ...wallpaper, ...dimmer }, colors };
}
