/*
 * Shows a person who may or may not be a contact, and offers the actions that fit. Saved, support
 * and special numbers decide the name, the subtitle and the buttons. Writing and calling go
 * through the card actions, adding goes through the screen for numbers, and the last two can hand
 * back a newer record, which the card keeps and draws in place of the one it was given.
 */
import { useState } from "react";
import { inBackground } from "@/core/debugLog";
import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { isFriend } from "@/messaging/friends/lookup";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { openAddByNumber } from "../add/ways";
import { CallShortcut } from "../CallShortcut";
import { callFromCard, writeTo } from "./cardActions";
import styles from "./lookup.module.css";

interface CardProps {
  user: FriendProfile;
  /** Only the button that writes to a caller. */
  isFromCall?: boolean;
  /**
   * Reaches the message button only.
   */
  disabled?: boolean;
}

/** Somebody who was found by number, with the ways to reach them and to add them. */
export function DiretMesageComponent({ user: given, isFromCall, disabled }: CardProps) {
  const [changed, setChanged] = useState<FriendProfile>();
  // The newer record counts only while it belongs to the person given. If the parent passes
  // somebody else, the old copy is ignored without having to be reset.
  const user = changed?.userNumber === given.userNumber ? changed : given;

  const { userNumber } = user;
  const number = formatNumber(userNumber);
  const isSupport = ifTechSupport(userNumber);
  const isSaved = isFriend(user);
  const takesCalls = !isSpecialNumber(userNumber, true);
  // Support goes by its alias if it has one. Otherwise a saved contact shows the stored name and a
  // stranger the formatted number.
  const name = (isSupport && user.userAlias) || (isSaved ? user.userName : number);

  const write = () => inBackground("Opening a chat", writeTo(user));
  // Returns a handler for the chosen kind of call. `setChanged` receives the record after an
  // unblock, so the card and the next press no longer work from the blocked one.
  const call = (isAudio: boolean) => () => callFromCard(user, isAudio, setChanged);
  const add = () =>
    openAddByNumber({
      isIamHisFriend: user.imHisFriend,
      prefilledNumber: userNumber,
      prefilledName: user.userAlias,
      // An answer without `data` leaves the card as it was.
      callback: ({ data }) => data && setChanged(data),
    });

  const messageButton = (
    <IconButton
      name="Message"
      variant={isFromCall ? "filled" : "accent"}
      label={translateText("MESSAGE_TO", name)}
      disabled={disabled}
      onClick={write}
    />
  );
  if (isFromCall) return messageButton;

  // A stranger's number is already the title, so the subtitle says they are not a contact. Audio
  // calls are open to strangers, video needs a saved contact, and special numbers get neither.
  return (
    <ListRow
      className={styles.card}
      data-testid="directMsgComponent"
      leading={<FirstCharComponent user={user} size={45} />}
      title={name}
      subtitle={isSaved || isSupport ? number : translateText("NOT_IN_YOUR_CONTACTS")}
      onClick={write}
      actions={
        <>
          {messageButton}
          {takesCalls && <CallShortcut name={name} onClick={call(true)} />}
          {takesCalls && isSaved && <CallShortcut isVideo name={name} onClick={call(false)} />}
          {!isSaved && !isSpecialNumber(userNumber) && (
            <IconButton
              name="addContact"
              variant="accent"
              label={translateText("ADD_TO_CONTACTS")}
              onClick={add}
            />
          )}
        </>
      }
    />
  );
}
