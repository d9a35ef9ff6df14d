import { useEffect } from "react";
import { onceUncovered } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { recountBadges } from "@/services/device/badge";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { showTab } from "@/ui/shell/navigation/navigator";
import { useFocusEffect } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { BottomTabs } from "@/ui/shell/tabs/BottomTabs";
import { followWaitingLink } from "../openers/inviteLinks";
import { rehearse } from "./rehearsal";
import { tabs } from "./tabs";

/** How long a screen's wish for the Messages tab waits for the way back home. */
const SWITCH_WISH_MS = 4000;

let switchWishedAt: number | undefined;

function useSwitchToMessagesTab(): void {
  useLocalEvent(EListners.switchToMessagesTab, () => {
    switchWishedAt = Date.now();
  });
  useFocusEffect(() => {
    if (switchWishedAt && Date.now() - switchWishedAt < SWITCH_WISH_MS) showTab("messages");
    switchWishedAt = undefined;
  });
}

export function Home({ params }: ScreenProps<"messages">) {
  useSwitchToMessagesTab();
  useEffect(() => {
    inBackground("Counting the unread chats", recountBadges());
    // The next tap is nearly always on a chat, and shouldn't wait for its code.
    inBackground("Making the chat screen ready", rehearse());
    return onceUncovered(followWaitingLink);
  }, []);
  return <BottomTabs tabs={tabs} params={params} />;
}
