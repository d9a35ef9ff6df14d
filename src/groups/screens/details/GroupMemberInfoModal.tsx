import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isSpecialNumber } from "@/core/helpers/people";
import { emitModalData, type PropsOfModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { memberNameOf } from "@/ui/chat/bubbles/people/names";
import { openProfile } from "@/ui/chat/bubbles/people/openProfile";
import { usePerson } from "@/ui/chat/bubbles/people/usePerson";
import { CallButtons } from "@/ui/chat/header/CallButtons";
import { changeBlock } from "@/ui/home/actions/people";
import { attempt } from "@/ui/kit/attempt";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import type { IconName } from "@/ui/kit/icons/Icon";
import { GroupOptionItem, OptionGroup } from "@/ui/kit/rows/GroupOptionItem";
import { formatNumber } from "@/wire/numbers";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { useGroupRow } from "../useGroupRow";
import styles from "./details.module.css";
import { type MemberOption, memberOptions } from "./memberRules";

declare module "@/core/modals" {
  interface ModalProps {
    GroupMemberInfoModal: { groupId: string; userNumber: string; callBack?(): void };
  }
}

interface Choice {
  icon: IconName;
  destructive?: true;
  /** Asked first, with the member's name. */
  question?: TextKey;
  run(group: ChatDetails, member: FriendProfile): Promise<unknown>;
}

async function shareContact(contactInfo: FriendProfile): Promise<void> {
  const callback = () => emitModalData("ShareContactModal", false);
  emitModalData("ShareContactModal", true, { shareThisContact: true, contactInfo, callback });
}

const CHOICES: Record<MemberOption, Choice> = {
  VIEW_PROFILE: { icon: "contactsUnFilled", run: (_, { userNumber }) => openProfile(userNumber) },
  SHARE_CONTACT: { icon: "Share", run: (_, member) => shareContact(member) },
  ADD_AS_ADMIN: {
    icon: "Select",
    run: ({ chatId }, { userNumber }) => groupActions.inviteAdmin(chatId, userNumber),
  },
  REMOVE_AS_ADMIN: {
    icon: "ParticipantDisable",
    destructive: true,
    run: ({ chatId }, { userNumber }) => groupActions.removeAdmin(chatId, userNumber),
  },
  REMOVE_FROM_GROUP: {
    icon: "DeleteRed",
    destructive: true,
    question: "ARE_YOU_SURE_YOU_WANT_TO_REMOVE",
    run: ({ chatId }, { userNumber }) => groupActions.removeMember(chatId, userNumber),
  },
  CANCEL_INVITATION: {
    icon: "close",
    destructive: true,
    question: "ASK_WITHDRAW_INVITATION",
    run: ({ chatId }, { userNumber }) => groupActions.cancelInvitation(chatId, userNumber),
  },
  BLOCK: { icon: "BlockedRed", destructive: true, run: (_, member) => changeBlock(member) },
};

const close = () => emitModalData("GroupMemberInfoModal", false);

export function GroupMemberInfoModal({
  groupId,
  userNumber,
}: PropsOfModal<"GroupMemberInfoModal">) {
  const group = useGroupRow(groupId);
  const member = usePerson(userNumber);
  if (!group || !member) return null;
  const name = memberNameOf(member);
  const canCall =
    !isSpecialNumber(userNumber) && !member.isBlockedByMe && !member.isBlockedByFriend;

  async function choose(option: MemberOption): Promise<void> {
    if (!group || !member) return;
    const { question, run } = CHOICES[option];
    close();
    const message = question && translateText(question, name);
    if (message && !(await alertService.ask({ title: "Yarvo", message, style: "destructive" }))) {
      return;
    }
    await attempt(`The member's option ${option}`, () => run(group, member));
  }

  return (
    <div className={styles.sheet}>
      <header className={styles.who}>
        <FirstCharComponent user={member} size={48} />
        <span className="grow">
          <b className="one-line" dir="auto">
            {name}
          </b>
          {member.hideQuon && <small className="quon">{formatNumber(userNumber)}</small>}
        </span>
        {canCall && <CallButtons person={member} />}
      </header>
      <OptionGroup className={styles.options}>
        {memberOptions(group, currentUserNumber(), userNumber).map((option) => (
          <GroupOptionItem
            key={option}
            buttonText={translateText(
              option === "BLOCK" && member.isBlockedByMe ? "UNBLOCK" : option,
            )}
            iconName={CHOICES[option].icon}
            destructive={CHOICES[option].destructive === true}
            onClick={() => choose(option)}
          />
        ))}
      </OptionGroup>
    </div>
  );
}
