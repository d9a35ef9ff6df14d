import {
  createContext,
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  use,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { classNames } from "../classNames";
import { isByPointer } from "../gestures/byPointer";
import { ColumnContext } from "./AppWindow";
import { isOutOfReach } from "./focus";
import { addLayer, forgetLayer, type LayerRank, topLayerElement } from "./layerStack";
import styles from "./layers.module.css";
import { catchSecondTap } from "./secondTap";

const DEFAULT_PRIORITY = 1000;

/** Whether what is drawn here stands in a wide layer. A menu in there may need all of its width. */
const WideContext = createContext(false);

export interface LayerPlace {
  rank?: LayerRank;
  /** Orders the layers of one rank; among equals the later lies on top. */
  priority?: number;
}

interface LayerProps extends LayerPlace {
  /** The name a screen reader announces. */
  label: string;
  role?: "dialog" | "alertdialog";
  describedBy?: string;
  /** Still drawn while it animates out, but already out of the way. */
  closing?: boolean;
  /** Takes all of a phone that lies on its side. In a larger window it keeps to the column. */
  wide?: boolean;
  /** Escape or the back key. Without it they do nothing while the layer is on top. */
  onDismiss?: () => void;
  className?: string;
  "data-testid"?: string;
  children: ReactNode;
}

const keep = (event: SyntheticEvent) => event.stopPropagation();
/** React bubbles events out of a portal; a press in a layer is no press on the row that opened it. */
const keepInside = { onClick: keep, onPointerDown: keep, onContextMenu: keep };

/** The finger may have been down when the layer came: what it then taps there isn't meant, least of all a yes. */
function useMeantPresses() {
  const isPressed = useRef(false);
  return {
    onPointerDownCapture(): void {
      isPressed.current = true;
    },
    onClickCapture(event: MouseEvent): void {
      if (isPressed.current || !isByPointer(event)) return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}

/**
 * Covers the column, takes the focus, makes all below inert, and gives the focus back. It isn't `aria-modal`: some
 * screen readers would keep silent about the toasts and banners over it.
 */
export function Layer(props: LayerProps) {
  const { rank = "modal", priority = DEFAULT_PRIORITY, closing = false } = props;
  const column = use(ColumnContext);
  const isWithinWide = use(WideContext);
  const isWide = props.wide || isWithinWide;
  const ref = useRef<HTMLDivElement>(null);
  // Read while rendering: by the time of the effect, an `autoFocus` inside has moved the focus.
  const [opener] = useState(() => document.activeElement);
  const dismiss = useEffectEvent(() => props.onDismiss?.());
  const meantPresses = useMeantPresses();

  useLayoutEffect(() => {
    const element = ref.current;
    if (!column || !element || closing) return;
    const remove = addLayer({
      ...{ element, rank, priority },
      dismiss: () => dismiss(),
    });
    if (!element.contains(document.activeElement)) element.focus({ preventScroll: true });
    // A lock may come while its PIN is typed already, and what comes or goes under one changes nothing for the finger.
    if (rank !== "lock" && topLayerElement() === element) catchSecondTap();
    return () => {
      const wasOnTop = topLayerElement() === element;
      remove();
      if (wasOnTop) catchSecondTap();
      // React puts the focus back where it was once this commit is done, so wait for that.
      if (wasOnTop) queueMicrotask(() => returnFocus(opener));
    };
  }, [column, rank, priority, closing, opener]);

  useLayoutEffect(() => {
    const element = ref.current;
    if (column && element) return () => forgetLayer(element);
  }, [column]);

  if (!column) return null;
  return createPortal(
    // React holds this slot, and not the layer itself: a lock may have taken that out of the
    // document when React wants it gone.
    <div className={styles.slot}>
      {/* biome-ignore lint/a11y: one of the two dialog roles, and the handlers only stop bubbling */}
      <div
        ref={ref}
        role={props.role ?? "dialog"}
        aria-label={props.label}
        aria-describedby={props.describedBy}
        tabIndex={-1}
        data-closing={closing || undefined}
        data-testid={props["data-testid"]}
        className={classNames(styles.layer, isWide && styles.wide, props.className)}
        {...keepInside}
        {...meantPresses}
      >
        <WideContext value={isWide}>{props.children}</WideContext>
      </div>
    </div>,
    column,
  );
}

function returnFocus(opener: Element | null): void {
  const top = topLayerElement();
  if (top?.contains(document.activeElement)) return;
  // A screen that has just been covered still takes the focus while the next one slides in.
  const isReachable =
    opener instanceof HTMLElement && !isOutOfReach(opener) && (!top || top.contains(opener));
  (isReachable ? opener : top)?.focus({ preventScroll: true });
}

/** The dimmed ground of a layer. Keyboards have Escape in its place. */
export function Scrim({ onPress, clear }: { onPress?: () => void; clear?: boolean }) {
  return (
    <div
      aria-hidden
      data-testid="scrim"
      className={classNames(styles.backdrop, !clear && styles.scrim)}
      onClick={onPress}
    />
  );
}
