// The page's entry: the number pad, if the PIN is due, and then all the rest, which keeps a cheap phone busy for long.
import { endEarlyPad } from "@/core/earlyPad";
import { showEarlyPad } from "./earlyPad";

/** The stored page names these files without asking for them, or the pad would wait for them. */
function askForRest(): void {
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel="later"]')) {
    link.rel = "preload";
  }
}

async function begin(): Promise<void> {
  await showEarlyPad().catch(reportError);
  askForRest();
  await (await import("./boot")).boot();
}

begin().catch((error: unknown) => {
  // The splash lies below the pad, and offers another try.
  endEarlyPad();
  reportError(error);
});
