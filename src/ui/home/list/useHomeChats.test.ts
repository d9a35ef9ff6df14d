/*
 * Checks that `unselectGone` drops from the store's selection whatever the list handed to it no
 * longer holds, and leaves the rest selected.
 */
import { expect, test } from "vitest";
import { addSelectedConversation, appStore, updateConversationSelection } from "@/core/store";
import { toConversation } from "@/wire/records/conversation";
import { unselectGone } from "./useHomeChats";

test("a chat that goes from the list is selected no more", () => {
  const chats = ["erased by the other", "still there"].map((chatId) => toConversation({ chatId }));
  appStore.dispatch(updateConversationSelection(true));
  for (const chat of chats) appStore.dispatch(addSelectedConversation(chat));
  // Both chats are selected by now; the list handed over lacks the first.
  unselectGone(chats.slice(1));
  const { selectionArray } = appStore.getState().conversationSelection;
  expect(Object.keys(selectionArray)).toEqual(["still there"]);
});
