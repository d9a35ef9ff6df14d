/** Nothing in the app calls these. They are part of what this room offers. */

import { ifTechSupport, isSpecialNumber } from "@/core/helpers/people";
import { useIsInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { YarvoNumberFormator } from "@/ui/kit/marks/YarvoNumberFormator";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./rows/rows.module.css";

interface DetailPageBoxProps {
  otherUser: FriendProfile | null;
  iconActionCallback: (action: "CHAT" | "VIDEO" | "AUDIO") => void;
}

/**
 * `action` is both the React key and what the callback receives, so the two must differ.
 */
const CALLS = [
  { action: "VIDEO", icon: "Video-01", label: "PREVIEW_VIDEO_CALL" },
  { action: "AUDIO", icon: "Call-01", label: "PREVIEW_AUDIO_CALL" },
] as const;

/** A partner's name and number, with the ways to reach them. */
export function DetailPageBox({ otherUser, iconActionCallback }: DetailPageBoxProps) {
  // Stands before the early return, since React needs the same hooks in the same order on every
  // render. It disables only the call buttons, so a chat can still be opened during a call.
  const isBusy = useIsInCall();
  if (!otherUser) return null;
  const { userNumber, userName, userAlias, isInMyContacts } = otherUser;
  // A special number shows its alias in bold and no number below. The bold line asks for this
  // first, so it would win over support if both held.
  const isSpecial = isSpecialNumber(userNumber);
  const isSupport = ifTechSupport(userNumber);
  const isPerson = !isSpecial && !isSupport;
  // Matters only outside the contacts, since a contact appears under `userName`. A person's alias
  // is left out when they have blocked the user and `imHisFriend` is off; with that on, it shows
  // in spite of the block.
  const showsAlias = isPerson && (otherUser.imHisFriend || !otherUser.isBlockedByFriend);
  return (
    <div className={styles.detailBox}>
      <div className={styles.details}>
        {isInMyContacts ? <h2>{userName}</h2> : showsAlias && <i>{userAlias}</i>}
        <b>{isSpecial ? userAlias : translateText(isSupport ? "TECH_SUPPORT" : "QUON_LABEL")}</b>
        {!isSpecial && <YarvoNumberFormator number={userNumber} />}
      </div>
      <IconButton
        name="Message-01"
        variant="accent"
        label={translateText("OPEN_CHAT")}
        onClick={() => iconActionCallback("CHAT")}
      />
      {isPerson &&
        CALLS.map(({ action, icon, label }) => (
          <IconButton
            key={action}
            name={icon}
            variant="accent"
            label={translateText(label)}
            disabled={isBusy}
            onClick={() => iconActionCallback(action)}
          />
        ))}
    </div>
  );
}
