import { currentUserNumber } from "@/core/account";
import type { Wallpaper } from "@/services/chat/looks";
import type { ChatScreenParams } from "@/services/chat/routes";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { type ChatLimits, NO_LIMITS } from "./limits";
import { firstWindow, type MessageWindow } from "./messageWindow";

export interface ChatSearchState {
  /** The search bar stands in place of the header, and the footer is away. */
  isOpen: boolean;
  /** What the bubbles highlight; empty for nothing. */
  text: string;
  /** Newest first. */
  hits: readonly MessageRecord[];
  /** Which of them was shown last. */
  position: number;
}

/** Asks the list to bring a message into view. Every request is a new object. */
export interface ScrollRequest {
  /** `created` of a held message; without one, the newest end. */
  created?: string;
}

/** All that one open chat knows. A part that hasn't changed keeps its identity. */
export interface ChatState extends MessageWindow {
  chatId: string;
  /** The account that opened the chat. */
  me: string;
  isNoteToSelf: boolean;
  otherUser: FriendProfile;
  /** The stored row, kept current; a blank one until the chat has a row. */
  chat: ChatDetails;
  chatBackground: Wallpaper;
  /** The server knows the chat. */
  isChatExist: boolean;
  /** The chat waits among my requests. */
  isSpamChat: boolean;
  /** The chat waits among the partner's requests. */
  isInFriendsSpam: boolean;
  limits: ChatLimits;
  /** Seconds that new messages live; 0 keeps them. */
  bubbleDuration: number;
  /** Picked during this visit, so it outlives the news that the chat doesn't exist yet. */
  bubbleTimerSetLocally: boolean;
  replyingTo: MessageRecord | null;
  editing: MessageRecord | null;
  /** Null outside selection mode. */
  selection: readonly MessageRecord[] | null;
  search: ChatSearchState;
  /** A contact card that waits in the composer. */
  pendingContact: Partial<FriendProfile> | null;
  isTimerPickerOpen: boolean;
  scrollRequest: ScrollRequest | null;
  /** The screen is in front, and the app active and unlocked. */
  isInFront: boolean;
  /** How many views hide the messages at the moment. */
  covers: number;
}

export const NO_SEARCH: ChatSearchState = { isOpen: false, text: "", hits: [], position: 0 };

export function initialState(params: ChatScreenParams): ChatState {
  const { chatId, chat, conv, searchedData } = params;
  const me = currentUserNumber();
  const hits = searchedData?.messages ?? [];
  return {
    ...firstWindow(params),
    chatId,
    me,
    isNoteToSelf: conv.otherUser.userNumber === me,
    otherUser: conv.otherUser,
    chat: toChatDetails(chat),
    chatBackground: params.chatBackground,
    isChatExist: false,
    isSpamChat: params.isSpam || chat.isSpam,
    isInFriendsSpam: conv.isSpam[conv.otherUser.userNumber] ?? false,
    limits: NO_LIMITS,
    bubbleDuration: chat.bubbleMessageTimer,
    bubbleTimerSetLocally: false,
    replyingTo: null,
    editing: null,
    selection: null,
    search: { ...NO_SEARCH, text: searchedData?.searchText ?? "", hits },
    pendingContact: null,
    isTimerPickerOpen: false,
    scrollRequest: hits[0] ? { created: hits[0].created } : null,
    isInFront: false,
    covers: 0,
  };
}

/** A screenshot has locked me out of the chat. */
export function isLockedForMe({ chat, me }: Pick<ChatState, "chat" | "me">): boolean {
  return chat.chatLockedFor[me] === true;
}

/** A screenshot has locked the partner out. */
export function isLockedForPartner({ chat, otherUser }: ChatState): boolean {
  return chat.chatLockedFor[otherUser.userNumber] === true;
}

/** Something was written in it. Without a connection, only the stored row can tell. */
export function hasBegun({ chat, isChatExist }: ChatState): boolean {
  return isChatExist || chat.id > 0;
}

export function isBlocked({ otherUser }: ChatState): boolean {
  return otherUser.isBlockedByMe || otherUser.isBlockedByFriend;
}

/** Whatever is on screen in the list can really be read. */
export function isWatched({ isInFront, covers, editing }: ChatState): boolean {
  return isInFront && covers === 0 && !editing;
}

export function isSelected({ selection }: ChatState, { id }: MessageRecord): boolean {
  return selection?.some((selected) => selected.id === id) ?? false;
}

/** What notices call the partner. */
export function peerName({ otherUser }: Pick<ChatState, "otherUser">): string {
  return otherUser.isInMyContacts ? otherUser.userName : otherUser.userAlias;
}
