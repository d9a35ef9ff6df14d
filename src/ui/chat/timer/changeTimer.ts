import { alertService } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import type { ChatSession } from "../session/types";

/** Sets for how many seconds new messages live; 0 keeps them. Never rejects. */
export async function changeTimer(session: ChatSession, seconds: number): Promise<void> {
  const before = session.get();
  if (seconds === before.bubbleDuration) return;
  session.setBubbleDuration(seconds);
  try {
    await session.kind.changeTimer(before, seconds);
    await session.jumpToNewest();
  } catch (error) {
    logFailure("Changing a chat's timer", error);
    session.setBubbleDuration(before.bubbleDuration);
    alertService.show(translateText("SETTINGS_NOT_SAVED"));
  }
}
