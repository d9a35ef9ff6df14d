/*
 * Draws the address book under a search field. The contacts come from a shared hook and the search
 * text is local state; the matches are worked out anew at each render, so they follow a change of
 * either. The options for the rows pass through untouched, while `isForCallsPage` goes to the
 * empty state alone.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import { showAddFriendOptions } from "@/ui/home/actions/entries";
import { NoteToSelfContact } from "@/ui/home/rows/NoteToSelfContact";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import { EmptyFriends } from "./EmptyFriends";
import { FriendsComponent } from "./FriendsComponent";
import styles from "./list.module.css";
import { matching } from "./search";
import { useContacts } from "./useContacts";

interface ListProps {
  /** Also moves the button that adds contacts from the top to the bottom. */
  hideCallOptions?: boolean;
  hideMessageOption?: boolean;
  isForCallsPage?: boolean;
}

/** The contacts with a search field, for choosing whom to write to or call. */
export function FreindsListComponent({ isForCallsPage, ...row }: ListProps) {
  // `isLoading` holds back the empty state until the first read is over, so that nobody is told
  // they have no contacts too early.
  const { contacts, isLoading } = useContacts();
  const [search, setSearch] = useState("");
  // Left out when there are no contacts, as the empty state then brings its own button for adding.
  // The test is on the whole address book, so a search without a match keeps this one.
  const addButton = contacts.length > 0 && (
    <div className={row.hideCallOptions ? styles.bottomBar : styles.topBar}>
      <AppButton iconName="plus" onClick={showAddFriendOptions}>
        {translateText("ADD_NEW_CONTACTS")}
      </AppButton>
    </div>
  );

  // Rows here are for choosing: `isNewMessage` turns off their swipe actions and makes a tap open
  // the chat, on the calls page too. The note to self gives way as soon as something is typed.
  return (
    <>
      {!row.hideCallOptions && addButton}
      <SearchBarComponent
        className={styles.search}
        placeholder={translateText("YARVO_NUMBER_NAME")}
        onChangeText={setSearch}
      />
      <VirtualList
        data-testid="callListComponent_FlatList_1"
        items={matching(contacts, search)}
        keyOf={(user) => user.userNumber}
        renderItem={(user) => <FriendsComponent user={user} isNewMessage {...row} />}
        header={!search && <NoteToSelfContact />}
        empty={
          !isLoading && (
            <EmptyFriends searchStatus={search !== ""} isForCallsPage={isForCallsPage} />
          )
        }
      />
      {row.hideCallOptions && addButton}
    </>
  );
}
