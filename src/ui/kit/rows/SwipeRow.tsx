import { type MouseEvent, type ReactNode, useLayoutEffect, useState } from "react";
import { translateText } from "@/core/texts";
import { classNames } from "../classNames";
import { marksFocus } from "../gestures/marksFocus";
import { claimOpenSwipeRow, closeOpenSwipeRow } from "../gestures/openSwipeRow";
import { useDrag } from "../gestures/useDrag";
import { MenuAround } from "../gestures/useLongPress";
import { Icon, type IconName } from "../icons/Icon";
import { Menu, type MenuItem } from "../layers/Menu";
import styles from "./SwipeRow.module.css";

const ACTION_WIDTH = 65;
const PANEL_PADDING = 12;
/** A swipe this long opens or closes the panel; a shorter one springs back. */
const DECIDING_DISTANCE = 40;

export interface SwipeAction extends MenuItem {
  icon: IconName;
  /** Of the disc, such as `var(--swipe-block)`; grey without. */
  color?: string;
}

interface SwipeRowProps {
  /** Whose row it is, for the names of its menu and menu button. */
  label: string;
  /** Behind the right end, shown by a swipe to the left. */
  actions?: readonly SwipeAction[];
  /** Behind the left end. */
  leadingActions?: readonly SwipeAction[];
  disabled?: boolean;
  /** The row has a time, whose place the menu button takes while it shows. Without one, the row leaves it room. */
  isTimed?: boolean;
  children: ReactNode;
}

/** In a zoomed window the actions move closer together, so that the first stays in reach. */
const widthOf = ({ length }: readonly SwipeAction[]) =>
  length && Math.min(length * ACTION_WIDTH + PANEL_PADDING, innerWidth);

/** Behind the row each action has its own colour and place. In a menu the red ones stand together, at the end. */
const harmlessFirst = (items: readonly MenuItem[]) =>
  items.toSorted((a, b) => Number(a.destructive ?? false) - Number(b.destructive ?? false));

interface PanelProps {
  actions: readonly SwipeAction[];
  side?: string;
  shown: boolean;
  /** A swipe over the actions moves the row too: on a small phone they cover nearly all of it. */
  drag: ReturnType<typeof useDrag>;
}

function Panel(props: PanelProps) {
  return (
    <div
      {...props.drag}
      className={classNames(styles.panel, props.side)}
      style={{ width: widthOf(props.actions) }}
      inert={!props.shown}
      aria-hidden={!props.shown}
    >
      {props.actions.map((action) => (
        <button
          key={action.label}
          type="button"
          data-testid={action.testId}
          className={styles.action}
          style={{ flexBasis: ACTION_WIDTH, "--disc": action.color }}
          onClick={() => {
            closeOpenSwipeRow();
            action.onPress();
          }}
        >
          <span className={styles.disc}>
            <Icon name={action.icon} />
          </span>
          <span className="one-line">{action.label}</span>
        </button>
      ))}
    </div>
  );
}

/** How far the row is moved aside: between `least`, at the left, and `most`. */
function useSwipe(least: number, most: number, isEnabled: boolean) {
  const [resting, setResting] = useState(0);
  const [dragged, setDragged] = useState<number>();
  // Kept after closing, so that the panel is still there while the row slides back.
  const [hasPanels, setHasPanels] = useState(false);
  const isOpen = isEnabled && resting !== 0;

  useLayoutEffect(() => {
    if (isOpen) return claimOpenSwipeRow(() => setResting(0));
    setResting(0);
  }, [isOpen]);

  const drag = useDrag({
    axis: "x",
    onStart() {
      if (!isOpen) closeOpenSwipeRow();
      setHasPanels(true);
    },
    onMove: setDragged,
    onEnd(distance) {
      setDragged(undefined);
      if (Math.abs(distance) < DECIDING_DISTANCE) return;
      const side = distance < 0 ? least : most;
      setResting(isOpen && side !== resting ? 0 : side);
    },
  });

  const offset = Math.min(Math.max(resting + (dragged ?? 0), least), most);
  return { drag, offset, resting, hasPanels, isDragging: dragged !== undefined };
}

/** A row with actions behind it. A right click or its menu button offers the same as a menu. */
export function SwipeRow({
  label,
  actions = [],
  leadingActions = [],
  disabled,
  isTimed,
  children,
}: SwipeRowProps) {
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);
  const [least, most] = [-widthOf(actions), widthOf(leadingActions)];
  const isEnabled = !disabled && least !== most;
  const { drag, offset, resting, hasPanels, isDragging } = useSwipe(least, most, isEnabled);

  function onClickCapture(event: MouseEvent): void {
    drag.onClickCapture(event);
    // While a panel is out, a tap on any row only puts it away.
    if (!event.isPropagationStopped() && closeOpenSwipeRow()) event.stopPropagation();
  }

  function onContextMenu(event: MouseEvent<HTMLElement>): void {
    // For the menu key, a row with a long press of its own has taken the event already.
    if (event.defaultPrevented) return;
    event.preventDefault();
    setMenuAnchor(event.currentTarget);
  }

  const menuLabel = translateText("MORE_ACTIONS_FOR", label);
  return (
    <div className={styles.frame}>
      <div
        className={classNames(styles.slider, !isDragging && styles.settling)}
        style={{ translate: offset || undefined }}
      >
        <div
          {...marksFocus}
          {...(isEnabled && { ...drag, onContextMenu })}
          onClickCapture={onClickCapture}
          className={classNames(
            styles.content,
            isEnabled && styles.offering,
            isEnabled && isTimed && styles.timed,
            offset !== 0 && styles.moved,
          )}
        >
          <MenuAround value={isEnabled}>{children}</MenuAround>
          {isEnabled && (
            <button
              type="button"
              aria-label={menuLabel}
              aria-haspopup="menu"
              className={styles.more}
              onClick={(event) => setMenuAnchor(event.currentTarget)}
            >
              <Icon name="more-vertical" />
            </button>
          )}
        </div>
        {hasPanels && (
          <>
            <Panel actions={leadingActions} side={styles.leading} shown={resting > 0} drag={drag} />
            <Panel actions={actions} side={styles.trailing} shown={resting < 0} drag={drag} />
          </>
        )}
      </div>
      <Menu
        anchor={menuAnchor}
        label={menuLabel}
        items={harmlessFirst([...leadingActions, ...actions])}
        onClose={() => setMenuAnchor(null)}
      />
    </div>
  );
}
