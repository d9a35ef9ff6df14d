import { translateText } from "@/core/texts";
import { showAddFriendOptions } from "@/ui/home/actions/entries";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { AddContactsGradientButtons } from "../add/AddContactsGradientButtons";
import styles from "./list.module.css";

interface EmptyFriendsProps {
  /** A search found nobody. */
  searchStatus?: boolean;
  isForCallsPage?: boolean;
}

export function EmptyFriends({ searchStatus, isForCallsPage }: EmptyFriendsProps) {
  if (searchStatus) {
    return (
      <EmptyState icon="search" text={translateText("THIS_QUON_DOES_NOT_EXIST_IN_CONTACTS")} />
    );
  }
  return (
    <div className={styles.empty}>
      <Engraving icon={isForCallsPage ? "Call" : "Contacts"} className={styles.faint} />
      <div>
        <h2 className={styles.emptyTitle}>{translateText("CURRENTLY_YOU_DO_NOT")}</h2>
        <p className="secondary">
          {translateText(isForCallsPage ? "TO_START_CALLS" : "TO_START_TEXTING")}{" "}
          {translateText("FIRST_YOU_NEED")} {translateText("AFTER_THEY_INSTALL")}
        </p>
      </div>
      <AddContactsGradientButtons disableFullScreen />
      <AppButton iconName="Plus-01" onClick={showAddFriendOptions}>
        {translateText("ADD_CONTACTS")}
      </AppButton>
    </div>
  );
}
