/** How an open chat follows what happens to it elsewhere in the app. */

import { bubbleTimerChannel } from "@/core/channels";
import { onChatChange } from "@/core/chats/chatChanges";
import { allOf, subscribeTo } from "@/core/events";
import { chatsHeard } from "@/core/state/socket";
import { inChatOrder } from "@/messaging/arrivals/order";
import type { ChatSession } from "./types";

function followLine(session: ChatSession): () => void {
  let changes = 0;
  async function follow(): Promise<void> {
    const change = ++changes;
    if (chatsHeard.get()) {
      await inChatOrder(session.get().chatId, async () => {});
      await session.reload();
    }
    // If the line has dropped and returned meanwhile, only the later reading has all that was erased.
    if (change === changes) session.set({ isHeard: chatsHeard.get() });
  }
  if (session.get().isHeard !== chatsHeard.get()) void follow();
  return chatsHeard.subscribe(() => void follow());
}

/** Returns the function that ends it. */
export function followChat(session: ChatSession): () => void {
  const { chatId } = session.get();

  return allOf(
    onChatChange(chatId, session.reload, { parts: ["messages", "details", "partner"] }),
    subscribeTo(bubbleTimerChannel(chatId), (seconds) => session.set({ bubbleDuration: seconds })),
    session.kind.whileOpen(session),
    followLine(session),
  );
}
