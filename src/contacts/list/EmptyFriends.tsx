/*
 * Fills the place of the rows when a list of contacts has none to show. A search without a match
 * gets one line and no buttons; an empty address book gets advice and the ways to add somebody.
 */
import { translateText } from "@/core/texts";
import { showAddFriendOptions } from "@/ui/home/actions/entries";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { AddContactsGradientButtons } from "../add/AddContactsGradientButtons";
import styles from "./list.module.css";

interface EmptyFriendsProps {
  /** A search found nobody. */
  searchStatus?: boolean;
  /**
   * Changes the icon and the first sentence of the advice. It has no effect when `searchStatus` is
   * set.
   */
  isForCallsPage?: boolean;
}

export function EmptyFriends({ searchStatus, isForCallsPage }: EmptyFriendsProps) {
  if (searchStatus) {
    return (
      <EmptyState icon="search" text={translateText("THIS_QUON_DOES_NOT_EXIST_IN_CONTACTS")} />
    );
  }
  const purpose = isForCallsPage ? "TO_START_CALLS" : "TO_START_TEXTING";
  // Two texts are translated apart and joined by a blank: on the calls page `TO_START_CALLS` and
  // then `AFTER_THEY_INSTALL`.
  const advice = [purpose, "AFTER_THEY_INSTALL"] as const;
  return (
    <EmptyState
      icon={isForCallsPage ? "Call" : "Contacts"}
      title={translateText("CURRENTLY_YOU_DO_NOT")}
      text={advice.map((key) => translateText(key)).join(" ")}
      className={styles.empty}
    >
      <AddContactsGradientButtons disableFullScreen />
      <AppButton iconName="Plus-01" onClick={showAddFriendOptions}>
        {translateText("ADD_CONTACTS")}
      </AppButton>
    </EmptyState>
  );
}
