import type { Locator } from "playwright-core";

/** Whether all of it can be seen as things stand, without a scroll. */
export function isInSight(element: Locator): Promise<boolean> {
  return element.evaluate(
    (it) =>
      new Promise<boolean>((resolve) => {
        const observer = new IntersectionObserver(([entry]) => {
          observer.disconnect();
          resolve((entry?.intersectionRatio ?? 0) > 0.99);
        });
        observer.observe(it);
      }),
  );
}

/**
 * Runs in the page: words and controls that run out of the window, Quons that are cut, fields that
 * zoom, have no margin, or leave what is typed with the browser.
 */
export function findFlaws(): string[] {
  const flaws: string[] = [];
  for (const element of document.querySelectorAll(".column :not([inert] *, .unseen, .unseen *)")) {
    if (!element.checkVisibility({ visibilityProperty: true })) continue;
    const { fontSize } = getComputedStyle(element);
    const isField = element.matches(":read-write");
    if (isField && Number.parseFloat(fontSize) < 16) flaws.push(`a field in ${fontSize}`);
    if (isField && !element.getAttribute("autocomplete")) {
      flaws.push(`the browser keeps a copy of what is typed in ${element.outerHTML}`);
    }
    const frame = element.parentElement;
    // A bar with straight corners may reach from edge to edge.
    if (isField && frame && getComputedStyle(frame).borderTopLeftRadius !== "0px") {
      const { left } = frame.getBoundingClientRect();
      if (Math.abs(left) < 1) flaws.push("a field touches the window's edge");
    }
    const control = element.getBoundingClientRect();
    if (element.matches("button, a, input, textarea") && control.right > innerWidth + 1) {
      let box = element.parentElement;
      while (box && getComputedStyle(box).overflowX === "visible") box = box.parentElement;
      // A box that scrolls sideways, or a strip with an edge of its own, shows the rest in time.
      const isStrip = box && box.getBoundingClientRect().right < innerWidth;
      const scrolls = box && getComputedStyle(box).overflowX === "auto";
      if (!isStrip && !scrolls)
        flaws.push(
          `"${element.textContent || element.getAttribute("aria-label")}" runs out of the window`,
        );
    }
    for (const words of element.childNodes) {
      if (!(words instanceof Text) || !words.data.trim()) continue;
      const range = new Range();
      range.selectNode(words);
      const { left, right } = range.getBoundingClientRect();
      // What waits wholly beyond the edge, as a call's time does, comes with a swipe.
      if (left >= innerWidth) continue;
      const isQuon = /\d{3} \d{3} \d{3}/.test(words.data);
      for (let box: Element | null = element; box; box = box.parentElement) {
        const { overflowX, textOverflow, display, flexDirection } = getComputedStyle(box);
        const isCarousel = overflowX === "auto" && display === "flex" && flexDirection === "row";
        if (isCarousel || (textOverflow === "ellipsis" && !isQuon)) break;
        const room = box.getBoundingClientRect();
        if (overflowX === "visible" || (left > room.left - 1 && right < room.right + 1)) continue;
        flaws.push(`"${words.data}" is cut`);
        break;
      }
    }
  }
  return flaws;
}
