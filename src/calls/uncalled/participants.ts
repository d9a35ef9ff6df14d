/** Nothing in the app calls these. They are part of what this room offers. */

import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { raiseIncomingCall } from "@/messaging/control/calls/routing";
import { getFreindFromServerAndUpdateToDB } from "@/messaging/friends/lookup";
import { socketService } from "@/transport";
import { ECallConfigEventAction, EScoketEvents } from "@/wire/enums";
import { isOn, recordFrom } from "@/wire/json";
import { formatNumber } from "@/wire/numbers";
import type { CallAddUserRequest } from "@/wire/socket/calls";
import { isRunning, newParticipant, runningCall, updateCall } from "../lifecycle";
import { othersIn, peersOf } from "../script";
import { dropAfterShowing } from "../script/participants";
import { callSignalEmitter } from "../signals";

/**
 * How long an invited person has before the others are told that nobody answered.
 */
const ANSWERS_WITHIN_MS = 50_000;

export async function onNewUserAdded(message: unknown): Promise<void> {
  const call = runningCall();
  // A message without a user gives an empty string, and the next line drops it.
  const userNumber = String(recordFrom(message).user ?? "");
  // Somebody who is in the call already isn't added twice, should the message be repeated.
  if (!call || !userNumber || othersIn(call).includes(userNumber)) return;
  const person = await getFreindFromServerAndUpdateToDB(userNumber);
  // Looking up the person takes time. The call is read again to see that it is still the same one,
  // and the new list is built from it, so that others who joined meanwhile aren't lost.
  const now = runningCall();
  if (now?.key !== call.key) return;
  updateCall(call.key, { participants: [...now.participants, newParticipant(person)] });
  await peersOf(call.key)?.connect(userNumber, !call.isOutgoing);
}

/** Invites somebody into the running call. */
export function addNewUser(userNumber: string): void {
  const call = runningCall();
  if (!call) return;
  const from = currentUserNumber();
  // The invited phone needs to know everybody it will talk to, and othersIn leaves out the own
  // number, so that is added: with "222" and "333" in a call run by "111", otherUsers is ["222",
  // "333", "111"].
  const request: CallAddUserRequest = {
    id: call.id,
    to: userNumber,
    from,
    isAudioCall: call.isAudio,
    caller: { name: formatNumber(from), profileImage: "" },
    otherUsers: [...othersIn(call), from],
    isNotificationEnabled: true,
    isGroup: true,
  };
  const event = EScoketEvents.REQUEST_TO_ADD_NEW_USER_IN_CALL;
  inBackground("Inviting into a call", socketService.askServer(event, request));

  setTimeout(() => {
    const now = runningCall();
    // The call may have ended or given way to another since the invitation; the timer isn't
    // cancelled, so it has to look.
    if (!now || !isRunning(call.key)) return;
    const invited = now.participants.find(({ person }) => person.userNumber === userNumber);
    // A stream means that the person has joined. Somebody missing from the list counts as not
    // answering, like one without a stream.
    if (invited?.stream) return;
    const action = ECallConfigEventAction.userNotAnsweringCall;
    // Everyone else in the call is told, but not the invited person.
    for (const to of othersIn(now).filter((other) => other !== userNumber)) {
      callSignalEmitter.onConfigChange({ id: now.id, action, to, data: { userNumber } });
    }
    dropAfterShowing(userNumber, "notResponding");
  }, ANSWERS_WITHIN_MS);
}

/** An invitation reaches its phone as any other call does. */
export async function requestToJoinCall(message: unknown): Promise<void> {
  const call = recordFrom(recordFrom(message).data);
  const { userNumber, userName, imageUrl } = recordFrom(call.otherUser);
  // If friendId is missing, the number inside otherUser is used; with neither, there is nobody to
  // show and the message is dropped.
  const friendId = String(call.friendId ?? userNumber ?? "");
  if (!friendId) return;
  await raiseIncomingCall({
    otherUser: {
      userNumber: friendId,
      userName: String(userName ?? ""),
      imageUrl: String(imageUrl ?? ""),
    },
    friendId,
    isAudioCall: isOn(call.isAudioCall),
    isReceivingCall: true,
    id: String(call.id ?? ""),
  });
}
