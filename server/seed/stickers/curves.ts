/** Curves as points with two handles each, which both SVG and Lottie can draw. */
export type Point = readonly [x: number, y: number];

interface Knot {
  at: Point;
  /** Both handles are given relative to the point. */
  into: Point;
  out: Point;
}

export interface Curve {
  knots: readonly Knot[];
  isClosed: boolean;
}

const NONE: Point = [0, 0];
/** The length of a handle that makes a quarter of a circle. */
const ROUND = 0.5523;

export const from = ([ax, ay]: Point, [bx, by]: Point): Point => [bx - ax, by - ay];

/** Reads absolute M, L, C, Q and Z, which is all that our drawings are written in. */
export function path(text: string): Curve {
  const knots: Knot[] = [];
  for (const [, command = "", rest = ""] of text.matchAll(/([MLCQ])([^MLCQZ]*)/g)) {
    const numbers = (rest.match(/-?[\d.]+/g) ?? []).map(Number);
    const size = { M: 2, L: 2, Q: 4, C: 6 }[command] ?? 2;
    for (let start = 0; start < numbers.length; start += size) {
      const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = numbers.slice(start, start + size);
      const last = knots.at(-1);
      if (!last || size === 2) {
        knots.push({ at: [a, b], into: NONE, out: NONE });
      } else if (size === 6) {
        last.out = from(last.at, [a, b]);
        knots.push({ at: [e, f], into: from([e, f], [c, d]), out: NONE });
      } else {
        const [hx, hy] = from(last.at, [a, b]);
        last.out = [(hx * 2) / 3, (hy * 2) / 3];
        knots.push({ at: [c, d], into: [((a - c) * 2) / 3, ((b - d) * 2) / 3], out: NONE });
      }
    }
  }
  const isClosed = text.includes("Z");
  const [first, last] = [knots[0], knots.at(-1)];
  if (isClosed && first && last && first !== last && String(first.at) === String(last.at)) {
    first.into = last.into;
    knots.pop();
  }
  return { knots, isClosed };
}

export function oval([x, y]: Point, rx: number, ry = rx): Curve {
  const [hx, hy] = [rx * ROUND, ry * ROUND];
  return {
    isClosed: true,
    knots: [
      { at: [x, y - ry], into: [-hx, 0], out: [hx, 0] },
      { at: [x + rx, y], into: [0, -hy], out: [0, hy] },
      { at: [x, y + ry], into: [hx, 0], out: [-hx, 0] },
      { at: [x - rx, y], into: [0, hy], out: [0, -hy] },
    ],
  };
}

/** A line that runs softly through all the points, as a hand would draw it. */
export function through(points: string, { isClosed = false, pull = 1 } = {}): Curve {
  const places = points.split(" ").map((pair): Point => {
    const [x = 0, y = 0] = pair.split(",").map(Number);
    return [x, y];
  });
  const placeAt = (index: number): Point => {
    const count = places.length;
    const near = isClosed ? (index + count) % count : Math.min(count - 1, Math.max(0, index));
    return places[near] ?? NONE;
  };
  const knots = places.map((at, index): Knot => {
    const [dx, dy] = from(placeAt(index - 1), placeAt(index + 1));
    const [hx, hy] = [(dx * pull) / 6, (dy * pull) / 6];
    return { at, into: [-hx, -hy], out: [hx, hy] };
  });
  return { knots, isClosed };
}

export const blob = (points: string, pull = 1) => through(points, { isClosed: true, pull });

export function mirrored({ knots, isClosed }: Curve, axis: number): Curve {
  const flip = ({ at: [x, y], into, out }: Knot): Knot => ({
    at: [2 * axis - x, y],
    into: [-into[0], into[1]],
    out: [-out[0], out[1]],
  });
  return { knots: knots.map(flip), isClosed };
}
