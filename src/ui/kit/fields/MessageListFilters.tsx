/*
 * Draws a strip of filter tabs whose selection belongs to the owner: a press goes out through
 * `onTabSelect`, and the strip changes once a new `selected` comes in. The selected tab alone
 * carries the visible label, the tab stop and the ref that scrolls it into view, so all three move
 * together.
 */
import { translateText } from "@/core/texts";
import { classNames } from "../classNames";
import { moveFocusByArrows } from "../gestures/arrowKeys";
import { closeOpenSwipeRow } from "../gestures/openSwipeRow";
import { Icon, type IconName } from "../icons/Icon";
import { Dot } from "../marks/Badge";
import { watchSize } from "../watchSize";
import styles from "./MessageListFilters.module.css";

export interface FilterTab<Key extends string> {
  key: Key;
  label: string;
  unfilledIcon: IconName;
  filledIcon: IconName;
  showBadge?: boolean;
}

interface FiltersProps<Key extends string> {
  tabs: readonly FilterTab<Key>[];
  /**
   * Has to be the key of one of the tabs: with no match every tab gets `tabIndex` -1, and the Tab
   * key passes the strip by.
   */
  selected: Key;
  onTabSelect: (key: Key) => void;
  /** Pickers have fewer tabs, and so wider ones. */
  from?: "messages" | "forwardMedia";
  className?: string;
}

/** As the strip's own padding. */
const EDGE = 10;

/** On a small phone the strip scrolls, and the selected tab grows beyond the window. */
function staysInSight(tab: HTMLElement | null) {
  const strip = tab?.parentElement;
  if (!strip) return undefined;
  // The result goes back to React as the cleanup of the ref, run when another tab is selected.
  return watchSize([tab], () => {
    const first = tab.offsetLeft - EDGE;
    const last = tab.offsetLeft + tab.offsetWidth + EDGE - strip.clientWidth;
    // With a tab at 300, 120 wide, in a strip of 320, `last` is 110 and `first` 290: a scroll of 0
    // becomes 110, 400 becomes 290, and 200 stays. If the tab is wider than the strip, `first`
    // wins and its start shows.
    strip.scrollLeft = Math.min(Math.max(strip.scrollLeft, last), first);
  });
}

/** While a row's swipe panel is open, a tap only closes it. */
export function MessageListFilters<Key extends string>(props: FiltersProps<Key>) {
  return (
    <div
      role="tablist"
      className={classNames(
        styles.filters,
        props.from === "forwardMedia" && styles.wide,
        props.className,
      )}
      onKeyDown={(event) => moveFocusByArrows(event, "x")}
    >
      {props.tabs.map(({ key, label, unfilledIcon, filledIcon, showBadge }) => {
        const isSelected = key === props.selected;
        return (
          <button
            key={key}
            ref={isSelected ? staysInSight : undefined}
            type="button"
            role="tab"
            aria-selected={isSelected}
            aria-label={label}
            aria-description={showBadge ? translateText("HAS_NEWS") : undefined}
            title={isSelected ? undefined : label}
            tabIndex={isSelected ? 0 : -1}
            data-testid={`filter_${key}`}
            className={styles.filter}
            onClick={() => closeOpenSwipeRow() || props.onTabSelect(key)}
          >
            <Icon name={isSelected ? filledIcon : unfilledIcon} />
            {isSelected && <span className="one-line">{label}</span>}
            {showBadge && <Dot className={styles.dot} />}
          </button>
        );
      })}
    </div>
  );
}
