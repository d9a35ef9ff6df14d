/*
 * Lets a person pick the light or the dark theme and reports the answer to the callback in the
 * route's parameters. Pressing a theme changes local state alone; saving reports that choice,
 * going back reports "close", and both then leave the page. Applying the theme is left to the
 * callback.
 */
import { useState } from "react";
import { navigationEmit } from "@/core/navigation";
import { prefService } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { SettingPage } from "../page/SettingPage";
import styles from "./theme.module.css";

/**
 * `as const` keeps the names literal, so that they fit the state, the class names and the text
 * keys.
 */
const THEMES = [
  { theme: "light", text: "LIGHT" },
  { theme: "dark", text: "DARK" },
] as const;

/** Without a callback, as from a layout of the server, nothing changes. */
export function ThemeModal({ params }: ScreenProps<"themeModal">) {
  // The getter is passed uncalled, so React runs it for the first drawing alone; later changes of
  // the scheme don't move the choice.
  const [chosen, setChosen] = useState(prefService.getColorScheme);

  // The callback hears the answer before the page goes back. Anything that isn't a function is
  // passed over, and the page still closes.
  function answer(choice: "light" | "dark" | "close"): void {
    const tell = params?.callBack;
    if (typeof tell === "function") tell(choice);
    navigationEmit({ type: "goback" });
  }

  const save = <TextButton onClick={() => answer(chosen)}>{translateText("SAVE")}</TextButton>;
  return (
    <SettingPage title="THEME" action={save} onBack={() => answer("close")}>
      <div className={styles.text}>
        <h2>{translateText("APPEARANCE")}</h2>
        <p>{translateText("CHANGE_THEME_TEXT")}</p>
      </div>
      <fieldset aria-label={translateText("APPEARANCE")} className={styles.themes}>
        {THEMES.map(({ theme, text }) => (
          <button
            key={theme}
            type="button"
            aria-pressed={theme === chosen}
            className={styles.choice}
            onClick={() => setChosen(theme)}
          >
            <span className={styles[theme]} aria-hidden>
              <i />
              <i />
              <i />
            </span>
            {translateText(text)}
            <AnimatedRadioButton isSelected={theme === chosen} />
          </button>
        ))}
      </fieldset>
    </SettingPage>
  );
}
