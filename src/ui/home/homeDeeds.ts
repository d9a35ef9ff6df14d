import { noteChoice, watchChatInFront } from "@/core/state/chatInFront";
import { lateCode } from "@/ui/shell/views/lateCode";

export type HomeDeeds = typeof import("./deeds");

export const homeDeeds = lateCode("chat list", () => import("./deeds"));

let latestTap = 0;

/** Whoever leaves the list while the code still loads has gone on to something else. */
export function callOffTap(): void {
  latestTap++;
}

/** For a tap that opens a chat. Whoever taps another row while the first one's chat still opens means that one. */
export function openTapped(open: (deeds: HomeDeeds) => Promise<void>): Promise<void> {
  const tap = ++latestTap;
  noteChoice();
  const isWanted = watchChatInFront();
  return homeDeeds.ask(async (deeds) => {
    if (tap === latestTap && isWanted()) await open(deeds);
  });
}
