import { callEngine } from "@/core/engines/calls";
import { validateCallAllowed } from "@/services/chat/callCheck";
import type { FriendProfile } from "@/wire/records/friend";

/** Where every call button leads. The engine says why when there is no call. */
export function callContact(user: FriendProfile, isAudio = true): void {
  if (!validateCallAllowed(user)) return;
  callEngine.tell("Placing a call", (calls) => calls.newInitCall(user, user.userNumber, isAudio));
}
