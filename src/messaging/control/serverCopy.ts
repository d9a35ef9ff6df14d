import { currentUserNumber } from "@/core/account";
import { textFrom } from "@/wire/fields";
import { deleteMessageWithSocket } from "../send/serverDeletes";

/** Lets the server drop its copy of an event that `account` has dealt with, if it kept one. */
export function releaseServerCopy(event: Record<string, unknown>, account: string): void {
  const created = textFrom(event.created);
  const conversationId = textFrom(event.conversationId);
  if (created && conversationId && account === currentUserNumber()) {
    deleteMessageWithSocket(created, conversationId);
  }
}
