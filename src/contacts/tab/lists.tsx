/** What the contacts tab shows under each of its filters. */
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { EmptyFavoriteChats, EmptyGroupChats } from "@/ui/home/list/EmptyChatList";
import { ChatComponent } from "@/ui/home/rows/ChatComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import type { FriendProfile } from "@/wire/records/friend";
import { EmptyFriends } from "../list/EmptyFriends";
import { FriendsComponent } from "../list/FriendsComponent";
import { matching } from "../list/search";
import { BlockedContact } from "./BlockedContact";
import { TabList } from "./TabList";
import { useStoredList } from "./useStoredList";

/**
 * Given to the list of whichever filter is chosen. A list may ignore them: `GroupsList` takes
 * none, so typing doesn't narrow it.
 */
export interface ListProps {
  /** Undefined while they are read. */
  contacts: readonly FriendProfile[] | undefined;
  /**
   * Empty when nothing is sought; that also decides which empty state appears.
   */
  search: string;
  endSearch(): void;
}

const NOT_FOUND = <EmptyFriends searchStatus />;

/**
 * Contacts that are still undefined are passed on as such, so that `TabList` doesn't claim there
 * are none.
 */
export function ContactsList({ contacts, search, endSearch }: ListProps) {
  return (
    <TabList
      items={contacts && matching(contacts, search)}
      renderItem={(user) => <FriendsComponent user={user} onRemoved={endSearch} />}
      empty={<EmptyFriends searchStatus={search !== ""} />}
    />
  );
}

/**
 * Waits only for the groups. Contacts that are still being read count as none, so favorite groups
 * may show before favorite people.
 */
export function FavoritesList({ contacts = [], search, endSearch }: ListProps) {
  const groups = useStoredList(dbService.getAllGroups);
  // People come before groups in one mixed list; each row is then told apart by whether it has a
  // `userNumber`.
  const favorites = groups && [...contacts, ...groups].filter(({ isFavorite }) => isFavorite);
  return (
    <TabList
      items={favorites && matching(favorites, search)}
      renderItem={(entry) =>
        "userNumber" in entry ? (
          <FriendsComponent user={entry} onRemoved={endSearch} />
        ) : (
          <ChatComponent chat={entry} />
        )
      }
      empty={search ? NOT_FOUND : <EmptyFavoriteChats />}
    />
  );
}

/**
 * Blocked people are read from the database on their own, so `contacts` isn't used.
 */
export function BlockedList({ search, endSearch }: ListProps) {
  const blocked = useStoredList(dbService.getBlockedFriends);
  const nobody = <EmptyState icon="BlockedQuon" text={translateText("NO_BLOCKED_NUMBERS")} />;
  return (
    <TabList
      items={blocked && matching(blocked, search)}
      renderItem={(user) => <BlockedContact user={user} onUnblocked={endSearch} />}
      empty={search ? NOT_FOUND : nobody}
    />
  );
}

export function GroupsList() {
  return (
    <TabList
      items={useStoredList(dbService.getAllGroups)}
      renderItem={(chat) => <ChatComponent chat={chat} />}
      empty={<EmptyGroupChats />}
    />
  );
}
