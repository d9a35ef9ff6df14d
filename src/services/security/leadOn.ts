/*
 * Decides where an unlocked or freshly signed-in account goes, and resets the navigation to that
 * page. The chats are read first, so the list can be handed over with the move.
 * `globalState.isMovedForward` is shared state that keeps a second call from resetting a chat list
 * already reached.
 */
import { isConcealing } from "@/core/appLock";
import type { Corvel } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { getFirstConversations } from "@/db/conversations/chatList";
import type { UnlockTarget } from "./concealment";

export const targetFor = (user: Corvel): UnlockTarget =>
  isSecondStepOwed(user) ? Screens.twoFactorVerification : Screens.messages;

/** From the lock to the chat list, if that isn't behind it already, or to the page that asks for a mailed code. */
export async function leadOn(user: Corvel): Promise<void> {
  const target = targetFor(user);
  const isThere = () => globalState.isMovedForward && target === Screens.messages;
  if (isThere()) return;
  const chats = target === Screens.messages ? await getFirstConversations() : null;
  // Asked again because another call may have moved on during the read. From here to the flag
  // nothing is awaited, so two overlapping calls can't both open the chat list.
  if (isThere()) return;
  globalState.isMovedForward = true;
  writeLogToFile(`Navigate for ${target}`);
  const source = user.isTwoFactorSource ?? "";
  const phone = (source === "phone" ? user.phoneNumber : user.email) ?? "";
  // While concealing, the page gets an empty list in place of the chats just read.
  const shown = isConcealing() ? [] : chats;
  const params = { action: "" as const, isFromLogin: true, phone, source, chats: shown };
  navigationEmit({ type: "reset", routeName: target, params });
}
