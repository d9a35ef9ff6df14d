import { use } from "react";
import { createPortal } from "react-dom";
import { mayShowChats } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { useDrag } from "@/ui/kit/gestures/useDrag";
import { ColumnContext } from "@/ui/kit/layers/AppWindow";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import styles from "./banner.module.css";
import { hideBanner, shownBanner } from "./banners";
import { TopNotificationComponent } from "./TopNotificationComponent";

const SWIPE_AWAY_PIXELS = 16;

export function BannerHost() {
  const column = use(ColumnContext);
  const banner = useStore(shownBanner);
  useLocalEvent(EListners.closeAllModals, hideBanner);
  useLocalEvent(EListners.lockChanged, () => mayShowChats() || hideBanner());
  const swipe = useDrag({
    axis: "y",
    onMove: (distance) => distance < -SWIPE_AWAY_PIXELS && hideBanner(),
    onEnd() {},
  });
  if (!column) return null;

  return createPortal(
    <div {...swipe} aria-live="polite" className={styles.host}>
      {banner && (
        <TopNotificationComponent
          key={banner.id}
          friend={banner.sender}
          message={banner.message}
          isMentioned={banner.sender.isMentioned}
          onPress={() => banner.end(true)}
        />
      )}
    </div>,
    column,
  );
}
