/** Within this many pixels of the newest message, the list counts as being at its end. */
const NEAR_END = 40;
/** Scroll positions are fractions of a pixel, and the sizes around them are rounded. */
const ROUNDING = 2;
/** A fast scroll looks ahead by the way that it goes in this time, up to so many pixels. */
const LOOK_AHEAD_MS = 300;
const FURTHEST_AHEAD = 2000;
/** In so many frames the browser notices that its momentum moves nothing, and ends it. */
const HALT_FRAMES = 6;
/** By so many pixels the content's height may be off, since each change of it has all drawn again. */
const SPARE_HEIGHT = 1000;

interface Reading {
  row: Element;
  /** From the row's lower edge to the end of the list, which no scrolling changes. */
  depth: number;
  screenHeight: number;
  /** How far the list can still scroll up. */
  toStart: number;
}

/**
 * Keeps in its place what a person reads. The list hangs from its newest message: its position is 0
 * there, and negative further up. At the end the browser keeps it by itself, whatever comes, goes or
 * grows. Further up, the row at the upper edge stays: what changes below it is taken from the free
 * room there, or given to it. A new position would break off a running scroll, so that waits for rest.
 */
export function createPlace(box: Element, content: HTMLElement, room: HTMLElement) {
  let isFollowing = true;
  let isGoingBack = true;
  let lastTop = 0;
  let lastMoment = 0;
  let ahead = 0;
  /** The free room below the rows: for those that aren't mounted, or else what is due at rest. */
  let below = 0;
  let isEndMounted = true;
  let height = 0;
  let reading: Reading | undefined;
  let mayDrift = false;
  let isHalted = false;

  const read = (row: Element): Reading => ({
    row,
    depth: content.getBoundingClientRect().bottom - row.getBoundingClientRect().bottom,
    screenHeight: box.clientHeight,
    toStart: box.scrollHeight - box.clientHeight + box.scrollTop,
  });

  function setRoom(pixels: number): void {
    if (pixels === below) return;
    below = pixels;
    room.style.marginBottom = `${pixels}px`;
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
    if (!isFollowing) return;
    if (isEndMounted) setRoom(0);
    if (box.scrollTop !== 0) box.scrollTo({ top: 0 });
  }

  const distanceToEnd = () => Math.max(0, -box.scrollTop - (isEndMounted ? Math.max(0, below) : 0));

  /** What a flick had left to give arrives for some frames yet, on top of the new position. */
  function undoDrift(): void {
    if (isFollowing) stayAtEnd();
    else if (box.scrollTop !== lastTop) box.scrollTo({ top: lastTop });
  }

  function moveBy(top: number): void {
    box.scrollBy({ top });
    lastTop = box.scrollTop;
  }

  /**
   * How far a taller screen or shorter content has taken the position along, at the start of the
   * list. A phone that is turned may grow taller before its rows do.
   */
  function cutOff(before: Reading, now: Reading): number {
    const taller = now.screenHeight - before.screenHeight;
    const isAtStart = now.toStart < ROUNDING || before.toStart < taller;
    return isAtStart ? Math.max(0, box.scrollTop - lastTop) : 0;
  }

  /** Makes up for what has changed since it was last called. */
  function keepReading(): void {
    if (isFollowing) reading = undefined;
    if (!reading?.row.isConnected) return;
    const [before, now] = [reading, read(reading.row)];
    const grown = now.depth - before.depth;
    const taller = now.screenHeight - before.screenHeight;
    reading = now;
    if (grown === taller) return;
    const cut = cutOff(before, now);
    const risen = grown - taller + cut;
    lastTop += cut;
    if (!isEndMounted && risen > below) {
      moveBy(-risen);
      return;
    }
    // At the end no more than lies below the screen: nobody shall look at free room.
    const hidden = isEndMounted ? Math.max(0, -box.scrollTop) : Number.POSITIVE_INFINITY;
    const pixels = Math.min(below - risen, hidden);
    reading.depth += pixels - below;
    setRoom(pixels);
  }

  const isDue = () => isEndMounted && below !== 0;

  /** Puts into the position what the free room has taken or given. */
  function evenOut(): void {
    if (!isDue()) return;
    const top = box.scrollTop + below;
    if (reading) reading.depth -= below;
    setRoom(0);
    box.scrollTo({ top });
    lastTop = box.scrollTop;
  }

  function settle(): void {
    stayAtEnd();
    keepReading();
  }

  return {
    isGoingBack: () => isGoingBack,
    /** How many pixels sooner older messages are needed than at rest; negative while scrolling down. */
    ahead: () => ahead,
    isFollowing: () => isFollowing,
    isAway: () => !isFollowing && distanceToEnd() > NEAR_END,

    onScroll(hasNewer: boolean): void {
      if (isHalted) undoDrift();
      keepReading();
      const distance = distanceToEnd();
      const moved = box.scrollTop - lastTop;
      const moment = performance.now();
      const way = (-moved * LOOK_AHEAD_MS) / Math.max(1, moment - lastMoment);
      ahead = Math.max(-FURTHEST_AHEAD, Math.min(way, FURTHEST_AHEAD));
      lastMoment = moment;
      lastTop = box.scrollTop;
      if (moved !== 0) {
        mayDrift = true;
        isGoingBack = moved < 0;
      }
      if (hasNewer) isFollowing = false;
      else if (distance <= ROUNDING) isFollowing = true;
      else if (moved !== 0) isFollowing = moved > 0 && distance <= NEAR_END;
      if (isDue()) stayAtEnd();
    },
    /** From now on this row stays. */
    hold(row: Element | undefined): void {
      keepReading();
      reading = row && read(row);
    },
    /**
     * The list scrolls no further than its content reaches, so above the first mounted row it has
     * room for `more`. A person who was faster than the next page keeps the place until that has
     * come.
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
      const wasFollowing = isFollowing;
      isFollowing = false;
      halt();
      evenOut();
      const screen = box.getBoundingClientRect();
      // A row that is taller than the screen is read from its top, if nothing was looked for and found in it.
      const found = row.clientHeight > screen.height ? row.querySelector("mark") : null;
      const at = (found ?? row).getBoundingClientRect();
      const free = align === "center" ? Math.max(0, (screen.height - at.height) / 2) : 0;
      moveBy(at.top - screen.top - free);
      reading = read(row);
      // In a short chat the jump has moved nothing.
      isFollowing = wasFollowing && box.scrollTop === 0;
    },
    /** To be called after a change of sizes, and before that is painted. */
    settle,
    /** To be called when other rows are mounted, with so much room for those that follow them. */
    remount(roomBelow: number): void {
      isEndMounted = roomBelow === 0;
      setRoom(roomBelow);
      settle();
    },
    /** Whether there is something to do at rest, when nothing moves or arrives any more. */
    isDue,
    rest(): void {
      ahead = 0;
      keepReading();
      evenOut();
    },
  };
}

export type Place = ReturnType<typeof createPlace>;
