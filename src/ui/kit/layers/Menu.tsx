import { useLayoutEffect, useRef } from "react";
import { classNames } from "../classNames";
import { moveFocusByArrows } from "../gestures/arrowKeys";
import { Icon, type IconName } from "../icons/Icon";
import { Layer, Scrim } from "./Layer";
import styles from "./Menu.module.css";
import { useLingering } from "./usePresence";

const EDGE = 10;
const GAP = 4;

export interface MenuItem {
  label: string;
  icon?: IconName;
  destructive?: boolean;
  testId?: string;
  onPress: () => void;
}

interface MenuProps {
  /** The element that the menu hangs from; `null` while it is closed. */
  anchor: HTMLElement | null;
  label: string;
  items: readonly MenuItem[];
  onClose: () => void;
}

/** Under the anchor's right edge, or above it where there is no room; always inside the column. */
function place(menu: HTMLElement, anchor: DOMRect, column: DOMRect): void {
  const { offsetWidth: width, offsetHeight: height } = menu;
  const fitsBelow = anchor.bottom + GAP + height + EDGE <= column.bottom;
  // The anchor may still be on its way in, with the sheet that holds it.
  const lowest = column.bottom - EDGE;
  const top = fitsBelow ? anchor.bottom + GAP : Math.min(anchor.top - GAP, lowest) - height;
  const left = Math.min(anchor.right, column.right - EDGE) - width;
  menu.style.top = `${Math.max(top - column.top, EDGE)}px`;
  menu.style.left = `${Math.max(left - column.left, EDGE)}px`;
  menu.style.transformOrigin = fitsBelow ? "top right" : "bottom right";
}

/** The card alone, for a modal that brings its own layer. Without an anchor its class places it. */
export function MenuCard(props: MenuProps & { className?: string }) {
  const { anchor, label, items, onClose } = props;
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const menu = ref.current;
    if (!menu?.parentElement) return;
    const column = menu.parentElement.getBoundingClientRect();
    if (anchor) place(menu, anchor.getBoundingClientRect(), column);
    menu.querySelector("button")?.focus({ preventScroll: true });
  }, [anchor]);

  return (
    <div
      ref={ref}
      role="menu"
      aria-label={label}
      className={classNames(styles.menu, props.className)}
      onKeyDown={(event) => moveFocusByArrows(event, "y")}
    >
      {items.map((item) => (
        <button
          key={item.label}
          type="button"
          role="menuitem"
          data-testid={item.testId}
          className={classNames(styles.item, item.destructive && styles.danger)}
          onClick={() => {
            onClose();
            item.onPress();
          }}
        >
          <span className="grow">{item.label}</span>
          {item.icon && <Icon name={item.icon} />}
        </button>
      ))}
    </div>
  );
}

export function Menu(props: MenuProps) {
  const isOpen = props.anchor !== null;
  // The words of a closing menu stay as they were chosen from: "Mute" may be "Unmute" by now.
  const shown = useLingering(isOpen && props);
  if (!shown) return null;
  return (
    <Layer rank="front" label={shown.label} closing={!isOpen} onDismiss={shown.onClose}>
      <Scrim clear onPress={shown.onClose} />
      <MenuCard {...shown} />
    </Layer>
  );
}
