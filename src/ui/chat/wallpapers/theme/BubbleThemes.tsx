/*
 * Shows the bubble colour themes as a radio group, each with a small sample of a received and a
 * sent bubble. The caller holds the selection and decides which themes are offered.
 */
import { translateText } from "@/core/texts";
import { type BubbleColorTheme, bubbleColorList } from "@/core/theme/bubbleThemes";
import { moveFocusByArrows } from "@/ui/kit/gestures/arrowKeys";
import styles from "./theme.module.css";

interface BubbleThemesProps {
  offered: readonly BubbleColorTheme[];
  selected: string;
  onSelect(key: string): void;
}

/**
 * Only the checked button is a Tab stop; the arrow keys move the focus among the buttons, as is
 * usual for a radio group.
 */
export function BubbleThemes({ offered, selected, onSelect }: BubbleThemesProps) {
  // The name is compared and not the key, because themes under different keys can share a name.
  // The standard colours are recognised the same way in draft.ts, so they are marked here under
  // either key.
  const selectedName = bubbleColorList[selected]?.name;
  return (
    <div
      role="radiogroup"
      aria-label={translateText("BUBBLE_COLOURS")}
      className={styles.bubbleThemes}
      onKeyDown={(event) => moveFocusByArrows(event, "x")}
    >
      {offered.map(({ key, name, sender }) => (
        // biome-ignore lint/a11y/useSemanticElements: an input can't hold the two bubbles
        <button
          key={key}
          type="button"
          role="radio"
          aria-checked={name === selectedName}
          tabIndex={name === selectedName ? 0 : -1}
          className={styles.bubbleTheme}
          onClick={() => onSelect(key)}
        >
          <span className={styles.tile}>
            <span className={styles.received} />
            <span
              className={styles.sent}
              style={{ background: `linear-gradient(135deg, ${sender.bg.join(", ")})` }}
            />
          </span>
          {translateText(name)}
        </button>
      ))}
    </div>
  );
}
