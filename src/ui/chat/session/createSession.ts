import { createRecordStore } from "@/core/createStore";
import { globalState } from "@/core/globalState";
import { navigationEmit } from "@/core/navigation";
import type { ChatScreenParams } from "@/services/chat/routes";
import { toggleBlock } from "@/services/contacts/blocking";
import { resend, submitEdit } from "./amending";
import { acceptRequest, addToFriends, followContactResult } from "./contact";
import { createHistory } from "./history";
import { reloadChat } from "./reload";
import { send, sendPendingContact } from "./sending";
import { initialState, isBlocked, isSelected, NO_SEARCH } from "./state";
import type { ChatSession } from "./types";

export function createChatSession(params: ChatScreenParams): ChatSession {
  const { isFromSpam } = params;
  const store = createRecordStore(initialState(params));
  const { get, set } = store;
  const { renew, ...paging } = createHistory(store);

  const session: ChatSession = {
    ...store,
    ...paging,
    reload: () => reloadChat(store, renew),

    send: (text, type) => send(session, text, type),
    submitEdit: (text) => submitEdit(session, text),
    resend: (message) => resend(session, message),
    sendPendingContact: () => sendPendingContact(session),

    reply(message) {
      if (!message) set({ replyingTo: null });
      else if (!isBlocked(get())) set({ replyingTo: message, editing: null, search: NO_SEARCH });
    },
    edit: (message) =>
      set(message ? { editing: message, replyingTo: null, search: NO_SEARCH } : { editing: null }),
    toggleSelected(message) {
      const others = (get().selection ?? []).filter(({ id }) => id !== message.id);
      set({ selection: isSelected(get(), message) ? others : [...others, message] });
    },
    endSelection: () => set({ selection: null }),
    openSearch: () => set({ search: { ...NO_SEARCH, isOpen: true } }),
    closeSearch: () => set({ search: NO_SEARCH }),
    setBubbleDuration: (seconds) => set({ bubbleDuration: seconds, bubbleTimerSetLocally: true }),

    setOtherUser(otherUser) {
      if (otherUser.userNumber === get().otherUser.userNumber) set({ otherUser });
    },
    addToFriends: () => addToFriends(session),
    handleAddYarvoNumberCallback: (result) => followContactResult(session, result),
    async blockContact(thenLeave = false) {
      const changed = await toggleBlock(get().otherUser);
      if (!changed) return;
      session.setOtherUser(changed);
      if (thenLeave) session.leave();
    },
    notASpam: () => acceptRequest(session),

    goBack() {
      const { editing, selection, search } = get();
      if (selection) session.endSelection();
      else if (search.isOpen) session.closeSearch();
      else if (editing) session.edit(null);
      else session.leave();
    },
    leave() {
      if (globalState.answerdCall && !globalState.isBackButtonClicked) return;
      navigationEmit({ type: isFromSpam ? "goback" : "poptotop" });
    },
  };
  return session;
}
