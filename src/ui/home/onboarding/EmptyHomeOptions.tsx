/*
 * Draws the shortcuts that `shownShortcuts` allows, each with a button to hide it. The strip keeps
 * a copy of that list in its state and reads it anew on focus and after each hiding.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { useFocusEffect } from "@/ui/shell/navigation/place";
import styles from "./onboarding.module.css";
import { type Shortcut, shownShortcuts } from "./shortcuts";

/** A strip of first steps, each of which can be put away for good. */
export function EmptyHomeOptions() {
  const [shortcuts, setShortcuts] = useState(shownShortcuts);
  // What is useful can change on another screen: once a login ID is set, its tile is gone on
  // return.
  useFocusEffect(() => setShortcuts(shownShortcuts()));

  function hide(hidden: Shortcut["hidden"]): void {
    hidden.set(true);
    // The whole list is read again, since hiding one main shortcut can take all the others with
    // it.
    setShortcuts(shownShortcuts());
  }

  if (shortcuts.length === 0) return null;
  return (
    <ul className={styles.shortcuts}>
      {shortcuts.map(({ text, icon, hidden, open }) => (
        <li key={text} className={styles.shortcut}>
          <button type="button" className={styles.tile} onClick={() => open()}>
            <Icon name={icon} className={styles.disc} />
            {translateText(text)}
          </button>
          <IconButton
            name="close"
            size={12}
            label={translateText("HIDE_SHORTCUT", translateText(text))}
            className={styles.hide}
            onClick={() => hide(hidden)}
          />
        </li>
      ))}
    </ul>
  );
}
