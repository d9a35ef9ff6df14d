/*
 * Declares the actions that change the app's store, each as a creator that ties a type string to
 * the shape of its payload. The rules in `reducers.ts` find an action by that string, and
 * `concealment.ts` swaps or drops some by it before they get there. Strings and creator names
 * often differ, so a search for one may miss the other. Some payloads are bare values and others
 * wrap theirs in an object, which the matching rule takes apart.
 */
import { createAction } from "@reduxjs/toolkit";
import type { CallLogRecord } from "@/wire/records/callLog";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import type { CallLogsState, ConversationSelection, ToastRecord, Tutorial } from "./types";

// Connection
export const updateConnectivity = createAction<{ status: boolean }>("UPDATE_NETWORK_CONNECTIVITY");
/**
 * Sets the flag alone. The list of ids beside it in the same slice changes only through the next
 * two actions.
 */
export const updateSocketProcessedState = createAction<boolean>("UPDATE_SOCKET_PROCESSED_STATE");
export const updateSocketProcessedIds = createAction<readonly string[]>(
  "UPDATE_SOCKET_PROCESSED_IDS",
);
/**
 * Takes one chat id and drops it from the list. Dropping the last one leaves an empty list and
 * doesn't touch the flag.
 */
export const filterSocketProcessedIds = createAction<string>("FILTER_SOCKET_PROCESSED_IDS");
export const updateSocketGroupProcessedState = createAction<boolean>(
  "UPDATE_SOCKET_GROUP_PROCESSED_STATE",
);
export const updateSocketGroupProcessedIds = createAction<readonly string[]>(
  "UPDATE_SOCKET_GROUP_PROCESSED_IDS",
);
export const filterSocketGroupProcessedIds = createAction<string>(
  "FILTER_SOCKET_GROUP_PROCESSED_IDS",
);

// Chat list and contacts
export const updateContacts = createAction<readonly FriendProfile[]>("UPDATE_CONTACTS");
/**
 * Replaces the count and doesn't add to it. While the app is concealing, the middleware passes on
 * 0 instead.
 */
export const updateUnreadChatCount = createAction<number>("UPDATE_CHAT_UNREAD_COUNT");
export const updateSpamCount = createAction<number>("UPDATE_REDUX_SPAM_COUNT");
/**
 * False also empties the selection and its select-all flag; true keeps what is selected.
 */
export const updateConversationSelection = createAction<boolean>("UPDATE_CONVERSATION_SELECTION");
export const addSelectedConversation = createAction<ConversationRecord>(
  "ADD_SELECTED_CONVERSATION",
);
export const removeSelectedConversation = createAction<string>("REMOVE_SELECTED_CONVERSATION");
/** Selects all chats, or clears the selection when all are selected already. */
export const selectAllConversations = createAction<ConversationSelection["selectionArray"]>(
  "SELECT_ALL_CONVERSATIONS",
);

// The open chat
export const addSelectedMessagesArray = createAction<MessageRecord>("ADD_SELECTED_MESSAGE_ARRAY");
/**
 * Needs only the `id`, so a copy of the message serves as well as the selected object.
 */
export const removeSelectedMessagesArray = createAction<Pick<MessageRecord, "id">>(
  "REMOVE_SELECTED_MESSAGE_ARRAY",
);
export const clearSelectedMessagesArray = createAction("CLEAR_SELECTED_MESSAGE_ARRAY");
export const setSearchingStatus = createAction<boolean>("SET_SEARCHING_STATUS");
export const setSpeakerToggle = createAction<"Earpiece" | "Speaker">("SPEAKER_TOGGLE");
export const setConnectedAudioDevice = createAction<string>("SET_CONNECTED_AUDIO_DEVICE");
export const mentionUsersAction = createAction<boolean>("SHOW_MENTION_MODAL");
export const updateGroupParticipants = createAction<readonly FriendProfile[]>(
  "UPDATE_GROUP_PARTICIPANTS",
);

// Call log
export const setCallLogs = createAction<readonly CallLogRecord[]>("SET_CALL_LOGS");
/**
 * Appends the call unless its id is already in the log. While concealing, the middleware drops it
 * before any reducer sees it.
 */
export const addCallLog = createAction<CallLogRecord>("ADD_CALL_LOG");
export const removeCallLog = createAction<{ id: string }>("REMOVE_CALL_LOG");
export const removeMissedCallLogs = createAction("REMOVE_MISSED_CALL_LOGS");
export const setIsLogsSeen = createAction<{ id: string }>("SET_IS_LOG_SEEN");
export const updateCallLogsCount = createAction<{ count: number }>("UPDATE_CALL_LOG_COUNT");
export const setLogsSelectedTabs = createAction<CallLogsState["selectedTab"]>("SET_SELECTED_TAB");
/**
 * Stores a finished result. Nothing in the store filters again when the log itself changes.
 */
export const setFilteredLogs = createAction<readonly CallLogRecord[]>("SET_FILTERED_LOGS");
export const setSearchStatus = createAction<boolean>("SET_SEARCH_STATUS");

// The running call
export const setCallModal = createAction<boolean>("UPDATE_CALL_MODAL");
export const updateCallButtonsState = createAction<boolean>("UPDATE_CALL_BUTTONS_STATE");
/** Takes the server time at which the call connected. */
export const setCallTimer = createAction<number | null>("SET_CALL_TIMER");
export const setCallBackButtonClicked = createAction<boolean>("SET_CALL_BACK_BUTTON_CLICKED");

// Notices
export const addToast = createAction<{ toast: ToastRecord }>("ADD_CUSTOM_TOAST");
/**
 * Takes a position, not a `toastId`. Positions shift with each removal, so look the position up
 * just before dispatching, as `takeBackNews` does.
 */
export const removeToast = createAction<{ toastIndex: number }>("REMOVE_CUSTOM_TOAST");
export const removeAllToast = createAction("REMOVE_ALL_TOAST");
export const updateNotificationsPermissionStatus = createAction<boolean>(
  "UPDATE_NOTIFICATIONS_PERMISSION_STATUS",
);
export const setTutorials = createAction<readonly Tutorial[]>("SET_TUTORIALS");
