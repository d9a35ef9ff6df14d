import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { notASpam } from "@/messaging/control/friends/actions";
import type { Target } from "./target";

async function accept(target: Target): Promise<void> {
  if (target.kind !== "person") return;
  const chat = await dbService.getConversationsbyId(target.chatId);
  if (chat?.isSpam) await notASpam(target.chatId, target.friend.userNumber);
}

/** Sending something to a stranger accepts his request: otherwise he couldn't answer. */
export function acceptRequestOf(target: Target): void {
  inBackground("Accepting a request", accept(target));
}
