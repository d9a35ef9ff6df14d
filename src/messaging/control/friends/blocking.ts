/** A block is stored and told only once the server has accepted it; otherwise these reject. */
import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { tolerate } from "@/core/debugLog";
import { callEngine } from "@/core/engines/calls";
import { emitLocalEvent } from "@/core/events";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import { ECallConfigEventAction, EFriendActionEventType, EUPDATEUSERINFO } from "@/wire/enums";
import type { FriendRecord } from "@/wire/records/friend";
import { checkIfFriends, getFriendFromServer } from "../../friends/lookup";
import { changeContact, friendUpdatedSocketEmit, updateFriends } from "./actions";

export interface BlockOutcome {
  /** "error" when the person changed his mind. */
  status: "ok" | "error";
  /** With "ok": whether the user is blocked now. */
  data: boolean;
  user: FriendRecord;
}

/** Ends the running call if the person who was just blocked is in it. */
function signoutOnBlockUser(userNumber: string): void {
  if (!callEngine.ifLoaded()?.getCurrentCallData()?.friendID.includes(userNumber)) return;
  emitLocalEvent(EListners.callListners, { action: ECallConfigEventAction.signOutDuringACall });
}

/** Stores a block that the server already knows of. */
export async function storeBlock(userNumber: string, isBlockedByMe: boolean, account: string) {
  const friend = await dbService.updateFriend({ userNumber, isBlockedByMe }, null, { account });
  if (isBlockedByMe) signoutOnBlockUser(userNumber);
  return friend;
}

async function setBlocked(userNumber: string, blocked: boolean, account: string, since?: number) {
  const friendNumber = userNumber;
  const action = blocked ? EFriendActionEventType.block : EFriendActionEventType.unblock;
  const update = { action, type: EUPDATEUSERINFO.changeBlockStatus, data: { blocked } };
  const friend = await changeContact(userNumber, account, {
    send: () =>
      blocked
        ? apiService.blockFriend({ friendNumber, since })
        : apiService.unblockFriend({ friendNumber }),
    store: () => updateFriends({ userNumber, isBlockedByMe: blocked }, update, { account }),
  });
  if (blocked) {
    signoutOnBlockUser(userNumber);
    return friend;
  }
  if (account === currentUserNumber()) {
    friendUpdatedSocketEmit(createChatID(account, userNumber), userNumber);
  }
  // During a block neither hears of the other's new name, picture or key.
  const catchingUp = getFriendFromServer(userNumber, account);
  return tolerate("Catching up with somebody", catchingUp, friend);
}

function askToChange({ isBlockedByMe, userName }: FriendRecord): Promise<boolean> {
  if (isBlockedByMe) {
    return alertService.ask({
      title: translateText("ARE_YOU_SURE_YOU_WANT_TO_UNBLOCK", userName),
      message: "",
      cancelText: translateText("NO"),
      confirmText: translateText("YES"),
    });
  }
  return alertService.ask({
    title: translateText("ARE_YOU_SURE_YOU_WANT_TO_BLOCK_THIS_USER", userName),
    message: "",
    confirmText: translateText("BLOCK"),
    style: "destructive",
  });
}

/** Asks, and then blocks the user or lifts the block. `onLoading` hears of the yes. */
export async function blockUser(
  { userNumber }: { userNumber: string },
  { onLoading }: { onLoading?: () => void } = {},
): Promise<BlockOutcome> {
  const account = requireCurrentUser();
  const { user } = await checkIfFriends(userNumber);
  const blocked = !user.isBlockedByMe;
  if (!(await askToChange(user))) return { status: "error", data: true, user };

  onLoading?.();
  const changed = await setBlocked(user.userNumber, blocked, account);
  if (blocked) alertService.show(translateText("ALERT_USER_BLOCKED_SUCCESS"));
  return { status: "ok", data: blocked, user: changed };
}

/** `since` is for a block that was made then, and that the server has forgotten. */
export async function justBlockUser({
  userNumber,
  since,
}: {
  userNumber: string;
  since?: number;
}): Promise<void> {
  const account = requireCurrentUser();
  const { user } = await checkIfFriends(userNumber);
  await setBlocked(user.userNumber, true, account, since);
}
