import { isConcealing } from "@/core/appLock";
import type { IncomingCallData } from "@/core/channels";
import { callState } from "@/core/state/calls";
import { dbService } from "@/db";
import { ringDeviceCall } from "./device";
import { logCall } from "./logging";
import { tellOfMissedCall } from "./outside";
import { ringScriptCall } from "./script";

/** It has waited behind the lock. As on an open phone it is written down here, since the caller's may be off by now. */
export function missedAtLock(call: IncomingCallData, isForgotten = false): void {
  const { id, friendId, isAudioCall: isAudio, otherUser: person } = call;
  tellOfMissedCall({ id, from: friendId, isAudio });
  const missed = {
    id,
    isAudio,
    isOutgoing: false,
    since: null,
    participants: [{ person }],
  } as const;
  logCall(missed, { isLost: isForgotten });
}

/** Announces a call that has come, or that has waited behind the lock. */
export async function releaseIncomingCall(call: IncomingCallData): Promise<void> {
  const friend = await dbService.getFriendByNumber(call.friendId);
  // The caller may have hung up meanwhile, and the server may not know yet that he is blocked here.
  if (callState.get().isIncomingCallData !== call) return;
  if (isConcealing() || friend?.isBlockedByMe) {
    callState.set({ isIncomingCallData: null });
    return;
  }
  const { id, isAudioCall, callerOffer } = call;
  const person = friend ?? call.otherUser;
  if (callerOffer) ringDeviceCall(person, { id, isAudioCall, callerOffer });
  else ringScriptCall(person, isAudioCall, id);
}
