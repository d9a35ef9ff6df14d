import { actionSheetshow } from "@/core/commands";
import { getOtherUserNumberFromChatId, isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { getFriendInPreferences } from "@/db/profiles/preferenceCopy";
import { enumeration, type ValueOf } from "@/wire/enumeration";

export const ECHATDELETEOPTS = enumeration("ERASE_FOR_ME", "ERASE_FOR_EVERYONE", "CANCEL");
export type ECHATDELETEOPTS = ValueOf<typeof ECHATDELETEOPTS>;

/** Whether what is erased in a chat of two people goes from the other's phone too. Who has blocked this account keeps it. */
export function reachesPartner(chatId: string): boolean {
  const partner = getOtherUserNumberFromChatId(chatId);
  if (!partner || isSpecialNumber(partner)) return false;
  return !getFriendInPreferences(partner)?.isBlockedByFriend;
}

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
      onActionSheetClose: () => resolve(ECHATDELETEOPTS.CANCEL),
    }),
  );
}
