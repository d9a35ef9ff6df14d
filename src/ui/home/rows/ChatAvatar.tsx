/*
 * Picks the picture for a chat: the group's, the one for the own notes, or the friend's. Groups
 * are tested first, since the notes check is about the partner in the id.
 */
import { FirstCharComponent, GroupAvatar, NoteToSelfAvatar } from "@/ui/kit/avatar/Avatar";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { isNoteToSelf } from "../partner";

interface ChatAvatarProps {
  chat: ChatDetails;
  friend: FriendProfile | null;
  size?: number;
}

export function ChatAvatar({ chat, friend, size }: ChatAvatarProps) {
  if (chat.isGroup) return <GroupAvatar group={chat} size={size} showGroupLogo />;
  if (isNoteToSelf(chat.chatId)) return <NoteToSelfAvatar size={size} />;
  return <FirstCharComponent user={friend} size={size} />;
}
