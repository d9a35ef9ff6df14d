/** Keys that move the focus about, which typing on a phone's own keyboard doesn't send. */
const FOCUS_KEYS = /^(Tab|Escape|Home|End|Arrow)/;

/**
 * Browsers ring whatever a page focuses by itself once a field has been typed in: the first row of a
 * menu, say, that a finger has just opened. The style sheet draws no ring while this mark is set.
 */
export function watchFocusRings(): () => void {
  const { dataset } = document.documentElement;
  const handlePointer = () => {
    dataset.pointing = "true";
  };
  const handleKey = ({ key }: KeyboardEvent) => {
    if (FOCUS_KEYS.test(key)) delete dataset.pointing;
  };
  addEventListener("pointerdown", handlePointer, { capture: true, passive: true });
  addEventListener("keydown", handleKey, { capture: true });
  return () => {
    removeEventListener("pointerdown", handlePointer, { capture: true });
    removeEventListener("keydown", handleKey, { capture: true });
  };
}
