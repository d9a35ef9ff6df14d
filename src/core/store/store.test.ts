/*
 * Checks the store's rules mostly without a store, by running lists of actions through
 * `rootReducer` from a fresh initial state. The later tests use the shared `appStore`, `callState`
 * and `syncLoadingState` instead, and what they leave there stays for the tests after them. A new
 * test on those objects has to allow for that or put them back.
 */
import type { UnknownAction } from "@reduxjs/toolkit";
import { expect, test } from "vitest";
import { toCallLog } from "@/wire/records/callLog";
import { toConversation } from "@/wire/records/conversation";
import { messageFrom } from "@/wire/records/message";
import { callState, isCallInFront } from "../state/calls";
import * as store from ".";
import { rootReducer } from "./reducers";

/**
 * No slice has a rule for `start`, so with an undefined state each one gives its initial value.
 * The actions are then applied from left to right.
 */
const after = (...actions: UnknownAction[]) =>
  actions.reduce(rootReducer, rootReducer(undefined, { type: "start" }));

const missed = { ...toCallLog({ id: "1", status: "missed" }), logId: "1" };
const answered = { ...toCallLog({ id: "2", status: "incoming" }), logId: "2" };
/**
 * Puts the same two records in both lists, so a test can tell whether a change to the log also
 * reaches the search result.
 */
const bothLogs = [store.setCallLogs([missed, answered]), store.setFilteredLogs([missed, answered])];
const [a, b] = [toConversation({ chatId: "a" }), toConversation({ chatId: "b" })];
/**
 * Leaves the selection on, with a and b in it and `isSelectAll` true.
 */
const allSelected = [
  store.updateConversationSelection(true),
  store.selectAllConversations({ a, b }),
];
const [first, second] = [messageFrom({ id: 1 }), messageFrom({ id: 2 })];
const toast = (toastId: string) => ({ toastId, toastMessage: "" });

// Expected states are partial and name only the slices that matter. In the case about seen calls,
// `{}` asks merely that a second record is there.
test.each<[string, UnknownAction[], Partial<Record<keyof store.AppStoreState, object>>]>([
  [
    "a call is logged once",
    [...bothLogs, store.addCallLog({ ...missed })],
    { callLogs: { callLogs: [missed, answered] } },
  ],
  [
    "a removed call leaves the search too",
    [...bothLogs, store.removeCallLog({ id: "1" })],
    { callLogs: { callLogs: [answered], filteredCallLogs: [answered] } },
  ],
  [
    "missed calls are cleared from the log alone",
    [...bothLogs, store.removeMissedCallLogs()],
    { callLogs: { callLogs: [answered], filteredCallLogs: [missed, answered] } },
  ],
  [
    "the first call can be marked seen, on a copy",
    [...bothLogs, store.setIsLogsSeen({ id: "1" })],
    {
      callLogs: {
        callLogs: [{ isLogSeen: true }, { isLogSeen: false }],
        filteredCallLogs: [{ isLogSeen: false }, {}],
      },
    },
  ],
  [
    "a message is deselected by its id",
    [
      store.addSelectedMessagesArray(first),
      store.addSelectedMessagesArray(second),
      store.removeSelectedMessagesArray({ ...first }),
    ],
    { selectedMessageArray: [second] },
  ],
  [
    "a toast is removed by position",
    [
      ...["x", "y", "z"].map((id) => store.addToast({ toast: toast(id) })),
      store.removeToast({ toastIndex: 1 }),
    ],
    { customToastsList: [toast("x"), toast("z")] },
  ],
  [
    "the two batches don't mix",
    [
      store.updateSocketProcessedIds(["a", "b"]),
      store.updateSocketGroupProcessedIds(["a"]),
      store.filterSocketProcessedIds("a"),
      store.updateSocketGroupProcessedState(true),
    ],
    {
      isSocketProcessed: { isProcessed: false, processedIds: ["b"] },
      isSocketGroupProcessed: { isProcessed: true, processedIds: ["a"] },
    },
  ],
])("%s", (_, actions, expected) => {
  // `toMatchObject` ignores properties that aren't listed, but arrays must have the same length,
  // so a call left over in a list still fails.
  expect(after(...actions)).toMatchObject(expected);
});

test.each<[string, UnknownAction, store.ConversationSelection]>([
  [
    "selecting all again clears",
    store.selectAllConversations({ a }),
    { isSelection: true, selectionArray: {}, isSelectAll: false },
  ],
  [
    "deselecting one keeps the rest",
    store.removeSelectedConversation("a"),
    { isSelection: true, selectionArray: { b }, isSelectAll: false },
  ],
  [
    "ending the selection forgets it",
    store.updateConversationSelection(false),
    { isSelection: false, selectionArray: {}, isSelectAll: false },
  ],
])("with all chats selected, %s", (_, action, expected) => {
  // `toEqual` compares the whole slice here, so a chat that stayed selected by mistake would show.
  expect(after(...allSelected, action).conversationSelection).toEqual(expected);
});

test("an action leaves other slices identical, and records in the store stay writable", () => {
  const before = after(...bothLogs);
  // `toBe` asks for the same object, not an equal one. Selectors compare by identity, so a
  // needless copy would redraw screens that show the call log.
  expect(rootReducer(before, store.addSelectedConversation(a)).callLogs).toBe(before.callLogs);
  expect(Object.isFrozen(a)).toBe(false);
});

test("a call that is left in the background is no longer in front", () => {
  // Relies on `callBackButtonClicked` still having its initial false in the shared store.
  callState.set({ answerdCall: true });
  expect(isCallInFront()).toBe(true);
  store.appStore.dispatch(store.setCallBackButtonClicked(true));
  expect(isCallInFront()).toBe(false);
});

test("news that comes again and again stands above the chats once, until it is closed", () => {
  const news = () => store.appStore.getState().customToastsList.map((it) => it.toastMessage);
  // Counts on an empty list of toasts, so no earlier test may leave one in `appStore`.
  for (const text of ["Eve", "Bob", "Eve", "Eve"]) store.sayNews(text);
  expect(news()).toEqual(["Eve", "Bob"]);
  // Position 0 is Eve, which leaves Bob alone. Her next notice is therefore no repetition and goes
  // to the end.
  store.appStore.dispatch(store.removeToast({ toastIndex: 0 }));
  store.sayNews("Eve");
  expect(news()).toEqual(["Bob", "Eve"]);
});

test("a sync step that ends before the sync screen is chosen isn't lost", () => {
  const { syncLoadingState: sync } = store;
  // Nobody expects the sync screen yet, so this only sets the early flag; `contactsDone` itself
  // stays false until `expect` copies the flag over.
  sync.setContactsDone();
  sync.expect();
  expect(sync).toMatchObject({ contactsDone: true, conversationsDone: false });
  sync.setConversationsDone();
  expect(sync.conversationsDone).toBe(true);
  // The first `expect` used up the early flag while resetting, so a second one starts with both
  // steps open.
  sync.expect();
  expect(sync).toMatchObject({ contactsDone: false, conversationsDone: false });
});
