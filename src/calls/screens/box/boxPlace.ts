/** Where the small picture of a call may stand, and where it comes to rest. */
export interface Point {
  x: number;
  y: number;
}

export interface Area {
  width: number;
  height: number;
  /** What is kept free for the bars above and below. */
  top: number;
  bottom: number;
}

/** Where the person has put it: an edge, and a height that may not fit just now. */
export interface Rest {
  side: "left" | "right";
  /** Infinite at the bottom, wherever that is. */
  y: number;
}

const EDGE = 10;
const FLING_PX_PER_SECOND = 500;
/** A box that is let go so near the bottom stays there when the bottom moves. */
const BOTTOM_ZONE = 60;

export const AT_REST: Rest = { side: "right", y: Number.POSITIVE_INFINITY };

/** The box turns with the phone. */
export const boxSize = ({ width, height }: Area) =>
  width > height
    ? { width: width * 0.25, height: height * 0.3 }
    : { width: width * 0.3, height: height * 0.25 };

const clamp = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, most));

function boundsOf(area: Area) {
  const box = boxSize(area);
  return {
    right: area.width - box.width - EDGE,
    bottom: Math.max(area.top, area.height - area.bottom - box.height),
  };
}

export function keepInside({ x, y }: Point, area: Area): Point {
  const { right, bottom } = boundsOf(area);
  return { x: clamp(x, EDGE, right), y: clamp(y, area.top, bottom) };
}

export function placeOf({ side, y }: Rest, area: Area): Point {
  return keepInside({ x: side === "left" ? EDGE : area.width, y }, area);
}

/** A fling decides by its direction, a slow drag by where the box has been let go. */
export function restFrom({ x, y }: Point, speedX: number, area: Area): Rest {
  const middle = x + boxSize(area).width / 2;
  const isFlung = Math.abs(speedX) > FLING_PX_PER_SECOND;
  const isLeft = isFlung ? speedX < 0 : middle < area.width / 2;
  const isAtBottom = y > boundsOf(area).bottom - BOTTOM_ZONE;
  return { side: isLeft ? "left" : "right", y: isAtBottom ? Number.POSITIVE_INFINITY : y };
}
