/** Motion that starts from where things stood before. All other motion is in the styles. */
const TIMING = { duration: 300, easing: "cubic-bezier(0.2, 0.8, 0.2, 1)" };

/** Whatever glides by a script asks this first, a list that is sent to its start too. */
export const isMotionWelcome = () => !matchMedia("(prefers-reduced-motion: reduce)").matches;

/**
 * Lets an element that stood `offset` pixels further down glide to its place. Not for the messages of
 * a chat: after a glide of their common parent, Chromium gave the presses on them to the list.
 */
export function slideFrom(element: Element, offset: number): void {
  if (offset === 0 || !isMotionWelcome()) return;
  const frames = { transform: [`translateY(${offset}px)`, "translateY(0)"] };
  // The glides add up: the next one may come before this one has ended.
  element.animate(frames, { ...TIMING, composite: "add" });
}

/** For what is to stand as it ends up from its first frame on. */
export function endAnimations(element: Element | null): void {
  for (const animation of element?.getAnimations({ subtree: true }) ?? []) {
    if (animation.effect?.getComputedTiming().endTime !== Infinity) animation.finish();
  }
}

export function appear(element: Element): void {
  if (isMotionWelcome()) element.animate({ opacity: [0, 1] }, TIMING);
}
