/*
 * Shows a new timer at once, then has the chat's kind carry it out, and puts the old one back if
 * that fails.
 */
import { alertFailure } from "@/api/tellFailure";
import { translateText } from "@/core/texts";
import type { ChatSession } from "../session/types";

/** Sets for how many seconds new messages live; 0 keeps them. Never rejects. */
export async function changeTimer(session: ChatSession, seconds: number): Promise<void> {
  // Taken before the change, since the way back needs the old duration.
  const before = session.get();
  if (seconds === before.bubbleDuration) return;
  session.setBubbleDuration(seconds);
  try {
    await session.kind.changeTimer(before, seconds);
    await session.jumpToNewest();
  } catch (error) {
    session.setBubbleDuration(before.bubbleDuration);
    alertFailure("Changing a chat's timer", error, translateText("SETTINGS_NOT_SAVED"));
  }
}
