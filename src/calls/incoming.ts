import { isConcealing } from "@/core/appLock";
import type { IncomingCallData } from "@/core/channels";
import { callState } from "@/core/state/calls";
import { dbService } from "@/db";
import { ringDeviceCall } from "./device";
import { ringScriptCall } from "./script";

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
