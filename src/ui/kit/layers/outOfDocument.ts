/**
 * What an unopened lock covers isn't in the document, where "Print", "Save page" and whoever reads the page's
 * source would find it. React knows nothing of this: its tree lives on. So the element must stay the first of
 * its parent's, and never be moved there.
 */

/** Marks screens and tabs behind the one in front. To lay them out at once would take several times as long. */
const ASIDE = "[data-aside]";
/** The lock has faded by then. */
const ASIDE_COMES_AFTER_MS = 200;

interface Position {
  box: Element;
  top: number;
  left: number;
}

/** How to put back what is out, and how to finish with what has just come back. */
const waysBack = new WeakMap<Element, () => void>();
const unfinished = new WeakMap<Element, () => void>();

/** For each part that is out, the boxes in it that can be scrolled back only once it has returned. */
const awaited = new WeakMap<Node, Position[]>();

function putAt(position: Position): void {
  const { box, top, left } = position;
  const root = box.getRootNode();
  if (root === document) box.scrollTo({ top, left, behavior: "instant" });
  else awaited.set(root, [...(awaited.get(root) ?? []), position]);
}

const isAside = ({ box }: Position) => box.closest(ASIDE) !== null;
/** An animation that goes round for ever has no end to go to. */
const ends = ({ effect }: Animation) => effect?.getComputedTiming().endTime !== Infinity;

function positionsIn(element: HTMLElement): Position[] {
  return [element, ...element.querySelectorAll("*")].flatMap((box) => {
    const { scrollTop: top, scrollLeft: left } = box;
    return top === 0 && left === 0 ? [] : [{ box, top, left }];
  });
}

/**
 * Out of the document, positions are lost and animations begin anew. Back in it, all would move as
 * if it had just come.
 */
function settle(parts: Iterable<Element>, positions: readonly Position[]): void {
  for (const part of parts) {
    for (const animation of part.getAnimations({ subtree: true })) {
      if (ends(animation)) animation.finish();
    }
  }
  positions.forEach(putAt);
}

/** A video may have loaded only now, or a headset's button plays it on. A call's pictures are silent, and go on. */
function hush({ target }: Event): void {
  if (target instanceof HTMLMediaElement && !target.muted) target.pause();
}

function takeOut(element: HTMLElement): () => void {
  unfinished.get(element)?.();
  const parent = element.parentElement;
  const positions = positionsIn(element);
  // One that hasn't begun yet counts as paused too, and would never begin.
  const clips = [...element.querySelectorAll("video")].filter(
    (clip) => clip.autoplay && (!clip.paused || clip.played.length === 0),
  );
  element.remove();
  element.addEventListener("play", hush, true);

  return () => {
    element.removeEventListener("play", hush, true);
    positions.push(...(awaited.get(element) ?? []));
    awaited.delete(element);
    const front = positions.filter((position) => !isAside(position));
    const aside = positions.filter(isAside);
    const partsAside = element.querySelectorAll(ASIDE);
    element.toggleAttribute("data-returning", true);
    parent?.prepend(element);
    settle([element], front);
    // A clip that may not play shows its first picture.
    for (const clip of clips) clip.play().catch(() => {});

    function finish(): void {
      clearTimeout(timer);
      unfinished.delete(element);
      element.toggleAttribute("data-returning", false);
      settle(partsAside, aside);
    }
    const timer = setTimeout(finish, ASIDE_COMES_AFTER_MS);
    unfinished.set(element, finish);
  };
}

/** Takes the element out, or puts it back as it was. */
export function keepOutOfDocument(element: HTMLElement, isOut: boolean): void {
  const putBack = waysBack.get(element);
  if (isOut === Boolean(putBack)) return;
  waysBack.delete(element);
  if (putBack) putBack();
  else waysBack.set(element, takeOut(element));
}
