import { EMsgTypes } from "@/wire/enums";
import { keyOf } from "../session/messageWindow";
import type { Row } from "./rows";

/** The height that a row counts for while it isn't in the page. */
const USUAL_HEIGHT = 56;
/** So many new messages are mounted with the last row, for whoever reads further up. */
const ARRIVALS = 10;

/** The rows that are in the page: those from `start` up to, but not including, `end`. */
export interface Mounted {
  start: number;
  end: number;
  /** Pixels kept free beneath them for the rows that follow. */
  below: number;
}

export interface Span {
  top: number;
  bottom: number;
}

export const heightOf = (rows: number) => rows * USUAL_HEIGHT;

/** A line of text, what a bubble has besides, and how wide a letter is at least on the average. */
const LINE = 20;
const FRAME = 18;
const LETTER = 9;

/**
 * The newest rows that fill a screen. What a text will surely take up is known ahead; other rows count as usual ones.
 * Should some still be lacking, the first layout mounts them.
 */
export function mountedAtEnd(
  rows: readonly Row[],
  screen: { width: number; height: number },
): Mounted {
  let start = rows.length;
  for (let free = screen.height; start > 0 && free > 0; start--) {
    const { message, gap } = rows[start - 1] as Row;
    const lines = Math.ceil((message.content.length * LETTER) / screen.width);
    free -= message.type === EMsgTypes.text ? gap + FRAME + lines * LINE : USUAL_HEIGHT;
  }
  return { start, end: rows.length, below: 0 };
}

export function mountedAround(index: number, count: number, screenHeight: number): Mounted {
  const reach = Math.ceil(screenHeight / USUAL_HEIGHT);
  const end = Math.min(count, index + reach);
  return { start: Math.max(0, index - reach), end, below: heightOf(count - end) };
}

/** Where a mounted row begins and, for `end`, where the last one ends. */
type TopOf = (index: number) => number;

/** Only the rows that reach into `wanted`. What isn't mounted yet counts as those that are do on average. */
export function mountedFor(wanted: Span, held: Mounted, count: number, topOf: TopOf): Mounted {
  const average = (topOf(held.end) - topOf(held.start)) / (held.end - held.start) || USUAL_HEIGHT;
  function edge(index: number): number {
    if (index < held.start) return topOf(held.start) - (held.start - index) * average;
    return index > held.end ? topOf(held.end) + (index - held.end) * average : topOf(index);
  }
  let { start, end } = held;
  while (start > 0 && edge(start) > wanted.top) start--;
  while (start < count - 1 && edge(start + 1) < wanted.top) start++;
  while (end < count && edge(end) < wanted.bottom) end++;
  while (end > start + 1 && edge(end - 1) > wanted.bottom) end--;
  const below = end < count ? Math.max(0, held.below + edge(held.end) - edge(end)) : 0;
  return { start, end, below };
}

/**
 * Once `wanted` lacks a row, mounts `spare` pixels of rows beyond it, and lets go what lies further
 * out: a frame in which rows come or go costs the same for one and for several.
 */
export function mountedWithin(
  wanted: Span,
  spare: number,
  held: Mounted,
  count: number,
  topOf: TopOf,
): Mounted {
  const lacksAbove = held.start > 0 && topOf(held.start) > wanted.top;
  const lacksBelow = held.end < count && topOf(held.end) < wanted.bottom;
  if (!lacksAbove && !lacksBelow) return held;
  const reach = { top: wanted.top - spare, bottom: wanted.bottom + spare };
  return mountedFor(reach, held, count, topOf);
}

/** The mounted rows, after others have come or gone around them. */
export function carriedOver(held: Mounted, before: readonly Row[], now: readonly Row[]): Mounted {
  const places = new Map(now.map(({ message }, index) => [keyOf(message), index]));
  const kept = before
    .slice(held.start, held.end)
    .flatMap(({ message }) => places.get(keyOf(message)) ?? []);
  const start = kept[0] ?? now.length;
  const last = kept.at(-1) ?? now.length;
  const arrivals = held.end === before.length ? ARRIVALS : 0;
  // A message that was sent again has left its place for the end.
  const end = Math.min(now.length, last + 1 + arrivals, start + kept.length + ARRIVALS);
  const below = end === now.length ? 0 : held.below || heightOf(now.length - end);
  return { start, end, below };
}
