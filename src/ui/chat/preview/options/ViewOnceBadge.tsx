import { useEffect, useRef, useState } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames, px } from "@/ui/kit/classNames";
import { Layer, Scrim } from "@/ui/kit/layers/Layer";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import type { Choosing } from "../useSendChoices";
import { markViewOnceHintShown, shouldShowViewOnceHint } from "./firstUse";
import styles from "./viewOnce.module.css";

const HINT_DELAY_MS = 600;

interface HintProps {
  /** Of the badge, in the column. */
  anchor: { x: number; y: number };
  onButtonPress(): void;
  onDismiss(): void;
}

function ViewOnceHint({ anchor, onButtonPress, onDismiss }: HintProps) {
  const title = translateText("VIEW_ONCE_HINT_TITLE");
  return (
    <Layer rank="front" label={title} onDismiss={onDismiss}>
      <Scrim onPress={onDismiss} />
      <div data-theme="dark" style={{ "--x": px(anchor.x), "--y": px(anchor.y) }}>
        <IconButton
          name="ViewOnceDisabled"
          label={translateText("VIEW_ONCE")}
          className={styles.spotlight}
          onClick={onButtonPress}
        />
        <span className={styles.caret} />
        <button type="button" className={styles.tooltip} onClick={onDismiss}>
          <span className={styles.tooltipTitle}>
            <span className="one-line">{title}</span>
            <span className={styles.pill}>{translateText("VIEW_ONCE_HINT_NEW")}</span>
          </span>
          {translateText("VIEW_ONCE_HINT_DESC")}
        </button>
      </div>
    </Layer>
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
      // Later, if the cropper or a menu covers it, or a caption is being typed.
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
        className={classNames(choices.viewOnce && styles.on)}
        onClick={onViewOnceBadgePress}
      />
      {anchor && (
        <ViewOnceHint
          anchor={anchor}
          onButtonPress={onViewOnceBadgePress}
          onDismiss={dismissViewOnceHint}
        />
      )}
    </>
  );
}
