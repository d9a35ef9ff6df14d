/*
 * Draws the row of tab buttons with their marks, and turns a click or an arrow key into a change
 * of tab. Both go through `press`, which ends by asking the navigator for the tab. The bar holds
 * no selection itself: it is drawn anew when its parent passes down another one.
 */
import type { MouseEvent } from "react";
import { useIsConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { TAB_NAMES, type TabName } from "@/core/screens";
import { noteChoice } from "@/core/state/chatInFront";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { Icon } from "@/ui/kit/icons/Icon";
import { Badge, Dot } from "@/ui/kit/marks/Badge";
import { isMotionWelcome } from "@/ui/kit/motion";
import { showTab } from "../navigation/navigator";
import type { TabRow, TabTable } from "./tabRow";
import styles from "./tabs.module.css";

/**
 * A count of 99 is shown as it is, 100 as "99+".
 */
const LARGEST_COUNT = 99;
const STEP_OF_KEY: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

function TabMark({ tab, mark }: { tab: TabName; mark: NonNullable<TabRow["mark"]> }) {
  const count = useAppSelector(mark.count);
  // Its own component, so that the count is subscribed to only while a mark may be shown.
  if (count <= 0) return null;
  if (mark.look === "dot") return <Dot label={translateText("HAS_NEWS")} className={styles.dot} />;
  const text = count > LARGEST_COUNT ? `${LARGEST_COUNT}+` : count;
  return <Badge count={text} className={styles.badge} data-testid={`tabBadge_${tab}`} />;
}

/**
 * Runs for the tab already selected too, so `tabPress` also reports a repeated tap.
 */
function press(tab: TabName, { currentTarget }: MouseEvent): void {
  if (isMotionWelcome()) {
    currentTarget.querySelector("svg")?.animate({ scale: [1, 1.1, 1] }, 220);
  }
  device.vibration.smallVibrateHeptic("keyTap");
  emitLocalEvent(EListners.tabPress, tab);
  noteChoice();
  showTab(tab);
}

export function TabBar(props: { tabs: TabTable; selected: TabName; hideUnreadBadge?: boolean }) {
  const isConcealing = useIsConcealing();
  const index = TAB_NAMES.indexOf(props.selected);
  // The longest label in the current language sets `--letters` for the whole bar.
  const lengths = TAB_NAMES.map((tab) => translateText(props.tabs[tab].label).length);
  return (
    <div
      role="tablist"
      className={styles.bar}
      style={{ "--letters": Math.max(...lengths) }}
      onKeyDown={({ key, currentTarget }) => {
        const step = STEP_OF_KEY[key];
        // Counts from the selected tab, and relies on the buttons standing in the order of
        // `TAB_NAMES`. Other keys have no step, and past either end there is no button: ArrowLeft
        // on the first tab looks for index -1 and finds nothing, so the selection doesn't wrap
        // round.
        const next = step && currentTarget.querySelectorAll("button")[index + step];
        if (!next) return;
        next.focus();
        // Goes through the button's `onClick`, so a key does all that a tap does.
        next.click();
      }}
    >
      <span className={styles.glow} style={{ "--tab": index }} />
      {TAB_NAMES.map((tab) => {
        const isSelected = tab === props.selected;
        const { label, icon, selectedIcon, mark, concealing } = props.tabs[tab];
        const isWithheld = isConcealing && concealing !== "shown";
        // `hideUnreadBadge` affects the Messages tab alone, while concealing takes the mark from
        // every tab whose row isn't "shown".
        const isMarked = mark && !isWithheld && !(tab === "messages" && props.hideUnreadBadge);
        return (
          <button
            key={tab}
            type="button"
            role="tab"
            aria-selected={isSelected}
            data-testid={`tab_${tab}`}
            className={styles.tab}
            onClick={(event) => press(tab, event)}
          >
            <Icon name={isSelected ? selectedIcon : icon} size={35} className={styles.icon} />
            {translateText(label)}
            {isMarked && <TabMark tab={tab} mark={mark} />}
          </button>
        );
      })}
    </div>
  );
}
