import { useEffect, useEffectEvent, useState, useSyncExternalStore } from "react";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { areScreensInSight, followSight } from "@/core/chats/chatInSight";
import { inBackground } from "@/core/debugLog";
import {
  appStore,
  ECallLogsType,
  setLogsSelectedTabs,
  updateCallLogsCount,
  useAppSelector,
} from "@/core/store";
import { dbService } from "@/db";
import { getInitialCallLogs } from "@/services/callLogs/list";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useFocusEffect, useIsFocused } from "@/ui/shell/navigation/place";
import { isMissedIncoming } from "@/wire/records/callLog";

/** The badge goes once the person has had a look. */
const SEEN_AFTER_MS = 1000;

/** The calls of the chosen tab, kept in step. While they are on show, none of them is news. */
export function useCallLogs(onTabChange: () => void) {
  const { callLogs, selectedTab } = useAppSelector((state) => state.callLogs);
  const isMissedTab = selectedTab === ECallLogsType.MISSED_CALLS;
  const unseen = useAppSelector((state) => state.callLogsCount);
  const isFocused = useIsFocused();
  const isLookedAt = useSyncExternalStore(followSight, areScreensInSight) && isFocused;
  const [isRead, setRead] = useState(false);
  function reload(): void {
    const read = getInitialCallLogs(true).finally(() => setRead(true));
    inBackground("Reading the calls", read);
  }
  useLocalEvent(EListners.callLogsListener, reload);
  useFocusEffect(reload);

  useEffect(() => {
    if (!isLookedAt || unseen === 0) return;
    const timer = setTimeout(() => {
      appStore.dispatch(updateCallLogsCount({ count: 0 }));
      inBackground("Marking the calls seen", dbService.updateLogIsSeen());
    }, SEEN_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isLookedAt, unseen]);

  function select(tab: ECallLogsType): void {
    onTabChange();
    appStore.dispatch(setLogsSelectedTabs(tab));
    reload();
  }

  // The next visit, perhaps with another account, begins with all calls.
  useEffect(() => () => void appStore.dispatch(setLogsSelectedTabs(ECallLogsType.ALL_CALLS)), []);

  // Missed calls come first, unless the person has called somebody since.
  const hasNews = unseen > 0 && callLogs[0]?.caller !== currentUserNumber();
  const showMissed = useEffectEvent(() => {
    if (!isMissedTab) select(ECallLogsType.MISSED_CALLS);
  });
  useEffect(() => {
    if (hasNews) showMissed();
  }, [hasNews]);

  // A renamed friend, for one, brings all calls into the store, whichever tab is open.
  const calls = isMissedTab ? callLogs.filter(isMissedIncoming) : callLogs;
  return { calls, isLoading: !isRead && callLogs.length === 0, isMissedTab, select };
}
