import { useEffect, useState } from "react";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { getFriendFromNativeSettings } from "@/messaging/friends/lookup";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { useChat } from "../session/context";
import { keepCaret } from "./ChatsendIcon";
import styles from "./composer.module.css";
import type { Member } from "./composition";

interface MentionProps {
  callBack(member: Member): void;
}

function MemberRow({ userNumber, callBack }: MentionProps & { userNumber: string }) {
  const [user, setUser] = useState<FriendProfile | null>();
  useEffect(() => {
    inBackground("Naming a member", getFriendFromNativeSettings(userNumber).then(setUser));
  }, [userNumber]);

  const name = user?.isInMyContacts && user.imHisFriend ? user.userName : user?.userAlias;
  const userName = name || formatNumber(userNumber);
  return (
    <li>
      <button
        type="button"
        className={styles.member}
        onMouseDown={keepCaret}
        onClick={() => callBack({ userName, userNumber })}
      >
        <FirstCharComponent user={user} size={32} isFromGroup />
        <span className="one-line">{userName}</span>
      </button>
    </li>
  );
}

/** The members of a group that an "@" can name. */
export function MentionModal({ callBack }: MentionProps) {
  const me = useChat((state) => state.me);
  const others = useChat(({ chat }) => chat.chatContainIDs).filter((id) => id && id !== me);
  if (others.length === 0) return null;
  return (
    <div className={styles.members} data-testid="mentionModal_View_1">
      <ul aria-label={translateText("MENTION_A_MEMBER")} data-testid="mentionModal_FlatList_1">
        {others.map((userNumber) => (
          <MemberRow key={userNumber} userNumber={userNumber} callBack={callBack} />
        ))}
      </ul>
    </div>
  );
}
