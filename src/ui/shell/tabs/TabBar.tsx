import type { MouseEvent } from "react";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { useAppSelector } from "@/core/store";
import { type TextKey, translateText } from "@/core/texts";
import { device } from "@/device";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { Badge, Dot } from "@/ui/kit/marks/Badge";
import { showTab } from "../navigation/navigator";
import { TAB_NAMES, type TabName } from "../navigation/navState";
import styles from "./tabs.module.css";

const LOOKS: Record<TabName, { label: TextKey; icon: IconName; selectedIcon: IconName }> = {
  friendsNRequests: { label: "CONTACTS", icon: "ContactBottom", selectedIcon: "ContactSelected" },
  callLogs: { label: "CALLS", icon: "CallBottom", selectedIcon: "CallSelected" },
  messages: { label: "MESSAGES", icon: "ChatBottom", selectedIcon: "ChatSelected" },
  Settings: { label: "SETTINGS", icon: "SettingBottom", selectedIcon: "SettingSelected" },
};

const COUNTS = {
  friendsNRequests: "spamCount",
  callLogs: "callLogsCount",
  messages: "unreadChatCount",
} as const;
const LARGEST_COUNT = 99;
const STEP_OF_KEY: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

function TabMark({ tab }: { tab: keyof typeof COUNTS }) {
  const count = useAppSelector((state) => state[COUNTS[tab]]);
  if (count <= 0) return null;
  if (tab === "friendsNRequests") return <Dot className={styles.dot} />;
  if (globalState.reversPinEnabled) return null;
  const text = count > LARGEST_COUNT ? `${LARGEST_COUNT}+` : count;
  return <Badge count={text} className={styles.badge} data-testid={`tabBadge_${tab}`} />;
}

function press(tab: TabName, { currentTarget }: MouseEvent): void {
  if (!matchMedia("(prefers-reduced-motion: reduce)").matches) {
    currentTarget.querySelector("svg")?.animate({ scale: [1, 1.1, 1] }, 220);
  }
  device.vibration.smallVibrateHeptic("keyTap");
  emitLocalEvent(EListners.tabPress, tab);
  showTab(tab);
}

export function TabBar(props: { selected: TabName; hideUnreadBadge?: boolean }) {
  const index = TAB_NAMES.indexOf(props.selected);
  return (
    <div
      role="tablist"
      className={styles.bar}
      onKeyDown={({ key, currentTarget }) => {
        const step = STEP_OF_KEY[key];
        const next = step && currentTarget.querySelectorAll("button")[index + step];
        if (!next) return;
        next.focus();
        next.click();
      }}
    >
      <span className={styles.glow} style={{ "--tab": index }} />
      {TAB_NAMES.map((tab) => {
        const isSelected = tab === props.selected;
        const { label, icon, selectedIcon } = LOOKS[tab];
        const isMarked = tab !== "Settings" && !(tab === "messages" && props.hideUnreadBadge);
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
            {isMarked && <TabMark tab={tab} />}
          </button>
        );
      })}
    </div>
  );
}
