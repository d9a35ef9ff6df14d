import { alertService } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { isSocketConnected } from "@/core/state/socket";
import { type TextKey, translateText } from "@/core/texts";
import { groupActions } from "@/groups/actions";
import { groupStanding } from "@/groups/standing";
import type { ChatDetails } from "@/wire/records/conversation";
import { choose } from "./choose";

interface Erasure {
  question: TextKey;
  erase(groupId: string): Promise<unknown>;
}

const ERASURES = {
  ERASE_ALL_MESSAGES_EVERYWHERE: {
    question: "ALERT_DELETE_ALL_MESSAGES_EVERYWHERE",
    erase: groupActions.eraseAllForEveryone,
  },
  ERASE_ALL_MESSAGES_FROM_MY_DEVICE: {
    question: "ALERT_DELETE_ALL_MESSAGES_LOCAL",
    erase: groupActions.eraseAllForMe,
  },
  ERASE_MY_MESSAGES_EVERYWHERE: {
    question: "ALERT_DELETE_MY_MESSAGES_EVERYWHERE",
    erase: groupActions.eraseOwnForEveryone,
  },
  ERASE_MY_MESSAGES_FROM_MY_DEVICE: {
    question: "ALERT_DELETE_MY_MESSAGES_LOCAL",
    erase: groupActions.eraseOwnForMe,
  },
} satisfies Record<string, Erasure>;

const FOR_ME = ["ERASE_ALL_MESSAGES_FROM_MY_DEVICE", "ERASE_MY_MESSAGES_FROM_MY_DEVICE"] as const;
const FOR_MEMBERS = [FOR_ME[0], "ERASE_MY_MESSAGES_EVERYWHERE", FOR_ME[1]] as const;
const FOR_ADMINS = ["ERASE_ALL_MESSAGES_EVERYWHERE", ...FOR_MEMBERS] as const;

/** The members' phones take nothing more from somebody who has left. */
function offeredIn(group: ChatDetails): readonly (keyof typeof ERASURES)[] {
  const standing = groupStanding(group);
  if (standing === "admin") return FOR_ADMINS;
  return standing === "member" ? FOR_MEMBERS : FOR_ME;
}

/**
 * Tells whether anything was erased. A person who is led to the chat sees the result, and needn't
 * be told.
 */
export async function askToEraseInGroup(
  group: ChatDetails,
  { leadsToChat = false } = {},
): Promise<boolean> {
  const choice = await choose(offeredIn(group), { title: group.groupName });
  if (!choice) return false;
  const { question, erase } = ERASURES[choice];
  const isConfirmed = await alertService.ask({
    title: "Yarvo",
    message: translateText(question),
    confirmText: translateText("ERASE"),
    style: "destructive",
  });
  if (!isConfirmed) return false;
  const isSameAccount = watchAccount();
  await erase(group.chatId);
  // A long history takes a while. By then somebody else may have the phone, and read the group's name.
  if (isConcealing() || !isSameAccount()) return true;
  // The members still have the messages.
  const isWaiting = !isSocketConnected() && !FOR_ME.some((key) => key === choice);
  if (isWaiting) {
    alertService.show(translateText("WAITING_FOR_CONNECTION"), { title: translateText(choice) });
  } else if (!leadsToChat) {
    alertService.show(translateText("GROUP_MESSAGES_DELETED", group.groupName));
  }
  return true;
}
