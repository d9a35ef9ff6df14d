import type { ChatSession } from "../session/types";

/** The footer lets go after this time, in case the message can't be stored. */
const LONGEST_MS = 2000;

/**
 * What is sent leaves the field some frames before it stands in the list, which would sink
 * meanwhile and jump up again. So the footer keeps its height until then.
 */
export function holdFooter(footer: HTMLElement, session: ChatSession): void {
  const newest = () => session.get().newest?.created;
  const before = newest();
  footer.style.minHeight = `${footer.offsetHeight}px`;

  function release(): void {
    clearTimeout(timer);
    unsubscribe();
    footer.style.minHeight = "";
  }
  const timer = setTimeout(release, LONGEST_MS);
  const unsubscribe = session.subscribe(() => {
    if (newest() !== before) release();
  });
}
