import { createKeyedQueue } from "@/core/async/serial";

/**
 * What arrives for one chat takes effect in the order it arrived, so that an edit finds its text
 * and a wipe spares what came after it. Chats don't wait for each other.
 */
export const inChatOrder = createKeyedQueue();
