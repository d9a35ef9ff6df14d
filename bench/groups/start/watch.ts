import type { Phone } from "../../../e2e/harness/phone";

export const FIRST_BUTTON = "Create account";

function markWhenUsable(label: string): void {
  const watch = () => {
    const isCovered = document.getElementById("splash")?.checkVisibility();
    const buttons = [...document.querySelectorAll("button")];
    if (isCovered || !buttons.some((button) => button.textContent === label)) {
      requestAnimationFrame(watch);
      return;
    }
    const loaded = performance
      .getEntriesByType("resource")
      .map(({ name }) => new URL(name).pathname);
    performance.mark("usable", { detail: loaded });
    console.debug("usable");
  };
  watch();
}

/** Each page from now on notes when this button can be pressed, and which files it had loaded. */
export async function watchFor(phone: Phone, label: string): Promise<void> {
  // As text, with the helper that the TypeScript loader wraps around named functions.
  await phone.page.addInitScript(
    `{ const __name = (f) => f; (${markWhenUsable})(${JSON.stringify(label)}); }`,
  );
}

export function whenUsable(phone: Phone): Promise<{ ms: number; loaded: string[] }> {
  return phone.page.evaluate(async () => {
    for (;;) {
      const [mark] = performance.getEntriesByName("usable");
      if (mark instanceof PerformanceMark) return { ms: mark.startTime, loaded: mark.detail };
      await new Promise(requestAnimationFrame);
    }
  });
}
