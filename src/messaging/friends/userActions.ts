/*
 * Tells friends over the socket that the account's name or picture has changed, or that the
 * account is deleted, and joins a friend's room. The change is wrapped once in a control message,
 * and that same message goes out to the friends' numbers in lots.
 */
import { currentUserNumber } from "@/core/account";
import { socketService } from "@/transport";
import { EMsgTypes, EScoketEvents, EUserActionEventType } from "@/wire/enums";
import { controlMessage } from "../telling/controlMessage";
import { assertSignedIn } from "./store";
import { friendNumbersInLots } from "./sync";

export type UserAction =
  { isAccountDeleted: true } | { userName: string; imageUrl: string; thumbBase64: string };

export function joinFriendsRoom(friendNumber: string): void {
  socketService.emitSocketEvent(EScoketEvents.JOINFRIENDSROOM, { friendNumber });
}

/** Tells all friends, and resolves once the server has it. */
export async function emitUserActionChanged(action: UserAction): Promise<void> {
  const content =
    "isAccountDeleted" in action ? { eventType: EUserActionEventType.ACCOUNT_DELETED } : action;
  const account = currentUserNumber();
  const message = controlMessage({ type: EMsgTypes.userAction, content: JSON.stringify(content) });
  const lots = await friendNumbersInLots(account);
  // The read of the numbers leaves time for a sign-out, so the account is checked again before the
  // first send.
  assertSignedIn(account);
  const told = lots.map((friends) =>
    socketService.emitAndWait(EScoketEvents.USER_ACTION_CHANGED, { friends, message }),
  );
  // With 12,000 friends, three sends run at once, for 5000, 5000 and 2000 numbers. If one fails
  // the call rejects, though the others may have arrived.
  await Promise.all(told);
}
