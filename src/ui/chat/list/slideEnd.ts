const SLIDE = { duration: 150, easing: "ease-in-out" };

/**
 * What stands at the end of a chat's list has grown by so many pixels, in one step. Whoever is
 * there sees the rows slide; further up they keep their place, and nothing may move.
 */
export function slideEnd(ending: Element, pixels: number): void {
  const list = ending.closest("[role=log]");
  const isCalm = matchMedia("(prefers-reduced-motion: reduce)").matches;
  if (pixels === 0 || isCalm || list?.scrollTop !== 0) return;
  ending.parentElement?.animate([{ translate: `0 ${pixels}px` }, { translate: "0" }], SLIDE);
}
