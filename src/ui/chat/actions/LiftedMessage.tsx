import { type ReactNode, use, useEffectEvent, useLayoutEffect, useRef } from "react";
import type { LongPressedBubble } from "@/core/channels/messageMenus";
import { classNames, px } from "@/ui/kit/classNames";
import { ColumnContext } from "@/ui/kit/layers/AppWindow";
import { pointedAt } from "@/ui/kit/layers/secondTap";
import styles from "./overlay.module.css";

const GAP = 10;

/** Moves the menu beside the mouse if it has opened under it: a hasty click would choose whatever lies there. */
function makeWay(menu: HTMLElement, column: DOMRect): void {
  const mouse = pointedAt();
  if (!mouse) return;
  const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = menu;
  const [x, y] = [mouse.x - column.x, mouse.y - column.y];
  if (x < left || x > left + width || y < top || y > top + height) return;
  const beside = x < column.width / 2 ? x + GAP : x - GAP - width;
  const place = Math.min(Math.max(beside, GAP), column.width - GAP - width);
  menu.style.translate = `${place - left}px`;
}

interface LiftedProps {
  bubble: LongPressedBubble;
  isMine: boolean;
  isClosing: boolean;
  above: ReactNode;
  below: ReactNode;
}

/**
 * A copy of the bubble in the bubble's place. The style sheet moves it only as far as what stands
 * above and below needs to stay on screen; the code here tells it from where to glide, and back to
 * where.
 */
export function LiftedMessage({ bubble, isMine, isClosing, above, below }: LiftedProps) {
  const { anchor, innerView, dimensions = { x: 0, y: 0, width: 0, height: 0 } } = bubble;
  const column = use(ColumnContext)?.getBoundingClientRect() ?? new DOMRect();
  const stack = useRef<HTMLDivElement>(null);
  const copy = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    if (!stack.current || !copy.current) return;
    stack.current.toggleAttribute("data-topped", stack.current.firstElementChild !== copy.current);
    const { offsetTop } = copy.current;
    const setHome = (y: number) =>
      stack.current?.style.setProperty("--home", `${y - column.y - offsetTop}px`);
    setHome(dimensions.y);
    if (!isClosing || !anchor) return;
    // Meanwhile a keyboard that left or a new message may have moved the bubble, and what was chosen may do so just now.
    const follow = () => anchor.isConnected && setHome(anchor.getBoundingClientRect().y);
    follow();
    const frame = requestAnimationFrame(follow);
    return () => cancelAnimationFrame(frame);
  }, [anchor, isClosing, dimensions.y, column.y]);

  const keepFromMouse = useEffectEvent(() => {
    const menu = stack.current?.lastElementChild;
    if (menu instanceof HTMLElement) makeWay(menu, column);
  });
  useLayoutEffect(() => keepFromMouse(), []);

  useLayoutEffect(() => {
    anchor?.style.setProperty("opacity", "0");
    return () => void anchor?.style.removeProperty("opacity");
  }, [anchor]);

  return (
    <div
      ref={stack}
      className={classNames(styles.stack, isMine && styles.own)}
      style={{
        "--x": px(dimensions.x - column.x),
        "--y": px(dimensions.y - column.y),
        "--width": px(dimensions.width),
        "--height": px(dimensions.height),
      }}
    >
      {above}
      <div ref={copy} className={styles.lifted} data-testid="liftedMessage">
        <div className={styles.window}>{innerView?.()}</div>
      </div>
      {below}
    </div>
  );
}
