import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { eraseChatForEveryone, eraseChatForMe } from "@/messaging/control/chats/erasing";
import { withMainSpinner } from "@/services/device/spinner";
import {
  deleteChatOptionsActionSheet,
  ECHATDELETEOPTS,
  reachesPartner,
} from "@/services/menus/erasing";
import { cachedPartner, chatTitle } from "../partner";

/** The row may have been the wrong one, so a single chat is named. That nothing comes back is said with the last step. */
function questionAbout([chatId = "", ...others]: readonly string[]): string {
  if (others.length > 0) return translateText("COUNT_SELECTED", others.length + 1);
  const name = chatTitle({ chatId, isGroup: false, groupName: "" }, cachedPartner(chatId));
  return translateText("ASK_ERASE_CHAT", name);
}

/** Asks for whom, has that confirmed and erases. False when the person thought better of it. */
export async function askToEraseChats(chatIds: readonly string[]): Promise<boolean> {
  const isForMeOnly = !chatIds.every(reachesPartner);
  const choice = await deleteChatOptionsActionSheet(questionAbout(chatIds), isForMeOnly);
  if (choice === ECHATDELETEOPTS.CANCEL) return false;

  const isForMe = choice === ECHATDELETEOPTS.ERASE_FOR_ME;
  const ofOne = translateText(isForMe ? "DELETE_CHAT_TEXT_ME" : "DELETE_CHAT_TEXT_EVERYONE");
  const isConfirmed = await alertService.ask({
    ...(chatIds.length === 1
      ? { message: ofOne }
      : {
          title: translateText(choice),
          message: translateText("ASK_ERASE_CHATS", chatIds.length),
        }),
    confirmText: translateText("ERASE"),
    style: "destructive",
  });
  if (!isConfirmed) return false;

  const erase = isForMe ? eraseChatForMe : eraseChatForEveryone;
  await withMainSpinner(async () => {
    const failures: unknown[] = [];
    for (const chatId of chatIds) await erase(chatId).catch((error) => failures.push(error));
    if (failures.length > 0) throw failures[0];
  });
  return true;
}
