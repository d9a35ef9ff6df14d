import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { getUniqueMessageTime } from "@/core/clock";
import { actionSheetshow } from "@/core/commands";
import { isAdmin } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { socketService } from "@/transport";
import { enumeration, type ValueOf } from "@/wire/enumeration";
import { EGroupEvents, EGroupTypes, EMsgSendTypes } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";
import { deleteGroupMessageIfNotAdmin } from "../chat/contents";

export const ECHATDELETEOPTS = enumeration("ERASE_FOR_ME", "ERASE_FOR_EVERYONE", "CANCEL");
export type ECHATDELETEOPTS = ValueOf<typeof ECHATDELETEOPTS>;

/** Asks for whom to erase. A sheet that is closed without a choice counts as `CANCEL`. */
export function deleteChatOptionsActionSheet(
  question: string,
  hideForEveryone = false,
): Promise<ECHATDELETEOPTS> {
  const choices = Object.values(ECHATDELETEOPTS).filter(
    (choice) => !(hideForEveryone && choice === ECHATDELETEOPTS.ERASE_FOR_EVERYONE),
  );
  return new Promise((resolve) =>
    actionSheetshow({
      isOpen: true,
      titleText: question,
      options: choices.map((choice) => ({ text: translateText(choice) })),
      destructiveButtonIndex: choices.length - 2,
      cancelButtonIndex: choices.length - 1,
      buttonIndex: (index) => resolve(choices[index] ?? ECHATDELETEOPTS.CANCEL),
    }),
  );
}

type Group = Pick<ChatDetails, "chatId" | "chatContainIDs" | "admin">;

/** Receivers tell the two kinds of erasure apart by `messageId`. */
function emitGroupErasure({ chatId, chatContainIDs }: Group, kind: EGroupTypes): void {
  const me = requireCurrentUser();
  const created = String(getUniqueMessageTime());
  const remainingDeliveredTo = JSON.stringify(chatContainIDs.filter((member) => member !== me));
  socketService.emitSocketEvent(EGroupEvents.GROUP_CONFIG, {
    type: EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE,
    groupId: chatId,
    remainingDeliveredTo,
    messageId: kind,
    eventType: "delete_message_array",
    from: me,
    message: {
      content: JSON.stringify(kind),
      created,
      time: created,
      type: kind,
      user: me,
      messageType: EMsgSendTypes.normal,
      imageMetaData: "{}",
      metaData: JSON.stringify({ replyingTo: null }),
      bubbleMessageAddedTime: "",
      renderTime: true,
      isMine: true,
      isMsgSent: true,
      isMessageDelivered: true,
      lastDelivered: null,
      conversationId: chatId,
      groupId: chatId,
      chatId,
      remainingDeliveredTo,
    },
  });
}

/** After asking, erases all of a group's messages for every member; tells whether it did. */
export async function deleteGroupMessageIfAdmin(group: Group): Promise<boolean> {
  if (!isAdmin(group)) throw new Error("Only an admin may erase a group's messages for everyone");
  const message = translateText("ALERT_DELETE_ALL_MESSAGES_EVERYWHERE");
  if (!(await alertService.ask({ title: "Yarvo", message, style: "destructive" }))) return false;
  emitGroupErasure(group, EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE);
  await deleteGroupMessageIfNotAdmin(group);
  return true;
}

/** Tells the members to erase my messages. The caller has asked, and erased them here. */
export async function deleteMyGroupMessagesFromEveryWhere(group: Group): Promise<"eraseMessage"> {
  emitGroupErasure(group, EGroupTypes.GROUP_DELETE_PARTICIPANT_MESSAGES);
  return "eraseMessage";
}
