import { type ReactNode, useRef } from "react";
import { translateText } from "@/core/texts";
import { TextButton } from "../buttons/TextButton";
import { classNames } from "../classNames";
import { useDrag } from "../gestures/useDrag";
import { Layer, type LayerPlace, Scrim } from "./Layer";
import styles from "./layers.module.css";
import { type PresenceProps, usePresence } from "./usePresence";

/** Dragged further than this share of its height, a sheet asks to be closed. */
const CLOSING_SHARE = 0.3;

interface SheetProps extends PresenceProps, LayerPlace {
  /** The least share of the window it takes; it grows with its content, then scrolls. */
  minHeight?: number;
  /** A fixed share of the window, for content that fills it, such as a long list. A low one gives more. */
  height?: number;
  doneText?: string;
  hideCloseButton?: boolean;
  hideHandle?: boolean;
  frosted?: boolean;
  className?: string;
  children: ReactNode;
}

/** Under its bars, a list needs that much to show more than a strip. */
const LEAST_FILLED = "340px";

const percent = (share: number | undefined) => share && `${share * 100}%`;

/** A bottom sheet whose header follows the finger. */
export function Sheet(props: SheetProps) {
  const { open, onClose } = props;
  const sheet = useRef<HTMLDivElement>(null);
  // Straight to the element: a drag shouldn't render the content sixty times a second.
  const drag = useDrag({
    axis: "y",
    onStart: () => sheet.current?.toggleAttribute("data-dragging", true),
    onMove: (distance) => sheet.current?.style.setProperty("--drag", `${Math.max(distance, 0)}px`),
    onEnd(distance) {
      if (distance > (sheet.current?.offsetHeight ?? 0) * CLOSING_SHARE) onClose?.();
      sheet.current?.removeAttribute("data-dragging");
    },
  });
  if (!usePresence(open, props.onClosed)) return null;

  return (
    <Layer
      rank={props.rank}
      priority={props.priority}
      label={props.label}
      data-testid={props["data-testid"]}
      closing={!open}
      onDismiss={onClose}
    >
      <Scrim onPress={onClose} />
      <div
        ref={sheet}
        className={classNames(styles.sheet, props.frosted && styles.frosted, props.className)}
        style={{
          height: props.height && `max(${percent(props.height)}, ${LEAST_FILLED})`,
          minHeight: percent(props.minHeight),
        }}
      >
        <div {...drag} className={styles.sheetHeader} data-testid="sheetHeader">
          {!props.hideHandle && <span className={styles.handle} />}
          {!props.hideCloseButton && (
            <TextButton className={styles.done} onClick={onClose}>
              {props.doneText ?? translateText("DONE")}
            </TextButton>
          )}
        </div>
        <div className={styles.sheetBody}>{props.children}</div>
      </div>
    </Layer>
  );
}
