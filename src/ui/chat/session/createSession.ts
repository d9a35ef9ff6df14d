/*
 * Builds the object through which a chat is read and changed: the store's functions, the paging of
 * its history and the actions, side by side. Whatever differs between chats is left to `kind`,
 * which is asked before a reply or an edit begins. Reply, edit, selection and search are fields of
 * one shared state, so starting one can end another in the same `set`. Sending, amending and
 * reloading live in modules that are handed the finished session.
 */
import { createRecordStore } from "@/core/createStore";
import { navigationEmit } from "@/core/navigation";
import { isCallInFront } from "@/core/state/calls";
import { appStore } from "@/core/store";
import { showTab } from "@/ui/shell/navigation/navigator";
import { EMsgTypes } from "@/wire/enums";
import { resend, submitEdit } from "./amending";
import { createHistory } from "./history";
import { reloadChat } from "./reload";
import { send, sendPendingContact } from "./sending";
import { type ChatState, isSelected, NO_SEARCH } from "./state";
import type { ChatKind, ChatSession, ChatStore } from "./types";

export function createChatSession<State extends ChatState>(
  kind: ChatKind<State>,
  initial: State,
  leaveBy: "goback" | "poptotop" = "poptotop",
): ChatSession<State> {
  const store = createRecordStore(initial);
  const shared: ChatStore = store;
  const { get, set } = shared;
  // `renew` is held back from the session: callers go through `reload`, which passes it on.
  const { renew, ...paging } = createHistory(shared);

  const session: ChatSession<State> = {
    kind,
    ...store,
    ...paging,
    reload: () => reloadChat(session, renew),

    send: (...written) => send(session, ...written),
    submitEdit: (text, isWhole) => submitEdit(session, text, isWhole),
    resend: (message) => resend(session, message),
    sendPendingContact: () => sendPendingContact(session),

    reply(message) {
      if (!message) set({ replyingTo: null });
      else if (kind.takesChange(store.get(), "answer", [message]))
        set({ replyingTo: message, isReplyResumed: false, editing: null, search: NO_SEARCH });
    },
    // Unlike `reply`, this leaves a search or an edit alone and marks the quote as resumed.
    resumeReply(message) {
      if (!kind.takesChange(store.get(), "answer", [message])) return;
      set({ replyingTo: message, isReplyResumed: true });
    },
    takesEdit: (message) => kind.takesChange(store.get(), EMsgTypes.editMessage, [message]),
    edit(message) {
      if (!message) set({ editing: null });
      else if (session.takesEdit(message))
        set({ editing: message, replyingTo: null, search: NO_SEARCH });
    },
    toggleSelected(message) {
      // Compared by id, since a reload may have replaced the record. Deselecting the last one
      // leaves an empty list, not null.
      const others = (get().selection ?? []).filter(({ id }) => id !== message.id);
      set({ selection: isSelected(get(), message) ? others : [...others, message] });
    },
    endSelection: () => set({ selection: null }),
    openSearch: () => set({ search: { ...NO_SEARCH, isOpen: true } }),
    closeSearch: () => set({ search: NO_SEARCH }),
    setBubbleDuration: (seconds) => set({ bubbleDuration: seconds, bubbleTimerSetLocally: true }),

    leadsToChats: leaveBy === "poptotop",
    // Each call undoes one thing. With a selection over an edit, the first call ends the
    // selection, the second the edit, and the third leaves. A quote is dropped for "escape" alone;
    // other sources leave with it in place.
    goBack(source) {
      const { editing, replyingTo, selection, search } = get();
      if (selection) session.endSelection();
      else if (search.isOpen) session.closeSearch();
      else if (editing) session.edit(null);
      else if (replyingTo && source === "escape") session.reply(null);
      else if (!isCallInFront()) {
        session.leave();
        if (session.leadsToChats && appStore.getState().unreadChatCount > 0) showTab("messages");
      }
    },
    leave() {
      if (isCallInFront()) return;
      navigationEmit({ type: leaveBy });
    },
  };
  return session;
}
