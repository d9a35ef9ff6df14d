import type { MessageRecord } from "@/wire/records/message";

/** All else comes from the chat, through `useChat` and `useChatSession`. */
export interface BubbleProps {
  /** The same object until the stored message changes. */
  message: MessageRecord;
  /** The message opens a run of one sender's messages. */
  isFirstInRun: boolean;
  /** The message closes such a run, and so has a tail. */
  showArrow: boolean;
}
