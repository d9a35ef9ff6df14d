import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from "react";
import {
  type ReactZoomPanPinchContentRef,
  TransformComponent,
  TransformWrapper,
} from "react-zoom-pan-pinch";
import { PRESS_SLOP } from "@/ui/kit/gestures/useDrag";
import { useWidth } from "@/ui/kit/useWidth";
import "react-zoom-pan-pinch/dist/styles.css";
import styles from "./Zoomable.module.css";

const MOST = 10;
const DOUBLE_TAP = 3;
const DOUBLE_TAP_MS = 350;
const FULL = { width: "100%", height: "100%" };

/**
 * Pinch, wheel and double tap. One finger pans while the picture is enlarged, and is left to others
 * before.
 */
export function Zoomable({
  isCurrent = true,
  children,
}: {
  isCurrent?: boolean;
  children: ReactNode;
}) {
  const zoom = useRef<ReactZoomPanPinchContentRef>(null);
  const taps = useRef({ x: 0, y: 0, lastAt: 0 }).current;
  const [isZoomed, setZoomed] = useState(false);
  const box = useRef<HTMLDivElement>(null);
  const width = useWidth(box);
  // On a phone that was turned, the enlarged part may lie beside the picture.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new width is the reason
  useEffect(() => {
    zoom.current?.resetTransform(0);
  }, [isCurrent, width]);

  // The library's own double tap is cut short by the mouse events that a phone makes up after it.
  function tap(event: MouseEvent): void {
    const { clientX, clientY, timeStamp, currentTarget } = event;
    const wasPanned = Math.hypot(clientX - taps.x, clientY - taps.y) > PRESS_SLOP;
    const isSecond = timeStamp - taps.lastAt < DOUBLE_TAP_MS;
    taps.lastAt = wasPanned || isSecond ? 0 : timeStamp;
    if (wasPanned) event.stopPropagation();
    if (wasPanned || !isSecond) return;
    const { left, top } = currentTarget.getBoundingClientRect();
    const shift = 1 - DOUBLE_TAP;
    if (isZoomed) zoom.current?.resetTransform();
    else zoom.current?.setTransform((clientX - left) * shift, (clientY - top) * shift, DOUBLE_TAP);
  }

  return (
    // biome-ignore lint/a11y: a gesture for fingers and mice; a keyboard has the browser's zoom
    <div
      ref={box}
      onClick={tap}
      onPointerDown={({ clientX, clientY }) => Object.assign(taps, { x: clientX, y: clientY })}
      data-zoomed={isZoomed || undefined}
      className={styles.zoomable}
      // Else a pan, or the first finger of a pinch, would pull the viewer down.
      onPointerMove={isZoomed ? (event) => event.stopPropagation() : undefined}
    >
      <TransformWrapper
        ref={zoom}
        maxScale={MOST}
        panning={{ disabled: !isZoomed }}
        doubleClick={{ disabled: true }}
        onTransform={(_, { scale }) => setZoomed(scale > 1.01)}
      >
        <TransformComponent disableStyleInjection wrapperStyle={FULL} contentStyle={FULL}>
          {children}
        </TransformComponent>
      </TransformWrapper>
    </div>
  );
}
