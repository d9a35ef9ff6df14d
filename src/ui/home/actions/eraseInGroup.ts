import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isAdmin } from "@/core/helpers/people";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { deleteGroupMessageIfNotAdmin } from "@/services/chat/contents";
import {
  deleteGroupMessageIfAdmin,
  deleteMyGroupMessagesFromEveryWhere,
} from "@/services/menus/erasing";
import type { ChatDetails } from "@/wire/records/conversation";
import { choose } from "./choose";

async function eraseMine({ chatId }: ChatDetails, question: TextKey): Promise<boolean> {
  const me = requireCurrentUser();
  if (!(await alertService.ask({ title: "Yarvo", message: translateText(question) }))) return false;
  await dbService.deleteParticipantMessagesByGroupId(me, chatId);
  await dbService.setLastMessageOnMessageDelete(chatId);
  return true;
}

/** Each tells whether it erased anything. */
const ERASURES = {
  ERASE_ALL_MESSAGES_EVERYWHERE: deleteGroupMessageIfAdmin,
  async ERASE_ALL_MESSAGES_FROM_MY_DEVICE(group: ChatDetails) {
    await deleteGroupMessageIfNotAdmin(group);
    return true;
  },
  async ERASE_MY_MESSAGES_EVERYWHERE(group: ChatDetails) {
    const isErased = await eraseMine(group, "ALERT_DELETE_MY_MESSAGES_EVERYWHERE");
    if (isErased) await deleteMyGroupMessagesFromEveryWhere(group);
    return isErased;
  },
  ERASE_MY_MESSAGES_FROM_MY_DEVICE: (group: ChatDetails) =>
    eraseMine(group, "ALERT_DELETE_MY_MESSAGES_LOCAL"),
};

const FOR_MEMBERS = [
  "ERASE_ALL_MESSAGES_FROM_MY_DEVICE",
  "ERASE_MY_MESSAGES_EVERYWHERE",
  "ERASE_MY_MESSAGES_FROM_MY_DEVICE",
] as const;
const FOR_ADMINS = ["ERASE_ALL_MESSAGES_EVERYWHERE", ...FOR_MEMBERS] as const;

export async function askToEraseInGroup(group: ChatDetails): Promise<void> {
  const choice = await choose<keyof typeof ERASURES>(isAdmin(group) ? FOR_ADMINS : FOR_MEMBERS);
  if (!choice || !(await ERASURES[choice](group))) return;
  alertService.show(`${group.groupName} ${translateText("GROUP_MESSAGES_DELETED")}`);
}
