import { useEffect, useEffectEvent, useRef, useState } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames, px } from "@/ui/kit/classNames";
import { unlessSecondTap } from "@/ui/kit/gestures/doubleTap";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import type { Choosing } from "../useSendChoices";
import { markViewOnceHintShown, shouldShowViewOnceHint } from "./firstUse";
import styles from "./viewOnce.module.css";

const HINT_DELAY_MS = 600;

interface HintProps {
  /** The place of the badge in the column. */
  anchor: { x: number; y: number };
  onDismiss(): void;
}

/**
 * Any press takes the hint away, and still counts: the hint covers nothing that somebody came for. So does a caption
 * that is being typed, whose field a keyboard reaches without a press.
 */
function ViewOnceHint({ anchor, onDismiss }: HintProps) {
  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => {
    const shown = new AbortController();
    for (const deed of ["click", "input"]) {
      addEventListener(deed, () => dismiss(), { capture: true, signal: shown.signal });
    }
    return () => shown.abort();
  }, []);
  return (
    <div style={{ "--x": px(anchor.x), "--y": px(anchor.y) }}>
      <span className={styles.caret} />
      <button type="button" className={styles.tooltip}>
        <span className={styles.tooltipTitle}>
          <span className="one-line">{translateText("VIEW_ONCE_HINT_TITLE")}</span>
          <span className={styles.pill}>{translateText("VIEW_ONCE_HINT_NEW")}</span>
        </span>
        {translateText("VIEW_ONCE_HINT_DESC")}
      </button>
    </div>
  );
}

export function ViewOnceBadge({ choosing: { offer, choices, press } }: { choosing: Choosing }) {
  const badge = useRef<HTMLButtonElement>(null);
  const [anchor, setAnchor] = useState<HintProps["anchor"]>();
  const isWorthAHint = offer.viewOnce === "yes" && !choices.viewOnce;

  useEffect(() => {
    if (!isWorthAHint || !shouldShowViewOnceHint()) return;
    const timer = setInterval(() => {
      const preview = topLayerElement();
      // The hint waits while the cropper or a menu covers the badge, or a caption is being typed.
      const isTyping = document.activeElement instanceof HTMLTextAreaElement;
      if (!badge.current || !preview?.contains(badge.current) || isTyping) return;
      const { left, top } = badge.current.getBoundingClientRect();
      setAnchor({ x: left - preview.getBoundingClientRect().left, y: top });
      clearInterval(timer);
    }, HINT_DELAY_MS);
    return () => clearInterval(timer);
  }, [isWorthAHint]);

  function dismissViewOnceHint(): void {
    setAnchor(undefined);
    markViewOnceHintShown();
  }

  function onViewOnceBadgePress(): void {
    // Whoever has found the badge needs no hint.
    if (offer.viewOnce === "yes") dismissViewOnceHint();
    press({ on: "badge" });
  }

  return (
    <>
      <IconButton
        ref={badge}
        name={choices.viewOnce ? "ViewOnce" : "ViewOnceDisabled"}
        label={translateText("VIEW_ONCE")}
        aria-pressed={choices.viewOnce}
        className={classNames(choices.viewOnce && styles.on, anchor && styles.spotlight)}
        onClick={unlessSecondTap(onViewOnceBadgePress)}
      />
      {anchor && <ViewOnceHint anchor={anchor} onDismiss={dismissViewOnceHint} />}
    </>
  );
}
