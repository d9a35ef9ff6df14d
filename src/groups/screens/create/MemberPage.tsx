/*
 * Offers people to choose for a group and shows those chosen so far beneath. Contacts, recent
 * partners and favorites come from two hooks; they are joined for the search and kept apart for
 * browsing. What is typed decides first what is shown, then the number of contacts decides between
 * tabs and sections. The choice itself belongs to the parent, and rows and the strip of chosen
 * people change it through the same toggle.
 */
import { type ReactNode, useState } from "react";
import { useContacts } from "@/contacts/list/useContacts";
import { ChosenPeople, type useChosenPeople } from "@/contacts/picker/ChosenPeople";
import { CreateGroupComponent } from "@/contacts/picker/CreateGroupComponent";
import { EAllModals, emitModalData } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { showAddFriendOptions } from "@/ui/home/actions/entries";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { type FilterTab, MessageListFilters } from "@/ui/kit/fields/MessageListFilters";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./create.module.css";
import { usePeopleSearch, useSuggestions } from "./suggestions";

/** With more contacts than these, the lists stand behind tabs. */
const FEW_CONTACTS = 10;

/**
 * These names are also the keys of lists in MemberPage, so a tab or section finds its people by
 * its own name.
 */
type List = "recent" | "contacts" | "favorites";

/**
 * A function, so that the labels are translated at each render and not once when the module loads.
 */
const tabs = (): FilterTab<List>[] => [
  {
    key: "recent",
    label: translateText("RECENTS_CHATS"),
    unfilledIcon: "HomeMessageUnFilled",
    filledIcon: "HomeMessageFilled",
  },
  {
    key: "contacts",
    label: translateText("ALL_CONTACTS"),
    unfilledIcon: "contactsUnFilled",
    filledIcon: "contactsFilled",
  },
  {
    key: "favorites",
    label: translateText("FAVORITE"),
    unfilledIcon: "favoriteUnFilled",
    filledIcon: "favoriteFilled",
  },
];

/**
 * The order on the page, which differs from that of the tabs: favorites stand before the other
 * contacts. Nobody is taken out of a later section for being in an earlier one.
 */
const SECTIONS: readonly [List, TextKey][] = [
  ["recent", "RECENT_CHATS"],
  ["favorites", "FAVORITE"],
  ["contacts", "OTHER_CONTACTS"],
];

/** Nobody can be asked yet, so the way leads to a first contact. */
function NoContacts() {
  // This modal is closed before the options appear.
  function addContact(): void {
    emitModalData(EAllModals.CreateGroupModal, false);
    showAddFriendOptions();
  }
  return (
    <EmptyState icon="Contacts" text={translateText("NO_FRIENDS")}>
      <AppButton compact iconName="Plus-01" onClick={addContact}>
        {translateText("ADD_CONTACTS")}
      </AppButton>
    </EmptyState>
  );
}

interface MemberPageProps {
  chosen: ReturnType<typeof useChosenPeople>;
  /** The members of this group can't be chosen. */
  group?: ChatDetails | undefined;
}

export function MemberPage({ chosen, group }: MemberPageProps) {
  const { contacts, isLoading } = useContacts();
  const lists = { ...useSuggestions(), contacts };
  const [search, setSearch] = useState("");
  const [tab, setTab] = useState<List>("recent");
  // Someone may be in it up to three times; usePeopleSearch keeps the first, so a recent partner's
  // profile wins over the same person's contact.
  const everybody = [...lists.recent, ...lists.favorites, ...contacts];
  // Called with an empty search as well, because a hook has to run at every render; offered
  // ignores the result then.
  const found = usePeopleSearch(search, everybody);

  // Serves the virtual list and the plain sections alike, so a person listed twice is marked as
  // chosen in both places.
  const row = (user: FriendProfile): ReactNode => (
    <CreateGroupComponent
      key={user.userNumber}
      user={user}
      isChosen={chosen.numbers.includes(user.userNumber)}
      group={group}
      onToggle={chosen.toggle}
    />
  );

  // The text is what stands there when people is empty.
  function list(people: readonly FriendProfile[], text: TextKey): ReactNode {
    return (
      <VirtualList
        items={people}
        keyOf={({ userNumber }) => userNumber}
        renderItem={row}
        empty={<EmptyState icon="Contacts" text={translateText(text)} />}
      />
    );
  }

  // The order matters: a search comes before the check for nobody, so a number can be looked up
  // even without a single contact.
  function offered(): ReactNode {
    if (search.trim()) return list(found, "NOTHING_FOUND");
    // While contacts are loading this gives false, which React renders as nothing, so the call to
    // add contacts doesn't flash up.
    if (everybody.length === 0) return !isLoading && <NoContacts />;
    // Ten contacts bring the tabs, nine still fit in sections. Recents and favorites don't count
    // towards this.
    if (contacts.length >= FEW_CONTACTS) {
      return (
        <>
          <MessageListFilters
            tabs={tabs()}
            selected={tab}
            onTabSelect={setTab}
            from="forwardMedia"
          />
          {list(lists[tab], "NOTHING_FOUND")}
        </>
      );
    }
    // Sections without people are left out, heading included; in the tabs an empty list says so
    // instead.
    return (
      <ScrollArea>
        {SECTIONS.map(
          ([name, title]) =>
            lists[name].length > 0 && (
              <section key={name} className={styles.section}>
                <h2>{translateText(title)}</h2>
                {lists[name].map(row)}
              </section>
            ),
        )}
      </ScrollArea>
    );
  }

  return (
    <>
      <SearchBarComponent
        placeholder={translateText("YARVO_NUMBER_NAME")}
        onChangeText={setSearch}
      />
      {offered()}
      <ChosenPeople people={chosen.people} onRemove={chosen.toggle} />
    </>
  );
}
