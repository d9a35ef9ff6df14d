import { noteChoice, watchChatInFront } from "@/core/state/chatInFront";
import { AWAITED_MS, SLIDE_MS } from "@/ui/shell/navigation/slide";
import { lateCode } from "@/ui/shell/views/lateCode";

export type HomeDeeds = typeof import("./deeds");

export const homeDeeds = lateCode("chat list", () => import("./deeds"));

let latestTap = 0;
let pressedRow: Element | null | undefined;
let release: ReturnType<typeof setTimeout> | undefined;

/** Without a row, none shows as pressed any more. */
export function showPressed(row?: Element | null): void {
  clearTimeout(release);
  pressedRow?.removeAttribute("data-pressed");
  pressedRow = row;
  pressedRow?.setAttribute("data-pressed", "");
}

/** By then the chat lies over the row, even if its view came late. */
function releaseOnceCovered(): void {
  clearTimeout(release);
  release = setTimeout(showPressed, AWAITED_MS + SLIDE_MS);
}

/** Whoever leaves the list while the code still loads has gone on to something else. */
export function callOffTap(): void {
  latestTap++;
  releaseOnceCovered();
}

/**
 * For a tap that opens a chat, on the button of a `ListRow`: that shows as pressed until the chat is there. Whoever taps
 * another row while the first one's chat still opens means that one.
 */
export async function openTapped(
  button: Element | undefined,
  open: (deeds: HomeDeeds) => Promise<void>,
): Promise<void> {
  const tap = ++latestTap;
  showPressed(button?.parentElement);
  noteChoice();
  const isWanted = watchChatInFront();
  try {
    await homeDeeds.ask(async (deeds) => {
      if (tap === latestTap && isWanted()) await open(deeds);
    });
  } finally {
    if (tap === latestTap) releaseOnceCovered();
  }
}
