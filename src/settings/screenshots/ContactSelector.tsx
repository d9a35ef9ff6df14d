/*
 * Keeps a draft selection of user numbers over the contact list. Search narrows the rows but not
 * the draft, so people who are filtered out stay chosen. Each tap replaces the draft through the
 * list helpers, and the rows are then sorted again with the chosen ones on top. The caller gets
 * the draft once, just before the screen is left.
 */
import { useState } from "react";
import { matching } from "@/contacts/list/search";
import { useContacts } from "@/contacts/list/useContacts";
import { ContactChoice } from "@/contacts/picker/ContactChoice";
import { type TextKey, translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { unlessSecondTap } from "@/ui/kit/gestures/doubleTap";
import { VirtualList } from "@/ui/kit/rows/VirtualList";
import { useLeave } from "@/ui/shell/navigation/place";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { toggled, toggledAll } from "./lists";
import styles from "./screenshots.module.css";

interface ContactSelectorProps {
  title: TextKey;
  heading: TextKey;
  /** May hold people who are no contacts any more. They stay on the list. */
  initial: readonly string[];
  /**
   * Shows the button that selects or deselects all rows at once.
   */
  offersAll?: boolean;
  /**
   * Gets the complete selection, not the difference, in the order of choosing. Starting from "1",
   * "2", taking "1" off and adding it again hands back "2", "1".
   */
  onDone(numbers: readonly string[]): void;
}

/** Chooses contacts. Only "Done" hands them back. */
export function ContactSelector(props: ContactSelectorProps) {
  const { contacts, isLoading } = useContacts();
  const leave = useLeave();
  const [search, setSearch] = useState("");
  // The initial list is read on the first render only; a later change of the prop doesn't touch
  // the draft. Numbers that are no contacts have no row, yet they are in the count shown and are
  // handed back.
  const [chosen, setChosen] = useState(props.initial);
  const isChosen = ({ userNumber }: FriendProfile) => chosen.includes(userNumber);
  const found = matching(contacts, search);
  // Both parts keep the order of the search result. For Ann, Ben and Cid with only Cid chosen, the
  // rows are Cid, Ann, Ben.
  const rows = [...found.filter(isChosen), ...found.filter((user) => !isChosen(user))];
  // Only the rows that match the search. Select all adds these and deselect all takes off just
  // these, whatever else is chosen.
  const numbers = rows.map(({ userNumber }) => userNumber);
  // The length check matters because every is true for an empty array, so a search without a match
  // would offer to deselect.
  const areAllChosen = rows.length > 0 && rows.every(isChosen);

  function done(): void {
    // Handed over before leaving, so the caller has the selection by the time its own screen is
    // back.
    props.onDone(chosen);
    leave?.();
  }

  return (
    <Screen>
      <SettingHeaderComponent title={translateText(props.title)} onBack={leave}>
        <TextButton onClick={done}>{translateText("DONE")}</TextButton>
      </SettingHeaderComponent>
      {contacts.length > 0 && (
        <>
          <SearchBarComponent
            placeholder={translateText("SEARCH_CONTACTS")}
            onChangeText={setSearch}
          />
          <div className={styles.heading}>
            <h2>
              {translateText(props.heading)}
              {chosen.length > 0 && <small>{translateText("COUNT_SELECTED", chosen.length)}</small>}
            </h2>
            {props.offersAll && (
              <TextButton onClick={() => setChosen(toggledAll(chosen, numbers))}>
                {translateText(areAllChosen ? "DESELECT_ALL" : "SELECT_ALL")}
              </TextButton>
            )}
          </div>
        </>
      )}
      <VirtualList
        items={rows}
        keyOf={(user) => user.userNumber}
        renderItem={(user) => (
          <ContactChoice
            user={user}
            subtitle={user.hideQuon ? formatNumber(user.userNumber) : undefined}
            isSelected={isChosen(user)}
            // The row moves among the others, and the next one comes to its place.
            onClick={unlessSecondTap(() => setChosen(toggled(chosen, user.userNumber)))}
          />
        )}
        empty={
          !isLoading && <EmptyState icon="Contacts" text={translateText("NO_CONTACTS_FOUND")} />
        }
      />
    </Screen>
  );
}
