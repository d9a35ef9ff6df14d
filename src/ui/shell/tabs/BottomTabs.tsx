/*
 * Draws the home screen: a page for each tab, and the tab bar below. The selected tab isn't kept
 * here but read from the root stack, so a change of the stack is what switches pages. Each page
 * gives its view a place made from the home screen's own, focused only while both the home screen
 * and the tab are. Views send their wishes about the bar up through `TabBarContext`, where a
 * reducer merges them. All pages share that one wish, which outlasts a change of tab.
 */
import {
  memo,
  type ReactNode,
  startTransition,
  use,
  useEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from "react";
import { useIsConcealing } from "@/core/appLock";
import { type Readable, useStore } from "@/core/createStore";
import { allOf } from "@/core/events";
import { TAB_NAMES, type TabName } from "@/core/screens";
import { takeLostFocus } from "@/ui/kit/layers/focus";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import { oncePageIsIdle } from "@/ui/kit/oncePageIsIdle";
import { useKeyboardOpen } from "../keyboard";
import { rootStack } from "../navigation/navigator";
import type { ScreenProps } from "../navigation/screenProps";
import { LoadedView } from "../views/LoadedView";
import { OnItsWay } from "../views/OnItsWay";
import { type Place, PlaceContext, type Standing, useStanding } from "../views/placeContext";
import { useDrawnCalmly } from "../views/useDrawnCalmly";
import { TabBar } from "./TabBar";
import type { TabRow, TabTable } from "./tabRow";
import styles from "./tabs.module.css";
import { TabBarContext, type TabBarWish } from "./useTabBar";

/**
 * A wish may name just one of the two settings, and the other stays: `{ hidden: true }` on top of
 * `{ hideUnreadBadge: true }` gives both. When nothing differs the old object is returned, so that
 * React sees the same state and can skip the update.
 */
function merge(wish: TabBarWish, change: TabBarWish): TabBarWish {
  const { hidden, hideUnreadBadge } = { ...wish, ...change };
  const isSame = hidden === wish.hidden && hideUnreadBadge === wish.hideUnreadBadge;
  return isSame ? wish : { hidden, hideUnreadBadge };
}

/** Until the Messages tab says what it wants, which is created later if another one comes first. */
const firstWish = (selected: TabName): TabBarWish => ({ hideUnreadBadge: selected !== "messages" });

/**
 * The topmost route with tabs counts, even when other screens lie over it. Without one, the answer
 * is the Messages tab.
 */
const selectedTab = () =>
  rootStack.get().findLast((route) => route.tabs)?.tabs?.selected ?? "messages";

const TabView = memo(({ row, params }: ScreenProps<"messages"> & { row: TabRow }) => {
  // The hook stands first in the condition, so it runs at every drawing whatever the row says.
  const isRefused = useIsConcealing() && row.concealing === "refused";
  const isDrawn = useDrawnCalmly();
  // With `null` the loaded view is unmounted, so what it held in its own state is gone when it is
  // drawn again.
  if (isRefused || !isDrawn) return null;
  return <LoadedView view={row.view} props={{ params }} meanwhile={<OnItsWay />} />;
});

/** The home screen is in front, and the tab is selected there. */
const both = (home: Standing, tabs: Standing): Readable<boolean> => ({
  // Either standing may call the listener while the joint value stays the same, as when the home
  // screen loses focus under a tab that isn't selected.
  get: () => home.isFocused.get() && tabs.isFocused.get(),
  subscribe: (listener) =>
    allOf(home.isFocused.subscribe(listener), tabs.isFocused.subscribe(listener)),
});

function TabPage(props: { tab: TabName; row: TabRow; isSelected: boolean; children: ReactNode }) {
  const { tab, isSelected } = props;
  const home = use(PlaceContext);
  const tabs = useStanding(isSelected);
  // The rest of the place, such as the back handlers and the route's id, stays that of the home
  // screen. Without `leave`, `useWaysOut` never holds a tab back. The memo matters: a new
  // `isFocused` object would make the focus effects of the tab's views end and run again.
  const place = useMemo<Place>(
    () => ({ ...home, kind: "tab", isFocused: both(home, tabs), leave: undefined }),
    [home, tabs],
  );
  const { createdAhead } = props.row;
  const [isCreated, setCreated] = useState(false);
  // Set while drawing, so React draws again at once and the page isn't shown empty first. The
  // check on `isCreated` stops that from looping. Nothing sets it back, which keeps the tab alive.
  if (isSelected && !isCreated) setCreated(true);
  useEffect(() => {
    if (createdAhead) void oncePageIsIdle().then(() => startTransition(() => setCreated(true)));
  }, [createdAhead]);
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Left by the back key, the last tab takes the focus along. A press on a button keeps it.
    if (isSelected && !topLayerElement()) takeLostFocus(page.current);
  }, [isSelected]);
  return (
    <div
      ref={page}
      role="tabpanel"
      tabIndex={-1}
      inert={!isSelected}
      aria-hidden={!isSelected || undefined}
      data-tab={tab}
      data-aside={!isSelected || undefined}
      className={styles.page}
    >
      <PlaceContext value={place}>{isCreated && props.children}</PlaceContext>
    </div>
  );
}

/** The home screen. A tab, once created, stays alive while another is selected. */
export const BottomTabs = memo(function BottomTabs({
  tabs,
  params,
}: ScreenProps<"messages"> & { tabs: TabTable }) {
  const selected = useStore(rootStack, selectedTab);
  // `firstWish` is asked only at the first drawing, with the tab selected then. Later selections
  // leave the wish alone.
  const [wish, change] = useReducer(merge, selected, firstWish);
  const isKeyboardOpen = useKeyboardOpen();

  return (
    <div className={styles.home}>
      <div className={styles.pages}>
        <TabBarContext value={change}>
          {TAB_NAMES.map((tab) => (
            <TabPage key={tab} tab={tab} row={tabs[tab]} isSelected={tab === selected}>
              <TabView row={tabs[tab]} params={params} />
            </TabPage>
          ))}
        </TabBarContext>
      </div>
      {!wish.hidden && !isKeyboardOpen && (
        <TabBar tabs={tabs} selected={selected} hideUnreadBadge={wish.hideUnreadBadge} />
      )}
    </div>
  );
});
