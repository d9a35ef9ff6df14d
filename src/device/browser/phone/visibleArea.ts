import type { Unsubscribe } from "../../shared/listeners";

/** The window's height less what a keyboard covers. A pinch zoom doesn't change it. */
export const visibleHeight = () =>
  visualViewport ? Math.round(visualViewport.height * visualViewport.scale) : innerHeight;

export function onResize(listener: () => void): Unsubscribe {
  const source = visualViewport ?? window;
  source.addEventListener("resize", listener);
  return () => source.removeEventListener("resize", listener);
}

let tallest = { width: 0, height: 0 };

/** A keyboard makes most phones' page smaller. The picture behind the texts must stay where it is. */
function holdBackgrounds(): void {
  const { style, clientWidth: width, clientHeight: height } = document.documentElement;
  if (width === tallest.width && height <= tallest.height) return;
  tallest = { width, height };
  style.setProperty("--background-height", `${height}px`);
}

function fitWindow(): void {
  const { style, clientHeight } = document.documentElement;
  const height = visibleHeight();
  const isCovered = height < clientHeight - 1;
  // Whoever has zoomed in moves over the window; it mustn't follow him.
  const top = visualViewport?.scale === 1 ? visualViewport.offsetTop : 0;
  const tokens = {
    "--window-height": `${height}px`,
    "--window-top": `${top}px`,
    "--inset-bottom": "0px",
  };
  for (const [name, value] of Object.entries(tokens)) {
    style.setProperty(name, isCovered ? value : null);
  }
}

/**
 * An iPhone's keyboard doesn't shrink the page: it covers it and slides it up, header and all. So
 * the app's window is laid over the part that can still be seen.
 */
export function keepWindowVisible(): void {
  holdBackgrounds();
  onResize(holdBackgrounds);
  onResize(fitWindow);
  visualViewport?.addEventListener("scroll", fitWindow);
}
