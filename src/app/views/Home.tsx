/*
 * Draws the home screen with its tabs and, once mounted, hands small jobs to code that is loaded
 * late. The unread count and the chat screen are seen to at once, while a waiting link and the
 * wallpaper wait until nothing covers the app.
 */
import { useEffect } from "react";
import { atHome } from "@/assets/locales/en/atHome";
import { onceUncovered } from "@/core/appLock";
import { within } from "@/core/async/within";
import { EListners } from "@/core/channels";
import { addEnglish } from "@/core/texts";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { showTab } from "@/ui/shell/navigation/navigator";
import { useFocusEffect } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { BottomTabs } from "@/ui/shell/tabs/BottomTabs";
import { lateCode } from "@/ui/shell/views/lateCode";
import { tabs } from "./tabs";

addEnglish(atHome);

const homeErrands = lateCode("home", () => import("./homeErrands"));

/** How long a screen's wish for the Messages tab waits for the way back home. */
const SWITCH_WISH_MS = 4000;

/**
 * Kept outside the component, so that a wish outlives a home screen that is unmounted meanwhile. A
 * newer wish replaces it.
 */
let isSwitchWished: (() => boolean) | undefined;

function useSwitchToMessagesTab(): void {
  useLocalEvent(EListners.switchToMessagesTab, () => {
    isSwitchWished = within(SWITCH_WISH_MS);
  });
  useFocusEffect(() => {
    if (isSwitchWished?.()) showTab("messages");
    // Dropped even if it has run out, so a wish counts for one focus at most.
    isSwitchWished = undefined;
  });
}

export function Home({ params }: ScreenProps<"messages">) {
  useSwitchToMessagesTab();
  useEffect(() => {
    homeErrands.tell("Counting the unread chats", (errands) => errands.recountBadges());
    // The next tap is nearly always on a chat, and shouldn't wait for its code.
    homeErrands.tell("Making the chat screen ready", (errands) => errands.rehearse());
    // React runs what is returned here when the screen goes.
    return onceUncovered(() => {
      homeErrands.tell("Following a link", (errands) => errands.followWaitingLink());
      homeErrands.tell("Opening the wallpaper", (errands) => errands.openWallpaperAhead());
    });
  }, []);
  return <BottomTabs tabs={tabs} params={params} />;
}
