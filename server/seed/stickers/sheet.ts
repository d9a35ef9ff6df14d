/** A sticker's parts, and the two formats in which it leaves: a still SVG, or a moving Lottie. */
import type { Curve, Point } from "./curves";

export const INK = "#24224a";
/** Everything is drawn within 0 and 200, and the white edge lies in the margin. */
const MARGIN = 8;
export const SIDE = 200 + 2 * MARGIN;
const LINE = 5;
/** The white edge, as if cut from a sheet. It keeps a sticker readable on every ground. */
const RIM = 5;
const FRAMES_PER_SECOND = 30;
/** Where a player rests once it has played: the pose that says it all belongs here. */
const REST = 0.2;

/** Values at frames; between them the movement eases. */
type Keys<Value> = readonly (readonly [frame: number, value: Value])[];

interface Motion {
  /** What turns and grows does so around this point. */
  pivot?: Point;
  turn?: Keys<number>;
  /** 1 is its own size. */
  grow?: Keys<Point>;
  shift?: Keys<Point>;
  fade?: Keys<number>;
}

interface Shape {
  curves: readonly Curve[];
  fill?: string;
  /** Width of the ink line; 0 draws none. */
  line?: number;
  ink?: string;
  opacity?: number;
  /** False for what lies within the outline anyway. */
  hasRim?: boolean;
}

interface Group {
  motion: Motion;
  parts: readonly Part[];
}

export type Part = Shape | Group;

export interface Sticker {
  /** From the back to the front. */
  parts: readonly Part[];
  /** How long it moves; a still without. */
  frames?: number;
}

type Look = Omit<Shape, "curves" | "hasRim">;

/** An outlined piece, which the white edge runs around. */
export const piece = (fill: string, ...curves: Curve[]): Shape => ({ curves, fill });
export const stroke = (line: number, ...curves: Curve[]): Shape => ({ curves, line });
/** A soft tube along the curve: an arm, a tail. */
export const limb = (fill: string, curve: Curve, width = 12): Part[] => [
  { curves: [curve], line: width + 2 * LINE },
  { curves: [curve], line: width, ink: fill, hasRim: false },
];
/** Lies upon a piece, by itself without a line. */
export const detail = (look: Look, ...curves: Curve[]): Shape => ({
  line: 0,
  ...look,
  curves,
  hasRim: false,
});
export const group = (motion: Motion, ...parts: Part[]): Group => ({ motion, parts });
export const placed = (shift: Point, size: number, ...parts: Part[]): Group =>
  group({ shift: [[0, shift]], grow: [[0, [size, size]]] }, ...parts);

export const still = (...parts: Part[]): Sticker => ({ parts });
export const moving = (frames: number, ...parts: Part[]): Sticker => ({ frames, parts });

/** The white edge is the same parts once more, behind all others. */
function rimOf(part: Part): Part[] {
  if ("parts" in part) {
    const parts = part.parts.flatMap(rimOf);
    return parts.length > 0 ? [{ ...part, parts }] : [];
  }
  const { curves, fill, line = LINE, hasRim = true } = part;
  if (!hasRim) return [];
  const rim: Shape = { curves, ink: "#fff", line: line + 2 * RIM };
  return [fill ? { ...rim, fill: "#fff" } : rim];
}

const allParts = ({ parts }: Sticker) => [...parts.flatMap(rimOf), ...parts];
const short = (value: number) => Math.round(value * 10) / 10;

function valueAt<Value extends number | Point>(
  keys: Keys<Value>,
  frame: number,
): Value | undefined {
  return (keys.findLast(([at]) => at <= frame) ?? keys[0])?.[1];
}

function svgPath({ knots, isClosed }: Curve): string {
  const [first] = knots;
  if (!first) return "";
  const ends = isClosed ? [...knots.slice(1), first] : knots.slice(1);
  const steps = ends.map(({ at, into }, index) => {
    const {
      at: [x, y],
      out,
    } = knots[index] ?? first;
    const numbers = [x + out[0], y + out[1], at[0] + into[0], at[1] + into[1], at[0], at[1]];
    return `C${numbers.map(short).join(" ")}`;
  });
  return `M${first.at.map(short).join(" ")}${steps.join("")}${isClosed ? "Z" : ""}`;
}

function svgPart(part: Part, frame: number): string {
  if ("parts" in part) {
    const { pivot: [px, py] = [0, 0], turn = [], grow = [], shift = [], fade = [] } = part.motion;
    const [dx, dy] = valueAt(shift, frame) ?? [0, 0];
    const [sx, sy] = valueAt(grow, frame) ?? [1, 1];
    const opacity = valueAt(fade, frame) ?? 1;
    const transform = `translate(${px + dx} ${py + dy}) rotate(${valueAt(turn, frame) ?? 0}) scale(${sx} ${sy}) translate(${-px} ${-py})`;
    const inner = part.parts.map((each) => svgPart(each, frame)).join("");
    return `<g transform="${transform}"${opacity < 1 ? ` opacity="${opacity}"` : ""}>${inner}</g>`;
  }
  const { curves, fill = "none", line = LINE, ink = INK, opacity = 1 } = part;
  const outline = line > 0 ? ` stroke="${ink}" stroke-width="${line}"` : "";
  const veil = opacity < 1 ? ` opacity="${opacity}"` : "";
  return `<path d="${curves.map(svgPath).join("")}" fill="${fill}"${outline}${veil}/>`;
}

export function toSvg(sticker: Sticker): string {
  const frame = (sticker.frames ?? 0) * REST;
  const drawn = allParts(sticker).map((part) => svgPart(part, frame));
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-MARGIN} ${-MARGIN} ${SIDE} ${SIDE}" stroke-linecap="round" stroke-linejoin="round">${drawn.join("")}</svg>`;
}

const fixed = (k: unknown) => ({ a: 0, k });
const EASE = { i: { x: [0.6], y: [1] }, o: { x: [0.4], y: [0] } };

function animated(
  keys: Keys<number | Point> | undefined,
  spell: (value: number | Point) => number[],
) {
  const [first] = keys ?? [];
  if (!keys || !first) return undefined;
  if (keys.length === 1) {
    const value = spell(first[1]);
    return fixed(value.length > 1 ? value : value[0]);
  }
  const steps = keys.map(([t, value], index) => ({
    t,
    s: spell(value),
    ...(index < keys.length - 1 && EASE),
  }));
  return { a: 1, k: steps };
}

const asList = (value: number | Point) => (typeof value === "number" ? [value] : [...value]);

function lottieColour(hex: string): number[] {
  const full = hex.length === 4 ? hex.replace(/[^#]/g, "$&$&") : hex;
  const channels = full.match(/[^#]{2}/g) ?? [];
  return [
    ...channels.map((channel) => Math.round((Number.parseInt(channel, 16) / 255) * 1000) / 1000),
    1,
  ];
}

function lottieCurve({ knots, isClosed: c }: Curve) {
  const list = (read: (knot: Curve["knots"][number]) => Point) =>
    knots.map((knot) => read(knot).map(short));
  const k = { c, v: list(({ at }) => at), i: list(({ into }) => into), o: list(({ out }) => out) };
  return { ty: "sh", ks: fixed(k) };
}

function lottiePart(part: Part): object {
  if ("parts" in part) {
    const { pivot = [0, 0], turn, grow, shift, fade } = part.motion;
    const place = (value: number | Point) =>
      asList(value).map((each, index) => each + (pivot[index] ?? 0));
    const percent = (value: number | Point) => asList(value).map((each) => each * 100);
    const transform = {
      ty: "tr",
      a: fixed(pivot),
      p: animated(shift, place) ?? fixed(pivot),
      s: animated(grow, percent) ?? fixed([100, 100]),
      r: animated(turn, asList) ?? fixed(0),
      o: animated(fade, percent) ?? fixed(100),
    };
    // Lottie lists what lies in front first.
    return { ty: "gr", it: [...part.parts.map(lottiePart).reverse(), transform] };
  }
  const { curves, fill, line = LINE, ink = INK, opacity = 1 } = part;
  const o = fixed(opacity * 100);
  const paints = [
    ...(line > 0
      ? [{ ty: "st", c: fixed(lottieColour(ink)), o, w: fixed(line), lc: 2, lj: 2 }]
      : []),
    ...(fill ? [{ ty: "fl", c: fixed(lottieColour(fill)), o, r: 1 }] : []),
  ];
  const transform = {
    ty: "tr",
    a: fixed([0, 0]),
    p: fixed([0, 0]),
    s: fixed([100, 100]),
    r: fixed(0),
    o: fixed(100),
  };
  return { ty: "gr", it: [...curves.map(lottieCurve), ...paints, transform] };
}

export function toLottie(sticker: Sticker): string {
  const { frames = 1 } = sticker;
  const ks = {
    a: fixed([0, 0]),
    p: fixed([MARGIN, MARGIN]),
    s: fixed([100, 100]),
    r: fixed(0),
    o: fixed(100),
  };
  const shapes = allParts(sticker).map(lottiePart).reverse();
  const layer = { ty: 4, ind: 1, ks, ip: 0, op: frames, st: 0, bm: 0, shapes };
  const head = {
    v: "5.7.0",
    fr: FRAMES_PER_SECOND,
    ip: 0,
    op: frames,
    w: SIDE,
    h: SIDE,
    assets: [],
  };
  return JSON.stringify({ ...head, layers: [layer] });
}
