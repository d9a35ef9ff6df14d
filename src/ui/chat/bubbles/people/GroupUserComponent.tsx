import { currentUserNumber } from "@/core/account";
import { translateText } from "@/core/texts";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import type { Marks } from "../../message/deliveryMarks";
import { SentDeliverDots } from "../marks/BubbleMeta";
import { memberNameOf } from "./names";
import styles from "./people.module.css";
import { usePerson } from "./usePerson";

interface MemberProps {
  user: string;
  isLastIndex?: boolean;
  /** Gets the bare number of a member who couldn't be looked up. */
  callBack?: (member: FriendProfile | string) => void;
  /** A row of a delivery list: a mark takes the number's place. */
  isFromResend?: boolean;
  showDeliveredStatus?: boolean;
  /** "failed", "sending", "sent", or anything else for delivered. */
  sentStatus?: string;
}

const MARKS: Readonly<Record<string, Marks>> = {
  failed: [false, false, false],
  sending: [true, false, false],
  sent: [true, true, false],
};

function Delivery({ showDeliveredStatus, sentStatus = "" }: MemberProps) {
  if (!showDeliveredStatus) {
    return <span className={styles.undelivered}>{translateText("NOT_DELIVERED")}</span>;
  }
  return (
    <span className={styles.delivery}>
      <SentDeliverDots marks={MARKS[sentStatus] ?? [true, true, true]} />
    </span>
  );
}

/** One member in a list of a group's members. */
export function GroupUserComponent(props: MemberProps) {
  const { user, isLastIndex, callBack, isFromResend } = props;
  const member = usePerson(user);
  const isMe = user === currentUserNumber();
  const isMutual = isMe || Boolean(member?.isInMyContacts && member.imHisFriend);
  // Despite its name, `hideQuon` is true for a member who lets the number be shown.
  const showsNumber = isMe || (isMutual && member?.hideQuon);

  return (
    <button
      type="button"
      className={classNames(styles.member, !isLastIndex && styles.ruled)}
      onClick={() => callBack?.(member ?? user)}
    >
      <FirstCharComponent user={member} size={40} isFromGroup />
      <span
        data-testid="groupMembersList_Text_1"
        className={classNames("grow one-line", !isMutual && styles.unsaved)}
      >
        {isMe ? translateText("ME") : member && memberNameOf(member)}
      </span>
      {isFromResend ? (
        <Delivery {...props} />
      ) : (
        showsNumber && <small className="quon secondary">{formatNumber(user)}</small>
      )}
    </button>
  );
}
