/** What leads out of a group, with what is asked first. Each tells whether it happened. */
import { alertService } from "@/core/alerts";
import { isAdmin } from "@/core/helpers/people";
import { type TextKey, translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { mustNameAdminFirst } from "@/groups/actions/leaving";
import { openQuickGroupChat } from "@/services/chat/opening";
import type { ChatDetails } from "@/wire/records/conversation";
import { openGroupDetails } from "../openers";

const isSure = (question: TextKey, confirmText: TextKey) =>
  alertService.ask({
    title: "Yarvo",
    message: translateText(question),
    confirmText: translateText(confirmText),
    style: "destructive",
  });

function mayGo(group: ChatDetails): boolean {
  if (!mustNameAdminFirst(group)) return true;
  alertService.show(translateText("NAME_ADMIN_FIRST"));
  return false;
}

export async function askToLeave(group: ChatDetails): Promise<boolean> {
  if (!mayGo(group) || !(await isSure("LEAVE_GROUP_TEXT", "LEAVE_GROUP"))) return false;
  await groupActions.leave(group.chatId);
  return true;
}

/** Leads the only admin to the group's page, where he names another. */
export async function askToLeaveFromList(group: ChatDetails): Promise<boolean> {
  if (!mustNameAdminFirst(group)) return askToLeave(group);
  const goesThere = await alertService.ask({
    title: "Yarvo",
    message: translateText("NAME_ADMIN_FIRST"),
    confirmText: translateText("GROUP_DETAILS"),
  });
  if (!goesThere) return false;
  await openQuickGroupChat(group.chatId);
  openGroupDetails(group.chatId);
  return false;
}

/** An admin ends the group for all; anybody else takes it off his own devices. */
export async function askToDelete(group: ChatDetails): Promise<boolean> {
  const isForAll = isAdmin(group);
  if (!(await isSure(isForAll ? "DELETE_GROUP_ALERT" : "DELETE_GROUP_FOR_ME", "DELETE_GROUP"))) {
    return false;
  }
  const { deleteForEveryone, deleteForMe } = groupActions;
  await (isForAll ? deleteForEveryone : deleteForMe)(group.chatId);
  return true;
}
