/*
 * Lets the user pick several contacts and hands their numbers to whoever opened the modal. The
 * contacts are filtered by the search text and drawn as rows, and a tap on a row or on a chip at
 * the foot goes through the same `toggle`. The choice is kept apart from the search, so people who
 * are filtered out of the list stay chosen. The picker doesn't close itself: both "Add" and the
 * way back only call `callCallback`, with the numbers or with nothing.
 */
import { useState } from "react";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import { toChatDetails } from "@/wire/records/conversation";
import { matching } from "../list/search";
import { useContacts } from "../list/useContacts";
import { ChosenPeople, useChosenPeople } from "./ChosenPeople";
import { CreateGroupComponent } from "./CreateGroupComponent";

declare module "@/core/modals" {
  interface ModalProps {
    ContactsListForCall: {
      /** Gets the numbers in the order of choosing, or nothing for "Cancel". It closes the picker. */
      callCallback(userNumbers?: string[]): void;
      /** The numbers of those who can't be chosen again. */
      groupMembers?: readonly string[];
    };
  }
}

export function ContactListForFriends({
  callCallback,
  groupMembers = [],
}: PropsOfModal<"ContactsListForCall">) {
  // While `isLoading` is true the list has no empty state, since an empty array doesn't yet mean
  // that there are no contacts.
  const { contacts, isLoading } = useContacts();
  const [search, setSearch] = useState("");
  const { people, numbers, toggle } = useChosenPeople();
  // The rows expect a whole chat, so the bare numbers are wrapped in one. `refusalToJoin` looks at
  // `chatContainIDs` first: a number in `groupMembers` gives "member", and its row is disabled
  // with that reason as subtitle.
  const members = toChatDetails({ chatContainIDs: groupMembers });

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("ADD_MEMBERS")}
        showText
        onBack={() => callCallback()}
      >
        <TextButton disabled={people.length === 0} onClick={() => callCallback(numbers)}>
          {translateText("ADD")}
        </TextButton>
      </SettingHeaderComponent>
      {contacts.length > 0 && (
        <SearchBarComponent
          placeholder={translateText("YARVO_NUMBER_NAME")}
          onChangeText={setSearch}
        />
      )}
      <VirtualList
        items={matching(contacts, search)}
        keyOf={(user) => user.userNumber}
        renderItem={(user) => (
          <CreateGroupComponent
            user={user}
            isChosen={numbers.includes(user.userNumber)}
            group={members}
            onToggle={toggle}
          />
        )}
        empty={
          !isLoading && (
            <EmptyState
              icon="Contacts"
              text={translateText(search ? "NOTHING_FOUND" : "NO_FRIENDS")}
            />
          )
        }
      />
      <ChosenPeople people={people} onRemove={toggle} />
    </Screen>
  );
}
