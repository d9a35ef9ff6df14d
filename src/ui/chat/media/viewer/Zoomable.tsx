import { type ReactNode, useEffect, useRef, useState } from "react";
import {
  type ReactZoomPanPinchContentRef,
  TransformComponent,
  TransformWrapper,
} from "react-zoom-pan-pinch";
import "react-zoom-pan-pinch/dist/styles.css";
import styles from "./viewer.module.css";

const MOST = 10;
const DOUBLE_TAP = 3;
const FULL = { width: "100%", height: "100%" };

/** Pinch, wheel and double tap. One finger pans while it is enlarged, and is left to others before. */
export function Zoomable({
  isCurrent = true,
  children,
}: {
  isCurrent?: boolean;
  children: ReactNode;
}) {
  const zoom = useRef<ReactZoomPanPinchContentRef>(null);
  const [isZoomed, setZoomed] = useState(false);
  useEffect(() => {
    if (!isCurrent) zoom.current?.resetTransform(0);
  }, [isCurrent]);

  return (
    <div
      data-zoomed={isZoomed || undefined}
      className={styles.zoomable}
      // Else a pan, or the first finger of a pinch, would pull the viewer down.
      onPointerMove={isZoomed ? (event) => event.stopPropagation() : undefined}
    >
      <TransformWrapper
        ref={zoom}
        maxScale={MOST}
        panning={{ disabled: !isZoomed }}
        doubleClick={{ mode: "toggle", step: DOUBLE_TAP - 1 }}
        onTransform={(_, { scale }) => setZoomed(scale > 1.01)}
      >
        <TransformComponent disableStyleInjection wrapperStyle={FULL} contentStyle={FULL}>
          {children}
        </TransformComponent>
      </TransformWrapper>
    </div>
  );
}
