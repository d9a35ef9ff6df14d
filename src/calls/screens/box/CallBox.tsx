import { type PointerEvent, type ReactNode, useCallback, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { PRESS_SLOP, startsGesture } from "@/ui/kit/gestures/useDrag";
import { watchSize } from "@/ui/kit/watchSize";
import { keepField } from "@/ui/shell/keyboard";
import { type Area, AT_REST, boxSize, keepInside, type Point, placeOf, restFrom } from "./boxPlace";
import styles from "./CallBox.module.css";

interface CallBoxProps {
  /** What is kept free above and below the box. */
  top: number;
  bottom: number;
  isSmall?: boolean;
  /** Makes the box a button of this name. */
  label?: string;
  onPress?(): void;
  children: ReactNode;
}

interface Drag {
  from: Point;
  start: Point;
  last: Point & { time: number };
  speedX: number;
  isMoving: boolean;
}

const translate = ({ x, y }: Point) => `${x}px ${y}px`;

/** Where a finger finds the box, which may still be gliding to `place`. */
function visiblePlace(box: Element, place: Point): Point {
  const [x = place.x, y = place.y] = getComputedStyle(box)
    .translate.split(" ")
    .map(Number.parseFloat);
  return { x, y };
}

/**
 * The size of what the box moves in, also while a keyboard takes some of it. After a turn of the phone the box stands
 * in its new place at once: it would come gliding from beyond the screen, and a finger would miss it.
 */
function useParentSize() {
  const [size, setSize] = useState<{ width: number; height: number }>();
  const watch = useCallback((element: HTMLElement | null) => {
    if (!element?.parentElement) return;
    const parent = element.parentElement;
    const measure = () => setSize({ width: parent.clientWidth, height: parent.clientHeight });
    measure();
    return watchSize([parent], () => {
      flushSync(measure);
      for (const glide of element.getAnimations()) glide.finish();
    });
  }, []);
  return [size, watch] as const;
}

/** A small picture that can be pushed about, and comes to rest at the left or right edge. */
export function CallBox({ top, bottom, isSmall, label, onPress, children }: CallBoxProps) {
  const [size, watch] = useParentSize();
  const [rest, setRest] = useState(AT_REST);
  const drag = useRef<Drag>(undefined);
  const wasDragged = useRef(false);
  const area: Area = { width: 0, height: 0, ...size, top, bottom };
  const place = placeOf(rest, area);

  function onPointerDown(event: PointerEvent<HTMLElement>): void {
    if (!startsGesture(event)) return;
    wasDragged.current = false;
    const start = { x: event.clientX, y: event.clientY };
    drag.current = {
      from: visiblePlace(event.currentTarget, place),
      start,
      last: { ...start, time: event.timeStamp },
      speedX: 0,
      isMoving: false,
    };
  }

  const placeUnder = (event: PointerEvent, { from, start }: Drag): Point => ({
    x: from.x + event.clientX - start.x,
    y: from.y + event.clientY - start.y,
  });

  function onPointerMove(event: PointerEvent<HTMLElement>): void {
    const current = drag.current;
    if (!current) return;
    const { start, last } = current;
    if (!current.isMoving) {
      if (Math.hypot(event.clientX - start.x, event.clientY - start.y) <= PRESS_SLOP) return;
      current.isMoving = true;
      event.currentTarget.setPointerCapture(event.pointerId);
      event.currentTarget.toggleAttribute("data-dragging", true);
    }
    const elapsed = event.timeStamp - last.time;
    if (elapsed > 0) current.speedX = ((event.clientX - last.x) * 1000) / elapsed;
    current.last = { x: event.clientX, y: event.clientY, time: event.timeStamp };
    // Straight to the element: a drag shouldn't render sixty times a second.
    event.currentTarget.style.translate = translate(keepInside(placeUnder(event, current), area));
  }

  function finish(event: PointerEvent<HTMLElement>): void {
    const current = drag.current;
    drag.current = undefined;
    if (!current?.isMoving) return;
    wasDragged.current = true;
    event.currentTarget.removeAttribute("data-dragging");
    const next = restFrom(keepInside(placeUnder(event, current), area), current.speedX, area);
    event.currentTarget.style.translate = translate(placeOf(next, area));
    setRest(next);
  }

  const box = boxSize(area);
  const shape = {
    ref: watch,
    className: styles.box,
    "data-small": isSmall || undefined,
    "data-testid": "callBox",
    style: { width: box.width, height: box.height, translate: translate(place) },
    onPointerDown,
    onPointerMove,
    onPointerUp: finish,
    onPointerCancel: finish,
    hidden: !size,
    children,
  };
  if (!label) return <div {...shape} />;
  return (
    <button
      type="button"
      aria-label={label}
      {...shape}
      onMouseDown={keepField}
      onClick={() => wasDragged.current || onPress?.()}
    />
  );
}
