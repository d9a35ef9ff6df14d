import type { TabName } from "@/core/screens";
import type { AppStoreState } from "@/core/store";
import type { TextKey } from "@/core/texts";
import type { IconName } from "@/ui/kit/icons/Icon";
import type { ScreenProps } from "../navigation/screenProps";
import type { LazyView } from "../views/lazyView";
import type { WhileConcealing } from "../views/whileConcealing";

export interface TabRow {
  /** The button stays in any case, since a gap would tell. Only a "shown" tab keeps its mark. */
  concealing: WhileConcealing;
  /** The tab's view is given the parameters of the home route. */
  view: LazyView<ScreenProps<"messages">>;
  label: TextKey;
  icon: IconName;
  selectedIcon: IconName;
  /** What waits there, shown on the tab's button as a number or as a dot. */
  mark?: { count(state: AppStoreState): number; look: "number" | "dot" };
  /** Drawn as soon as nobody waits for the home screen, not when it is first selected. */
  createdAhead?: true;
}

export type TabTable = Record<TabName, TabRow>;
