/*
 * Lists the chats under an offline lock and lets each be unlocked from its row. The list comes
 * with the route and is then kept in local state, where a row goes once `liftOfflineLock` calls
 * back. Each row reads its own friend record, so the list appears at once and names fill in
 * afterwards.
 */
import { useEffect, useState } from "react";
import { PersonWithButton } from "@/contacts/list/PersonWithButton";
import { liftOfflineLock } from "@/contacts/openOfflineLock";
import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { askModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { nameOf } from "@/ui/chat/bubbles/people/names";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { partnerInChat } from "@/wire/chatId";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { SettingPage } from "../page/SettingPage";
import styles from "./privacy.module.css";

declare module "@/core/navigation" {
  interface RouteParams {
    OfflineLockedList: { lockedContacts: readonly ConversationRecord[] } | undefined;
  }
}

function OfflineLockedContact({ userNumber, unlock }: { userNumber: string; unlock(): void }) {
  // Stays null until the record is read, and also if reading fails. The row then works with the
  // bare number, so unlocking doesn't depend on the name.
  const [friend, setFriend] = useState<FriendProfile | null>(null);
  useEffect(() => {
    inBackground("Reading a friend", getFriendFromNativeSettings(userNumber).then(setFriend));
  }, [userNumber]);
  // An empty name makes the label for screen readers fall back on the number, so that the buttons
  // can still be told apart.
  const name = friend ? nameOf(friend) : "";
  return (
    <PersonWithButton
      user={friend ?? { userNumber, userName: "" }}
      name={name}
      aria-label={translateText("UNLOCK_NAMED", name || userNumber)}
      onClick={unlock}
    >
      {translateText("UNLOCK")}
    </PersonWithButton>
  );
}

/** The chats that this account keeps closed without a connection. */
export function OfflineLockedList({ params }: ScreenProps<"OfflineLockedList">) {
  // The route's list is only the starting value: later changes to the params don't reach the rows.
  const [locked, setLocked] = useState(() => params?.lockedContacts ?? []);

  return (
    <SettingPage title="OFFLINE_LOCKED_QUONS">
      {locked.length === 0 && (
        <EmptyState
          icon="offlineLockG"
          text={translateText("NO_OFFLINE_LOCKED_CONVERSATIONS_YET")}
        />
      )}
      {locked.map((chat) => {
        // A chat id names both sides, so the own number is needed to find the other one. If none
        // is found, the row stays with an empty number. Removal goes by the chat object and not by
        // this number, so it takes out just the one row.
        const userNumber = partnerInChat(chat.chatId, requireCurrentUser()) ?? "";
        return (
          <OfflineLockedContact
            key={chat.chatId}
            userNumber={userNumber}
            unlock={() =>
              liftOfflineLock(userNumber, () =>
                setLocked((chats) => chats.filter((other) => other !== chat)),
              )
            }
          />
        );
      })}
      <TextButton
        className={styles.more}
        onClick={() => void askModal("OfflineLockInfoMdoal", "callBack", {})}
      >
        {translateText("LEARN_MORE")} <span aria-hidden>›</span>
      </TextButton>
    </SettingPage>
  );
}
