/*
 * Draws one contact as a row with message and call buttons, and with further actions behind a
 * swipe. A hook builds the removing actions and owns the busy flag, which the row uses to block
 * the swipe and show a spinner. The services do the actual work; the row passes them the record
 * and tells its parent through `onRemoved` when one has succeeded. The same row also serves for
 * choosing somebody, and then a tap opens the chat instead of the profile.
 */
import { useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { isSpecialNumber } from "@/core/helpers/people";
import { requireSocketConnection } from "@/core/server/connection";
import { translateText } from "@/core/texts";
import { createChatID } from "@/messaging/friends/lookup";
import { openQuickChat } from "@/services/chat/opening";
import { toggleBlock } from "@/services/contacts/blocking";
import { setFavorite } from "@/services/contacts/favorites";
import { removeFriend } from "@/services/contacts/removal";
import { showProfile } from "@/services/contacts/showProfile";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { type SwipeAction, SwipeRow } from "@/ui/kit/rows/SwipeRow";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { CallShortcut } from "../CallShortcut";
import { callContact } from "../calling";
import styles from "./list.module.css";

interface FriendsComponentProps {
  user: FriendProfile;
  hideMessageOption?: boolean;
  hideCallOptions?: boolean;
  /** For choosing somebody: the row has no actions behind it. */
  isNewMessage?: boolean;
  /** The contact was blocked or removed, and is about to leave the list. */
  onRemoved?: () => void;
}

function favoriteAction({ isFavorite, userNumber }: FriendProfile): SwipeAction {
  return {
    label: translateText(isFavorite ? "UN_FAVORITE" : "FAVORITE_1"),
    icon: isFavorite ? "favoriteFilledIcon" : "favoriteUnFilledIcon",
    color: "var(--glow)",
    // The favourite is kept under the chat ID, not the bare number. The new value is the opposite
    // of what this render showed, and a rejection ends in an alert.
    onPress: () =>
      setFavorite(createChatID(userNumber), !isFavorite).catch((error) =>
        alertFailure("Changing a favourite", error),
      ),
  };
}

function useRemovalActions(user: FriendProfile, onRemoved?: () => void) {
  // Raised only when `removeFriend` reports through `onLoading` that it has begun, not at the
  // press, so the row stays as it is until then.
  const [isBusy, setBusy] = useState(false);

  // Serves two actions: `false` terminates and `true` deletes. Without a connection nothing
  // starts. The flag is lowered whatever status comes back, but only "ok" tells the parent.
  async function remove(isDelete: boolean): Promise<void> {
    if (!requireSocketConnection()) return;
    const { status } = await removeFriend(user, { isDelete, onLoading: () => setBusy(true) });
    setBusy(false);
    if (status === "ok") onRemoved?.();
  }

  // The connection is checked here only before a block; for somebody already blocked,
  // `toggleBlock` is called at once. A falsy result means `onRemoved` stays silent.
  async function block(): Promise<void> {
    if (!user.isBlockedByMe && !requireSocketConnection()) return;
    if (await toggleBlock(user)) onRemoved?.();
  }

  // These two are kept apart from deletion because official accounts don't get them.
  const cutOff: SwipeAction[] = [
    {
      label: translateText("SWIPE_TERMINATE"),
      icon: "Terminate-01",
      color: "var(--swipe-terminate)",
      destructive: true,
      onPress: () => remove(false),
    },
    {
      label: translateText(user.isBlockedByMe ? "SWIPE_UNBLOCK" : "SWIPE_BLOCK"),
      icon: "Block-01",
      color: "var(--swipe-block)",
      destructive: !user.isBlockedByMe,
      onPress: block,
    },
  ];
  const deletion: SwipeAction = {
    label: translateText("DELETE"),
    icon: "Delete-01",
    onPress: () => remove(true),
  };
  // An official number is left with Delete alone; anybody else has Terminate, Block or Unblock,
  // and Delete, in that order.
  const isOfficial = isSpecialNumber(user.userNumber, true);
  return { isBusy, actions: isOfficial ? [deletion] : [...cutOff, deletion] };
}

/** The row of every list of contacts. */
export function FriendsComponent({ user, ...props }: FriendsComponentProps) {
  const { userNumber, userName } = user;
  // Has to stay above the early return: React needs the same hooks at every render, and a contact
  // can leave the address book while the row is mounted.
  const { isBusy, actions } = useRemovalActions(user, props.onRemoved);
  // A record that is no longer a contact draws nothing, even if the list still passes it.
  if (!user.isInMyContacts) return null;

  const openChat = () => openQuickChat(createChatID(userNumber), user);
  const openProfile = () => showProfile({ otherUser: user, otherUserNumber: userNumber });
  // `callContact` places an audio call unless told otherwise, so only the video button passes
  // `false`.
  const shortcuts = (
    <>
      {!props.hideMessageOption && (
        <IconButton
          name="Message"
          variant="accent"
          label={translateText("MESSAGE_TO", userName)}
          onClick={openChat}
        />
      )}
      {!props.hideCallOptions && (
        <>
          <CallShortcut isVideo name={userName} onClick={() => callContact(user, false)} />
          <CallShortcut name={userName} onClick={() => callContact(user)} />
        </>
      )}
    </>
  );

  // While a removal runs, the swipe is off and the spinner takes the place of the shortcuts, so
  // neither a second removal nor a call can be started from them. For choosing, the swipe is off
  // throughout.
  return (
    <SwipeRow
      label={userName}
      disabled={props.isNewMessage || isBusy}
      leadingActions={[favoriteAction(user)]}
      actions={actions}
    >
      <ListRow
        className={styles.row}
        data-testid={`friendsComponent_${userNumber}`}
        leading={<FirstCharComponent user={user} size={45} />}
        title={userName}
        // Despite its name, the flag is on for a contact who lets the number be seen.
        subtitle={
          user.hideQuon && <span className="quon one-line">{formatNumber(userNumber)}</span>
        }
        actions={isBusy ? <ActivityIndicator className={styles.busy} /> : shortcuts}
        onClick={props.isNewMessage ? openChat : openProfile}
      />
    </SwipeRow>
  );
}
