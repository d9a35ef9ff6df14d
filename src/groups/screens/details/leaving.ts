/** What leads out of a group, with what is asked first. Each tells whether it happened. */
import { alertService } from "@/core/alerts";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { groupActions } from "@/groups/actions";
import { mustNameAdminFirst } from "@/groups/actions/leaving";
import { groupStanding } from "@/groups/standing";
import { openQuickGroupChat } from "@/services/chat/opening";
import { withMainSpinner } from "@/services/device/spinner";
import { nameOf } from "@/ui/chat/bubbles/people/names";
import { formatNumber } from "@/wire/numbers";
import type { ChatDetails } from "@/wire/records/conversation";
import { openGroupDetails } from "../openers";

const isSure = (question: TextKey, confirmText: TextKey) =>
  alertService.ask({
    title: "Yarvo",
    message: translateText(question),
    confirmText: translateText(confirmText),
    style: "destructive",
  });

/** Why a group's only admin can't go yet. */
function whyNot({ chatContainIDs, invitedAdmins }: ChatDetails): string {
  const asked = invitedAdmins.findLast((member) => chatContainIDs.includes(member));
  if (!asked) return translateText("NAME_ADMIN_FIRST");
  const person = dbService.getFriendInPreferences(asked);
  return translateText("NAMED_ADMIN_WAITS", person ? nameOf(person) : formatNumber(asked));
}

/** The group's only admin is led to the members, to name another. */
export async function askToLeave(group: ChatDetails, showMembers: () => unknown): Promise<boolean> {
  if (mustNameAdminFirst(group)) {
    const message = whyNot(group);
    const confirmText = translateText("SELECT_GROUP_ADMIN");
    if (await alertService.ask({ title: "Yarvo", message, confirmText })) await showMembers();
    return false;
  }
  if (!(await isSure("LEAVE_GROUP_TEXT", "LEAVE_GROUP"))) return false;
  await withMainSpinner(() => groupActions.leave(group.chatId));
  return true;
}

export const askToLeaveFromList = (group: ChatDetails): Promise<boolean> =>
  askToLeave(group, async () => {
    await openQuickGroupChat(group.chatId);
    openGroupDetails(group.chatId);
  });

/** An admin ends the group for all; anybody else takes it off his own devices. */
export async function askToDelete(group: ChatDetails): Promise<boolean> {
  const standing = groupStanding(group);
  const isForAll = standing === "admin";
  const ownQuestion = standing === "member" ? "LEAVE_AND_DELETE_GROUP" : "DELETE_GROUP_FOR_ME";
  if (!(await isSure(isForAll ? "DELETE_GROUP_ALERT" : ownQuestion, "DELETE_GROUP"))) return false;
  const { deleteForEveryone, deleteForMe } = groupActions;
  const remove = isForAll ? deleteForEveryone : deleteForMe;
  await withMainSpinner(() => remove(group.chatId));
  return true;
}
