/*
 * Turns the pointer events of two fingers into a zoom factor for the camera. Positions and factor
 * live in refs, so a move causes no render. Each finger that comes or goes sets a new baseline,
 * and moves are measured against that.
 */
import { type PointerEvent, useEffect, useRef } from "react";
import { inBackground } from "@/core/debugLog";
import type { LiveCamera } from "@/device";

interface Point {
  x: number;
  y: number;
}

function spread(fingers: Map<number, Point>): number {
  // A map keeps its insertion order, so with three fingers the two that came first count.
  const [one, two] = [...fingers.values()];
  return one && two ? Math.hypot(one.x - two.x, one.y - two.y) : 0;
}

/** Two fingers enlarge the picture, as far as the camera can. */
export function usePinch(camera: LiveCamera | undefined) {
  const fingers = useRef(new Map<number, Point>()).current;
  const zoom = useRef({ factor: 1, atStart: 1, spread: 0 }).current;
  useEffect(() => {
    if (camera) zoom.factor = 1;
  }, [camera, zoom]);
  if (!camera || camera.mostZoom <= 1) return {};

  function settle(): void {
    // Without a new baseline the picture would jump when a finger is lifted or added.
    zoom.atStart = zoom.factor;
    zoom.spread = spread(fingers);
  }
  function drop({ pointerId }: PointerEvent): void {
    fingers.delete(pointerId);
    settle();
  }
  return {
    onPointerDown({ pointerId, clientX: x, clientY: y }: PointerEvent): void {
      fingers.set(pointerId, { x, y });
      settle();
    },
    onPointerMove({ pointerId, clientX: x, clientY: y }: PointerEvent): void {
      if (!fingers.has(pointerId)) return;
      fingers.set(pointerId, { x, y });
      // Zero means fewer than two fingers, or two on one spot, and would be divided by below.
      if (!zoom.spread) return;
      // From factor 2 at a spread of 100, moving to 150 asks for 2 * 150 / 100 = 3, which is then
      // kept between 1 and `mostZoom`.
      const wanted = (zoom.atStart * spread(fingers)) / zoom.spread;
      zoom.factor = Math.min(camera.mostZoom, Math.max(1, wanted));
      inBackground("Zooming", camera.setZoom(zoom.factor));
    },
    onPointerUp: drop,
    onPointerCancel: drop,
    onPointerLeave: drop,
  };
}
