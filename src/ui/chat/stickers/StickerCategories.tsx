/*
 * Draws the sticker categories as a list of tabs and reports the code of the one that is pressed.
 * It holds no state: the parent hands the choice back as `chosen`.
 */
import { translateText } from "@/core/texts";
import { moveFocusByArrows } from "@/ui/kit/gestures/arrowKeys";
import type { StickerCategoryRecord } from "@/wire/records/sticker";
import styles from "./picker.module.css";

interface CategoriesProps {
  categories: readonly StickerCategoryRecord[];
  chosen: string;
  setStickerCategory(code: string): void;
}

export function StickerCategories({ categories, chosen, setStickerCategory }: CategoriesProps) {
  if (categories.length === 0) return null;
  // This is -1 when `chosen` isn't among the categories. No tab is selected then, but `Math.max(0,
  // -1)` gives 0, so `--tab` points at the first one and the Tab key can still reach it. The other
  // tabs have -1 as their `tabIndex`.
  const tab = categories.findIndex(({ categoryCode }) => categoryCode === chosen);
  return (
    <div className={styles.rail}>
      <div
        role="tablist"
        aria-label={translateText("STICKERS")}
        className={styles.tabs}
        style={{ "--tab": Math.max(0, tab) }}
        onKeyDown={(event) => moveFocusByArrows(event, "x")}
      >
        {categories.map(({ categoryCode, categoryName }, index) => (
          <button
            key={categoryCode}
            type="button"
            role="tab"
            aria-selected={index === tab}
            tabIndex={index === Math.max(0, tab) ? 0 : -1}
            className={styles.tab}
            onClick={() => setStickerCategory(categoryCode)}
          >
            <span className="one-line">{categoryName}</span>
          </button>
        ))}
      </div>
    </div>
  );
}
