import { type ReactNode, useRef } from "react";
import { EListners } from "@/core/channels";
import { classNames, px } from "@/ui/kit/classNames";
import { useDrag } from "@/ui/kit/gestures/useDrag";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useFocusEffect } from "@/ui/shell/navigation/place";
import styles from "./viewer.module.css";

const CLOSES_BEYOND = 200;
const CLEAR_AT = 250;

interface StageProps {
  onClose(): void;
  /** The viewer's controls have been tapped away. */
  isBare?: boolean;
  children: ReactNode;
}

/** The black ground of a viewer. Pulled down it fades and closes, as it does when the app is left. */
export function Stage({ onClose, isBare, children }: StageProps) {
  const stage = useRef<HTMLDivElement>(null);
  useLocalEvent(EListners.appStateListner, (state) => state === "background" && onClose());

  function pull(distance: number): void {
    const pulled = Math.max(distance, 0);
    stage.current?.style.setProperty("--pulled", px(pulled) ?? null);
    stage.current?.style.setProperty("--ground-left", String(1 - Math.min(pulled / CLEAR_AT, 1)));
  }

  function settle(): void {
    stage.current?.removeAttribute("data-pulled");
    stage.current?.style.removeProperty("--settling");
    pull(0);
  }
  // The viewer may be opened again while the stage still falls.
  useFocusEffect(settle);

  const drag = useDrag({
    axis: "y",
    onStart: () => stage.current?.toggleAttribute("data-pulled", true),
    onMove: pull,
    onEnd(distance) {
      if (distance > CLOSES_BEYOND) {
        // Falls on while the viewer fades.
        stage.current?.style.setProperty("--settling", "var(--time-out)");
        pull(innerHeight);
        return onClose();
      }
      settle();
    },
  });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the browser's "Save image" away
    <div
      {...drag}
      ref={stage}
      data-theme="dark"
      data-testid="mediaViewer"
      className={classNames(styles.stage, isBare && styles.bare)}
      onContextMenu={(event) => event.preventDefault()}
    >
      {children}
    </div>
  );
}
