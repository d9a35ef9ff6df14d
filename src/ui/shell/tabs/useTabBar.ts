import { createContext, use, useEffect } from "react";
import { PlaceContext } from "../views/placeContext";

export interface TabBarWish {
  /** For a list in its edit mode, while its tab is selected. */
  hidden?: boolean;
  /** For the onboarding step that points at the Messages tab. */
  hideUnreadBadge?: boolean;
}

export const TabBarContext = createContext<((change: TabBarWish) => void) | undefined>(undefined);

/** What a tab wants of the bar. Outside the tabs it does nothing. */
export function useTabBar({ hidden, hideUnreadBadge }: TabBarWish): void {
  const change = use(TabBarContext);
  const { isFocused } = use(PlaceContext);
  useEffect(() => {
    if (!hidden) return;
    const tell = () => change?.({ hidden: isFocused.get() });
    tell();
    const stop = isFocused.subscribe(tell);
    return () => {
      stop();
      change?.({ hidden: false });
    };
  }, [change, hidden, isFocused]);

  // A badge is seen from every tab, and would lead to chats that the onboarding still covers.
  useEffect(() => {
    if (hideUnreadBadge !== undefined) change?.({ hideUnreadBadge });
  }, [change, hideUnreadBadge]);
}
