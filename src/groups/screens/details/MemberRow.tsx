/*
 * Draws one person in a group's member list, with his name, his standing and, where allowed, his
 * number. What is shown depends on the viewer as much as on the member: `showsNumber` decides
 * about the number, `memberStatus` about the standing, and `isOpen` about whether a tap does
 * anything. An open row leads to `GroupMemberInfoModal` with the two ids, and the sheet looks up
 * the rest for itself.
 */
import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import { emitModalData } from "@/core/modals";
import { notesText, translateText } from "@/core/texts";
import { hasSavedName, nameOf } from "@/ui/chat/bubbles/people/names";
import { usePerson } from "@/ui/chat/bubbles/people/usePerson";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { formatNumber } from "@/wire/numbers";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./details.module.css";
import { memberStatus } from "./memberRules";

interface MemberRowProps {
  group: ChatDetails;
  userNumber: string;
  isOnline: boolean;
}

function showsNumber(viewerIsAdmin: boolean, member: FriendProfile | undefined): boolean {
  // Despite its name, `hideQuon` is true while the number may be shown.
  if (!member?.hideQuon) return false;
  // An admin sees the number without knowing the member. Others need the tie both ways: he is in
  // their contacts and they are his friend.
  return viewerIsAdmin || (member.isInMyContacts && member.imHisFriend);
}

/** A member, or somebody who was asked. A tap leads to what can be done about him. */
export function MemberRow({ group, userNumber, isOnline }: MemberRowProps) {
  // `currentUserNumber` is passed uncalled, so React calls it once when the row mounts and keeps
  // the answer.
  const [me] = useState(currentUserNumber);
  // May be missing; the row is then drawn without a name and can't be opened.
  const member = usePerson(userNumber);
  const isMe = userNumber === me;
  const viewerIsAdmin = group.admin.includes(me);
  const status = memberStatus(group, me, userNumber);
  const isGone = group.rejectedUsers.includes(userNumber);
  // Nobody opens his own row. An admin opens that of any other known person, even one who
  // declined, while other viewers open only their contacts, and not those who declined.
  const isOpen = !isMe && member && (viewerIsAdmin || (member.isInMyContacts && !isGone));
  // A part that doesn't apply arrives as false or undefined. One's own number is passed whatever
  // `showsNumber` would say.
  const details = notesText(
    (isMe || showsNumber(viewerIsAdmin, member)) && formatNumber(userNumber),
    status && translateText(status),
  );

  return (
    <button
      type="button"
      className={styles.member}
      disabled={!isOpen}
      data-testid={`groupUser_${userNumber}`}
      onClick={() =>
        emitModalData("GroupMemberInfoModal", true, { groupId: group.chatId, userNumber })
      }
    >
      <FirstCharComponent
        user={member}
        size={40}
        isFromGroup
        {...(isOnline && { className: styles.online })}
      />
      <span className="grow">
        <b
          className={classNames("one-line", member && !hasSavedName(member) && styles.unsaved)}
          dir="auto"
        >
          {isMe ? translateText("ME") : member && nameOf(member)}
        </b>
        <small className="quon">{details}</small>
        {isOnline && <span className="unseen">{translateText("ONLINE")}</span>}
      </span>
      {isOpen && <Icon name="caret-right" size={16} />}
    </button>
  );
}
