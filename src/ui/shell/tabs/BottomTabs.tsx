import { memo, type ReactNode, use, useEffect, useMemo, useState } from "react";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { updateChatUnreadChatCount } from "@/messaging/chats/updates";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { followWaitingLink } from "../invite/inviteLinks";
import { useKeyboardOpen } from "../keyboard";
import { rootStack, showTab } from "../navigation/navigator";
import { TAB_NAMES, type TabName } from "../navigation/navState";
import { type Place, PlaceContext, useFocusEffect } from "../navigation/place";
import type { ScreenProps } from "../navigation/screenProps";
import { LoadedView } from "../views/LoadedView";
import { TabBar } from "./TabBar";
import { tabScreens } from "./tabScreens";
import styles from "./tabs.module.css";
import { TabBarContext, type TabBarWish } from "./useTabBar";

const CREATED_AT_ONCE: readonly TabName[] = ["messages", "Settings"];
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

const selectedTab = () =>
  rootStack.get().findLast((route) => route.tabs)?.tabs?.selected ?? "messages";

const TabView = memo(({ tab, params }: ScreenProps<"messages"> & { tab: TabName }) =>
  tab === "messages" ? (
    <LoadedView view={tabScreens.messages} props={{ params }} />
  ) : (
    <LoadedView view={tabScreens[tab]} props={{ params: undefined }} />
  ),
);

function TabPage(props: { tab: TabName; isSelected: boolean; children: ReactNode }) {
  const { tab, isSelected } = props;
  const home = use(PlaceContext);
  const place = useMemo<Place>(
    () => ({ ...home, kind: "tab", isFocused: home.isFocused && isSelected, leave: undefined }),
    [home, isSelected],
  );
  const [isCreated, setCreated] = useState(CREATED_AT_ONCE.includes(tab));
  if (isSelected && !isCreated) setCreated(true);
  return (
    <div
      role="tabpanel"
      inert={!isSelected}
      aria-hidden={!isSelected || undefined}
      data-tab={tab}
      className={styles.page}
    >
      <PlaceContext value={place}>{isCreated && props.children}</PlaceContext>
    </div>
  );
}

/** The home screen. A tab, once created, stays alive while another is selected. */
export function BottomTabs({ params }: ScreenProps<"messages">) {
  const selected = useStore(rootStack, selectedTab);
  const [wish, setWish] = useState<TabBarWish>({});
  const isKeyboardOpen = useKeyboardOpen();
  useSwitchToMessagesTab();
  useEffect(() => {
    inBackground("Counting the unread chats", updateChatUnreadChatCount());
    followWaitingLink();
  }, []);

  return (
    <div className={styles.home}>
      <div className={styles.pages}>
        <TabBarContext value={setWish}>
          {TAB_NAMES.map((tab) => (
            <TabPage key={tab} tab={tab} isSelected={tab === selected}>
              <TabView tab={tab} params={params} />
            </TabPage>
          ))}
        </TabBarContext>
      </div>
      {!wish.hidden && !isKeyboardOpen && (
        <TabBar selected={selected} hideUnreadBadge={wish.hideUnreadBadge} />
      )}
    </div>
  );
}
