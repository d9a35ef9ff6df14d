import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import type { VirtualizerHandle } from "virtua";
import { useChat, useChatSession } from "../session/context";
import type { ScrollRequest } from "../session/state";
import type { Row } from "./rows";

/** Within this many pixels of the newest message, the list counts as being there. */
const NEAR_END = 40;
/** Scroll positions are fractions of a pixel. */
const AT_END = 2;
/** Far enough ahead that the next page is there before the finger. */
const PAGING_MARGIN = 1200;

/** Past the last row's foot, so that neither a tall message nor the padding stops it short. */
const VERY_END = { align: "end", offset: 1000 } as const;

/** Only between a frame's scroll events and its paint does the list know where it stands. */
const nextFrame = () => new Promise(requestAnimationFrame);

const distanceToEnd = (box: HTMLElement) => box.scrollHeight - box.scrollTop - box.clientHeight;

/** Keeps the list at its newest message until the person leaves it, pages, and carries out jumps. */
export function useListScroll(rows: readonly Row[]) {
  const session = useChatSession();
  const request = useChat((state) => state.scrollRequest);
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const list = useRef<VirtualizerHandle>(null);
  const isPinned = useRef(true);
  const lastTop = useRef(0);
  const [isAway, setAway] = useState(false);

  function survey(box: HTMLElement): void {
    const distance = distanceToEnd(box);
    const { hasOlder, hasNewer } = session.get();
    setAway(hasNewer || (!isPinned.current && distance > NEAR_END));
    if (hasOlder && box.scrollTop < PAGING_MARGIN) void session.loadOlder(nextFrame);
    else if (hasNewer && distance < PAGING_MARGIN) void session.loadNewer();
  }

  /** Only a move towards older messages lets go of the end: growing content doesn't. */
  function onScroll(): void {
    const box = scroller.current;
    if (!box) return;
    const distance = distanceToEnd(box);
    const movedBack = box.scrollTop < lastTop.current;
    lastTop.current = box.scrollTop;
    if (session.get().hasNewer) isPinned.current = false;
    else if (movedBack) isPinned.current = distance <= AT_END;
    else if (distance <= NEAR_END) isPinned.current = true;
    survey(box);
  }

  /** Not sooner: rows that go from the start while it moves forward make the list stutter. */
  function onScrollEnd(): void {
    const topRow = list.current && rows[list.current.findItemIndex(list.current.scrollOffset)];
    if (topRow) void session.forgetBefore(topRow.message.created);
  }

  const onResize = useEffectEvent((box: HTMLElement) => {
    if (isPinned.current) {
      box.scrollTop = box.scrollHeight;
      lastTop.current = box.scrollTop;
    }
    survey(box);
  });

  // A new message, a row that grows, the keyboard and a taller composer all end here.
  useEffect(() => {
    const box = scroller.current;
    if (!box || !content.current) return;
    const observer = new ResizeObserver(() => onResize(box));
    observer.observe(box);
    observer.observe(content.current);
    return () => observer.disconnect();
  }, []);

  const carryOut = useEffectEvent((wanted: ScrollRequest | null) => {
    // The end is held anyway, and a scroll would lay the page out in the middle of a send.
    if (wanted && !wanted.created && isPinned.current) return;
    const index = rows.findIndex(({ message }) => message.created === wanted?.created);
    isPinned.current = index < 0;
    if (index >= 0) list.current?.scrollToIndex(index, { align: "center" });
    else if (rows.length > 0) list.current?.scrollToIndex(rows.length - 1, VERY_END);
  });
  useLayoutEffect(() => carryOut(request), [request]);

  return { scroller, content, list, isAway, onScroll, onScrollEnd };
}
