/*
 * Shows the home screen's chats with search, filters, the server's slot and selection. Typed text
 * narrows the chats at once, while `useSearchHits` supplies further finds that may lag behind;
 * `entriesOf` joins both into the rows of one virtual list. Choosing a filter calls `reload`, and
 * the new tab arrives with its chats through `list`. Flags in `globalState` let other code ask for
 * a cleared search or a scroll to the top at the next focus.
 */
import { use, useMemo, useRef, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { globalState } from "@/core/globalState";
import { EChatFilterTabs } from "@/core/state/chats";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { attempt } from "@/ui/kit/attempt";
import { classNames } from "@/ui/kit/classNames";
import { SearchBarComponent, type SearchBarHandle } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { isMotionWelcome } from "@/ui/kit/motion";
import { VirtualList, type VirtualListHandle } from "@/ui/kit/rows/VirtualList";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useBackHandler, useQuietFocusEffect } from "@/ui/shell/navigation/place";
import { ComingSign } from "@/ui/shell/views/OnItsWay";
import { PlaceContext } from "@/ui/shell/views/placeContext";
import { createChatID } from "@/wire/chatId";
import type { FriendProfile } from "@/wire/records/friend";
import { SelectionBar } from "../header/SelectionBar";
import { openTapped } from "../homeDeeds";
import { ServerSlot } from "../layouts/ServerSlot";
import { EmptyHomeOverlay } from "../onboarding/EmptyHomeOverlay";
import { ChatComponent, EChatComponentType } from "../rows/ChatComponent";
import { ContactComponent } from "../rows/ContactComponent";
import { ChatFilters } from "./ChatFilters";
import { EmptyChatList } from "./EmptyChatList";
import { type Entry, entriesOf, NO_HITS, shownChats } from "./entries";
import styles from "./list.module.css";
import { SearchedComponent } from "./SearchedComponent";
import type { ChatList } from "./useHomeChats";
import { useSearchHits } from "./useSearchHits";

/** Up to this many chats, the first steps stay in sight. */
const FEW_CHATS = 2;

/**
 * Stands outside the component because it needs none of its state, so every contact row gets the
 * same function on each render.
 */
function openContact(contact: FriendProfile, button: Element): void {
  const chatId = createChatID(currentUserNumber(), contact.userNumber);
  void attempt("Opening a contact", () =>
    openTapped(button, (deeds) => deeds.openQuickChat(chatId, contact)),
  );
}

/** Search, filters and rows. `reload` reads the list of the active filter again. */
export function ConversationList({ list, reload }: { list: ChatList; reload: () => void }) {
  // The tab is read from the list, not from `globalState.activeTab`, which a tap changes before
  // the new chats are there. Selected filter, row type and rows thus change together.
  const { tab, chats } = list;
  const rows = useRef<VirtualListHandle>(null);
  const field = useRef<SearchBarHandle>(null);
  const [text, setText] = useState("");
  // `found.text` names the search that these hits belong to, and it can differ from `text`.
  const found = useSearchHits(text, list);
  const { isFocused } = use(PlaceContext);
  const isSelecting = useAppSelector((state) => state.conversationSelection.isSelection);

  const shown = useMemo(
    () => shownChats(chats ?? [], { text, isSelecting }),
    [chats, text, isSelecting],
  );
  // While selecting, only chats remain in the list. The shared `NO_HITS` is the same value each
  // time, so the memo below isn't invalidated.
  const hits = isSelecting ? NO_HITS : found;
  // Without a text, `undefined` is passed, so hits left over from an earlier search can't show up.
  const entries = useMemo(() => entriesOf(shown, text ? hits : undefined), [shown, text, hits]);

  // After trimming, blanks alone count as no search, and filters and slot stay in sight. The
  // scroll brings the first results into view, wherever the list stood before.
  function search(typed: string): void {
    setText(typed.trim());
    rows.current?.scrollTo(0);
  }

  // Both are needed: the field keeps its own text, and `text` drives the list.
  function clearSearch(): void {
    field.current?.resetSearchValue();
    setText("");
  }

  // The flags are cleared once acted on; otherwise every later focus would empty the search and
  // scroll again.
  useQuietFocusEffect(() => {
    if (globalState.clearSearchOnMSg) clearSearch();
    if (globalState.scrollToUpdatedConvoNeeded) rows.current?.scrollTo(0);
    globalState.clearSearchOnMSg = false;
    globalState.scrollToUpdatedConvoNeeded = false;
  });
  // Returning false leaves the back press to others, as during a selection or without a search.
  // Returning true uses it up for clearing the search.
  useBackHandler(() => {
    if (isSelecting || !text) return false;
    clearSearch();
    return true;
  });
  // The event also arrives for other tabs and while this screen is out of focus, and both are
  // ignored. An empty list has no index 0 to scroll to.
  useLocalEvent(EListners.tabPress, (pressed) => {
    if (pressed !== "messages" || !isFocused.get() || entries.length === 0) return;
    rows.current?.scrollToIndex(0, { smooth: isMotionWelcome() });
  });

  // A request's own row has no place for the selection mark.
  const type =
    tab === EChatFilterTabs.Requests && !isSelecting
      ? EChatComponentType.requests
      : EChatComponentType.messages;

  function renderEntry(entry: Entry) {
    switch (entry.kind) {
      case "title":
        return <h2 className={styles.title}>{translateText(entry.title)}</h2>;
      case "chat":
        return <ChatComponent chat={entry.chat} type={type} isFromMessageHome callback={reload} />;
      case "contact":
        return <ContactComponent item={entry.contact} onPress={openContact} />;
      // Gets the text that the hits were found with, not the one being typed, so that opening a
      // hit searches for what was counted.
      case "hits":
        return <SearchedComponent data={entry.hits} searchText={found.text} />;
    }
  }

  // "No result" is claimed only once the hits belong to the current text. Until then a sign of
  // waiting takes its place.
  const nothingFound =
    found.text === text ? (
      <EmptyState icon="search" text={translateText("NO_RESULT_FOUND")} />
    ) : (
      <ComingSign />
    );
  // Chats that haven't loaded don't count as few, but an empty list does.
  const hasFewChats = tab === EChatFilterTabs.Messages && chats && chats.length <= FEW_CHATS;
  // `key={tab}` makes React mount a new list for each filter. While `chats` is missing and nothing
  // is searched, the list has no empty state, so it doesn't claim too early that there are none.
  return (
    <>
      <div className={styles.controls}>
        {isSelecting && <SelectionBar chats={shown} />}
        {/* Unseen, not removed: a search keeps its text, and the row under a held finger its place. */}
        <div className={classNames(isSelecting && styles.replaced)}>
          <SearchBarComponent
            ref={field}
            className={styles.search}
            data-testid="homeSearch"
            onChangeText={search}
          />
          {!text && <ChatFilters selected={tab} onChange={reload} />}
          {!text && <ServerSlot slot="conversation_list" />}
        </div>
      </div>
      <VirtualList
        key={tab}
        ref={rows}
        data-testid="conversationList"
        className={classNames(styles.rows, text && styles.found)}
        items={entries}
        unseenChange={list.unseenChange}
        keyOf={({ key }) => key}
        renderItem={renderEntry}
        empty={text ? nothingFound : chats && <EmptyChatList tab={tab} />}
      />
      {hasFewChats && !text && !isSelecting && <EmptyHomeOverlay />}
    </>
  );
}
