import { type GroupLinkCard, groupCardFrom } from "@/wire/records/cards";
import type { MessageRecord } from "@/wire/records/message";

/** The invitation in a message. Where the sender's own phone keeps the picture means nothing here. */
export function sharedGroupOf({ content, isMine }: MessageRecord): GroupLinkCard {
  const card = groupCardFrom(content);
  return isMine ? card : { ...card, thumbLocalUrl: "" };
}
