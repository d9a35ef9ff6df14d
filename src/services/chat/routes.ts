import type { WrittenCounts } from "@/db/messages/lookups";
import type { TextMatch } from "@/db/messages/search";
import type { ChatDetails, MemberFlags } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import type { Wallpaper } from "./looks";

export interface ChatSearch {
  /** The messages around the newest hit are loaded instead of the chat's newest page. */
  isSearching?: boolean;
  searchedData?: { messages: readonly TextMatch[]; searchText?: string };
}

/** All that the one-to-one chat screen needs for its first paint. */
export interface ChatScreenParams extends ChatSearch {
  chatId: string;
  isGroup: false;
  /** Its messages are newest first. */
  chat: ChatDetails & { messages: MessageRecord[] };
  conv: {
    chatId: string;
    creator: string;
    otherUser: FriendProfile;
    /** The partner's entry says whether they hold my side of the chat as a request. */
    isSpam: MemberFlags;
  };
  chatBackground: Wallpaper;
  hasOlder: boolean;
  /** For a partner who may take only so many messages. */
  written: WrittenCounts | null;
  logTotalCount: number;
  lastLogCreated: string;
  previousLogCreated: string;
  isFromMessageHome: boolean;
  /** I hold the chat as a request. */
  isSpam: boolean;
  /** Back leads one screen down, to the requests, instead of to the chat list. */
  isFromSpam: boolean;
}

export interface GroupChatScreenParams extends ChatSearch {
  groupDetail: ChatDetails;
  /** Newest first. */
  messages: MessageRecord[];
  hasOlder?: boolean;
  chatBackground?: Wallpaper;
  /** The account has left the group and may ask to come back. */
  isFromInviteLink?: boolean;
}

declare module "@/core/navigation" {
  interface RouteParams {
    chat: ChatScreenParams;
    groupChat: GroupChatScreenParams;
    /** `callback` goes on to the chat that was asked for. */
    QuonCaution: { callback(): void };
  }
}
