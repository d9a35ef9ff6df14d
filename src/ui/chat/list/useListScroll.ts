import { useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { watchSize } from "@/ui/kit/watchSize";
import { EMsgTypes } from "@/wire/enums";
import { useChat, useChatSession } from "../session/context";
import type { ScrollRequest } from "../session/state";
import {
  carriedOver,
  heightOf,
  type Mounted,
  mountedAround,
  mountedAtEnd,
  mountedFor,
  mountedWithin,
} from "./mounted";
import { createPlace, type Place } from "./place";
import type { Row } from "./rows";

/** Far enough ahead that the next page is there before its rows are mounted. */
const PAGING_MARGIN = 3000;
/** Screens of rows that are mounted beyond the edge towards which the list moves, and the other. */
const AHEAD = 2;
const BEHIND = 1;
/** The least that the header and the composer take of the window. */
const OTHER_PARTS = 110;
/** Screens of rows that are mounted at a time. */
const SPARE = 0.25;
/** A list in which nothing has moved or arrived for so long has come to rest. */
const REST_MS = 150;
/** At rest no more rows stay mounted: at the end each arrival adds one, and nothing scrolls. */
const MOST_ROWS = 100;

const indexOf = (rows: readonly Row[], created?: string) =>
  rows.findIndex(({ message }) => message.created === created);

interface Target extends ScrollRequest {
  align: "center" | "start";
}

const newestOf = (rows: readonly Row[]) =>
  mountedAtEnd(rows, { width: innerWidth, height: innerHeight - OTHER_PARTS });

/** Which rows are mounted: at first those around the message that the chat is opened on. */
function useMounted(rows: readonly Row[], request: ScrollRequest | null, isFollowing: boolean) {
  const [held, setHeld] = useState(() => {
    const index = indexOf(rows, request?.created);
    const mounted = index < 0 ? newestOf(rows) : mountedAround(index, rows.length, innerHeight);
    return { rows, mounted };
  });

  function carryOver(): Mounted {
    const carried = carriedOver(held.mounted, held.rows, rows);
    // Whoever is at the end shall see the newest at once, however many have come.
    return isFollowing && held.mounted.end === held.rows.length && carried.end < rows.length
      ? newestOf(rows)
      : carried;
  }
  const isCurrent = held.rows === rows;
  const mounted = isCurrent ? held.mounted : carryOver();
  if (!isCurrent) setHeld({ rows, mounted });
  return [mounted, (next: Mounted) => setHeld({ rows, mounted: next })] as const;
}

/** Mounts the rows near the screen, keeps the person's place, pages, and carries out jumps. */
export function useListScroll(rows: readonly Row[], isOpen: boolean) {
  const session = useChatSession();
  const request = useChat((state) => state.scrollRequest);
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  /** The free space above the rows, and the room for those below them. */
  const space = useRef<HTMLDivElement>(null);
  const room = useRef<HTMLDivElement>(null);
  const place = useRef<Place>(null);
  // Known from the first layout on, which would otherwise mount the rows at the end.
  const target = useRef<Target | null>(request && { ...request, align: "center" });
  const resting = useRef(0);
  const [isAway, setAway] = useState(false);
  const [isFollowing, setFollowing] = useState(true);
  const [mounted, setMounted] = useMounted(rows, request, isFollowing);

  function elementOf(index: number): Element | undefined {
    const isMounted = index >= mounted.start && index < mounted.end;
    return isMounted ? content.current?.children[1 + index - mounted.start] : undefined;
  }
  const topOf = (index: number) =>
    (elementOf(index) ?? room.current)?.getBoundingClientRect().top ?? 0;

  /** Before the chat has opened, no more than the screen shows. */
  function mountAround({ top, bottom, height }: DOMRect, up = 0, down = 0): void {
    if (mounted.end < rows.length && place.current?.isFollowing()) {
      // Whoever has gone to the end while many were missing there: row by row, that would take too many steps.
      setMounted(newestOf(rows));
      return;
    }
    const reach = isOpen ? height : 0;
    const wanted = { top: top - up * reach, bottom: bottom + down * reach };
    const next = mountedWithin(wanted, SPARE * reach, mounted, rows.length, topOf);
    if (next !== mounted) setMounted(next);
  }

  /** The mounted row that reaches over the upper edge of the screen. */
  function indexAt(edge: number): number {
    let [first, last] = [mounted.start, mounted.end - 1];
    while (first < last) {
      const middle = Math.ceil((first + last) / 2);
      if (topOf(middle) <= edge) first = middle;
      else last = middle - 1;
    }
    return first;
  }

  function survey(): void {
    const [box, keeper] = [scroller.current, place.current];
    if (!box?.isConnected || !keeper) return;
    const screen = box.getBoundingClientRect();
    if (keeper.isGoingBack()) mountAround(screen, AHEAD, BEHIND);
    else mountAround(screen, BEHIND, AHEAD);

    const [first, last] = [topOf(mounted.start), topOf(mounted.end)];
    const { hasOlder, hasNewer } = session.get();
    keeper.reachUp(first, heightOf(mounted.start), hasOlder);
    const topmost = indexAt(screen.top);
    keeper.hold(elementOf(topmost));

    setAway(hasNewer || keeper.isAway());
    setFollowing(keeper.isFollowing());
    const above = screen.top - first + heightOf(mounted.start);
    const below = last - screen.bottom + heightOf(rows.length - mounted.end);
    const ahead = keeper.ahead();
    const reading = keeper.isAway() ? rows[topmost]?.message.created : undefined;
    if (hasOlder && above < PAGING_MARGIN + ahead) void session.loadOlder(reading);
    else if (hasNewer && below < PAGING_MARGIN - ahead) void session.loadNewer();
  }

  const onRest = useEffectEvent(() => {
    const box = scroller.current;
    if (!box?.isConnected) return;
    const screen = box.getBoundingClientRect();
    place.current?.rest();
    survey();
    const row = rows[indexAt(screen.top)];
    if (row) void session.forgetBefore(row.message.created);
    if (mounted.end - mounted.start <= MOST_ROWS) return;
    const reach = AHEAD * screen.height;
    const wanted = { top: screen.top - reach, bottom: screen.bottom + reach };
    setMounted(mountedFor(wanted, mounted, rows.length, topOf));
  });

  const awaitRest = useEffectEvent(() => {
    clearTimeout(resting.current);
    resting.current = window.setTimeout(() => onRest(), REST_MS);
  });

  const onScroll = useEffectEvent(() => {
    place.current?.onScroll(session.get().hasNewer);
    survey();
    awaitRest();
  });

  function arrive({ created, align }: Target): void {
    const index = indexOf(rows, created);
    const row = elementOf(index);
    if (index >= 0 && !row) {
      setMounted(mountedAround(index, rows.length, innerHeight));
      return;
    }
    target.current = null;
    if (!row || !place.current) return;
    place.current.goTo(row, align);
    // Known at once: the next messages may come before the scroll is heard of.
    setFollowing(place.current.isFollowing());
  }

  /** Before a change is painted: of the mounted rows, of their sizes, or of the screen's. */
  const onLayout = useEffectEvent((below?: number) => {
    if (below === undefined) place.current?.settle();
    else place.current?.remount(below);
    if (place.current?.isDue()) awaitRest();
    const box = scroller.current;
    // Behind a lock the list has no layout, and keeps its rows until it has one again.
    if (!box?.isConnected) return;
    if (target.current) arrive(target.current);
    else mountAround(box.getBoundingClientRect());
  });

  useLayoutEffect(() => {
    const box = scroller.current;
    if (!box || !content.current || !space.current || !room.current) return;
    place.current = createPlace(box, content.current, room.current);
    const stopWatching = watchSize([box, content.current, space.current], () => onLayout());
    const hear = () => onScroll();
    box.addEventListener("scroll", hear, { passive: true });
    return () => {
      stopWatching();
      clearTimeout(resting.current);
      box.removeEventListener("scroll", hear);
    };
  }, []);

  useLayoutEffect(() => onLayout(mounted.below), [mounted]);

  const carryOut = useEffectEvent((wanted: ScrollRequest | null) => {
    const newest = rows.at(-1)?.message;
    if (wanted?.created && indexOf(rows, wanted.created) >= 0) {
      target.current = { created: wanted.created, align: "center" };
    } else if (!wanted && newest?.type === EMsgTypes.marketing) {
      // The welcome is taller than a screen, and is read from its top.
      target.current = { created: newest.created, align: "start" };
    } else place.current?.goToEnd();
    if (target.current && scroller.current?.isConnected) arrive(target.current);
  });
  useLayoutEffect(() => carryOut(request), [request]);

  const lookAround = useEffectEvent(() => {
    survey();
    awaitRest();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows that come or go are the occasion
  useLayoutEffect(() => {
    if (!isOpen) return;
    // Within a frame: what grows at the start between two is added by Chromium to a running flick.
    const frame = requestAnimationFrame(() => lookAround());
    return () => cancelAnimationFrame(frame);
  }, [rows, isOpen]);

  return { isAway, mounted, scroller, content, space, room };
}
