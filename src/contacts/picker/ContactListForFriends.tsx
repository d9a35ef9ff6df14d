import { useState } from "react";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Icon } from "@/ui/kit/icons/Icon";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import { ECALLSTATES } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import { matching } from "../list/search";
import { useContacts } from "../list/useContacts";
import { ContactChoice } from "./ContactChoice";
import styles from "./picker.module.css";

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

function takesInvitations({
  allowGroupsInvitation,
  imHisFriend,
  isBlockedByFriend,
}: FriendProfile) {
  return !isBlockedByFriend && (imHisFriend || allowGroupsInvitation !== ECALLSTATES.FRIENDS);
}

function Chip({ user, onRemove }: { user: FriendProfile; onRemove(): void }) {
  return (
    <button
      type="button"
      className={styles.chip}
      aria-label={translateText("REMOVE_NAMED", user.userName)}
      onClick={onRemove}
    >
      <FirstCharComponent user={user} size={45} />
      <Icon name="close-circle" size={20} className={styles.cross} />
      <span className="one-line">{user.userName}</span>
    </button>
  );
}

export function ContactListForFriends({
  callCallback,
  groupMembers = [],
}: PropsOfModal<"ContactsListForCall">) {
  const { contacts } = useContacts();
  const [search, setSearch] = useState("");
  const [chosen, setChosen] = useState<FriendProfile[]>([]);
  const numbers = chosen.map(({ userNumber }) => userNumber);

  function toggle(user: FriendProfile): void {
    const others = chosen.filter(({ userNumber }) => userNumber !== user.userNumber);
    setChosen(others.length < chosen.length ? others : [...chosen, user]);
  }

  function row(user: FriendProfile) {
    const isMember = groupMembers.includes(user.userNumber);
    const isSelected = isMember || numbers.includes(user.userNumber);
    return (
      <ContactChoice
        user={user}
        isSelected={isSelected}
        disabled={isMember || !takesInvitations(user)}
        onClick={() => toggle(user)}
      />
    );
  }

  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("ADD_MEMBER")}
        showText
        onBack={() => callCallback()}
      >
        <TextButton disabled={chosen.length === 0} onClick={() => callCallback(numbers)}>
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
        renderItem={row}
        empty={
          <EmptyState
            icon="Contacts"
            text={translateText(search ? "NOTHING_FOUND" : "NO_FRIENDS")}
          />
        }
      />
      {chosen.length > 0 && (
        <div className={styles.chosen}>
          {chosen.map((user) => (
            <Chip key={user.userNumber} user={user} onRemove={() => toggle(user)} />
          ))}
        </div>
      )}
    </Screen>
  );
}
