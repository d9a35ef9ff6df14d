/*
 * Shows the filter tabs above the chat list. The selection isn't kept here: a tap writes the tab
 * to `globalState` and calls `onChange`, and the host passes the new choice back as `selected`.
 */
import { globalState } from "@/core/globalState";
import { EChatFilterTabs } from "@/core/state/chats";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { MessageListFilters } from "@/ui/kit/fields/MessageListFilters";

/**
 * The third text starts two icon names: "HomeGroups" becomes "HomeGroupsUnFilled" and
 * "HomeGroupsFilled".
 */
const TABS = [
  [EChatFilterTabs.Messages, "ALL_MESSAGES", "HomeMessage"],
  [EChatFilterTabs.Unread, "UNREAD", "HomeUnreadChat"],
  [EChatFilterTabs.Groups, "GROUPS", "HomeGroups"],
  [EChatFilterTabs.Requests, "REQUESTS", "HomeRequests"],
  [EChatFilterTabs.Favorites, "FAVORITE", "favorite"],
] as const;

interface ChatFiltersProps {
  selected: EChatFilterTabs;
  /** `activeTab` has changed. */
  onChange: () => void;
}

export function ChatFilters({ selected, onChange }: ChatFiltersProps) {
  // Selects a yes or no, not the count, so a change from 2 to 3 requests leaves the value as it
  // was.
  const hasRequests = useAppSelector((state) => state.spamCount > 0);
  return (
    <MessageListFilters
      from="messages"
      selected={selected}
      tabs={TABS.map(([key, label, icon]) => ({
        key,
        label: translateText(label),
        unfilledIcon: `${icon}UnFilled` as const,
        filledIcon: `${icon}Filled` as const,
        showBadge: key === EChatFilterTabs.Requests && hasRequests,
      }))}
      onTabSelect={(tab) => {
        // Must come first, as `onChange` carries no tab.
        globalState.activeTab = tab;
        onChange();
      }}
    />
  );
}
