import { isMotionWelcome } from "@/ui/kit/motion";

/** So much of the screen passes with one press, and the rest stays in sight. */
const PAGE = 0.875;
/** Of the way that is left, each frame goes this part. */
const partPerFrame = () => (isMotionWelcome() ? 1 / 3 : 1);

/**
 * Turns pages step by step from wherever the list is. A smooth scroll of the browser's own would end
 * early if the list, or something in it, changed its height meanwhile.
 */
export function createPageTurner() {
  let left = 0;

  function step(list: Element): void {
    const by = Math.sign(left) * Math.ceil(Math.abs(left) * partPerFrame());
    const from = list.scrollTop;
    // A jump that comes in between has halted the list.
    if (!list.hasAttribute("data-halted")) list.scrollBy({ top: by });
    left = list.scrollTop === from ? 0 : left - by;
    if (left !== 0) requestAnimationFrame(() => step(list));
  }

  return (list: Element, pages: 1 | -1): void => {
    const isTurning = left !== 0;
    left += Math.round(pages * PAGE * list.clientHeight);
    if (!isTurning) requestAnimationFrame(() => step(list));
  };
}
