import type { ChatDetails } from "@/wire/records/conversation";

/** More than fit on a screen. What stands below them can come later. */
export const FIRST_CHATS = 20;

type Ordered = Pick<ChatDetails, "chatPinTime" | "updated" | "created">;

function latestFirst(one: string, other: string): number {
  return (Number(other) || 0) - (Number(one) || 0);
}

/** Pinned chats, the last pinned on top; then by the last change; then those that never had one. */
export function inChatListOrder(one: Ordered, other: Ordered): number {
  return (
    latestFirst(one.chatPinTime, other.chatPinTime) ||
    latestFirst(one.updated, other.updated) ||
    (one.updated ? 0 : latestFirst(one.created, other.created))
  );
}
