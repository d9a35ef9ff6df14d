import type { Phone } from "../../../e2e/harness/phone";

declare global {
  /** What `watchPage` leaves in each page. */
  var screenWatch: {
    /** Resolves with the time of the first frame in which a match can be touched. */
    whenShown(selector: string, text?: string): Promise<number>;
    /** Resolves with the time at which the screen showed the words of a match that was yet to come. */
    whenSeen(selector: string): Promise<number>;
    lastInput(): number;
    /** How long each interaction has taken, as the browser counts them for its vitals. */
    interactions: Map<number, number>;
  };
}

/** What a start is to show, and has shown once it can be touched. */
interface Awaited {
  selector: string;
  text: string;
}

export const PAD: Awaited = { selector: "fieldset button", text: "0" };

/** Runs in the page, ahead of all that is its own. */
function watchPage(first: Awaited): void {
  const LIMIT_MS = 60_000;
  let lastInput = 0;
  const interactions = new Map<number, number>();

  function canBeTouched(element: Element): boolean {
    const { x, y, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  }

  const nextChange = () =>
    new Promise((resolve) => {
      new MutationObserver((_, observer) => {
        observer.disconnect();
        resolve(undefined);
      }).observe(document, { childList: true, subtree: true });
      setTimeout(resolve, 1000);
    });

  async function whenShown(selector: string, text = "") {
    const isMeant = (element: Element) =>
      element.textContent.includes(text) && canBeTouched(element);
    const asked = performance.now();
    while (performance.now() - asked < LIMIT_MS) {
      // To be asked at each frame, a page has to draw them all, and a start would be slower by a tenth.
      if (!document.querySelector(selector)) {
        await nextChange();
        continue;
      }
      await new Promise(requestAnimationFrame);
      // A task that is posted from a frame's callback runs once that frame has been painted.
      await scheduler.postTask(() => {}, { priority: "user-blocking" });
      const painted = performance.now();
      if ([...document.querySelectorAll(selector)].some(isMeant)) return painted;
    }
    throw new Error(`Nothing to touch was shown at ${selector}`);
  }

  async function whenSeen(selector: string) {
    const until = performance.now() + LIMIT_MS;
    const seen = new Promise<number>((resolve, reject) => {
      setTimeout(reject, LIMIT_MS, new Error(`Nothing was seen at ${selector}`));
      new PerformanceObserver((list, observer) => {
        observer.disconnect();
        const [first] = list.getEntries() as (PerformanceEntry & { renderTime: number })[];
        if (first) resolve(first.renderTime);
      }).observe({ type: "element" });
    });
    while (!document.querySelector(selector) && performance.now() < until) await nextChange();
    // The browser times what is marked ahead of its first frame.
    for (const part of document.querySelectorAll(`${selector} *`)) {
      part.setAttribute("elementtiming", "");
    }
    return seen;
  }

  for (const type of ["pointerup", "keydown"]) {
    addEventListener(type, ({ timeStamp }) => (lastInput = timeStamp), { capture: true });
  }
  new PerformanceObserver((list) => {
    for (const { interactionId, duration } of list.getEntries() as PerformanceEventTiming[]) {
      if (!interactionId) continue;
      interactions.set(interactionId, Math.max(duration, interactions.get(interactionId) ?? 0));
    }
  }).observe({ type: "event", durationThreshold: 16, buffered: true } as PerformanceObserverInit);

  globalThis.screenWatch = { whenShown, whenSeen, lastInput: () => lastInput, interactions };
  void whenShown(first.selector, first.text).then((ms) => console.debug(`shown ${ms}`));
}

/** Each page from now on can be asked when something was on its screen, and tells of `first` by itself. */
export async function watchScreen(phone: Phone, first: Awaited): Promise<void> {
  // As text, with the helper that the TypeScript loader wraps around named functions.
  await phone.page.addInitScript(
    `{ const __name = (f) => f; (${watchPage})(${JSON.stringify(first)}); }`,
  );
}

/** Resolves with the page's age at which what `watchScreen` was told of could be touched. */
export async function whenFirstShown(phone: Phone): Promise<number> {
  const line = await phone.page.waitForEvent("console", (it) => it.text().startsWith("shown "));
  return Number(line.text().slice("shown ".length));
}

/**
 * From the last touch until a match could be touched. To be called ahead of that touch: a page that is busy with it
 * hears of the question too late for the first such frame.
 */
export function sinceInput(phone: Phone, selector: string): Promise<number> {
  return phone.page.evaluate(
    async (it) => (await screenWatch.whenShown(it)) - screenWatch.lastInput(),
    selector,
  );
}

/** The same until a match was on the screen, which may not take touches yet. */
export function untilSeen(phone: Phone, selector: string): Promise<number> {
  return phone.page.evaluate(
    async (it) => (await screenWatch.whenSeen(it)) - screenWatch.lastInput(),
    selector,
  );
}

/** Of all interactions since this was last asked. */
export function longestInteraction(phone: Phone): Promise<number> {
  return phone.page.evaluate(() => {
    const longest = Math.max(0, ...screenWatch.interactions.values());
    screenWatch.interactions.clear();
    return longest;
  });
}
