/*
 * Draws the contacts tab: a header, then either the first-steps guide or a search bar, the filter
 * tabs and the chosen filter's list. The chosen filter and the typed text are kept here, and the
 * text goes down to the list, which gets `endSearch` to clear it from a row. Unread requests
 * decide which filter opens first and which one a press on the tab returns to.
 */
import { type ComponentType, useEffect, useRef, useState } from "react";
import { EListners } from "@/core/channels";
import { globalState } from "@/core/globalState";
import { useAppSelector } from "@/core/store";
import { type TextKey, translateText } from "@/core/texts";
import { showAddFriendOptions } from "@/ui/home/actions/entries";
import { OnBoardingComponent } from "@/ui/home/onboarding/OnBoardingComponent";
import { useOnboarding } from "@/ui/home/onboarding/useOnboarding";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { MessageListFilters } from "@/ui/kit/fields/MessageListFilters";
import { SearchBarComponent, type SearchBarHandle } from "@/ui/kit/fields/SearchBarComponent";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import type { IconName } from "@/ui/kit/icons/Icon";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useBackHandler, useFocusEffect, useLeave } from "@/ui/shell/navigation/place";
import { openNumberPad } from "../add/ways";
import { useContacts } from "../list/useContacts";
import { BlockedList, ContactsList, FavoritesList, GroupsList, type ListProps } from "./lists";
import { readRequests, SpamRequests } from "./SpamRequests";
import { useStoredList } from "./useStoredList";

/** Fewer contacts than this are found faster by eye. */
const SEARCH_FROM = 8;

/**
 * Sets the order of the tabs and also the `Filter` type, so a key added here doesn't compile until
 * `FILTERS` has an entry for it.
 */
const FILTER_ORDER = ["CONTACTS", "FAVORITES", "BLOCKED", "PENDING_REQUESTS", "GROUPS"] as const;
type Filter = (typeof FILTER_ORDER)[number];

/**
 * The icons are a pair, unfilled first; `filterTabs` takes them apart by position.
 */
const FILTERS: Record<
  Filter,
  { text: TextKey; icons: [IconName, IconName]; List: ComponentType<ListProps> }
> = {
  CONTACTS: { text: "CONTACTS", icons: ["contactsUnFilled", "contactsFilled"], List: ContactsList },
  FAVORITES: {
    text: "FAVORITE",
    icons: ["favoriteUnFilled", "favoriteFilled"],
    List: FavoritesList,
  },
  BLOCKED: { text: "BLOCKED_FILTER", icons: ["blockUnFilled", "blockFilled"], List: BlockedList },
  PENDING_REQUESTS: {
    text: "REQUESTS",
    icons: ["requestsUnFilled", "requestsFilled"],
    List: SpamRequests,
  },
  GROUPS: { text: "GROUPS", icons: ["HomeGroupsUnFilled", "HomeGroupsFilled"], List: GroupsList },
};

function filterTabs(hasUnreadRequests: boolean) {
  return FILTER_ORDER.map((key) => {
    const [unfilledIcon, filledIcon] = FILTERS[key].icons;
    const showBadge = hasUnreadRequests && key === "PENDING_REQUESTS";
    return { key, label: translateText(FILTERS[key].text), unfilledIcon, filledIcon, showBadge };
  });
}

/** Unread requests come first. Coming back from a request stays among them while others wait. */
function useFilter(hasUnreadRequests: boolean) {
  const usual: Filter = hasUnreadRequests ? "PENDING_REQUESTS" : "CONTACTS";
  const [filter, setFilter] = useState<Filter>(usual);
  const requests = useStoredList(readRequests);
  useFocusEffect(() => {
    // Without unread requests the usual filter is CONTACTS, yet a read request that still waits
    // keeps PENDING_REQUESTS open. A list that hasn't been read yet counts as empty here.
    if (filter !== "PENDING_REQUESTS" || !requests?.length) setFilter(usual);
  });
  useLocalEvent(EListners.tabPress, (tab) => {
    // Unlike coming back, a press on the tab resets the filter even while requests wait.
    if (tab === "friendsNRequests") setFilter(usual);
  });
  return [filter, setFilter] as const;
}

/** The first steps end with the first contact, unless that came from them: then they say so first. */
function useGuide(hasContacts: boolean) {
  const { showOnboarding, markDone } = useOnboarding("contacts");
  // Worked out while rendering, so the guide is gone at once and doesn't wait for `markDone` in
  // the effect below.
  const isOutgrown = showOnboarding && hasContacts && !globalState.contactAddedViaOnboarding;
  useEffect(() => {
    if (isOutgrown) markDone();
  }, [isOutgrown, markDone]);
  return { isDue: showOnboarding && !isOutgrown, markDone };
}

export function FriendsNRequests() {
  const { contacts, isLoading } = useContacts();
  const hasUnreadRequests = useAppSelector((state) => state.spamCount > 0);
  const [filter, setFilter] = useFilter(hasUnreadRequests);
  const [typed, setTyped] = useState("");
  const searchBar = useRef<SearchBarHandle>(null);
  const guide = useGuide(contacts.length > 0);

  // Typed text keeps the bar in place: if the contacts drop from 8 to 7 during a search, the field
  // mustn't vanish with its text still narrowing the list.
  const hasSearch = contacts.length >= SEARCH_FROM || typed !== "";
  const { List } = FILTERS[filter];

  // The bar isn't given `typed` and keeps its own text, so both have to be cleared. Otherwise the
  // field would show words that no longer filter anything.
  function endSearch(): void {
    setTyped("");
    searchBar.current?.resetSearchValue();
  }
  useBackHandler(() => {
    endSearch();
    // `typed` is still the value of this render, although `endSearch` has just cleared the state,
    // so it tells whether there was a search to end.
    return typed !== "";
  });

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("CONTACTS")} onBack={useLeave()}>
        {filter === "CONTACTS" && (
          <>
            <IconButton
              name="addContact"
              label={translateText("ADD_CONTACT")}
              onClick={showAddFriendOptions}
            />
            <IconButton
              name="keypad2"
              label={translateText("FIND_BY_QUON")}
              onClick={openNumberPad}
            />
          </>
        )}
      </SettingHeaderComponent>
      {guide.isDue && filter === "CONTACTS" ? (
        <OnBoardingComponent hideHeader onDone={guide.markDone} />
      ) : (
        <>
          {hasSearch && (
            <SearchBarComponent
              ref={searchBar}
              placeholder={translateText("YARVO_NUMBER_NAME")}
              onChangeText={setTyped}
            />
          )}
          <MessageListFilters
            tabs={filterTabs(hasUnreadRequests)}
            selected={filter}
            onTabSelect={(chosen) => {
              // `SpamRequests` takes no search text, so a search is ended on the way there.
              // Changing between the other filters keeps it.
              if (chosen === "PENDING_REQUESTS") endSearch();
              setFilter(chosen);
            }}
          />
          <List
            contacts={isLoading ? undefined : contacts}
            search={hasSearch ? typed : ""}
            endSearch={endSearch}
          />
        </>
      )}
    </Screen>
  );
}
