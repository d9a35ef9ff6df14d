import { apiService } from "@/api";
import { failWhileConcealing } from "@/api/requests/userForms";
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { withUndo } from "@/core/async/undo";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { trim } from "@/core/helpers/text";
import { translateText } from "@/core/texts";
import { isMinLenValid, yarvoUserNameValidation } from "@/services/checks/names";
import { changeAndTellFriends } from "@/services/session/announce";
import { addUpdateAccountsInSharedPreferences } from "@/services/session/rememberedList";
import { changeOwnSettings } from "@/services/session/serverCopy";

/** What to tell a person who can't have this name. */
export function nameProblem(typed: string): string | undefined {
  const letters = trim(typed).replace(/\s/g, "");
  if (!letters) return translateText("PLEASE_ENTER_YOUR_NAME");
  if (!isMinLenValid(letters)) {
    return translateText("SCREEN_NAME_MUST_BE_THIS_LONG", globalState.minimumUserNameLetters);
  }
  const isRefused = yarvoUserNameValidation(typed) && !isSpecialNumber(currentUserNumber(), true);
  return isRefused ? translateText("IS_NOT_A_VALID_USERNAME", typed) : undefined;
}

/** Shows the name at once, and takes it back if the server doesn't get it. Then it rejects. */
export async function saveName(typed: string): Promise<void> {
  failWhileConcealing();
  const userName = trim(typed);
  const userNumber = currentUserNumber();
  const isSameAccount = watchAccount();
  async function save(): Promise<void> {
    const { userName: before } = corvelService.get();
    await withUndo({
      apply: () => corvelService.set({ userName }),
      request: () => apiService.updateUser({ userNumber, userName }),
      undo: () => corvelService.set({ userName: before }),
    });
    // The server's record, asked for before it had the new name, may have brought the old one back.
    if (isSameAccount()) await corvelService.set({ userName });
  }
  await changeAndTellFriends(() => changeOwnSettings(save), "editProfilePictureChanged");
  await addUpdateAccountsInSharedPreferences({ userName, userNumber });
}
