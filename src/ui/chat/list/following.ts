/** Within this many pixels of the newest message, the list counts as being there. */
export const NEAR_END = 40;
/** Scroll positions are fractions of a pixel. */
const AT_END = 2;
/** The scroll that a wheel, a key or a finger asks for has begun by then. */
const PULL_MS = 300;
/** In so many frames the browser notices that its momentum moves nothing, and ends it. */
const HALT_FRAMES = 6;

export const distanceToEnd = (box: Element) => box.scrollHeight - box.scrollTop - box.clientHeight;

const shapeOf = (box: Element) => `${box.scrollHeight} ${box.clientHeight}`;

/**
 * Holds a list at its end until the person scrolls back. A scroll event doesn't say who caused it:
 * rows that shrink, come or go move the position too. So a move back lets go only if a hand pulls,
 * or if the layout stands still, which leaves a scroll bar, a screen reader or the focus.
 */
export function createFollower(box: Element, hasNewer: () => boolean) {
  let isFollowing = false;
  let isJumping = false;
  let mayDrift = false;
  let isHalted = false;
  let wasAtEnd = false;
  let lastTop = 0;
  let lastShape = "";
  let lastId: number | undefined;
  let pull: ReturnType<typeof setTimeout> | undefined;
  let shifting: number | undefined;

  const isWithin = (pixels: number) => !hasNewer() && distanceToEnd(box) <= pixels;

  function hold(): void {
    if (hasNewer()) isFollowing = false;
    // Setting the position would break off the scroll that is just beginning.
    if (isFollowing && !pull) {
      box.scrollTop = box.scrollHeight;
      lastTop = box.scrollTop;
    }
    lastShape = shapeOf(box);
    wasAtEnd = isWithin(AT_END);
  }

  /** The scroll event of a shift comes with the next frame, however late that is. */
  function expectShift(): void {
    if (shifting) cancelAnimationFrame(shifting);
    shifting = requestAnimationFrame(() => {
      shifting = requestAnimationFrame(() => {
        shifting = undefined;
      });
    });
  }

  function onResize(): void {
    expectShift();
    hold();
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
      onResize();
    });
  }

  return {
    isFollowing: () => isFollowing,
    onResize,

    follow(): void {
      if (isFollowing) return;
      clearTimeout(pull);
      pull = undefined;
      isFollowing = true;
      isJumping = false;
      halt();
      onResize();
    },
    /** A list that was put at its end, or is too short to scroll, follows from the next message. */
    onRows(newLastId: number | undefined): void {
      expectShift();
      const hasArrived = newLastId !== lastId;
      lastId = newLastId;
      if (!hasArrived || !wasAtEnd || pull) return;
      isFollowing = true;
      isJumping = false;
    },
    /** Until its rows are measured a jump may touch the end, and mustn't be caught there. */
    onJump(): void {
      isFollowing = false;
      isJumping = true;
      halt();
    },
    onRest(): void {
      if (isJumping && wasAtEnd) isFollowing = true;
      isJumping = false;
      // On an iPhone the list makes up now for what it held back while it moved.
      expectShift();
    },
    onPullBack(): void {
      mayDrift = true;
      clearTimeout(pull);
      pull = setTimeout(() => {
        pull = undefined;
        hold();
      }, PULL_MS);
    },
    onScroll(): void {
      const moved = box.scrollTop - lastTop;
      const isByPerson = pull || (!shifting && !isHalted && shapeOf(box) === lastShape);
      lastTop = box.scrollTop;
      wasAtEnd = isWithin(AT_END);
      if (isJumping) return;
      if (wasAtEnd || (moved > 0 && isWithin(NEAR_END) && !pull)) isFollowing = true;
      else if (moved < 0 && isByPerson) isFollowing = false;
      else if (isFollowing) hold();
    },
  };
}

export type Follower = ReturnType<typeof createFollower>;
