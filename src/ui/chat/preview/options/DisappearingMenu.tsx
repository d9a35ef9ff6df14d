/*
 * Shows the menu that sets how long a message stays: off, view once or one of the timers. It holds
 * no choice of its own. Rows are checked by the current choices, and a press is handed to `press`,
 * whose rules decide what else changes with it. What is offered for the recipients decides which
 * rows appear.
 */
import { useState } from "react";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames, px } from "@/ui/kit/classNames";
import { moveFocusByArrows } from "@/ui/kit/gestures/arrowKeys";
import { Icon } from "@/ui/kit/icons/Icon";
import { Layer, Scrim } from "@/ui/kit/layers/Layer";
import type { Press } from "../sendChoices";
import type { Choosing } from "../useSendChoices";
import { showViewOnceInfo } from "./firstUse";
import styles from "./options.module.css";

interface MenuProps {
  choosing: Choosing;
  /** The button that the menu stands on. */
  anchor: HTMLElement;
  onClose(): void;
}

/**
 * The place is measured once, when the menu is mounted: in a window 800 high, a button whose top
 * is at 700 gives 100px from the bottom. Another anchor needs a new mount.
 */
export function DisappearingMenu({ choosing, anchor, onClose }: MenuProps) {
  const { offer, showViewOnce, choices, press } = choosing;
  // From the bottom, which stays true while the keyboard goes.
  const [anchorBottom] = useState(() => innerHeight - anchor.getBoundingClientRect().top);
  const title = translateText("DISAPPEARING_MESSAGE");

  // A dimmed row only looks different and can still be pressed. View once is dimmed while
  // downloads are allowed, and choosing it turns them off.
  const row = (label: string, isSelected: boolean, pressed: Press, isDimmed = false) => (
    <button
      key={label}
      type="button"
      role="menuitemradio"
      aria-checked={isSelected}
      className={classNames(styles.row, isDimmed && styles.dimmed)}
      onClick={() => {
        onClose();
        press(pressed);
      }}
    >
      <span className="grow">{label}</span>
      {isSelected && <Icon name="check" size={16} />}
    </button>
  );
  // While view once is on, `bubbleDuration` still holds the waiting timer, say 60. Without the
  // first check that row would be marked next to view once.
  const timerRow = ({ text, value: seconds }: { text: string; value: number }) =>
    row(text, !choices.viewOnce && choices.bubbleDuration === seconds, { on: "timerRow", seconds });

  return (
    <Layer rank="front" label={title} onDismiss={onClose}>
      <Scrim clear onPress={onClose} />
      <div data-theme="dark" className={styles.menu} style={{ "--anchor": px(anchorBottom) }}>
        <h2>
          <Icon name="Time-01" size={18} />
          {title}
        </h2>
        <div role="menu" aria-label={title} onKeyDown={(event) => moveFocusByArrows(event, "y")}>
          {timerRow({ text: translateText("OFF"), value: 0 })}
          {showViewOnce && (
            <div className={styles.withInfo}>
              {row(
                translateText("VIEW_ONCE"),
                choices.viewOnce,
                { on: "viewOnceRow" },
                choices.allowDownload,
              )}
              <IconButton
                role="menuitem"
                name="info"
                size={18}
                label={translateText("ABOUT_VIEW_ONCE")}
                onClick={() => {
                  // The menu goes before the explanation opens. This button presses nothing in
                  // `choosing`, so reading about view once doesn't choose it.
                  onClose();
                  showViewOnceInfo();
                }}
              />
            </div>
          )}
          {offer.timers &&
            globalState.bubbleTimerOptions.filter(({ value }) => value > 0).map(timerRow)}
        </div>
      </div>
    </Layer>
  );
}
