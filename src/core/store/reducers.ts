/*
 * Builds the root reducer from small slices, each of which answers a few actions and returns its
 * old state for the rest. An action runs through every slice, but only those with a rule for its
 * type change. Rules build new objects and arrays instead of altering the old ones, because
 * readers of the store notice a change by identity. Records inside are shared with their owners
 * and not frozen, so a rule that has to change one must copy it first.
 */
import { type ActionCreatorWithPayload, combineReducers } from "@reduxjs/toolkit";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import * as actions from "./actions";
import { on, slice, valueSlice } from "./slice";
import {
  type BatchState,
  type CallLogsState,
  type ConversationSelection,
  ECallLogsType,
  type ToastRecord,
} from "./types";

/**
 * The log and the search result are separate lists that may hold the same records. Removing one
 * call filters both, while clearing missed calls and marking one as seen touch `callLogs` alone.
 * Adding a call whose id is known returns the same state object, so nothing redraws.
 */
const callLogs = slice<CallLogsState>(
  { callLogs: [], selectedTab: ECallLogsType.ALL_CALLS, filteredCallLogs: [], searchStatus: false },
  [
    on(actions.setCallLogs, (state, callLogs) => ({ ...state, callLogs })),
    on(actions.setLogsSelectedTabs, (state, selectedTab) => ({ ...state, selectedTab })),
    on(actions.setFilteredLogs, (state, filteredCallLogs) => ({ ...state, filteredCallLogs })),
    on(actions.setSearchStatus, (state, searchStatus) => ({ ...state, searchStatus })),
    on(actions.addCallLog, (state, added) =>
      state.callLogs.some((log) => log.id === added.id)
        ? state
        : { ...state, callLogs: [...state.callLogs, added] },
    ),
    on(actions.removeCallLog, (state, { id }) => ({
      ...state,
      callLogs: state.callLogs.filter((log) => log.id !== id),
      filteredCallLogs: state.filteredCallLogs.filter((log) => log.id !== id),
    })),
    on(actions.removeMissedCallLogs, (state) => ({
      ...state,
      callLogs: state.callLogs.filter((log) => log.status !== "missed"),
    })),
    on(actions.setIsLogsSeen, (state, { id }) => {
      // Takes the first match, so were an id there twice, only the earlier record would be marked.
      // An unknown id leaves the state identical.
      const seen = state.callLogs.find((log) => log.id === id);
      if (!seen) return state;
      // Copies the one record that changes. Writing to it in place would also change it in
      // `filteredCallLogs`, and no reader would see a new identity.
      const callLogs = state.callLogs.map((log) =>
        log === seen ? { ...log, isLogSeen: true } : log,
      );
      return { ...state, callLogs };
    }),
  ],
);

/**
 * Spread after `state`, so that it overrides the old selection. The empty object is shared between
 * resets, which works because rules replace `selectionArray` and never write into it.
 */
const NOTHING_SELECTED = { selectionArray: {}, isSelectAll: false };

/**
 * `isSelectAll` decides what the next select-all does. With a and b both selected, deselecting a
 * leaves b and turns the flag off, so the next select-all selects again instead of clearing.
 */
const conversationSelection = slice<ConversationSelection>(
  { isSelection: false, ...NOTHING_SELECTED },
  [
    on(actions.updateConversationSelection, (state, isSelection) =>
      isSelection ? { ...state, isSelection } : { isSelection, ...NOTHING_SELECTED },
    ),
    on(actions.addSelectedConversation, (state, chat) => ({
      ...state,
      selectionArray: { ...state.selectionArray, [chat.chatId]: chat },
    })),
    on(actions.removeSelectedConversation, (state, chatId) => {
      // Copies all entries but the one under `chatId`. An id that isn't selected gives an equal
      // copy.
      const { [chatId]: _removed, ...selectionArray } = state.selectionArray;
      return { ...state, selectionArray, isSelectAll: false };
    }),
    on(actions.selectAllConversations, (state, selectionArray) =>
      state.isSelectAll
        ? { ...state, ...NOTHING_SELECTED }
        : { ...state, selectionArray, isSelectAll: true },
    ),
  ],
);

/**
 * Makes the same slice for two sets of actions. Each set has its own type strings, so a chat id
 * dropped from one batch stays in the other.
 */
function batchSlice(
  setProcessed: ActionCreatorWithPayload<boolean>,
  setIds: ActionCreatorWithPayload<readonly string[]>,
  dropId: ActionCreatorWithPayload<string>,
  { isProcessed } = { isProcessed: false },
) {
  // Flag and list are independent: emptying the list doesn't set `isProcessed`. The ids are
  // copied, so the caller may go on changing its own array.
  return slice<BatchState>({ isProcessed, processedIds: [] }, [
    on(setProcessed, (state, isProcessed) => ({ ...state, isProcessed })),
    on(setIds, (state, ids) => ({ ...state, processedIds: [...ids] })),
    on(dropId, (state, chatId) => ({
      ...state,
      processedIds: state.processedIds.filter((id) => id !== chatId),
    })),
  ]);
}

/**
 * The keys here are the property names of the state, so renaming one reaches every selector and
 * the renaming in `connector.ts`. `contactsList` copies its payload, so sending the same array
 * again still counts as a change; a `valueSlice` keeps the payload itself, and the same array
 * would count as none.
 */
export const rootReducer = combineReducers({
  isNetworkConnected: slice<boolean>(true, [
    on(actions.updateConnectivity, (_, { status }) => status),
  ]),
  contactsList: slice<readonly FriendProfile[]>(
    [],
    [on(actions.updateContacts, (_, contacts) => [...contacts])],
  ),
  callLogs,
  showMentionModal: valueSlice(actions.mentionUsersAction, false),
  groupParticipantsName: valueSlice(actions.updateGroupParticipants, []),
  showCallModal: valueSlice(actions.setCallModal, false),
  isCallButtonsDisabled: valueSlice(actions.updateCallButtonsState, false),
  callLogsCount: slice<number>(0, [on(actions.updateCallLogsCount, (_, { count }) => count)]),
  spamCount: valueSlice(actions.updateSpamCount, 0),
  unreadChatCount: valueSlice(actions.updateUnreadChatCount, 0),
  selectedMessageArray: slice<readonly MessageRecord[]>(
    [],
    [
      on(actions.addSelectedMessagesArray, (selected, message) => [...selected, message]),
      on(actions.removeSelectedMessagesArray, (selected, { id }) =>
        selected.filter((message) => message.id !== id),
      ),
      on(actions.clearSelectedMessagesArray, () => []),
    ],
  ),
  callStartTimer: valueSlice(actions.setCallTimer, null),
  callBackButtonClicked: valueSlice(actions.setCallBackButtonClicked, false),
  customToastsList: slice<readonly ToastRecord[]>(
    [],
    [
      on(actions.addToast, (toasts, { toast }) => [...toasts, toast]),
      on(actions.removeToast, (toasts, { toastIndex }) =>
        toasts.filter((_, index) => index !== toastIndex),
      ),
      on(actions.removeAllToast, () => []),
    ],
  ),
  isSocketProcessed: batchSlice(
    actions.updateSocketProcessedState,
    actions.updateSocketProcessedIds,
    actions.filterSocketProcessedIds,
  ),
  isSocketGroupProcessed: batchSlice(
    actions.updateSocketGroupProcessedState,
    actions.updateSocketGroupProcessedIds,
    actions.filterSocketGroupProcessedIds,
    // Not every connection brings a batch of group messages, so nobody waits for one unannounced.
    { isProcessed: true },
  ),
  conversationSelection,
  notificationsPermissionStatus: valueSlice(actions.updateNotificationsPermissionStatus, false),
  setSearchingStatus: valueSlice(actions.setSearchingStatus, false),
  setSpeakerToggle: valueSlice(actions.setSpeakerToggle, "Earpiece"),
  connectedAudioDevice: valueSlice(actions.setConnectedAudioDevice, "None"),
  tutorials: valueSlice(actions.setTutorials, []),
});

/**
 * Derived from the reducer, so a new slice appears in the type without a second declaration.
 */
export type AppStoreState = ReturnType<typeof rootReducer>;
