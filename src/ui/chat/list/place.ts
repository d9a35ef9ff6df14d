/** Within this many pixels of the newest message, the list counts as being there. */
export const NEAR_END = 40;
/** Scroll positions are fractions of a pixel. */
const AT_END = 2;
/** In so many frames the browser notices that its momentum moves nothing, and ends it. */
const HALT_FRAMES = 6;
/** So far the content's height may be from what it must be, since each change has all drawn again. */
const SPARE_HEIGHT = 1000;

/** The list hangs from its newest message: its position is 0 there, and negative further up. */
export const distanceToEnd = (box: Element) => Math.max(0, -box.scrollTop);

interface Reading {
  row: Element;
  /** From where it ends to the end of the list, which no scrolling changes. */
  depth: number;
  screenHeight: number;
}

/**
 * Keeps in its place what a person reads. At the end the browser does so by itself, whatever comes,
 * goes or grows. Further up, the row at the upper edge stays: what changes below it is taken from the
 * free room there, since a new position would break off a scroll on an iPhone, or else scrolled away.
 */
export function createPlace(box: Element, content: HTMLElement, room: HTMLElement) {
  let isFollowing = true;
  let isGoingBack = true;
  let lastTop = 0;
  let below = 0;
  let height = 0;
  let reading: Reading | undefined;
  let mayDrift = false;
  let isHalted = false;

  const read = (row: Element): Reading => ({
    row,
    depth: content.getBoundingClientRect().bottom - row.getBoundingClientRect().bottom,
    screenHeight: box.clientHeight,
  });

  function setRoom(pixels: number): void {
    if (pixels === below) return;
    below = pixels;
    room.style.height = `${pixels}px`;
  }

  /** The momentum of a flick outlives a new position, and would carry the list off from there. */
  function halt(): void {
    if (!mayDrift) return;
    mayDrift = false;
    isHalted = true;
    box.toggleAttribute("data-halted", true);
    let frames = 0;
    requestAnimationFrame(function wait() {
      if (++frames < HALT_FRAMES) {
        requestAnimationFrame(wait);
        return;
      }
      isHalted = false;
      box.toggleAttribute("data-halted", false);
    });
  }

  function stayAtEnd(): void {
    if (isFollowing && box.scrollTop !== 0) box.scrollTo({ top: 0 });
  }

  function moveBy(top: number): void {
    box.scrollBy({ top });
    lastTop = box.scrollTop;
  }

  /** There the browser has already made up for a taller screen and for shorter content. */
  const isAtStart = () => box.scrollHeight - box.clientHeight + box.scrollTop < 1;

  /** Makes up for what has changed since it was last called. */
  function keepReading(): void {
    if (isFollowing) reading = undefined;
    if (!reading?.row.isConnected) return;
    const now = read(reading.row);
    const grown = now.depth - reading.depth;
    const isTaken = grown <= below && below > 0;
    if (isTaken) setRoom(below - grown);
    const owed = now.screenHeight - reading.screenHeight - (isTaken ? 0 : grown);
    if (owed < 0 || (owed > 0 && !isAtStart())) moveBy(owed);
    reading = isTaken ? { ...now, depth: reading.depth } : now;
  }

  return {
    isFollowing: () => isFollowing,
    isGoingBack: () => isGoingBack,

    onScroll(hasNewer: boolean): void {
      keepReading();
      if (isHalted) stayAtEnd();
      const distance = distanceToEnd(box);
      const moved = box.scrollTop - lastTop;
      lastTop = box.scrollTop;
      if (moved !== 0) {
        mayDrift = true;
        isGoingBack = moved < 0;
      }
      if (hasNewer) isFollowing = false;
      else if (distance <= AT_END) isFollowing = true;
      else if (moved !== 0) isFollowing = moved > 0 && distance <= NEAR_END;
    },
    /** From now on this row stays. */
    hold(row: Element | undefined): void {
      keepReading();
      reading = row && read(row);
    },
    /**
     * The list scrolls no further than its content reaches, so above the first mounted row it has
     * room for `more`. Whoever was faster than the next page keeps the place until that has come.
     */
    reachUp(first: number, more: number, hasOlder: boolean): void {
      const needed = content.getBoundingClientRect().bottom - first + more;
      const isAhead = hasOlder && first > box.getBoundingClientRect().top;
      const fits = needed <= height && height <= needed + 2 * SPARE_HEIGHT;
      if (more > 0 ? fits : height === 0 || isAhead) return;
      height = more > 0 ? needed + SPARE_HEIGHT : 0;
      content.style.minHeight = more > 0 ? `${height}px` : "";
    },
    goToEnd(): void {
      isFollowing = true;
      halt();
      stayAtEnd();
    },
    goTo(row: Element, align: "start" | "center"): void {
      isFollowing = false;
      halt();
      const [at, screen] = [row.getBoundingClientRect(), box.getBoundingClientRect()];
      const free = align === "center" ? (screen.height - at.height) / 2 : 0;
      moveBy(at.top - screen.top - free);
      reading = read(row);
    },
    /** After a change of the rows or their sizes, and before it is painted. */
    settle(roomBelow = below): void {
      setRoom(roomBelow);
      stayAtEnd();
      keepReading();
    },
  };
}

export type Place = ReturnType<typeof createPlace>;
