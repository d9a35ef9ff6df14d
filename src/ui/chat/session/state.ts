import { currentUserNumber } from "@/core/account";
import { chatsHeard } from "@/core/state/socket";
import type { TextMatch } from "@/db/messages/search";
import type { Wallpaper } from "@/services/chat/looks";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { type Ahead, type FirstMessages, firstWindow, type MessageWindow } from "./messageWindow";
import { type Peer, partnerOf } from "./peer";

export interface ChatSearchState {
  /** The search bar stands in place of the header, and the footer is away. */
  isOpen: boolean;
  /** What the bubbles highlight; empty for nothing. */
  text: string;
  /** Newest first. */
  hits: readonly TextMatch[];
  /** Which of them was shown last; -1 when it was the newest, and has gone since. */
  position: number;
  /** The last search that was made here is over, and has found nothing. */
  isInVain?: boolean;
}

/** Asks the list to bring a message into view. Every request is a new object. */
export interface ScrollRequest {
  /** `created` of a held message; without one, the newest end. */
  created?: string;
}

/** All that one open chat knows. A part that hasn't changed keeps its identity. */
export interface ChatState extends MessageWindow {
  /** Newest first. */
  shownAhead: readonly Ahead[];
  chatId: string;
  /** The account that opened the chat. */
  me: string;
  isNoteToSelf: boolean;
  peer: Peer;
  /** The stored row, kept current; a blank one until the chat has a row. */
  chat: ChatDetails;
  chatBackground: Wallpaper;
  /** Seconds that new messages live; 0 keeps them. */
  bubbleDuration: number;
  /**
   * The timer was picked during this visit, so it outlives the news that the chat doesn't exist
   * yet.
   */
  bubbleTimerSetLocally: boolean;
  replyingTo: MessageRecord | null;
  /** It came back with a half-written answer. */
  isReplyResumed: boolean;
  editing: MessageRecord | null;
  /** Null outside selection mode. */
  selection: readonly MessageRecord[] | null;
  search: ChatSearchState;
  /** A contact card that waits in the composer. */
  pendingContact: Partial<FriendProfile> | null;
  isTimerPickerOpen: boolean;
  /** Where the note in the voice bar comes from; null while the text row shows. */
  voiceBar: "microphone" | "draft" | null;
  scrollRequest: ScrollRequest | null;
  /** The screen is in front, and the app active and unlocked. */
  isInFront: boolean;
  /** How many views hide the messages at the moment. */
  covers: number;
  /** `chatsHeard`, once the messages were read again: what was erased meanwhile is gone. */
  isHeard: boolean;
}

export const NO_SEARCH: ChatSearchState = { isOpen: false, text: "", hits: [], position: 0 };

/** All that a chat needs for its first paint. */
export interface Opening<With extends Peer> extends FirstMessages {
  chatId: string;
  peer: With;
  chat: ChatDetails;
  chatBackground: Wallpaper;
}

export function initialState<With extends Peer>(
  opening: Opening<With>,
): ChatState & { peer: With } {
  const { chatId, peer, chat, searchedData } = opening;
  const me = currentUserNumber();
  const hits = searchedData?.messages ?? [];
  return {
    ...firstWindow(opening),
    shownAhead: [],
    chatId,
    me,
    isNoteToSelf: partnerOf(opening)?.userNumber === me,
    peer,
    chat: toChatDetails(chat),
    chatBackground: opening.chatBackground,
    bubbleDuration: chat.bubbleMessageTimer,
    bubbleTimerSetLocally: false,
    replyingTo: null,
    isReplyResumed: false,
    editing: null,
    selection: null,
    search: { ...NO_SEARCH, text: searchedData?.searchText ?? "", hits },
    pendingContact: null,
    isTimerPickerOpen: false,
    voiceBar: null,
    scrollRequest: hits[0] ? { created: hits[0].created } : null,
    isInFront: false,
    covers: 0,
    isHeard: chatsHeard.get(),
  };
}

/** A screenshot has locked me out of the chat. */
export function isLockedForMe({ chat, me }: Pick<ChatState, "chat" | "me">): boolean {
  return chat.chatLockedFor[me] === true;
}

/** Whatever is on screen in the list can really be read. */
export function isWatched({ isInFront, covers, editing }: ChatState): boolean {
  return isInFront && covers === 0 && !editing;
}

export function isSelected({ selection }: ChatState, { id }: MessageRecord): boolean {
  return selection?.some((selected) => selected.id === id) ?? false;
}
