/*
 * Puts together the controls of the theme screen: theme switch, bubble colours, dimmer and the
 * buttons for resetting and for choosing a wallpaper. It holds no state. The first three turn
 * their event into a call to a function from draft.ts and pass it to change, while the two buttons
 * are left to the caller, as they need more than the draft.
 */
import { prefService } from "@/core/prefs";
import { translateText } from "@/core/texts";
import type { ChatLooks } from "@/services/wallpapers/choice";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Segments } from "../Segments";
import { BubbleThemes } from "./BubbleThemes";
import { Dimmer } from "./Dimmer";
import { offeredColors, type ThemeDraft, withColors, withDimmer, withTheme } from "./draft";
import styles from "./theme.module.css";

/**
 * The const assertion keeps the keys as the literals "dark" and "light", which fit a theme name
 * where a plain string wouldn't.
 */
const THEMES = [
  { key: "dark", text: "DARK" },
  { key: "light", text: "LIGHT" },
] as const;

interface ControlsProps {
  draft: ThemeDraft;
  /** False for one chat, which follows the app's theme. */
  isForAll: boolean;
  /**
   * Takes a function and not a finished draft, so that changes in quick succession build on one
   * another. The stored looks are passed along for the colours, which are compared with them.
   */
  change(to: (draft: ThemeDraft, stored: ChatLooks) => ThemeDraft): void;
  onChooseWallpaper(): void;
  onReset(): void;
}

/**
 * The dimmer is disabled without a wallpaper, because looksIn would then have nothing to store its
 * value in.
 */
export function ThemeControls(props: ControlsProps) {
  const { draft, isForAll, change } = props;
  return (
    <section className={styles.controls}>
      {isForAll && (
        <Segments
          label={translateText("APP_THEME")}
          className={styles.themeSwitch}
          segments={THEMES}
          selected={draft.theme}
          onSelect={(theme) =>
            change((last) => withTheme(last, theme, prefService.getColorScheme()))
          }
        />
      )}
      <BubbleThemes
        offered={offeredColors(draft)}
        selected={draft.colors}
        onSelect={(key) => change((last, stored) => withColors(last, key, stored))}
      />
      <Dimmer
        value={draft.dimmer}
        disabled={!draft.wallpaper}
        onChange={(dimmer) => change((last) => withDimmer(last, dimmer))}
      />
      <div className={styles.buttons}>
        <AppButton compact variant="soft" onClick={props.onReset}>
          {translateText("RESET_THEME")}
        </AppButton>
        <AppButton compact variant="soft" iconName="Image-01" onClick={props.onChooseWallpaper}>
          {translateText("WALLPAPER")}
        </AppButton>
      </div>
    </section>
  );
}
