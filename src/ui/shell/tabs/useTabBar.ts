import { createContext, use, useEffect } from "react";
import { useIsFocused } from "../navigation/place";

export interface TabBarWish {
  /** For a list in its edit mode. */
  hidden?: boolean;
  /** For the onboarding step that points at the Messages tab. */
  hideUnreadBadge?: boolean;
}

export const TabBarContext = createContext<((wish: TabBarWish) => void) | undefined>(undefined);

/** What a tab wants of the bar while it is selected. Outside the tabs it does nothing. */
export function useTabBar({ hidden, hideUnreadBadge }: TabBarWish): void {
  const setWish = use(TabBarContext);
  const isWanted = useIsFocused() && (hidden || hideUnreadBadge);
  useEffect(() => {
    if (!isWanted) return;
    setWish?.({ hidden, hideUnreadBadge });
    return () => setWish?.({});
  }, [setWish, isWanted, hidden, hideUnreadBadge]);
}
