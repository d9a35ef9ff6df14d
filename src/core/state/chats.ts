import type { ValueOf } from "@/wire/enumeration";
import type { ContactCard, GroupLinkCard } from "@/wire/records/cards";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { MessageRecord } from "@/wire/records/message";

export const EChatFilterTabs = {
  Messages: "messages",
  Unread: "unread",
  Groups: "groups",
  Favorites: "favorites",
  Requests: "requests",
} as const;
export type EChatFilterTabs = ValueOf<typeof EChatFilterTabs>;

interface ChatListState {
  activeTab: EChatFilterTabs;
  clearSearchOnMSg?: boolean;
  scrollToUpdatedConvoNeeded?: boolean;
  isSwiperOpened?: boolean;
  pinnedChatIDs?: { chatId: string }[] | null;
  fetchingCoversations?: boolean;
  /** The rows of the last full load of the list. */
  totalChats?: ConversationRecord[];
  /** The chat that the user deleted last. */
  deletedChat?: string;
  /** The downloaded pictures of the what's-new slides. */
  imagesPath?: string[];
}

interface OpenChatState {
  /** The id of the chat on screen; empty for none. */
  currentChat: string;
  /** A contact's profile is open over the chat. */
  activeProfile?: boolean;
  copyOptionsVisibleInChat?: boolean;
  /** The message whose long-press menu is open. */
  activeContextMessageId?: string;
  replyingMessageObject: Partial<MessageRecord>;
  /** A contact card or group link that waits for the chat `shareContactChatId` to open. */
  shareContactInfo: ContactCard | GroupLinkCard | null;
  shareContactChatId: string;
  lastInAppCameraPhase: "front" | "back";
  isPlayingVoice?: boolean;
  isVoicePlaying?: boolean;
  isRecordingVoice: boolean;
}

export const chatState: ChatListState & OpenChatState = {
  activeTab: EChatFilterTabs.Messages,

  currentChat: "",
  replyingMessageObject: {},
  shareContactInfo: null,
  shareContactChatId: "",
  lastInAppCameraPhase: "back",
  isRecordingVoice: false,
};
