import { useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import type { VirtualizerHandle } from "virtua";
import { EMsgTypes } from "@/wire/enums";
import { useChat, useChatSession } from "../session/context";
import type { ScrollRequest } from "../session/state";
import { createFollower, distanceToEnd, type Follower, NEAR_END } from "./following";
import { hasMovedAtStart, type Row } from "./rows";
import { useScrollEffects } from "./useScrollEffects";

/** Far enough ahead that the next page is there before the finger. */
const PAGING_MARGIN = 1200;

/** Only between a frame's scroll events and its paint does the list know where it stands. */
const nextFrame = () => new Promise(requestAnimationFrame);

function useShift(rows: readonly Row[], topIndex: () => number): boolean {
  const [last, setLast] = useState({ rows, shift: false });
  if (last.rows === rows) return last.shift;
  const shift = hasMovedAtStart(last.rows, rows, topIndex());
  setLast({ rows, shift });
  return shift;
}

/** Keeps the list at its newest message until the person leaves it, pages, and carries out jumps. */
export function useListScroll(rows: readonly Row[]) {
  const session = useChatSession();
  const request = useChat((state) => state.scrollRequest);
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const list = useRef<VirtualizerHandle>(null);
  const follower = useRef<Follower>(null);
  const [isAway, setAway] = useState(false);
  const [screenHeight, setScreenHeight] = useState(0);
  const topIndex = () => list.current?.findItemIndex(list.current.scrollOffset) ?? 0;
  const shift = useShift(rows, topIndex);
  const hand = useScrollEffects(() => follower.current?.onPullBack());

  function survey(change: "onScroll" | "onResize"): void {
    const box = scroller.current;
    if (!box || !follower.current) return;
    const { hasOlder, hasNewer } = session.get();
    follower.current[change]();
    setScreenHeight(box.clientHeight);
    const distance = distanceToEnd(box);
    setAway(hasNewer || (!follower.current.isFollowing() && distance > NEAR_END));
    if (hasOlder && box.scrollTop < PAGING_MARGIN) void session.loadOlder(nextFrame);
    else if (hasNewer && distance < PAGING_MARGIN) void session.loadNewer();
  }

  /** Not sooner: rows that go from the start while it moves forward make the list stutter. */
  function onScrollEnd(): void {
    follower.current?.onRest();
    const topRow = rows[topIndex()];
    if (topRow) void session.forgetBefore(topRow.message.created);
  }

  // The keyboard, a taller composer and a new row end here; a row's own size comes from the list.
  const onResize = useEffectEvent(() => survey("onResize"));
  useLayoutEffect(() => {
    const box = scroller.current;
    if (!box || !content.current) return;
    follower.current = createFollower(box, () => session.get().hasNewer);
    const observer = new ResizeObserver(() => onResize());
    observer.observe(box);
    observer.observe(content.current);
    return () => observer.disconnect();
  }, [session]);

  useLayoutEffect(() => follower.current?.onRows(rows.at(-1)?.message.id), [rows]);

  const carryOut = useEffectEvent((wanted: ScrollRequest | null) => {
    const last = rows.length - 1;
    const index = rows.findIndex(({ message }) => message.created === wanted?.created);
    if (index >= 0) {
      follower.current?.onJump();
      list.current?.scrollToIndex(index, { align: "center" });
    } else if (!wanted && rows[last]?.message.type === EMsgTypes.marketing) {
      // The welcome is taller than a screen, and is read from its top.
      list.current?.scrollToIndex(last, { align: "start" });
    } else follower.current?.follow();
  });
  useLayoutEffect(() => carryOut(request), [request]);

  return {
    isAway,
    screenHeight,
    content,
    forScroller: { ...hand, ref: scroller, onScroll: () => survey("onScroll") },
    forList: {
      ref: list,
      scrollRef: scroller,
      shift,
      onScrollEnd,
      onResize: () => survey("onResize"),
    },
  };
}
