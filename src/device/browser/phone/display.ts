/*
 * Answers questions about the window, the font scale and the insets afresh at each call. The scale
 * and insets come from a probe element that is added to the page, read and removed within the same
 * call.
 */
import type { Display, Insets } from "../../types";
import { onResize, visibleHeight } from "./visibleArea";

const USUAL_FONT_SIZE = 16;

/** Some values are only offered to style sheets, so a hidden element is styled and measured. */
function measure<T>(
  style: Partial<CSSStyleDeclaration>,
  read: (computed: CSSStyleDeclaration) => T,
): T {
  const probe = document.createElement("div");
  Object.assign(probe.style, { display: "none" }, style);
  document.documentElement.append(probe);
  // Read before the probe goes, since computed styles are live and turn empty once their element
  // is detached.
  const result = read(getComputedStyle(probe));
  probe.remove();
  return result;
}

const pixels = (length: string) => Number.parseFloat(length) || 0;

function getInsets(): Insets {
  const sides = ["top", "right", "bottom", "left"];
  return measure(
    { padding: sides.map((side) => `env(safe-area-inset-${side}, 0px)`).join(" ") },
    (computed) => ({
      top: pixels(computed.paddingTop),
      right: pixels(computed.paddingRight),
      bottom: pixels(computed.paddingBottom),
      left: pixels(computed.paddingLeft),
    }),
  );
}

export const browserDisplay: Display = {
  getWindowSize: () => ({ width: innerWidth, height: innerHeight, pixelRatio: devicePixelRatio }),
  getVisibleHeight: visibleHeight,
  onResize,
  // "medium" follows the reader's own font setting: 20px gives 20 / 16 = 1.25.
  getFontScale: () =>
    measure({ font: "medium serif" }, ({ fontSize }) => pixels(fontSize) / USUAL_FONT_SIZE),
  getInsets,
};
