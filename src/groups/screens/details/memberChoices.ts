/** What can be done about a member of a group. */
import { emitModalData } from "@/core/modals";
import type { TextKey } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { showProfile } from "@/services/contacts/showProfile";
import { changeBlock } from "@/ui/home/actions/people";
import type { IconName } from "@/ui/kit/icons/Icon";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import type { MemberOption } from "./memberRules";

/**
 * `GroupMemberInfoModal` draws the row from `icon` and `destructive`, and uses `destructive` again
 * to style the question. Without a `question`, `run` starts right after the tap.
 */
interface Choice {
  icon: IconName;
  destructive?: true;
  /** Asked first, with the member's name, and the button that says yes. */
  question?: readonly [text: TextKey, yes: TextKey];
  /**
   * The group and member come in with the call, so the table holds no state and serves every
   * group.
   */
  run(group: ChatDetails, member: FriendProfile): Promise<unknown>;
}

/** Also for somebody who isn't a contact: his profile offers to add him. */
async function viewProfile(member: FriendProfile): Promise<void> {
  // Nothing is awaited, but `async` gives the promise that `run` must return and turns a throw
  // into a rejection that the caller can handle.
  showProfile({ otherUser: member, otherUserNumber: member.userNumber });
}

/**
 * The promise is done once the modal has been told to open, not when the contact has been shared.
 * The modal gets its own way to close as `callback`.
 */
async function shareContact(contactInfo: FriendProfile): Promise<void> {
  const callback = () => emitModalData("ShareContactModal", false);
  emitModalData("ShareContactModal", true, { shareThisContact: true, contactInfo, callback });
}

/**
 * As a `Record` over `MemberOption`, the table fails to compile if an option lacks its entry.
 * Which of them a viewer may use is decided in `memberOptions`, not here.
 */
export const MEMBER_CHOICES: Record<MemberOption, Choice> = {
  VIEW_PROFILE: { icon: "contactsUnFilled", run: (_, member) => viewProfile(member) },
  SHARE_CONTACT: { icon: "Share", run: (_, member) => shareContact(member) },
  // The offer can't be taken back.
  ADD_AS_ADMIN: {
    icon: "Select",
    question: ["ASK_MAKE_ADMIN", "ADD_AS_ADMIN"],
    // This sends an invitation; the member is not made an admin by the tap itself.
    run: ({ chatId }, { userNumber }) => groupActions.inviteAdmin(chatId, userNumber),
  },
  REMOVE_AS_ADMIN: {
    icon: "ParticipantDisable",
    destructive: true,
    // There is no question for this one, unlike removing somebody from the group.
    run: ({ chatId }, { userNumber }) => groupActions.removeAdmin(chatId, userNumber),
  },
  REMOVE_FROM_GROUP: {
    icon: "DeleteRed",
    destructive: true,
    question: ["ARE_YOU_SURE_YOU_WANT_TO_REMOVE", "REMOVE"],
    run: ({ chatId }, { userNumber }) => groupActions.removeMember(chatId, userNumber),
  },
  CANCEL_INVITATION: {
    icon: "close",
    destructive: true,
    question: ["ASK_WITHDRAW_INVITATION", "YES"],
    run: ({ chatId }, { userNumber }) => groupActions.cancelInvitation(chatId, userNumber),
  },
  BLOCK: { icon: "BlockedRed", destructive: true, run: (_, member) => changeBlock(member) },
};
